#pragma once

#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

// The count badge: a white number on a bubble that grows to the left with it, and is never smaller than it
// was made.
class BubbleLabel : public UIView {
public:
    void init() override;

    void setImage(const UIImage &image);
    void setContentWithString(const QString &text);
    void setContentWithInteger(int number);
    int intValue() const { return intValue_; }
    double contentWidth() const; // that the text needs

    void layoutSubviews() override;

private:
    std::shared_ptr<UIImageView> bubble_;
    std::shared_ptr<UILabel> label_;
    UIImage originalImage_;
    QSizeF originalSize_;
    int intValue_ = 0;
    bool hasContent_ = false; // until then not even the bubble shows
};
