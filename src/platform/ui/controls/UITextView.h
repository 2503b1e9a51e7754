#pragma once

#include "platform/ui/drawing/Text.h"
#include "platform/ui/scrolling/UIScrollView.h"

class QPlainTextEdit;
class TextEditing;

// Several lines that scroll, and that the user can write unless they are only for reading.
class UITextView : public UIScrollView {
public:
    UITextView();
    ~UITextView() override;
    void init() override;

    QString text() const { return text_; }
    void setText(const QString &text);
    QFont font() const { return font_; }
    void setFont(const QFont &font);
    QColor textColor() const { return textColor_; }
    void setTextColor(const QColor &color);
    bool editable() const { return editable_; }
    void setEditable(bool editable);
    void onChange(const Deferred<> &action) { changed_ = action; } // the user's changes

    bool isFirstResponder() const { return editing_ != nullptr; }
    bool isComposing() const; // text that isn't part of it yet
    bool becomeFirstResponder() override;
    bool resignFirstResponder() override;

    QString readableText() const override { return text_; }
    AccessibleElement accessibleElement() override;
    void didMoveToWindow() override;
    void layoutSubviews() override;
    void touchesEnded(const UITouch &touch) override;

protected:
    void paintContent(QPainter &painter) override;

private:
    void configure();

    std::unique_ptr<TextEditing> editing_;
    QPlainTextEdit *editor_ = nullptr;
    GesturePtr press_;
    bool wantsFocus_ = false;
    Deferred<> changed_;

    QString text_;
    int place_ = 0; // where the user goes on: where one was, or at the end
    QFont font_ = systemFont(14);
    QColor textColor_ = Qt::black;
    bool editable_ = true;
};
