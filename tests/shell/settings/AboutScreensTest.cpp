#include "foundation/network/NetworkRules.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/NewMarkers.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/net/HttpRules.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/controls/UITextView.h"
#include "screen-framework/SharedScreens.h"
#include "shell/settings/ClientUpdate.h"
#include "shell/settings/RecommendController.h"
#include "shell/settings/SettingsStage.h"
#include "stand-in/StandInService.h"
#include "support/TaggedSong.h"
#include "ui-kit/scrolling/ContentLoadState.h"

#include <QUrlQuery>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::SizeIs;

namespace {

using AboutWithoutAService = SettingsStage;

TEST_F(AboutWithoutAService, ShowsNoRowThatLeadsNowhere) {
    show(sharedScreens().about());
    hand.save("about-alone");
    EXPECT_TRUE(hand.sees("V1.2.7"));
    // No row at all is left without a service, since each would lead to it.
    EXPECT_FALSE(hand.find<UITableViewCell>());
    EXPECT_TRUE(isMarkerRead(NewMarker::About));
    // The look comes before each tap, so seven taps must show nothing and only the eighth may open
    // the parameters.
    for (int taps = 0; taps < 8; ++taps) {
        EXPECT_FALSE(hand.sees("General Parameter"));
        hand.tap({160, 120});
        hand.wait(100);
    }
    settle();
    EXPECT_TRUE(hand.sees("General Parameter"));
    tap("Ok");
    push(sharedScreens().feedback());
    EXPECT_TRUE(sees("no service set up"));
}

class AboutScreens : public SettingsStage {
protected:
    AboutScreens() {
        // Counts finished requests to the update path, failed ones too, so that awaitAnswer() can
        // tell when a check is over.
        httpRules().finished = [this](const HttpRequest &request, double, qint64) {
            answers += request.url.path() == "/u";
        };
        show(sharedScreens().about());
    }
    // The hook belongs to the shared rules and holds this fixture's address, so it must not
    // outlast the fixture.
    ~AboutScreens() override { httpRules().finished = nullptr; }

    void offer(const QByteArray &version, const QByteArray &link = "https://orvan.example/new") {
        service.serve("/u", stand_in::bytes("<orvan_update needupdate='1'><raupdateinfo ver='" + version +
                                            "'>更快\n更稳</raupdateinfo><updateurl url='" + link +
                                            "'/></orvan_update>"));
    }
    // The count is taken before asking, so an answer to an earlier check can't end the wait. The
    // ask must really lead to a request, or the wait fails.
    void awaitAnswer(const std::function<void()> &ask) {
        const int before = answers;
        ask();
        ASSERT_TRUE(RunLoop::runUntil([&] { return answers > before; }));
        settle();
    }
    void checkUnasked() {
        // One second more than a day ago, so that the daily limit doesn't hold the check back.
        changeSetting("LastCheckUpdateDate", RunLoop::date().addSecs(-86401));
        awaitAnswer([] { ClientUpdate::shared().checkClientUpdate(ClientUpdate::Occasion::LyricSearch); });
    }
    void checkByHand() {
        awaitAnswer([this] { hand.tap(Bundle::text("Check for Update")); });
    }
    // Hits the send button by its place on the screen, not by its text.
    void sendFeedback() { hand.tap({290, 42}); }

    StandInService service;
    int answers = 0;
};

// Of two elements with the same name the later one wins, so "old" is gone. The text of inner
// elements and of CDATA is joined to "a b<c>", while text outside is left out. Only a plain '1'
// asks for the update, not '01'.
TEST(ClientUpdateReply, IsReadWhereverItsElementsStand) {
    const auto info = ClientUpdateInfo::parse("<x:r>no<raupdateinfo ver='1'>old</raupdateinfo><raupdateinfo "
                                              "ver='2'>a <b>b</b><![CDATA[<c>]]></raupdateinfo>"
                                              "no<orvan_update needupdate='01'/></x:r>");
    ASSERT_TRUE(info);
    EXPECT_FALSE(info->needUpdate);
    EXPECT_EQ(info->newestVersion, "2");
    EXPECT_EQ(info->updateDescription, "a b<c>");
    // Neither a reply that breaks off nor one without the expected elements yields any
    // information.
    EXPECT_FALSE(ClientUpdateInfo::parse("<orvan_update needupdate='1'>"));
    EXPECT_FALSE(ClientUpdateInfo::parse("<html/>"));
}

TEST_F(AboutScreens, AVersionIsOfferedOnceAWeekAndANewOneAtOnce) {
    hand.save("about");
    offer("2.0");
    checkUnasked();
    hand.save("update");
    EXPECT_TRUE(hand.sees("发现新版本2.0"));
    tap("DecideLater");
    // The check itself is due again and is answered, but the same version was offered a moment
    // ago, so no prompt may appear.
    checkUnasked();
    EXPECT_FALSE(sees("Update"));
    // Eight days since the last prompt is more than the week, and the same version may be offered
    // again.
    changeSetting("LastPromptUpdateDate", RunLoop::date().addDays(-8));
    checkUnasked();
    tap("Update");
    EXPECT_THAT(opened, ElementsAre(QUrl("https://orvan.example/new")));

    // A new version is offered without waiting for the week to pass. Its link is no web address,
    // so the tap on Update must open nothing and the list keeps its single entry.
    offer("2.1", "file:///bin/sh");
    checkUnasked();
    tap("Update");
    EXPECT_THAT(opened, SizeIs(1));
    // A check by hand shows the version however short a time ago it was offered.
    checkByHand();
    EXPECT_TRUE(hand.sees("发现新版本2.1"));
}

TEST_F(AboutScreens, UnaskedChecksComeOnceADayAndStaySilent) {
    using enum ClientUpdate::Occasion;
    // The same failure is silent when nobody has asked and is reported when the user has.
    for (const auto trouble : {Trouble::Failing, Trouble::ErrorPage}) {
        service.setTrouble(trouble, "/u");
        checkUnasked();
        EXPECT_FALSE(sees("Update Check Failed"));
        checkByHand();
        EXPECT_TRUE(sees("Update Check Failed"));
        tap("Ok");
    }
    service.setTrouble(Trouble::None, "/u");
    checkUnasked();
    EXPECT_FALSE(sees("No_Update"));

    // Any request is refused and counted, so nothing reaches the service; a check was skipped if
    // none was begun. The hook refers to a local variable and has to be removed before the return.
    const auto isSkipped = [&](ClientUpdate::Occasion occasion) {
        int begun = 0;
        httpRules().refusal = [&](const HttpRequest &) { return QString::number(++begun); };
        ClientUpdate::shared().checkClientUpdate(occasion);
        settle();
        httpRules().refusal = nullptr;
        return begun == 0;
    };
    // 86000 seconds are less than the 86400 of a day, so it is too early for another check.
    changeSetting("LastCheckUpdateDate", RunLoop::date().addSecs(-86000));
    EXPECT_TRUE(isSkipped(LyricSearch));
    // A last check in the future, as after the clock was set back, must not block the checks until
    // that date.
    changeSetting("LastCheckUpdateDate", RunLoop::date().addDays(2));
    changeSetting("AutoDownloadLyric", "Off");
    EXPECT_FALSE(isSkipped(StartUp));
    // A check at the start is skipped only when lyrics and pictures are both off; a search for
    // lyrics still checks. The refused check before must not have used up the day, or this one
    // would be skipped too.
    changeSetting("AutoDownloadPicture", "Off");
    EXPECT_TRUE(isSkipped(StartUp));
    EXPECT_FALSE(isSkipped(LyricSearch));

    checkByHand();
    EXPECT_TRUE(sees("No_Update"));
    tap("Ok");
    // Without a network no request is finished, so checkByHand() would wait in vain; hence the
    // plain tap. The message differs from that of a failed answer.
    Reachability::pretend(NetworkStatus::NotReachable);
    tap("Check for Update");
    EXPECT_TRUE(sees("Client Update Failed"));
}

TEST_F(AboutScreens, FeedbackCountsAsSentOnlyWhenItWas) {
    applyNetworkRules();
    // Has the characters that part or escape fields in a form, a newline and letters beyond ASCII;
    // the comparison at the end shows that all arrive unchanged.
    const QString suggestion = "更多 a&v=1+1\n100%#";
    tap("Send Suggestions");
    // With an empty text nothing may be sent.
    sendFeedback();
    EXPECT_FALSE(sees("Feedback Sending"));
    hand.find<UITextView>()->setText(suggestion);
    hand.save("feedback");
    // True if the message of failure comes, is gone three seconds later and the user's text is
    // still there to be sent again.
    const auto failsAndKeepsTheText = [&] {
        sendFeedback();
        hand.wait(300);
        const bool failed = comesToSee("Feedback Sent Failed");
        hand.wait(3000);
        return failed && !sees("Feedback Sent Failed") && hand.sees(suggestion);
    };
    for (const auto trouble : {Trouble::Failing, Trouble::HangingUp}) {
        service.setTrouble(trouble);
        EXPECT_TRUE(failsAndKeepsTheText());
    }
    service.setTrouble(Trouble::None);
    // The service is well again, but on mobile data the Wi-Fi-only mode must keep the feedback
    // from being sent.
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    EXPECT_TRUE(failsAndKeepsTheText());
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);

    hand.find<UITextField>()->setText("12345");
    sendFeedback();
    hand.wait(300);
    ASSERT_TRUE(comesToSee("Feedback Sent OK"));
    settle();
    // After success the screen closes by itself, which leaves nothing to go back from.
    EXPECT_FALSE(stack()->canPopViewControllers());
    EXPECT_EQ(service.calls("/m.do").last().query["proposalContent"], suggestion);
    EXPECT_EQ(service.calls("/m.do").last().query["qqNum"], "12345");
}

TEST_F(AboutScreens, ContactsOpenOnTheDesktopAndRecommendationsAreShared) {
    tap("contact us");
    hand.save("contact");
    // Four taps open only three links: no program for the last one is known yet, so a message
    // comes instead.
    for (const auto *row : {"official weibo", "service mail", "business mail", "official wechat"})
        tap(row);
    EXPECT_TRUE(sees("no wechat"));
    ASSERT_THAT(opened, SizeIs(3));
    EXPECT_EQ(opened[0], QUrl(service.url("/maker")));
    EXPECT_EQ(opened[1].path(), "help@orvan.example");
    const auto mail = QUrlQuery(opened[1]).queryItemValue("body", QUrl::FullyDecoded);
    EXPECT_THAT(mail.toStdString(), testing::HasSubstr("Version: 1.2.7.2015"));
    EXPECT_THAT(mail.toStdString(), testing::HasSubstr("Market: linux\r\n"));
    EXPECT_TRUE(mail.contains("System: " + QSysInfo::prettyProductName() + "\r\n"));
    EXPECT_EQ(opened[2], QUrl("mailto:business@orvan.example"));
    // The message from the first tap has to be gone before its absence can mean anything below.
    hand.wait(3000);
    const QByteArray usersPrograms = qgetenv("XDG_DATA_HOME");
    // The cache names a program for the weixin scheme, which makes it look installed. The variable
    // holds for the whole process and is put back right after the tap.
    qputenv("XDG_DATA_HOME", home.path("programs").toUtf8());
    writeFile(home.path("programs/applications/mimeinfo.cache"), "x-scheme-handler/weixin=chat.desktop;\n");
    tap("official wechat");
    qputenv("XDG_DATA_HOME", usersPrograms);
    EXPECT_FALSE(sees("no wechat"));
    EXPECT_EQ(opened.last(), QUrl("weixin://"));
    goBack();

    QStringList shared;
    sharedScreens().share = [&](const Share &share) {
        // Keeps only what follows the first full stop, so the wording before it may change without
        // breaking the test.
        shared.append(share.content.section(u'。', 1));
        return true;
    };
    tap("recommend to friends");
    EXPECT_THAT(shared, ElementsAre("下载链接:" + service.url("/maker")));
}

TEST_F(AboutScreens, RecommendedApplicationsComeFromTheCacheWhenTheServiceFails) {
    // The first load fails with nothing in the cache, so the screen has to show the state without
    // a network.
    service.setTrouble(Trouble::Refusing, "/market-api");
    const auto screen = make<RecommendController>();
    push(screen);
    ASSERT_TRUE(RunLoop::runUntil(
        [&] { return contentLoadState(*screen->contentView()) == LoadState::NetworkDisabled; }));
    service.setTrouble(Trouble::None, "/market-api");
    // Coming back to the foreground makes the waiting screen load again; this success also fills
    // the cache.
    Notices::WillEnterForeground.post();
    ASSERT_TRUE(comesToSee("雨声"));
    settle();
    hand.save("applications");
    goBack();

    // A new screen has no list of its own, so while the service fails the entry can come only from
    // the cache.
    service.setTrouble(Trouble::Failing, "/market-api");
    push(make<RecommendController>());
    tap("节拍 & 调音");
    EXPECT_THAT(opened, ElementsAre(QUrl(service.url("/maker"))));
    const auto isTheTap = [](const stand_in::Call &call) {
        return call.query["adname"] == "节拍 & 调音" && call.query["adid"] == "101" &&
               call.query["order"] == "1";
    };
    // The report of the tap is sent on its own and may arrive after the link has opened, so it is
    // awaited.
    EXPECT_TRUE(RunLoop::runUntil([&] { return std::ranges::any_of(service.calls("/iostj"), isTheTap); }));
}

} // namespace
