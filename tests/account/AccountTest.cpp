#include "AccountFixture.h"
#include "account/KeyWordFilter.h"
#include "downloads/DownloadQueue.h"
#include "foundation/FoundationServices.h"
#include "foundation/application/RaCrantab.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/network/RaNetWorkBenchmark.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Bundle.h"

#include <QDirIterator>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Account : public AccountFixture {
protected:
    // Gives the names, without folders, of the files that hold the text, hidden ones and
    // subfolders included. A file that can't be opened is passed over, so an empty result means
    // something only beside a search that does find.
    static QStringList filesWith(const QString &folder, const QByteArray &text) {
        QStringList found;
        for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
             files.hasNext();)
            if (QFile file(files.next()); file.open(QFile::ReadOnly) && file.readAll().contains(text))
                found.append(files.fileName());
        return found;
    }
    // Stands in for the other network's own log-in: the answers are posted as soon as it is asked
    // for, in the order given. The hook outlives this call and therefore keeps its own copy of
    // them.
    static RaUserDicResult logInThrough(UserAPI api, const QList<ThirdAuthorization> &answers) {
        accountServices().thirdLoginWithShareType = [answers](LogInNetwork) {
            for (const auto &answer : answers)
                Notices::thirdAuthSucceed.post(answer);
        };
        return run(api, RaUserDicGraph());
    }
};

// Takes one newcomer through the whole life of an account. What was changed has to be there after
// a restart, and after the log-out only the name may be left.
TEST_F(Account, IsMadeChangedAndThereAfterARestart) {
    int logIns = 0;
    const Observation loggedIn = Notices::LoginSucceed.observe([&] { ++logIns; });
    RaUserDicRegister newcomer;
    newcomer.setParam_user_name("cleo@example.org");
    newcomer.setParam_password("first password");
    ASSERT_TRUE(run(UserAPI::Register, newcomer).isSuccess());
    EXPECT_FALSE(service.calls("/raus/user").first().json().contains("access_token"));
    EXPECT_EQ(logIns, 1);

    RaUserDicAlter profile;
    profile.setParam_nick_name("安娜");
    // The service refuses the first name, and the device mustn't show it either: the name stays
    // empty until the second one is accepted.
    EXPECT_EQ(run(UserAPI::Alter, profile).errCode, stand_in::NickNameTaken);
    EXPECT_EQ(user().nick_name.display(), "");
    profile.setParam_nick_name("克莱奥");
    profile.setParam_birthday(631152000);
    ASSERT_TRUE(run(UserAPI::Alter, profile).isSuccess());

    RaUserDicAvatar avatar;
    avatar.setParam_avatar(user().ensureUserFolder() + "avatar.jpg");
    // There is no such file yet, so the same parameters fail here and succeed once the picture has
    // been written.
    EXPECT_EQ(run(UserAPI::Avatar, avatar).errCode, ResultCode::RequestFailed);
    QFile picture(user().ensureUserFolder() + "avatar.jpg");
    // The file stays open, so without flush() the bytes could still be in its buffer when the
    // upload reads it.
    ASSERT_TRUE(picture.open(QFile::WriteOnly) && picture.write("a picture") && picture.flush());
    ASSERT_TRUE(run(UserAPI::Avatar, avatar).isSuccess());
    // 44 is the number under which the service has entered the newcomer.
    EXPECT_EQ(accounts().users[44].pictures["avatar"], "a picture");

    RaUserDicAltPwd password;
    password.setParam_old_password("first password");
    password.setParam_new_password("second password");
    ASSERT_TRUE(run(UserAPI::AltPwd, password).isSuccess());

    relaunch();
    ASSERT_TRUE(user().isLoggedIn());
    EXPECT_EQ(foundationServices().loggedInUser(), 44);
    EXPECT_EQ(user().nick_name.display(), "克莱奥");
    EXPECT_EQ(user().birthday, 631152000);
    EXPECT_EQ(user().pic.display(), accounts().users[44].profile["pic"].toString());
    // Changed at the service alone, so the device can only learn it by asking for the user's data
    // again.
    accounts().users[44].profile["sex"] = 1;
    RaUser::updateCurrentUserInfo();
    settle();
    EXPECT_EQ(user().sex, 1);

    RaUser::logoutCurrentUser();
    relaunch();
    EXPECT_FALSE(user().isLoggedIn());
    EXPECT_EQ(RaUser::lastLoggedUserName(), "cleo@example.org");
    EXPECT_THAT(filesWith(keychainFolder.path(), "token+"), IsEmpty());
}

// Searches the home and the keychain folder for the token and the password after a session with
// the network log switched on. The searches that must find something show that those which find
// nothing have looked in the right places.
TEST_F(Account, KeepsItsTokenInTheKeychainAloneAndItsPasswordNowhere) {
    applyNetworkRules();
    RaNetWorkBenchmark::shared().enableLog(true);
    logIn();
    EXPECT_THAT(user().followings(), ElementsAre(Accounts::Ben));
    user().favourites().addFavourite({1001}, {});
    settle();
    RaCrantab::shared().doCrantabAt(RaCrantab::DidEnterBackground);
    settle();
    // Shows that the log has been written and holds the address of a request. Otherwise the search
    // for tokens in the next line would prove nothing.
    ASSERT_THAT(filesWith(Home::path(), "/favorites/create/"), ElementsAre("network.plist"));
    // The tokens contain a plus sign, which is %2B in an escaped address, hence the second search.
    EXPECT_THAT(filesWith(Home::path(), "token+") + filesWith(Home::path(), "token%"), IsEmpty());
    EXPECT_THAT(filesWith(keychainFolder.path(), "token+"), ElementsAre("keychain.plist"));
    EXPECT_THAT(filesWith(Home::path(), "secret-") + filesWith(keychainFolder.path(), "secret-"), IsEmpty());
    EXPECT_FALSE((credentials("anna").description() + user().description())
                     .contains(QRegularExpression("secret-|token\\+")));
}

TEST_F(Account, TellsWhyALogInFailed) {
    RaUserDicLogin parameters;
    parameters.setParam_user_name("anna@example.org");
    // The missing password is reported under the name of its field, before any request is sent.
    EXPECT_EQ(run(UserAPI::Login, parameters).detail, QVariantMap({{"password", "值为空"}}));
    EXPECT_EQ(run(UserAPI::Login, RaUserDicInfo()).message(), "input param must be [RaUserDicLogin] class");
    EXPECT_EQ(run(UserAPI::Friends, RaUserDicGraph()).errCode, ResultCode::RequestFailed);
    // None of the three attempts above has reached the service.
    EXPECT_THAT(service.calls(), IsEmpty());
    parameters.setParam_password("wrong");
    EXPECT_EQ(run(UserAPI::Login, parameters).message(), "密码错误");

    for (const auto &[trouble, code] :
         {std::pair<Trouble, int>(Trouble::ErrorPage, ResultCode::UnreadableReply),
          {Trouble::Cut, ResultCode::RequestFailed}}) {
        // A page of the wrong kind and a connection that breaks off are told apart by their codes:
        // the first did bring a reply, but not one that can be read.
        service.setTrouble(trouble);
        EXPECT_EQ(run(UserAPI::Login, parameters).errCode, code);
    }
    service.setTrouble(Trouble::None);
    service.serve("/raus/user", stand_in::refusal(401, "密码错误"));
    EXPECT_EQ(run(UserAPI::Login, parameters).message(), "密码错误");
    // A success that names the user but brings no token isn't a log-in.
    service.serve("/raus/user", stand_in::success(QVariantMap{{"ruid", 42}}));
    EXPECT_EQ(run(UserAPI::Login, parameters).errCode, ResultCode::UnreadableReply);
    // An account address without encryption is turned down with the program's own text.
    ServiceConfiguration::setValue("account.host", "http://in-the-clear.invalid");
    EXPECT_EQ(run(UserAPI::Login, parameters).message(), Bundle::text("account service not secure"));
    EXPECT_FALSE(user().isLoggedIn());
}

// When the service no longer knows the token, the user is logged out and asked once, however many
// requests were refused. Downloads the program started by itself go with the session, while those
// the user asked for stay.
TEST_F(Account, IsLoggedOutByTheServiceAndOffersALogIn) {
    int screens = 0;
    accountServices().popLoginController = [&] { ++screens; };
    logIn();
    auto &queue = DownloadQueue::sharedDownloadQueue();
    queue.addRequest(DownloadingMusicRequestInfo::create({}, "Automatic", {}, 1, {}),
                     DownloadPriority::Automatic);
    queue.addRequest(DownloadingMusicRequestInfo::create({}, "Own", {}, 2, {}), DownloadPriority::User);

    accounts().tokens.clear();
    // Two requests are refused for the same reason, yet only one question may come of it.
    RaUser::updateCurrentUserInfo();
    RaUser::updateCurrentUserInfo();
    settle();
    EXPECT_FALSE(user().isLoggedIn());
    ASSERT_EQ(questions.size(), 1);
    answer(true);
    EXPECT_EQ(screens, 1);
    EXPECT_FALSE(queue.requestInfoWithID("1"));
    EXPECT_TRUE(queue.requestInfoWithID("2"));
}

TEST_F(Account, IsNotReachedByRepliesToAnEarlierSession) {
    // The late replies are successes in the first round. In the second Anna's token is gone, so
    // her requests are refused, and that refusal mustn't log Ben out or raise a question.
    for (const bool isRefused : {false, true}) {
        logIn();
        // Ben's session is fetched from the service directly, so that he can be logged in below
        // while replies under /raus/ are held up.
        const QVariantMap ben = accounts().logIn(Accounts::Ben);
        if (isRefused)
            accounts().tokens.remove(user().access_token());
        service.setTrouble(Trouble::Slow, "/raus/");
        RaUser::updateCurrentUserInfo();
        RaUserDicAlter profile;
        profile.setParam_nick_name("Anna's");
        RaUserAPI::create(UserAPI::Alter)->runAPIWithParam(profile);
        RaUserAPI::create(UserAPI::Login)->runAPIWithParam(credentials("anna"));

        RaUser::logoutCurrentUser();
        ASSERT_TRUE(user().logIn(ben));
        service.setTrouble(Trouble::None, "/raus/");
        settle();
        EXPECT_EQ(user().ruid(), Accounts::Ben);
        EXPECT_EQ(user().nick_name.display(), "小本");
        EXPECT_THAT(questions, IsEmpty());
    }
}

TEST_F(Account, StaysLoggedOutAfterACancelledLogIn) {
    service.setTrouble(Trouble::Slow);
    const auto call = RaUserAPI::create(UserAPI::Login);
    call->runAPIWithParam(credentials("anna"), [](const RaUserDicResult &) { ADD_FAILURE(); });
    // Cancelling has to work on a request that the service already has, not just on one that is
    // still queued.
    ASSERT_TRUE(awaitCall("/raus/user"));
    call->cancel();
    service.setTrouble(Trouble::None);

    EXPECT_EQ(run(UserAPI::LoginWithQQ, RaUserDicGraph()).message(), "啊！QQ登录失败了！为什么呢？");
    const ThirdAuthorization weibo = {"sina", "old & good", "7", "app", 99.5};
    ThirdAuthorization cancelled = weibo;
    cancelled.cancelled = true;
    EXPECT_EQ(logInThrough(UserAPI::LoginWithSinaWeibo, {cancelled}).message(), "目测你取消了新浪微博登录");
    // An answer from Weibo arrives during a log-in with QQ. It has to be passed over, so that QQ's
    // own cancellation decides the result.
    EXPECT_EQ(logInThrough(UserAPI::LoginWithQQ, {weibo, {.app = "QQ", .cancelled = true}}).errCode,
              ResultCode::LogInCancelled);
    settle();
    EXPECT_FALSE(user().isLoggedIn());

    // The same answer comes twice, but may lead to one request only.
    ASSERT_TRUE(logInThrough(UserAPI::LoginWithSinaWeibo, {weibo, weibo}).isSuccess());
    ASSERT_EQ(service.calls("/third/").size(), 1);
    // The ampersand arrives whole, so it was escaped on the way. The 99.5 seconds are sent as 99,
    // without the fraction.
    EXPECT_EQ(service.calls("/third/")[0].query["access_token"], "old & good");
    EXPECT_EQ(service.calls("/third/")[0].query["expires_in"], "99");
    EXPECT_EQ(user().ruid(), Accounts::Anna);
}

TEST_F(Account, ShowsWhatStandsInForCensoredContent) {
    const QVariantMap censored = {{"ruid", "7"},
                                  {"nick_name", "Rude"},
                                  {"pic", "http://a/b"},
                                  {"nick_name_censored", 0},
                                  {"avatar_censored", 0}};
    // Goes through a dictionary twice, so the verdict of the censor has to survive being stored.
    // Otherwise the rude name would be back after reading it again.
    const auto other =
        RaModel::withDictionary<RaUserAbs>(RaModel::withDictionary<RaUserAbs>(censored).toDictionary());
    EXPECT_EQ(other.ruid(), 7);
    EXPECT_EQ(other.nick_name.display(), "Orvan用户");
    EXPECT_EQ(other.pic.display(), RaUserAbs::defaultAvatar);
    // Users see their own name even when others are shown a substitute.
    user().updateWithDictionary(censored);
    EXPECT_EQ(user().nick_name.display(), "Rude");

    RaUserAbs unjudged;
    // Without any verdict a picture counts as allowed, also after it has been stored and read.
    unjudged.pic.setDisplay("mine");
    EXPECT_EQ(RaModel::withDictionary<RaUserAbs>(unjudged.toDictionary()).pic.display(), "mine");

    ServiceConfiguration::setValue("account.reserved-user", "1");
    // The second 2 is dropped, which leaves 1, 2 and 3. Of these 1 is the reserved user and can't
    // be removed, so 1 and 3 remain and the count is 2.
    unjudged.addFollowings({1, 2, 2, 3});
    unjudged.removeFollowings({1, 2});
    EXPECT_THAT(unjudged.followings(), ElementsAre(1, 3));
    EXPECT_EQ(unjudged.followings_count, 2);
}

TEST(SensitiveWords, AreFoundInAnyCaseAndInsideOthers) {
    // Words stand one to a line, and blanks and carriage returns at their ends don't belong to
    // them. The empty rest after the last line mustn't become a word, since it would be found in
    // any text.
    const KeyWordFilter filter("abc \nxyz\r\n");
    EXPECT_TRUE(filter.hasSenseWords("123ABC") && filter.hasSenseWords("xyz"));
    EXPECT_FALSE(filter.hasSenseWords("ab c") || filter.hasSenseWords("") ||
                 KeyWordFilter().hasSenseWords("abc"));
}

TEST_F(Account, RequestsEscapeWhatTheyAreGiven) {
    // The query that is already there stays in front. In the added value & becomes %26, = becomes
    // %3D and # becomes %23, so that it can't be taken for another parameter or a fragment.
    EXPECT_EQ(RaUserRequest::withURLParamDic(QUrl("http://h/p?x=1"), {{"a", "b&c=#"}, {"n", 2}})
                  ->req()
                  .url.toEncoded(),
              "http://h/p?x=1&a=b%26c%3D%23&n=2");
    // The slash in the value becomes %2F and so doesn't open a new step of the path. The port :81
    // looks like a placeholder but has to stay.
    EXPECT_EQ(RaUserRequest::withRestfulURLFormat("http://h:81/:a/p/:n", {{"a", "b/c"}, {"n", 2}})
                  ->req()
                  .url.toEncoded(),
              "http://h:81/b%2Fc/p/2");
}

} // namespace
