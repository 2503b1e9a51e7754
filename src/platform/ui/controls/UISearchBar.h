#pragma once

#include "platform/ui/controls/UITextField.h"

class UIButton;
class UISearchBar;

class UISearchBarDelegate {
public:
    virtual ~UISearchBarDelegate() = default;
    virtual void textDidBeginEditing(UISearchBar &) {}
    // Neither ends the editing.
    virtual void searchButtonClicked(UISearchBar &) {} // Return, with something to search for
    virtual void cancelButtonClicked(UISearchBar &) {}
};

// A white search field on a clear ground, with a button beside it that gives the search up.
class UISearchBar : public UIView, private UITextFieldDelegate {
public:
    void init() override;
    void setDelegate(std::weak_ptr<UISearchBarDelegate> delegate) { delegate_ = std::move(delegate); }

    QString text() const { return field_->text(); }
    void setText(const QString &text) { field_->setText(text); }
    QString placeholder() const { return field_->placeholder(); }
    void setPlaceholder(const QString &text) { field_->setPlaceholder(text); }
    void setShowsCancelButton(bool shows, bool animated = false);
    void setTintColor(const QColor &color); // of that button

    bool isFirstResponder() const { return field_->isFirstResponder(); }
    bool becomeFirstResponder() override { return field_->becomeFirstResponder(); }
    bool resignFirstResponder() override { return field_->resignFirstResponder(); }

    void layoutSubviews() override;

private:
    void didBeginEditing(UITextField &) override;
    bool shouldReturn(UITextField &) override;
    void tell(void (UISearchBarDelegate::*notice)(UISearchBar &));

    std::weak_ptr<UISearchBarDelegate> delegate_;
    ViewPtr plate_;
    std::shared_ptr<UITextField> field_;
    std::shared_ptr<UIButton> cancel_;
    bool showsCancelButton_ = false;
};
