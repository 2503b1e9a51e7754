/*
 * Starts the app again and again on the same temporary phone or pad and watches how long the
 * splash and its sound hold back the list that was played last. The tests of a start call
 * prepare() first, which leaves a song to come back to and a fetched splash on disk; launch() then
 * begins a new run and quit() ends it. Playing means here that the splash sounds, while Prepared
 * with "B" means that the last list is back in the player. Two further tests do without a launch:
 * they check which days an item counts for, and which files the cache folder holds after an
 * answer.
 */
#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/GuideFlags.h"
#include "foundation/settings/RaSetting.h"
#include "online/OnlineNotices.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/AppFixture.h"
#include "shell/app/SplashController.h"
#include "shell/app/SplashService.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"
#include "support/Reader.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

class Splash : public AppFixture {
protected:
    using enum PlaybackStatus;

    // An earlier run of the phone has shown its guide, played "B" and fetched the splash.
    void prepare() {
        // Lives no longer than this call, so the launches that follow show what has been fetched
        // here.
        StandInService service;
        deviceFacts().isPad = false;
        markGuideAsSeen(GuideFlag::SideBar);
        // The returned guide is dropped. Asking for it is enough for the next launch to come up
        // without it.
        ASSERT_TRUE(PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun));
        launchAndReadSongs(Idiom::Phone);
        play(1);
        // Both have to hold before the sound is overwritten below: a download that still ran could
        // write its own file over the silence.
        ASSERT_TRUE(until([] {
            return SplashController::willPlaySplashAudio() && !SplashService::shared().isDownloading();
        }));
        writeSilence(SplashController::splashAudioFilePath(), 300); // the engine's time can't be turned
        quit();
    }
    // Asks the whole stack and not just its top, so a splash that lies under a pushed screen still
    // counts as shown.
    static bool isShown() {
        return ControllerUtility::navigationController()->hasViewController<SplashController>();
    }
    static constexpr QPointF ShareButton{288, 39}, MuteButton{288, 93}, Picture{160, 250};
};

TEST_F(Splash, KnowsItsDays) {
    const ManualClock clock(QDateTime(QDate(2015, 2, 2), QTime(9, 0)));
    // isCurrent asks whether today is among the days, isAhead whether today or a later day is.
    // With the clock on 2 February, 20150203-20150205 is ahead but not current, and in a list with
    // semicolons one fitting entry is enough. A range written backwards is not turned round:
    // 20150210-20150201 would then hold today, yet both answers are no. If it names today as its
    // end, both are yes. Three dates in one range, a word or nothing at all count for no day.
    const struct {
        const char *days;
        bool isCurrent, isAhead;
    } cases[] = {
        {"20150202", true, true},
        {"20150201-20150203", true, true},
        {"20150203-20150205", false, true},
        {"20150101-20150201", false, false},
        {"20150101;20150202", true, true},
        {"20150210-20150201", false, false},
        {"20150210-20150202", true, true},
        {"20150201-20150202-20150203", false, false},
        {"soon", false, false},
        {"", false, false},
    };
    for (const auto &[days, isCurrent, isAhead] : cases) {
        SplashItemModel item;
        item.date = days;
        EXPECT_EQ(SplashCache::isCurrent(item), isCurrent) << days;
        EXPECT_EQ(SplashCache::isStillAhead(item), isAhead) << days;
    }
}

TEST_F(Splash, KeepsItsCacheWhateverTheServiceSends) {
    StandInService service;
    // Answers with a picture under whatever name is asked for, except for the page, which sends
    // HTML where a picture is expected.
    service.serve("/splash/", [](stand_in::Call &call) {
        const QByteArray picture = stand_in::encoded(stand_in::cover(1, {32, 48}));
        const bool isPage = call.path.endsWith("/page");
        return stand_in::Answer{.body = isPage ? "<html>Welcome to our hotel</html>" : picture.toStdString()};
    });
    // The body tells no length and never ends, so isDownloading() can turn false only when the
    // download is given up.
    service.serve("/splash/endless", {.length = false, .endless = "picture"});
    // Posts a list as if the service had answered with it, waits for the downloads to end and
    // returns the names in the cache folder. QDir sorts them, so the order in which the downloads
    // finish doesn't matter.
    const auto answer = [&](const QStringList &names, int version) {
        SplashAnswer list{.data = {}, .version = version};
        for (const QString &name : names)
            list.data.append({"20150101-20991231", {}, service.url("/splash/" + name), {}, {}, {}});
        auto &splashes = SplashService::shared();
        Notices::OMMessage_GetSplash.post(list);
        EXPECT_TRUE(RunLoop::runUntil([&] { return !splashes.isDownloading(); }));
        return QDir(SplashCache::folder()).entryList(QDir::Files).join(u' ');
    };
    // The page and the endless body leave no file, and the escaped ../../x ends up inside the
    // folder as x. A file named splashinfo is there under version 2 as well, which doesn't list
    // it.
    EXPECT_EQ(
        answer({"1", "2", "3", "4", "5", "6", "7", "8", "page", "splashinfo", "..%2F..%2Fx", "endless"}, 1),
        "1 2 3 4 5 6 7 8 splashinfo x");
    // The list keeps its twelve entries, also those whose file was turned down.
    EXPECT_EQ(SplashCache::items().size(), 12);
    // An answer with the version already known changes nothing, even if it is empty. A new version
    // replaces the list, and the files of the old one go.
    EXPECT_EQ(answer({}, 1), "1 2 3 4 5 6 7 8 splashinfo x");
    EXPECT_EQ(answer({"9"}, 2), "9 splashinfo");

    QFile::remove(SplashController::splashPictureFilePath());
    SplashService::shared().getOneSplashItemToDownload();
    // The path is null while there is no picture, so this waits until the removed one has been
    // fetched again.
    EXPECT_TRUE(RunLoop::runUntil([] { return !SplashController::splashPictureFilePath().isNull(); }));
}

TEST_F(Splash, HoldsTheLastListBackOnlyWhileItSounds) {
    prepare();
    // A pad has no splash to wait for and prepares the last list right away.
    launch(Idiom::Pad);
    EXPECT_TRUE(reaches(Prepared, "B"));
    quit();

    launch(Idiom::Phone);
    ASSERT_TRUE(until([] { return player().playbackStatus() == Playing; }));
    // The sound goes through the same player as the songs; its id of -1 tells it from a song of
    // the library.
    EXPECT_EQ(player().currentMediaItem()->songId(), -1);
    hand->wait(5000);
    hand->save("splash");
    EXPECT_TRUE(isShown());
    quit(); // in the middle of it

    // The run that was cut short has not used the splash up: it sounds again. Pausing it brings
    // the list back.
    launch(Idiom::Phone);
    ASSERT_TRUE(until([] { return player().playbackStatus() == Playing; }));
    player().pause();
    EXPECT_TRUE(reaches(Prepared, "B"));
    // The splash must not leave a repeat mode of its own behind in the shared player.
    EXPECT_EQ(static_cast<int>(player().repeatMode()), RaSetting::currentSettings().repeatMode());
    settle();
    EXPECT_FALSE(isShown());
    quit();

    launch(Idiom::Phone);
    ASSERT_TRUE(until([] { return player().playbackStatus() == Playing; }));
    Reader(window(), *hand).press("关闭");
    EXPECT_FALSE(player().isPlaying()); // it takes its sound along
    EXPECT_TRUE(reaches(Prepared, "B"));
}

TEST_F(Splash, ASoundThatCantBePlayedHoldsNothingBack) {
    prepare();
    // Has to come after prepare(), which writes a playable file to the same path.
    writeFile(SplashController::splashAudioFilePath(), "<html>Welcome to our hotel</html>");
    launch(Idiom::Phone);
    EXPECT_TRUE(reaches(Prepared, "B"));
    settle();
    EXPECT_FALSE(hand->find<RaToast>());
    // The picture still gets its time on the screen, though the sound failed without a word to the
    // user.
    EXPECT_TRUE(isShown());
    hand->wait(3000);
    EXPECT_FALSE(isShown());
}

TEST_F(Splash, StaysMutedAndClosesItselfAlone) {
    prepare();
    launch(Idiom::Phone);
    ASSERT_TRUE(until([] { return player().playbackStatus() == Playing; }));
    hand->tap(MuteButton);
    // Muting frees the player at once, while the picture stays.
    EXPECT_TRUE(reaches(Prepared, "B"));
    settle();
    EXPECT_TRUE(isShown());
    hand->key(Qt::Key_Escape);
    settle();
    EXPECT_FALSE(isShown());
    quit();

    // Nobody taps the button in this run: the list is back because the mute has been remembered.
    launch(Idiom::Phone);
    EXPECT_TRUE(reaches(Prepared, "B"));
    const auto stack = ControllerUtility::navigationController();
    const auto post = make<NRaBaseViewController>();
    // The splash now lies under another screen when its time is up. It has to take itself out of
    // the stack; popping the top one would remove the post.
    stack->topViewController()->push(post);
    hand->wait(4000);
    EXPECT_FALSE(isShown());
    EXPECT_EQ(stack->topViewController(), post);
}

TEST_F(Splash, WaitsWhileItIsShared) {
    prepare();
    changeSetting("SplashAudioMute", "On");
    launch(Idiom::Phone);
    std::optional<Share> shared;
    // Keeps what is to be shared and returns true. The sharing then stays open until the test
    // calls finished().
    sharedScreens().share = [&](const Share &share) { return (shared = share).has_value(); };
    hand->tap(ShareButton);
    ASSERT_TRUE(shared);
    EXPECT_EQ(shared->content, "好音乐，陪你每一天");
    // Neither a tap on the picture nor five seconds close the splash during the sharing, though
    // three or four are enough elsewhere.
    hand->tap(Picture);
    hand->wait(5000);
    EXPECT_TRUE(isShown());
    // The optional is emptied before finished() runs, and the Share itself goes with the end of
    // this statement.
    std::exchange(shared, {})->finished();
    hand->wait(1500);
    EXPECT_FALSE(isShown());
}

} // namespace
