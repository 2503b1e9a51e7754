/*
 * Walks the login and registration forms through wrong input, refusals, lost connections and a
 * log-in that is called off, up to a new user with nickname and avatar. Most tests fill a form,
 * send it, and compare the error under each entry with the text of a key. The number of calls at
 * the service then shows whether the form stopped the input itself or passed it on.
 */
#include "account/ProfileNotices.h"
#include "account/screens/AccountStage.h"
#include "account/screens/LoginController.h"
#include "account/screens/RegisterController.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/ui/views/UIActivityIndicatorView.h"
#include "support/OpenedAddresses.h"
#include "support/Reader.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

namespace {

using LoginScreens = AccountStage;
using LoginScreensOfPhone = AccountStageOfPhone;

// What is typed, and the key of what then stands under which entry.
struct WrongInput {
    QStringList typed;
    // Index into errors(), 0 being the top entry.
    int entry;
    const char *complaint;
};

// Nine wrong inputs in all, three for logging in and six for registering, and the count at the end
// shows that none reached the service.
TEST_F(LoginScreens, WrongInputIsToldUnderItsEntryAndNeverSent) {
    open(sharedScreens().login());
    hand.save("login");
    for (const auto &wrong : {WrongInput{{"", ""}, 0, "mailbox can not empty"},
                              WrongInput{{"anna@", "secret"}, 0, "Mailbox is invalid"},
                              WrongInput{{"anna@example.org", ""}, 1, "password can not empty"}}) {
        fillIn(wrong.typed);
        send("Login");
        EXPECT_EQ(errors().value(wrong.entry), Bundle::text(wrong.complaint));
    }
    tap("Register");
    // The address left by the last row above is carried over into the registration form.
    EXPECT_EQ(entries().front()->textField().text(), "anna@example.org");
    // The rows follow the order of the checks: address, password, repetition. "abc" fails the
    // password rule while "abcd" passes it, so the last two rows get as far as the third entry.
    for (const auto &wrong : {WrongInput{{"", "", ""}, 0, "mailbox can not empty"},
                              WrongInput{{"cleo", "abcd", "abcd"}, 0, "Mailbox is invalid"},
                              WrongInput{{"cleo@example.org", "", ""}, 1, "password can not empty"},
                              WrongInput{{"cleo@example.org", "abc", "abc"}, 1, "password input rule"},
                              WrongInput{{"cleo@example.org", "abcd", ""}, 2, "请确认密码"},
                              WrongInput{{"cleo@example.org", "abcd", "abce"}, 2, "password not match"}}) {
        fillIn(wrong.typed);
        send("Register");
        EXPECT_EQ(errors().value(wrong.entry), Bundle::text(wrong.complaint));
    }
    hand.save("register");
    EXPECT_EQ(accountCalls(), 0);
}

TEST_F(LoginScreens, AScreenReaderGoesOnInTheFormAndHearsWhatIsWrong) {
    Reader reader(*window, hand);
    open(sharedScreens().login());
    // Focus may move with a delay, hence the wait before looking. No focus at all counts as being
    // elsewhere.
    const auto isAt = [&](const char *key) {
        hand.wait(1000);
        const auto *now = reader.window()->focusChild();
        return now && now->text(QAccessible::Name) == Bundle::text(key);
    };
    reader.press(Bundle::text("input your mailbox"));
    EXPECT_TRUE(isAt("input your mailbox"));
    hand.type("anna@");
    // Forgets what was spoken so far, so that the complaint can only come from the Return that
    // follows.
    reader.heard.clear();
    hand.key(Qt::Key_Return);
    // Return goes on to the next entry even though the address is wrong; the complaint is spoken
    // without holding the user back.
    EXPECT_TRUE(isAt("input your password"));
    EXPECT_TRUE(reader.heard.contains(Bundle::text("Mailbox is invalid")));
    hand.key(Qt::Key_Return);
    EXPECT_TRUE(isAt("Login"));
    EXPECT_EQ(reader.window()->focusChild()->role(), QAccessible::Button); // and not the title
    reader.press(Bundle::text("input your mailbox"));
    // Escape leaves the form for its button from the first entry too, without passing through the
    // password.
    hand.key(Qt::Key_Escape);
    EXPECT_TRUE(isAt("Login"));
}

TEST_F(LoginScreens, ARefusalLeavesTheFormAsItIsAndASuccessClosesIt) {
    open(sharedScreens().login());
    fillIn({"anna@example.org", "wrong"});
    send("Login");
    EXPECT_THAT(errors(), ElementsAre("", Bundle::text("username password not correct")));
    hand.save("login-refused");

    Reachability::pretend(NetworkStatus::NotReachable);
    fillIn({"anna@example.org", "secret-anna"});
    send("Login");
    // Offline, only the place of the message is checked, under the password, not its wording.
    EXPECT_THAT(errors(), ElementsAre("", Not("")));
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    // The refused form still holds what was typed, so Return in the last entry is enough to send
    // it again.
    entries().back()->becomeFirstResponder();
    hand.key(Qt::Key_Return);
    awaitAnswers();
    EXPECT_EQ(user().ruid(), stand_in::Accounts::Anna);
    EXPECT_THAT(entries(), IsEmpty());

    RaUser::logoutCurrentUser();
    open(sharedScreens().login());
    // Logging out does not forget the address: the next form starts with it.
    EXPECT_EQ(entries().front()->textField().text(), "anna@example.org");
    // Both refusals carry the same text from the service. For 30303 the form shows its own text
    // instead, for 40000 it passes on the one it got.
    for (const auto &[code, text] : {std::pair(30303, Bundle::text("login server error")), {40000, "封禁"}}) {
        service.serve("/raus/user", stand_in::refusal(code, "封禁"));
        fillIn({"anna@example.org", "secret-anna"});
        send("Login");
        EXPECT_EQ(errors().value(1), text);
    }
}

TEST_F(LoginScreens, ALogInThatIsCalledOffFreesItsButtonAndLogsNobodyIn) {
    // A slow answer keeps the request open, so that the taps below fall into the middle of the
    // log-in.
    service.setTrouble(Trouble::Slow, "/raus/user");
    // The fixture's tap() would wait until the queue is empty, and the log-in would be over before
    // the next tap.
    const auto tapWhileSlow = [&](const std::shared_ptr<UIView> &view) {
        hand.tap(*view);
        settle();
    };
    accountServices().canLogInThrough = [](LogInNetwork network) { return network == LogInNetwork::QQ; };
    auto screen = sharedScreens().login();
    open(screen);
    fillIn({"anna@example.org", "secret-anna"});
    const auto button = hand.find<RequestButton>(Bundle::text("Login"));
    tapWhileSlow(button);
    // A second tap on the busy button must not send again: the service counts one call.
    tapWhileSlow(button);
    EXPECT_TRUE(hand.find<UIActivityIndicatorView>());
    ASSERT_TRUE(RunLoop::runUntil([&] { return accountCalls() == 1; }));

    // Turning to another network ends the log-in under way. Its failure is told under the password
    // and the indicator is gone.
    tapWhileSlow(screen->view()->viewWithTag(LoginController::QQButtonTag));
    EXPECT_THAT(errors(), ElementsAre("", "啊！QQ登录失败了！为什么呢？"));
    EXPECT_FALSE(hand.find<UIActivityIndicatorView>());
    tapWhileSlow(screen->view()->viewWithTag(LoginController::WeiboButtonTag));
    EXPECT_EQ(takeToast(), "此版本不能通过新浪微博登录");

    // The button works again, as the second call shows.
    tapWhileSlow(button);
    ASSERT_TRUE(RunLoop::runUntil([&] { return accountCalls() == 2; }));
    // The test's own pointer has to go first, or it would keep the screen alive after the tap
    // outside has closed the popover.
    screen.reset();
    hand.tap({900, 400});
    settle();
    // Only now may the late answer arrive. It finds no form and must log nobody in.
    service.setTrouble(Trouble::None, "/raus/user");
    awaitAnswers();
    EXPECT_FALSE(user().isLoggedIn());
}

TEST_F(LoginScreens, AForgottenPasswordLeadsToTheMailboxOrToSigningUp) {
    const OpenedAddresses opened;
    open(sharedScreens().login());
    send("Forget Password");
    EXPECT_EQ(takeToast(), Bundle::text("mailbox for you password reset"));
    fillIn({"anna@no address"});
    send("Forget Password");
    // Neither an empty entry nor an address with a space in it is worth a request.
    EXPECT_EQ(accountCalls(), 0);

    fillIn({"anna@example.org"});
    // Once the setting names the address's own domain, the mailbox is opened at that domain
    // itself, without "mail." in front.
    for (const char *bareDomain : {"", "example.org"}) {
        ServiceConfiguration::setValue("account.webmail-suffix", bareDomain);
        send("Forget Password");
        EXPECT_EQ(service.calls("/raus/user").last().json()["method"], "find_pwd");
        tap("goto mailbox");
    }
    EXPECT_THAT(opened, ElementsAre(QUrl("http://mail.example.org"), QUrl("http://example.org")));

    service.setTrouble(Trouble::Failing, "/raus/user");
    send("Forget Password");
    EXPECT_EQ(takeToast(), Bundle::text("find password error"));
    service.setTrouble(Trouble::None, "/raus/user");

    fillIn({"cleo@example.org"});
    send("Forget Password");
    // For an unknown address the last call is the check of the name; no new password is asked for,
    // and the user is offered to sign up.
    EXPECT_EQ(service.calls("/raus/user").last().json()["method"], "checkname");
    tap("goto sing up");
    // Three entries mean the registration form; logging in has two.
    EXPECT_THAT(entries(), SizeIs(3));
}

TEST_F(LoginScreensOfPhone, ANewUserGetsAnAccountANicknameAndAnAvatar) {
    int changes = 0;
    // The two notices add 1 and 10, so that the sum tells them apart: 11 at the end is one change
    // of each.
    const auto avatarChanged = Notices::NotificationUserAvatarChanged.observe([&] { changes += 1; });
    const auto nickNameChanged = Notices::NotificationUserNickNameChanged.observe([&] { changes += 10; });
    ControllerUtility::popLoginController();
    settle();
    hand.save("phone-login");
    tap("Register");
    fillIn({"ben@example.org", "twenty-letters-12345", "twenty-letters-12345"});
    send("Register");
    EXPECT_EQ(errors().value(2), Bundle::text("username exist"));
    // Typing anew in the first entry clears the error under the third. Both passwords stay, so the
    // form can be sent again at once.
    fillIn({"cleo@example.org"});
    EXPECT_EQ(errors().value(2), "");
    send("Register");
    ASSERT_TRUE(user().isLoggedIn());
    // A reference into the service's accounts, so the checks below see each later change.
    auto &cleo = accounts().users[user().ruid()];
    EXPECT_EQ(cleo.password, "twenty-letters-12345");

    for (const auto &wrong :
         {WrongInput{{""}, 0, "Input NickName"}, WrongInput{{"a&&b"}, 0, "username input rule"},
          WrongInput{{"安娜"}, 0, "这个名字已被使用"}}) {
        fillIn(wrong.typed);
        send("Sure");
        EXPECT_THAT(errors(), ElementsAre(Bundle::text(wrong.complaint)));
    }

    // The upload fails first and is then repeated from the same screen. Only the failure shows a
    // toast.
    for (const auto trouble : {Trouble::Failing, Trouble::None}) {
        service.setTrouble(trouble, "/raus/user/alter_image/");
        tap("ChangeAvatar");
        choosePhoto(photo());
        hand.save("phone-crop");
        tap("Done");
        EXPECT_EQ(takeToast(), trouble == Trouble::None ? "" : Bundle::text("avtar upload fail"));
    }
    // A square cut from a photo 300 pixels high arrives scaled down to 100 by 100.
    EXPECT_EQ(QImage::fromData(cleo.pictures["avatar"], "JPEG").size(), QSize(100, 100));
    hand.save("phone-nickname");

    fillIn({"  小可 "});
    send("Sure");
    // The spaces around the name are cut off before it is sent.
    EXPECT_EQ(cleo.profile["nick_name"], "小可");
    EXPECT_EQ(changes, 11);
    EXPECT_FALSE(stack()->presentedViewController());
}

TEST_F(LoginScreens, SkippingTheNicknameLeavesTheUserLoggedIn) {
    open(make<RegisterController>());
    fillIn({"cleo@example.org", "abcd", "abcd"});
    hand.key(Qt::Key_Return);
    awaitAnswers();
    tap("Skip");
    EXPECT_TRUE(user().isLoggedIn());
    // Looks for entries anywhere, not just in front, so a form left behind another screen would be
    // found too.
    EXPECT_THAT(hand.findAll<RaEntryView>(), IsEmpty());
}

TEST_F(LoginScreens, WithoutAServiceTheFormSaysSo) {
    ServiceConfiguration::setValue("all.host", "");
    open(sharedScreens().login());
    EXPECT_TRUE(sees("no service set up"));
    fillIn({"anna@example.org", "secret-anna"});
    send("Login");
    EXPECT_EQ(errors().value(1), Bundle::text("no service set up"));

    ServiceConfiguration::setValue("all.host", "http://192.168.1.7");
    // The same form is sent again without being reopened, so the host is looked up at each
    // sending. One with plain http is turned down before any request.
    send("Login");
    EXPECT_EQ(errors().value(1), Bundle::text("account service not secure"));
    EXPECT_THAT(service.calls(), IsEmpty());
}

} // namespace
