#pragma once

#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/entries/RaEntryElement.h"

// One line of a form: an icon, a field of 42 points and, in the room below it, what is wrong with the text.
// It checks the text when editing ends. The entries of a form are siblings with different tags; Return leads
// from one to the next.
class RaEntryView : public UIView, public UITextFieldDelegate {
public:
    void init() override;
    void prepareForElement(EntryElementPtr element);
    RaEntryElement &element() const { return *element_; }

    UITextField &textField() const { return *field_; }
    UIImageView &imageView() const { return *icon_; }
    UIImageView &entryBackground() const { return *background_; }
    void setImageAlinmentRight(bool right);
    void addRightButton(const ViewPtr &button); // the caller places it; the field leaves its width free

    void checkValid(); // an empty text changes nothing
    void showErrorMsg(const QString &text);
    void hideErrorMsg();
    QString errorMsg() const; // null while none is shown
    void shake();

    bool becomeFirstResponder() override { return field_->becomeFirstResponder(); }
    bool resignFirstResponder() override { return field_->resignFirstResponder(); }
    std::shared_ptr<RaEntryView> findNextElementToFocusOn() const;

    void layoutSubviews() override;

    void didBeginEditing(UITextField &) override;
    bool shouldChange(UITextField &, int start, int length, const QString &) override;
    bool shouldReturn(UITextField &) override;
    void didEndEditing(UITextField &) override;

protected:
    virtual void textFieldEditingChanged();
    void tell(void (RaEntryElementDelegate::*notice)(RaEntryElement &));

private:
    EntryElementPtr element_ = std::make_shared<RaEntryElement>();
    std::shared_ptr<UIImageView> background_;
    std::shared_ptr<UIImageView> icon_;
    std::shared_ptr<UITextField> field_;
    std::shared_ptr<UILabel> error_;
    double rightButtonWidth_ = 0;
    bool imageAlinmentRight_ = false;
};

// A short shake from side to side, as for "no". Only the picture moves.
void Shake(UITextField &field);
