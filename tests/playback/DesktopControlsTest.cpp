/*
 * Steers a player through the desktop's media interface, MPRIS, and checks that the desktop sees
 * what the player does. Orders go from the panel through the controls to the player and on to a
 * fake engine; the properties read back from the panel show the way in the other direction. After
 * an order, settle() lets the news arrive before anything is compared, and prepare() lets an
 * awaited song start.
 */
#include "playback/desktop/DesktopControls.h"
#include "PlayerFixture.h"
#include "playback/desktop/NowPlayingInfo.h"
#include "support/DesktopPanel.h"
#include "support/SleepyDesktop.h"
#include "support/SongWithCover.h"

#include <QDBusObjectPath>

using namespace std::chrono_literals;

namespace {

class OnTheDesktop : public PlayerFixture {
protected:
    const DesktopPanel panel{};
    // Built on the fixture's player and destroyed before it, since members of a derived class go
    // before its base.
    const DesktopControls controls{player};
};

TEST_F(OnTheDesktop, ASongIsSeenAndSteered) {
    playAll(RepeatMode::Once);
    // The engine counts in milliseconds and MPRIS in microseconds, so 5000 is seen as 5'000'000
    // below.
    engine->position = 5000;
    EXPECT_EQ(panel.song()["xesam:title"], "a");
    EXPECT_EQ(panel.song()["xesam:artist"], QStringList("Anna"));
    EXPECT_EQ(panel.property("PlaybackStatus"), "Playing");
    EXPECT_EQ(panel.property("Position"), 5'000'000);
    EXPECT_EQ(panel.property("CanRaise", "org.mpris.MediaPlayer2"), false) << "there is no window";

    panel.order("Pause");
    settle();
    EXPECT_EQ(panel.property("PlaybackStatus"), "Paused");
    panel.order("Pause"); // once more does no harm
    panel.order("Play");
    panel.order("Play");
    settle();
    EXPECT_EQ(panel.property("PlaybackStatus"), "Playing");
    for (const char *state : {"Paused", "Playing"}) {
        panel.order("PlayPause");
        settle();
        EXPECT_EQ(panel.property("PlaybackStatus"), state);
    }
    panel.order("SetPosition", {panel.song()["mpris:trackid"], 60'000'000LL});
    // The repeated Pause and Play add no entry. The 60'000'000 microseconds of SetPosition reach
    // the engine as 60000 milliseconds.
    EXPECT_THAT(commands(), testing::ElementsAre("pause", "resume", "pause", "resume", "seek 60000"));

    QImage cover(8, 8, QImage::Format_RGB32);
    cover.fill(Qt::red);
    NowPlayingInfo::setLockScreenInfoWithImage(cover);
    const auto hasPicture = [&] { return panel.song().contains("mpris:artUrl"); };
    EXPECT_TRUE(hasPicture());
    player.playMediaItem(a); // once more
    prepare();
    EXPECT_TRUE(hasPicture());
    panel.order("Next");
    prepare();
    EXPECT_EQ(panel.song()["xesam:title"], "b");
    // The picture was set for a, so it outlasts a second start of a but must not be shown with b.
    EXPECT_FALSE(hasPicture());
    panel.order("Previous");
    prepare();
    EXPECT_EQ(panel.song()["xesam:title"], "a");

    ASSERT_TRUE(QImage(800, 400, QImage::Format_RGB32).save(home.path("cover.png")));
    player.playMediaItem(songWithCover({.title = "Covered"}, contentsOf(home.path("cover.png"))));
    prepare();
    const QImage shown(QUrl(panel.song()["mpris:artUrl"].toString()).toLocalFile());
    // The longer side is brought down to 512 and the shape is kept: 400 * 512 / 800 = 256.
    EXPECT_EQ(shown.size(), QSize(512, 256));
}

TEST_F(OnTheDesktop, APauseDuringAnInterruptionHolds) {
    playAll();
    AudioSession::sharedInstance().reportInterruption({.begins = true});
    settle();
    panel.order("Pause");
    // The end of an interruption must not resume a song that the user paused in the meantime.
    AudioSession::sharedInstance().reportInterruption({.begins = false});
    settle();
    EXPECT_EQ(panel.property("PlaybackStatus"), "Paused");
}

TEST_F(OnTheDesktop, ASongThatIsStillAwaitedIsSteeredToo) {
    playAll();
    player.playNext();
    // Without prepare() the next song is still being opened when the orders come.
    settle();
    for (const auto &[order, state] : {std::pair("Pause", "Paused"), std::pair("Play", "Playing")}) {
        panel.order(order);
        settle();
        EXPECT_EQ(panel.property("PlaybackStatus"), state);
    }
}

TEST_F(OnTheDesktop, TheEndOfTheListIsSeen) {
    playAll(RepeatMode::Once);
    for (const char *state : {"Playing", "Playing", "Stopped"}) {
        engine->ends();
        settle();
        // After the last song the player is idle and opens nothing, so there is nothing to
        // prepare.
        if (player.playbackStatus() != PlaybackStatus::Idle)
            prepare();
        clock.advance(500ms);
        EXPECT_EQ(panel.property("PlaybackStatus"), state);
    }
    player.playMediaItem(a);
    prepare();
    engine->fails(RaKErrNotSupported);
    settle();
    // MPRIS knows just Playing, Paused and Stopped, so a failed song has to appear as stopped.
    EXPECT_EQ(panel.property("PlaybackStatus"), "Stopped");
}

TEST_F(OnTheDesktop, TheMachineStaysAwakeWhileMusicPlays) {
    SleepyDesktop desktop("org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit");
    const auto lastWord = [&] {
        settle();
        return desktop.told.empty() ? "" : desktop.told.back();
    };
    // The words come from another service over D-Bus, so they are waited for and not compared at
    // once.
    const auto comes = [&](const char *word) {
        return RunLoop::runUntil([&] { return lastWord() == word; });
    };
    playAll(RepeatMode::Once);
    EXPECT_TRUE(comes("Inhibit Orvan"));
    player.pause();
    EXPECT_TRUE(comes("UnInhibit 41"));
    player.play();
    EXPECT_TRUE(comes("Inhibit Orvan"));
    for (int song = 0; song < 3; ++song) {
        // The three are Inhibit, UnInhibit and Inhibit from above; a fourth would mean that the
        // machine was allowed to sleep between two songs.
        EXPECT_EQ(desktop.told.size(), 3) << song; // also between songs
        engine->ends();
        settle();
        if (player.playbackStatus() != PlaybackStatus::Idle)
            prepare();
    }
    // A release names the number of the grant that it ends, 41 for the first and 42 for the
    // second.
    EXPECT_TRUE(comes("UnInhibit 42"));
}

} // namespace
