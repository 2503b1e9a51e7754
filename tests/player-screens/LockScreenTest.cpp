/*
 * Looks at what the player shows outside its own window: the desktop's media panel, the picture
 * for the lock screen, and notices. The fixture writes a lyric file for the first song, plays it
 * and keeps the handler for screen events, so that tests can blank, lock and unlock at will. The
 * sung line goes into the album field of the panel, into the picture, or into a notice, depending
 * on the settings, the screen and the window. NoticeBoard plays the desktop's part on the session
 * bus and remembers which notices stand.
 */
#include "SmallLibrary.h"
#include "foundation/device/DeviceState.h"
#include "foundation/storage/SettingsDictionary.h"
#include "lyrics/LyricNotices.h"
#include "playback/desktop/DesktopControls.h"
#include "playback/desktop/NowPlayingInfo.h"
#include "player-screens/lock-screen/JoinLockScreen.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"
#include "support/DesktopPanel.h"

#include <QDBusVirtualObject>

namespace {

// The desktop's service for notices, with those that it shows.
class NoticeBoard : public QDBusVirtualObject {
public:
    NoticeBoard() {
        // The object is there before the name is taken, so whoever finds the service can already
        // call it.
        bus_.registerVirtualObject("/org/freedesktop/Notifications", this);
        bus_.registerService("org.freedesktop.Notifications");
    }
    ~NoticeBoard() override { bus_.unregisterObject("/org/freedesktop/Notifications"); }

    QString introspect(const QString &) const override { return {}; }
    // In a Notify call argument 1 is the number of the notice to replace, or 0 for a new one, and
    // argument 3 is its headline. Any other call is taken as a closing, with the number first.
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &connection) override {
        ++calls;
        const auto arguments = message.arguments();
        if (message.member() != "Notify") {
            shown_.remove(arguments[0].toUInt());
            return connection.send(message.createReply());
        }
        // Calls are counted before this, so new numbers begin at 1 and never collide with the 0
        // that means none.
        const quint32 number = arguments[1].toUInt() ? arguments[1].toUInt() : calls;
        shown_[number] = arguments[3].toString();
        return connection.send(message.createReply(number));
    }
    // After all that is on its way, there and back.
    QStringList shown() {
        const auto program = QDBusConnection::sessionBus();
        // A call that waits for its reply shows that what went out earlier on the same connection
        // has reached the bus. Going back and forth between both ends also carries the board's
        // replies to the program, and whatever the program sends in answer to them.
        for (const auto &end : {program, bus_, bus_, program, program, bus_}) {
            end.call(
                QDBusMessage::createMethodCall("org.freedesktop.DBus", "/", "org.freedesktop.DBus", "GetId"));
            QCoreApplication::processEvents();
        }
        return shown_.values();
    }

    quint32 calls = 0;

private:
    // A connection of its own, so that the board is a second party on the bus and not the program
    // talking to itself.
    QDBusConnection bus_ = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "notice board");
    QMap<quint32, QString> shown_;
};

class OutsideTheWindow : public SmallLibrary {
protected:
    using ScreenEvent = DeviceFacts::ScreenEvent;

    OutsideTheWindow() {
        // Keeps the handler in place of watching a real screen. This has to be set before
        // startDeviceState(), or the tests would have no handler to call.
        deviceFacts().watchScreen = [this](const DeviceFacts::ScreenHandler &handler) {
            screen = handler;
            return Observation();
        };
        DeviceState::shared().startDeviceState();
        joinLockScreen();
        // Lines begin at 30, 60 and 150 seconds. The empty one at 90 ends the second line without
        // starting another. The file has to be there before loadLyric().
        writeFile(Home::documents() + "/Morning.lrc",
                  "[00:30]The sun is up\n[01:00]And so are we\n[01:30]\n[02:30]Good night\n");
        play(0);
        info().setLockedScreenImage(UIImage::named("LockScreen.jpg"));
        info().loadLyric(songs[0]);
        RunLoop::settle();
    }
    static LockedScreenInfo &info() { return LockedScreenInfo::sharedInstance(); }
    // The wait gives the shown information time to follow the new place in the song.
    void goTo(int seconds) {
        seek(seconds);
        hand.wait(300);
    }
    QString shown(const char *key) { return panel.song()[key].toString(); }
    QImage picture() { return QImage(QUrl(shown("mpris:artUrl")).toLocalFile()); }
    // The showing is started anew each time, so a setting that was changed in between takes
    // effect.
    void minimise() {
        window->surface().showMinimized();
        info().startShowBackgroundStateLyicOnHomeScreen();
    }

    DeviceFacts::ScreenHandler screen;
    const DesktopPanel panel{};
    // Built before the fixture's constructor body runs, so the panel already hears of the first
    // play(0).
    const DesktopControls controls{player()};
};

TEST_F(OutsideTheWindow, ThePanelShowsTheSungLineOfTheCurrentSongOnly) {
    hand.wait(300);
    EXPECT_EQ(shown("xesam:album"), "Days");
    goTo(30);
    EXPECT_EQ(shown("xesam:title"), "Morning");
    EXPECT_EQ(shown("xesam:album"), "The sun is up");
    changeSetting("SettingShowLockedScreenLyric", "Off");
    hand.wait(300);
    EXPECT_EQ(shown("xesam:album"), "Days");
    changeSetting("SettingShowLockedScreenLyric", "On");
    hand.wait(300);
    // A later search that finds nothing must not wipe out the lyric that is already loaded.
    Notices::NotificationLyricNotify.post({songs[0], LyricAction::NothingFound});
    hand.wait(300);
    EXPECT_EQ(shown("xesam:title"), "Morning");
    EXPECT_EQ(shown("xesam:album"), "The sun is up");
    EXPECT_FALSE(picture().isNull());
    player().pause();
    await(0, PlaybackStatus::Paused);
    EXPECT_EQ(shown("xesam:album"), "Days");

    play(1);
    // The lyric of the song before comes in while songs[1] plays. At 30 seconds it would have a
    // line, but the album has to stay.
    info().loadLyric(songs[0]); // late
    RunLoop::settle();
    goTo(30);
    EXPECT_EQ(shown("xesam:album"), "Days");
    EXPECT_EQ(shown("mpris:artUrl"), "");
    NowPlayingInfo::resetLockScreenInfo();
    EXPECT_EQ(shown("xesam:title"), "");
}

TEST_F(OutsideTheWindow, TheLockScreensPictureHasTheLinesWhileItIsLit) {
    const auto plain = picture();
    goTo(30);
    for (const char *setting : {"Off", "On"}) {
        changeSetting("SettingShowLockedScreenLyric", setting);
        // Nobody sees a dark screen, so no lines are drawn while it is blanked. They are due as
        // soon as it is lit, without a wait, and only if the setting is on.
        screen(ScreenEvent::Blanked, true);
        screen(ScreenEvent::Locked, true);
        hand.wait(600);
        EXPECT_EQ(picture(), plain);
        EXPECT_EQ(shown("xesam:album"), "Days");
        screen(ScreenEvent::Blanked, false);
        EXPECT_EQ(picture() != plain, setting == QString("On"));
    }
    if (const auto folder = qEnvironmentVariable("ORVAN_PICTURES"); !folder.isEmpty())
        picture().save(folder + "/lock-screen.png");
    // The address stays the same for as long as the line does, so no new picture is made in those
    // 900 ms. The line at 60 seconds brings a new address, by which the panel can tell that the
    // picture has changed.
    const auto first = shown("mpris:artUrl");
    hand.wait(900);
    EXPECT_EQ(shown("mpris:artUrl"), first);
    goTo(60);
    EXPECT_NE(shown("mpris:artUrl"), first);

    // With the lock gone the line moves back from the picture to the album field.
    screen(ScreenEvent::Locked, false);
    hand.wait(300);
    EXPECT_EQ(picture(), plain);
    EXPECT_EQ(shown("xesam:album"), "And so are we");
}

TEST_F(OutsideTheWindow, EachLineIsOneNoticeWhileTheWindowIsAway) {
    NoticeBoard board;
    minimise();
    // The setting is not on yet, so a minimised window alone brings no notice.
    goTo(30);
    EXPECT_THAT(board.shown(), testing::IsEmpty());

    changeSetting("SettingShowScreenLyricWhenAppInBackground", "On");
    minimise();
    hand.wait(900);
    EXPECT_EQ(board.shown(), QStringList("The sun is up"));
    goTo(60);
    EXPECT_EQ(board.shown(), QStringList("And so are we"));
    // 110 lies between the empty line at 90 and the next at 150, so the standing notice is taken
    // away.
    goTo(110);
    hand.wait(900);
    EXPECT_THAT(board.shown(), testing::IsEmpty());
    // Two lines and one closing. The second line has replaced the first under its number, and
    // waiting within a line has sent nothing again.
    EXPECT_EQ(board.calls, 3U);

    goTo(150);
    EXPECT_EQ(board.shown(), QStringList("Good night"));
    // Coming back to the window also clears a line that is still standing.
    info().stopShowBackgroundStateLyicOnHomeScreen();
    EXPECT_THAT(board.shown(), testing::IsEmpty());
}

TEST_F(OutsideTheWindow, TheNoticeOfTheNextSongAlwaysGoesAgain) {
    NoticeBoard board;
    changeSetting("SettingShowChangeAudioTipWhenAppInBackground", "On");
    changeSetting("SettingShowScreenLyricWhenAppInBackground", "On");
    // The window is still open here, so this text must not turn up in the list below.
    info().whenAppInBackgroundShowPlayingMusic("The window is there");
    minimise();
    player().playNextByForce(false);
    await(1, PlaybackStatus::Playing);
    minimise();
    EXPECT_EQ(board.shown(), QStringList("切换到《清晨的海 - 林小雨》"));
    // Nobody closes this notice by hand: it has to go by itself in a little over three seconds,
    // although the lyric setting is on as well.
    hand.wait(3200);
    EXPECT_THAT(board.shown(), testing::IsEmpty());
}

} // namespace
