#pragma once

#include "platform/ui/controls/UIControl.h"
#include "platform/ui/drawing/Text.h"

class QLineEdit;
class TextEditing;
class UITextField;

class UITextFieldDelegate {
public:
    virtual ~UITextFieldDelegate() = default;
    // Asked for everything that the user types, pastes or deletes; also for what an input method commits.
    virtual bool shouldChange(UITextField &, int start, int length, const QString &replacement) {
        Q_UNUSED(start)
        Q_UNUSED(length)
        Q_UNUSED(replacement)
        return true;
    }
    virtual bool shouldReturn(UITextField &) { return true; }
    virtual void didBeginEditing(UITextField &) {}
    virtual void didEndEditing(UITextField &) {}
};

// One line that the user can write. Sends ValueChanged as soon as it has another text, and EditingChanged
// when others may follow: not while a finger lies on what they would change. Silent while an input method
// composes. Who comes to it by key writes it anew; a finger puts the cursor where it taps.
class UITextField : public UIControl {
public:
    UITextField();
    ~UITextField() override;
    void init() override;
    void setDelegate(std::weak_ptr<UITextFieldDelegate> delegate) { delegate_ = std::move(delegate); }

    bool isFirstResponder() const { return editing_ != nullptr; }
    bool becomeFirstResponder() override; // before the field is in a window, the wish is remembered
    bool resignFirstResponder() override;

    QString text() const { return text_; }
    void setText(const QString &text);
    QString placeholder() const { return placeholder_; }
    void setPlaceholder(const QString &placeholder);
    QFont font() const { return font_; }
    void setFont(const QFont &font);
    QColor textColor() const { return textColor_; }
    void setTextColor(const QColor &color);
    bool secure() const { return secure_; }
    void setSecure(bool secure);
    void setShowsClearButton(bool shows);
    int returnKey() const { return returnKey_; }
    void setReturnKey(int key) { returnKey_ = key; } // 0 default, 4 next, 6 search, 9 done

    QString readableText() const override { return text_.isEmpty() ? placeholder_ : text_; }
    AccessibleElement accessibleElement() override;
    void didMoveToWindow() override;
    void touchesEnded(const UITouch &touch) override;

protected:
    void paintContent(QPainter &painter) override;

private:
    class Judge; // asks the delegate before the editor changes
    void configure();
    QMarginsF textMargins() const;
    QString shownText() const;

    std::weak_ptr<UITextFieldDelegate> delegate_;
    std::unique_ptr<TextEditing> editing_;
    QLineEdit *editor_ = nullptr;
    bool wantsFocus_ = false;

    QString text_;
    QString placeholder_;
    QFont font_ = systemFont(14);
    QColor textColor_ = Qt::black;
    bool secure_ = false;
    bool showsClearButton_ = false;
    int returnKey_ = 0;
};
