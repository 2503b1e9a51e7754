/*
 * Runs the log-in form: the user's own name and password, two outside networks, and the way to a
 * forgotten password or a new account. The request methods check the entries and go through
 * sendRequest, which starts call_ and updates the spinners. apiDidFinishedWithResult then hands
 * the outcome to the handler for its kind of request. Asking for a password takes two requests in
 * a row, CheckDump and then FindPwd. The spinners are set from what call_ is running, without a
 * flag of their own.
 */
#include "account/screens/LoginController.h"

#include "account/AccountServices.h"
#include "account/RaUser.h"
#include "account/screens/RegisterController.h"
#include "foundation/statistics/collectors/UserStatCollector.h"
#include "foundation/text/Format.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <QRegularExpression>

void LoginController::viewDidLoad() {
    AccountForm::viewDidLoad();
    setEnableGesture(false);
    createSubviews();
    // Has to follow createSubviews, because the row of networks is placed by the log-in button's
    // frame.
    addNetworks();
    UserStatCollector::enterLoginPage();
}

NavigationItemPtr LoginController::navigationBarDescription() {
    auto item = defaultNavigationDescription(Bundle::text("Login"));
    item->setRightButtonItem(wordBarButton("Register", *this));
    return item;
}

void LoginController::createSubviews() {
    form().add<UIImageView>({60, 12, 200, 66}, UIImage::named("user_login_logo.png"));
    // The first obstacle wins: no address at all, then an address that isn't secure, and only then
    // the usual hint.
    const auto *hint = !ServiceAddress::isSet(Service::Account)      ? "no service set up"
                       : !ServiceAddress::isSecure(Service::Account) ? "account service not secure"
                                                                     : "login hint";
    form().add<UILabel>({0, 76, FormWidth, 30}, systemFont(14), colors().secondaryText, Alignment::Center,
                        Bundle::text(hint));
    form().add<UIImageView>({10, 112, 300, 208}, UIImage::named("user_login_background.png"));
    userEntry_ = addEntry({30, 130, 260, 64}, {.textValue = RaUser::lastLoggedUserName(),
                                               .placeholder = Bundle::text("input your mailbox"),
                                               .entryType = EntryType::Email,
                                               .returnKeyType = ReturnKey::Next});
    passwordEntry_ = addEntry({30, 194, 260, 64}, {.placeholder = Bundle::text("input your password"),
                                                   .entryType = EntryType::Password,
                                                   .returnKeyType = ReturnKey::Done});

    // Lies inside the password entry, not on the form. The entry is 260 wide and the button ends
    // at 188 + 64 = 252, which leaves 8 points at the right.
    forgetButton_ = make<RequestButton>({188, 8, 64, 26}, "Forget Password", "right_button_background.png");
    forgetButton_->titleLabel().setFont(systemFont(12));
    forgetButton_->addTarget(weak(this), [this](UIControl &) { forgetPasswordBtnClicked(); });
    passwordEntry_->addRightButton(forgetButton_);
    loginButton_ =
        addSendButton({30, 260, 260, 44}, "Login", "user_login_button.png", [this] { userLogin(); });
}

// At the foot, but never over the form.
void LoginController::addNetworks() {
    const auto row = form().add<UIView>({0, 0, FormWidth, NetworksHeight});
    row->add<UILabel>({0, 0, FormWidth, 30}, systemFont(14), colors().secondaryText, Alignment::Center,
                      Bundle::text("login third"));
    const auto addButton = [&](double x, const char *picture, const QString &name, LogInNetwork network) {
        // Worked out once, while the screen is built, and copied into the button's callback. A
        // change of the settings shows only in a new screen.
        const bool canLogIn =
            ServiceAddress::isSecure(Service::NetworkLogIn) && accountServices().canLogInThrough(network);
        // Starts 12 points before the button and is 24 wider, so both have the same centre: for x
        // = 102 that is 124.5.
        const auto label = row->add<Unheard<UILabel>>({x - 12, 75, 69, 16}, systemFont(11),
                                                      colors().secondaryText, Alignment::Center, name);
        const auto button = row->add<UIButton>({x, 29, 45, 45});
        const double alpha = canLogIn ? 1 : 0.4;
        label->setAlpha(alpha);
        button->setAlpha(alpha);
        button->setImage(UIImage::named(picture).saying(name));
        button->setShowsTouch(true);
        // A dimmed button still takes touches, so that it can say why nothing happens.
        button->addTarget(weak(this), [=, this](UIControl &) {
            if (canLogIn)
                networkLogin(network == LogInNetwork::QQ ? UserAPI::LoginWithQQ
                                                         : UserAPI::LoginWithSinaWeibo);
            else
                RaToast::showWithText(stringWithFormat(Bundle::text("LogIn Unavailable"), {name}));
        });
        return button;
    };
    addButton(102, "user_thirdlogin_qq.png", "QQ", LogInNetwork::QQ)->setTag(QQButtonTag);
    addButton(173, "user_thirdlogin_sina.png", Bundle::text("Share Sina Weibo"), LogInNetwork::SinaWeibo)
        ->setTag(WeiboButtonTag);
    // Set only when the row is complete. The base class asks for layouts earlier, and
    // setNeedSetContentInset passes over the row until then; the call below gives it its first
    // real place.
    networks_ = row;
    setNeedSetContentInset();
}

void LoginController::setNeedSetContentInset() {
    AccountForm::setNeedSetContentInset();
    // The log-in button ends at 260 + 44 = 304, so the row starts at 320 or lower. In a low window
    // it runs past the free area instead of covering the button.
    if (networks_)
        networks_->setFrame(
            {0, std::max(freeArea().height() - NetworksHeight, loginButton_->frame().bottom() + 16),
             FormWidth, NetworksHeight});
}

void LoginController::RaEntryDidBeginEditingElement(RaEntryElement &element) {
    // The name, with tag 1001, asks for 44 points and the password, with 1002, for 88. slideUp
    // turns this into 0 where the whole form fits.
    slideUp(44 * (element.tag - FirstEntryTag + 1));
}

void LoginController::RaEntryShouldReturnForElement(RaEntryElement &element) {
    // Only the password entry has Done; Return in the name entry must not send a form that is half
    // filled in.
    if (element.returnKeyType == ReturnKey::Done)
        userLogin();
}

// What the user asks for

void LoginController::userLogin() {
    // Comes before the checks, because giving up the keyboard is what brings isValid up to date.
    resignKeyboard();
    // The checks stop at the first that fails, so the user gets one complaint at a time. An empty
    // name is caught before its validity is asked for.
    if (isSendingRequest() || !isFilledIn(*userEntry_, Bundle::text("mailbox can not empty")) ||
        !userEntry_->element().isValid ||
        !isFilledIn(*passwordEntry_, Bundle::text("password can not empty")))
        return;
    // Takes away the refusal that didLogIn left from the attempt before.
    passwordEntry_->hideErrorMsg();
    sendRequest(UserAPI::Login);
}

void LoginController::networkLogin(UserAPI network) {
    // Looks only for a running network log-in; an ordinary log-in or a password request doesn't
    // hold it up.
    if (!isSendingRequestForThirdLogin())
        sendRequest(network);
}

void LoginController::forgetPasswordBtnClicked() {
    if (isSendingRequest())
        return;
    resignKeyboard(); // checks the address
    if (userName().isEmpty())
        RaToast::showWithText(Bundle::text("mailbox for you password reset"));
    else if (userEntry_->element().isValid)
        sendRequest(UserAPI::CheckDump);
}

void LoginController::openSignUp() {
    if (isSendingRequest())
        return;
    resignKeyboard();
    const auto screen = make<RegisterController>();
    // What was typed goes along to the sign-up form, set before the push so that it is there when
    // the screen loads.
    screen->userName = userName();
    screen->password = password();
    push(screen);
}

void LoginController::openMailbox() const {
    // A name that was filled in from the last log-in has never been checked.
    const QString domain = userName().section(u'@', 1, 1);
    // The pattern is anchored at both ends, so a slash, a colon or a space anywhere in the domain
    // keeps it out of the address that is opened.
    const bool isHost =
        QRegularExpression(QRegularExpression::anchoredPattern(u"[A-Za-z0-9._-]+")).match(domain).hasMatch();
    const QString bare = ServiceAddress::value(ServiceValue::WebMailSuffix);
    // Every text ends with an empty suffix, so without the first test an unset value would take
    // "mail." away from all domains. Only domains with the configured suffix are opened as they
    // stand.
    const auto *prefix =
        !bare.isEmpty() && domain.endsWith(bare, Qt::CaseInsensitive) ? "http://" : "http://mail.";
    // A domain that isn't a host is never passed on to be opened, and it ends in the same toast as
    // an opening that fails.
    if (!isHost || !Application::openUrl(QUrl(prefix + domain)))
        RaToast::showWithText(Bundle::text("Mailbox Not Opened"));
}

// Requests

void LoginController::sendRequest(UserAPI api) {
    if (api == UserAPI::CheckDump) {
        RaUserDicCheckDump parameters;
        parameters.setParam_user_name(userName());
        call_.run(api, parameters, weak(this));
    } else if (api == UserAPI::FindPwd) {
        RaUserDicFindPwd parameters;
        parameters.setParam_user_name(userName());
        call_.run(api, parameters, weak(this));
    } else {
        // Serves the ordinary log-in and both networks, which differ here only in the api that is
        // passed on.
        RaUserDicLogin parameters;
        parameters.setParam_user_name(userName());
        parameters.setParam_password(password());
        call_.run(api, parameters, weak(this));
    }
    // Has to come after run, since the spinners are read from the running call.
    showIndicators();
}

bool LoginController::isSendingRequestForThirdLogin() const {
    return call_.isRunning(UserAPI::LoginWithQQ) || call_.isRunning(UserAPI::LoginWithSinaWeibo);
}

void LoginController::showIndicators() {
    loginButton_->setBusy(call_.isRunning(UserAPI::Login));
    forgetButton_->setBusy(call_.isRunning(UserAPI::CheckDump) || call_.isRunning(UserAPI::FindPwd));
}

void LoginController::apiDidFinishedWithResult(const RaUserDicResult &result) {
    showIndicators();
    if (result.apiType == UserAPI::CheckDump)
        didCheckName(result.isSuccess());
    else if (result.apiType == UserAPI::FindPwd)
        didAskForPassword(result.isSuccess());
    else
        didLogIn(result);
}

void LoginController::didLogIn(const RaUserDicResult &result) {
    using namespace UserStatCollector;
    // Failed attempts are counted too, so this is settled before success is looked at. What is
    // neither Login nor LoginWithQQ goes to Weibo, which holds because only log-ins get here.
    const auto &attempt = result.apiType == UserAPI::Login         ? loginByOrvanSucceed
                          : result.apiType == UserAPI::LoginWithQQ ? loginByQQSucceed
                                                                   : loginByWeiboSucceed;
    attempt(result.isSuccess());
    if (result.isSuccess())
        return leave();
    // Shown under the password for the networks' log-ins as well. Two of the codes share one text,
    // and a code not listed here falls back to the service's own message.
    passwordEntry_->showErrorMsg(getDescOfErr(result, {{30301, "username password not correct"},
                                                       {30302, "username password not correct"},
                                                       {30303, "login server error"}}));
}

void LoginController::didCheckName(bool isFree) {
    // Success of CheckDump means that nobody has the name, so here it is the failure that leads on
    // to the reset mail. Any failure does so, whatever its cause, and FindPwd then reports its own
    // outcome.
    if (!isFree)
        return sendRequest(UserAPI::FindPwd);
    // A free name has no password to reset, so the user is offered a sign-up, which takes the name
    // along.
    askToConfirm(Bundle::text("Alert"), Bundle::text("can not fint the user"), Bundle::text("goto sing up"),
                 {weak(this), [this] { openSignUp(); }});
}

void LoginController::didAskForPassword(bool isMailSent) {
    if (!isMailSent) {
        RaToast::showWithText(Bundle::text("find password error"));
        return;
    }
    showAlert(Bundle::text("Alert"), Bundle::text("reset mail send success"), Bundle::text("do it lately"),
              {Bundle::text("goto mailbox")}, {weak(this), [this](int button) {
                                                   // Button 1 is the way to the mailbox; any other
                                                   // answer just closes the alert.
                                                   if (button == 1)
                                                       openMailbox();
                                               }});
}
