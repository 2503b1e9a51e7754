#pragma once

#include "platform/ui/views/UIActivityIndicatorView.h"
#include "platform/ui/views/UILabel.h"

// A spinner with a text, laid over a view during long work.
class ProgressOverlay : public UIView {
public:
    void init() override;

    QString text() const { return label_->text(); }
    void setText(const QString &text);
    void show(UIView &over);
    void hide(double delay = 0); // a delay lets the last text be read; hiding twice is harmless

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

private:
    ViewPtr box_;
    std::shared_ptr<UIActivityIndicatorView> spinner_;
    std::shared_ptr<UILabel> label_;
    Timer hiding_;
};
