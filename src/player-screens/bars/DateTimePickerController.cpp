/*
 * Lets the user pick a count-down time, starting from the one last confirmed. Confirming stores
 * the seconds, passes them to picked_ and closes the screen; cancelling only closes it, so the
 * stored time stays as it was.
 */
#include "player-screens/bars/DateTimePickerController.h"

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIDatePicker.h"

namespace {

const auto LastCustomSleepTimeKey = QStringLiteral("LastCustomSleepTime");

} // namespace

void DateTimePickerController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    picker_ = contentView()->add<UIDatePicker>({}, UIDatePicker::CountDown);
    // Without a stored time this starts at 0.
    picker_->setCountDown(sharedSettingsDictionary()->value(LastCustomSleepTimeKey).toDouble());
    setNeedSetContentInset();
}

void DateTimePickerController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // Null until viewDidLoad has added the picker, and an earlier call must pass over it. For that
    // reason viewDidLoad calls this method once more at its end.
    if (picker_)
        picker_->setFrame(freeArea().adjusted(10, 10, -10, -10));
}

NavigationItemPtr DateTimePickerController::navigationBarDescription() {
    using Action = TVBarButtonItem::Action;
    const auto item = defaultNavigationDescription(Bundle::text("By User"));
    item->setLeftButtonItem(make<TVBarButtonItem>(Bundle::text("取消"),
                                                  Action{weak(this), [this](UIButton &) { closeMyself(); }}));
    item->setRightButtonItem(make<TVBarButtonItem>(
        Bundle::text("确定"), Action{weak(this), [this](UIButton &) { doneButtonClicked(); }}));
    return item;
}

void DateTimePickerController::doneButtonClicked() {
    changeSetting(LastCustomSleepTimeKey, picker_->countDown());
    picked_(picker_->countDown());
    closeMyself();
}
