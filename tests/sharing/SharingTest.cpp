/*
 * Drives the share sheet with simulated taps and checks what leaves the application by mail or
 * through a network's client. The fixture puts a shell script in the mail program's place, keeps
 * the addresses that get opened, counts the sheets that close and collects each outcome the
 * finishing notice reports. A test offers something through the shared screens, taps a target by
 * its name, then compares the script's arguments or the posted model with what was offered.
 * Outcomes may arrive after the tap, so tests that use the mail program run the loop until one is
 * there.
 */
#include "foundation/statistics/StatisticManager.h"
#include "foundation/storage/StorageRoots.h"
#include "library/records/MediaItem.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"
#include "platform/net/Reachability.h"
#include "screen-framework/NBaseFrameController.h"
#include "screen-framework/SharedScreens.h"
#include "sharing/JoinSharing.h"
#include "sharing/RaShareViewController.h"
#include "support/OpenedAddresses.h"
#include "support/PretendedMailer.h"
#include "support/Stage.h"

#include <QUrlQuery>
#include <gmock/gmock.h>

using namespace testing;

namespace {

class Sharing : public Test, protected Stage {
protected:
    explicit Sharing(Idiom idiom = Idiom::Pad) : Stage(idiom) {
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        joinSharing();
        show(make<NBaseFrameController>());
    }

    // Gives one entry per argument, because the script prints each on a line of its own. Empty
    // arguments drop out, and an argument with a line break inside would come back as two entries.
    QStringList mailsArguments() const {
        QFile mail(mailer.filePath("mail"));
        EXPECT_TRUE(mail.open(QFile::ReadOnly));
        return QString::fromUtf8(mail.readAll()).split(u'\n', Qt::SkipEmptyParts);
    }
    // The title holds an ampersand, an equals sign, a hash and a line break, which would add a
    // recipient or cut the text short if it were pasted unescaped into a mail address or header.
    // The optional anchor is the view a popover points at; without one the sheet stands by itself.
    void offerSong(const ViewPtr &anchor = {}) {
        OnlineMusicInfoModel song;
        song.song_name = "Rain &cc=eve@example.org\r\n#1";
        song.singer_name = "安娜";
        EXPECT_TRUE(sharedScreens().share({.origin = Share::Origin::Song,
                                           .song = std::make_shared<MediaItem>(song, false),
                                           .finished = {Unowned, [this] { ++closings; }},
                                           .anchor = anchor}));
        settle();
    }
    // Its icon, which stands over its name.
    void choose(ShareTarget target) {
        const auto name = hand.find(RaShare::nameOf(target));
        ASSERT_TRUE(name);
        // The tap lands 30 points above the middle of the name, on the icon, so the name has to be
        // visible for this to work.
        hand.tap(Hand::middleOf(*name) - QPointF(0, 30));
        settle();
    }

    // The script writes to a file named mail in its own folder. The redirection truncates it, so a
    // later run replaces the arguments of an earlier one.
    const PretendedMailer mailer{"printf '%s\\n' \"$@\" >$(dirname \"$0\")/mail"};
    OpenedAddresses opened;
    int closings = 0;
    QList<bool> outcomes;
    Observation finished =
        Notices::NotificationRaShareDidFinished.observe([this](bool taken) { outcomes.append(taken); });
};

TEST_F(Sharing, MailOpensTheMailProgramAndNothingElseIsOffered) {
    // Each round opens the sheet twice, once to send a mail and once to dismiss it with a tap
    // elsewhere. Two rounds therefore give four closings but two outcomes, as a dismissed sheet
    // reports none.
    for (const auto &anchor : {ViewPtr(), window->add<UIView>({800, 700, 44, 44})}) {
        offerSong(anchor);
        hand.save(anchor ? "share-popover" : "share");
        EXPECT_FALSE(hand.sees(RaShare::nameOf(ShareTarget::QZone)));
        choose(ShareTarget::Mail);
        offerSong(anchor);
        hand.tap({200, 100});
        settle();
        EXPECT_FALSE(hand.sees(Bundle::text("Share To")));
    }
    EXPECT_EQ(closings, 4);
    ASSERT_TRUE(RunLoop::runUntil([&] { return outcomes.size() == 2; }));
    EXPECT_THAT(outcomes, ElementsAre(true, true));
    // The line break in the title has become a single space, while the ampersand and the hash stay
    // as they are, since the subject travels as an argument of its own and not inside an address.
    EXPECT_THAT(mailsArguments().first(3),
                ElementsAre("--utf8", "--subject", "安娜 - Rain &cc=eve@example.org #1"));
    // The notice has to come before the read, for the counts are looked up in the stat file. Two
    // mails were sent, yet one event is expected there.
    Notices::DidEnterBackground.post();
    const auto counted = KeyedArchive::read(dataFolderPath() + "/stat").toList();
    ASSERT_EQ(counted.size(), 1);
    EXPECT_EQ(counted.first().value<StatisticEventPtr>()->dictionaryValue()["origin"], "email");

    // A popover points at a place in the window, and that place moves when the orientation
    // changes, so the sheet must close.
    offerSong(window->add<UIView>({800, 700, 44, 44}));
    Notices::NotificationOrientationStateChanged.post();
    settle();
    EXPECT_FALSE(hand.sees(Bundle::text("Share To"))) << "what it points at lies elsewhere";
}

TEST_F(Sharing, AMailBringsThePictureAndSaysWhenThereIsNoMailProgram) {
    const auto share = [&] {
        EXPECT_TRUE(sharedScreens().share({.origin = Share::Origin::Application,
                                           .content = "Try it",
                                           .snapView = make<UIView>({0, 0, 30, 20})}));
        settle();
        // Emptied after the sheet is up and before the target is chosen, so that the wait below
        // ends with this share's outcome and not with an earlier one.
        outcomes.clear();
        choose(ShareTarget::Mail);
        ASSERT_TRUE(RunLoop::runUntil([&] { return outcomes.size() == 1; }));
    };
    share();
    EXPECT_THAT(outcomes, ElementsAre(true));
    const QStringList arguments = mailsArguments();
    ASSERT_THAT(arguments, Contains("--attach"));
    // The attached picture is measured in pixels: a view of 30 by 20 points gives 60 by 40 at a
    // scale of 2.
    EXPECT_EQ(QImage(arguments.last()).size(), QSize(30, 20) * window->scale());
    // The picture is still on disk after the share, so the test removes it itself.
    QFile::remove(arguments.last());

    // A mail program that ends with an error gives a false outcome and a message. With no program
    // to be found, below, the mail goes out as an opened address instead, with the text in its
    // body item, and counts as a success.
    mailer.install("exit 3");
    share();
    EXPECT_THAT(outcomes, ElementsAre(false));
    EXPECT_TRUE(hand.sees("没有可用的邮件程序"));

    qputenv("PATH", ""); // as where xdg-utils are missing
    share();
    EXPECT_THAT(outcomes, ElementsAre(true));
    ASSERT_EQ(opened.size(), 1);
    EXPECT_EQ(QUrlQuery(opened.first()).queryItemValue("body", QUrl::FullyDecoded), "Try it");
}

TEST_F(Sharing, ANetworkWithAClientGetsTheShareAndItsCallback) {
    struct Client : ShareClient {
        void post(const RaShareModel &model, const Deferred<const QString &> &) override { posted = model; }
        bool openURL(const QUrl &) override { return true; }
        RaShareModel posted;
    };
    const auto client = std::make_shared<Client>();
    RaShare::shared().setClient(ShareTarget::SinaWeibo, client);
    // The same address is refused before the share and accepted after it. The client would say yes
    // both times, so the refusal doesn't come from the client.
    EXPECT_FALSE(sharedScreens().shareCallback(QUrl("wb://done")));
    EXPECT_TRUE(sharedScreens().share({.origin = Share::Origin::Application,
                                       .content = "Try it",
                                       .snapView = make<UIView>({0, 0, 30, 20})}));
    settle();
    choose(ShareTarget::SinaWeibo);
    EXPECT_EQ(client->posted.content, "Try it");
    EXPECT_EQ(client->posted.preview.size(), QSizeF(30, 20));
    EXPECT_TRUE(sharedScreens().shareCallback(QUrl("wb://done")));
}

TEST_F(Sharing, ALogInThroughANetworkFailsAtOnce) {
    QList<ThirdAuthorization> answers;
    const auto heard =
        Notices::thirdAuthSucceed.observe([&](const ThirdAuthorization &one) { answers.append(one); });
    accountServices().thirdLoginWithShareType(LogInNetwork::SinaWeibo);
    // The loop isn't run between the request and this check, so the answer has to arrive within
    // the call itself.
    ASSERT_EQ(answers.size(), 1);
    EXPECT_EQ(answers[0].app, "sina");
    EXPECT_EQ(answers[0].cancelled, false);
}

class SharingOnPhone : public Sharing {
protected:
    SharingOnPhone() : Sharing(Idiom::Phone) {}
};

TEST_F(SharingOnPhone, EveryTargetIsWithinReachOfTheHand) {
    struct Client : ShareClient {
        // An empty string means that nothing went wrong, which the test sees as a true outcome.
        void post(const RaShareModel &, const Deferred<const QString &> &finished) override { finished({}); }
    };
    // Hands a client to each value from 0 to MusicCircle, because a network without one isn't
    // offered, as QZone shows in the mail test. The sheet is then at its fullest on the narrow
    // screen, and the tap must still reach its target.
    for (int target = 0; target <= int(ShareTarget::MusicCircle); ++target)
        RaShare::shared().setClient(ShareTarget(target), std::make_shared<Client>());
    offerSong();
    hand.save("phone-share");
    choose(ShareTarget::TencentWeibo);
    EXPECT_THAT(outcomes, ElementsAre(true));
}

} // namespace
