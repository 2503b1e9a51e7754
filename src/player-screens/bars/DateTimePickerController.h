#pragma once

#include "screen-framework/NBaseFrameController.h"

class UIDatePicker;

// The wheels on which the user sets a time of their own for the sleep timer.
class DateTimePickerController : public NBaseFrameController {
public:
    explicit DateTimePickerController(Deferred<double /*seconds*/> picked) : picked_(std::move(picked)) {}

    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    void setNeedSetContentInset() override;

private:
    void doneButtonClicked();

    Deferred<double> picked_;
    std::shared_ptr<UIDatePicker> picker_;
};
