#pragma once

#include "platform/ui/views/UIView.h"

class PickerWheel;
class UIDatePicker;
class UILabel;

class ListPickerViewDelegate {
public:
    virtual ~ListPickerViewDelegate() = default;
    virtual void datePickerValueChanged(UIDatePicker &) {} // a date was confirmed; comes first
    virtual void handleListPickerEvent(bool confirmed) = 0;
};

// A picker that slides up over a dimmed view, under a bar with a button to cancel and one to confirm.
class ListPickerView : public UIView {
public:
    // The count-down is the sleep timer's, and is stored on confirming; the date is the user's birthday,
    // unless its owner sets another.
    enum class Style { List = 0, CountDown = 1, Date = 2 };

    ListPickerView(std::weak_ptr<ListPickerViewDelegate> delegate, Style style)
        : delegate_(std::move(delegate)), style_(style) {}
    void init() override;

    Style pickerStyle() const { return style_; }
    PickerWheel *listPicker() const { return list_.get(); } // of a list, for its owner to fill and to read
    UIDatePicker *datePicker() const { return datePicker_.get(); }
    void setTitle(const QString &title);

    void showInView(UIView &view);
    void closeView();

    bool escapePressed() override;

private:
    void addToolbar();
    ViewPtr makeControl();
    void finish(bool confirmed);

    std::weak_ptr<ListPickerViewDelegate> delegate_;
    Style style_;
    ViewPtr backView_;
    ViewPtr contentView_;
    std::shared_ptr<UILabel> title_;
    std::shared_ptr<PickerWheel> list_;
    std::shared_ptr<UIDatePicker> datePicker_;
    bool open_ = false;
};
