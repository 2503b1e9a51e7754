/*
 * Collects a mail address and a password typed twice, checks them on the device and then asks the
 * service for an account. The button and the Done key both lead to userRegister, which sends
 * nothing while a call runs or an entry is wrong. Success goes on to the nickname screen; a
 * refusal is shown under the last entry, whichever entry it concerns.
 */
#include "account/screens/RegisterController.h"

#include "account/screens/NickNameController.h"
#include "foundation/statistics/collectors/UserStatCollector.h"
#include "platform/core/Bundle.h"

void RegisterController::viewDidLoad() {
    AccountForm::viewDidLoad();
    userEntry_ = addEntry({20, 28, 280, 66}, {.textValue = userName,
                                              .placeholder = Bundle::text("input your mailbox"),
                                              .entryType = EntryType::Email,
                                              .returnKeyType = ReturnKey::Next});
    passwordEntry_ = addEntry({20, 94, 280, 66}, {.textValue = password,
                                                  .placeholder = Bundle::text("input your password"),
                                                  .entryType = EntryType::Password,
                                                  .returnKeyType = ReturnKey::Next});
    passwordEntryCheck_ =
        addEntry({20, 160, 280, 66}, {.placeholder = Bundle::text("make sure your password"),
                                      .entryType = EntryType::Password,
                                      .returnKeyType = ReturnKey::Done});
    registerButton_ =
        addSendButton({20, 230, 280, 44}, "Register", "user-regist.png", [this] { userRegister(); });
    UserStatCollector::enterResigerPage();
}

NavigationItemPtr RegisterController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Register"));
}

void RegisterController::RaEntryDidBeginEditingElement(RaEntryElement &element) {
    // The entries stand 66 points apart, at 28, 94 and 160, so each slides up to where the first
    // one was. With tags counting up from FirstEntryTag, the third gives 66 * 2 = 132.
    slideUp(66 * (element.tag - FirstEntryTag));
}

void RegisterController::RaEntryShouldReturnForElement(RaEntryElement &element) {
    if (element.returnKeyType == ReturnKey::Done)
        userRegister();
}

void RegisterController::RaEntryEditingChangedForElement(RaEntryElement &element) {
    // This refusal concerns the address but stands under the repeated password, so editing the
    // address has to clear it. It is recognised by its text, which must stay the one that
    // apiDidFinishedWithResult shows for code 30308. Other messages there remain.
    if (element.entryType == EntryType::Email &&
        passwordEntryCheck_->errorMsg() == Bundle::text("username exist"))
        passwordEntryCheck_->hideErrorMsg();
}

void RegisterController::userRegister() {
    resignKeyboard();
    if (call_.isRunning() || !checkEntries())
        return;
    // The entries have passed, so what may still stand here is the refusal of an earlier attempt.
    passwordEntryCheck_->hideErrorMsg();
    RaUserDicRegister parameters;
    parameters.setParam_user_name(userEntry_->element().textValue);
    parameters.setParam_password(passwordEntry_->element().textValue);
    // Comes before run(), which may deliver the result before it returns.
    registerButton_->setBusy(true);
    call_.run(UserAPI::Register, parameters, weak(this));
}

// The first one that is wrong says why.
bool RegisterController::checkEntries() {
    // The entry is checked anew before isValid is read, so the answer fits the text as it is now.
    const auto isRight = [](RaEntryView &entry, const char *whenEmpty) {
        entry.checkValid();
        return isFilledIn(entry, Bundle::text(whenEmpty)) && entry.element().isValid;
    };
    // The order of the conditions decides which message appears, as the first failure ends the
    // check. The repeated password only has to be filled in here; the comparison below covers the
    // rest.
    if (!isRight(*userEntry_, "mailbox can not empty") ||
        !isRight(*passwordEntry_, "password can not empty") ||
        !isFilledIn(*passwordEntryCheck_, Bundle::text("请确认密码")))
        return false;
    const bool matches = passwordEntryCheck_->element().textValue == passwordEntry_->element().textValue;
    if (!matches)
        passwordEntryCheck_->showErrorMsg(Bundle::text("password not match"));
    return matches;
}

void RegisterController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    registerButton_->setBusy(false);
    // Codes outside this list are left to getDescOfErr. The texts are keys of the bundle, not what
    // the user reads.
    if (result.isSuccess())
        push(make<NickNameController>());
    else
        passwordEntryCheck_->showErrorMsg(getDescOfErr(result, {{30308, "username exist"},
                                                                {30310, "username must be mail address"},
                                                                {30311, "password input not right"}}));
    UserStatCollector::regiterSucceed(result.isSuccess());
}
