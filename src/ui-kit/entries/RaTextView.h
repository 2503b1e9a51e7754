#pragma once

#include "platform/ui/controls/UITextView.h"
#include "platform/ui/views/UILabel.h"

// Several lines to write in, with a hint while there is nothing.
class RaTextView : public UITextView {
public:
    void init() override;

    QString placeHolder() const { return hint_->text(); }
    void setPlaceHolder(const QString &text);
    void setPlaceHolderColor(const QColor &color) { hint_->setTextColor(color); }
    UILabel &placeHolderLabel() const { return *hint_; }

    void layoutSubviews() override;
    AccessibleElement accessibleElement() override;

private:
    std::shared_ptr<UILabel> hint_;
};

// The same as a white box with a round grey border, and with the hint in light grey.
class UIPlaceHolderTextView : public RaTextView {
public:
    void init() override;

    QString placeholder() const { return placeHolder(); }
    void setPlaceholder(const QString &text) { setPlaceHolder(text); }
    void setPlaceholderColor(const QColor &color) { setPlaceHolderColor(color); }
};
