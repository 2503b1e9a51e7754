/*
 * Sizes the application's window and turns headset commands and media keys into calls on the music
 * player. Media keys are translated in mediaKeyPressed() and join the headset's commands in
 * remoteControlReceived(), so both follow the same rules. Seeking runs on seekTimer_: a begin
 * command starts it, and an end command, a change of song, either end of the song or a starting
 * video cancels it.
 */
#include "shell/app/AppWindow.h"

#include "foundation/application/RaPlayRing.h"
#include "platform/core/Bundle.h"
#include "playback/device/PeripheralsOfDevice.h"
#include "playback/player/AuMusicPlayer.h"
#include "video/VideoNotices.h"

#include <QScreen>
#include <QWidget>

namespace {

constexpr double SeekStepSeconds = 6;
constexpr double PhoneZoom = 1.25;        // a phone is held nearer than a monitor stands
constexpr double MostOfTheDesktop = 0.92; // leaves room for the title bar

void ringInHeadset(const char *name, const char *type) {
    if (AppWindow::HeadsetSounds.isStoredAsOn() && PeripheralsOfDevice::shared().isHeadsetPlugged())
        RaPlayRing::playWithName(QString::fromLatin1(name), QString::fromLatin1(type));
}

} // namespace

void AppWindow::init() {
    UIWindow::init();
    const QSizeF points = bounds().size();
    // Only an upright frame is enlarged, and the result shrinks in proportion where the desktop is
    // too small. A frame of 320 by 568 wants 400 by 710; where the room is 1200 by 600, it becomes
    // 338 by 600.
    const QSizeF wanted = points * (points.width() < points.height() ? PhoneZoom : 1);
    const QSizeF room = QSizeF(surface().screen()->availableSize()) * MostOfTheDesktop;
    setShorterSide(static_cast<int>(std::min(points.width(), points.height())));
    surface().resize(wanted.scaled(wanted.boundedTo(room), Qt::KeepAspectRatio).toSize());
    surface().setWindowTitle(Bundle::text(QStringLiteral("Application Name")));

    video_ = Notices::MVPlayerStatusChangedNotification.observe([this](bool isPlaying) {
        isMVPlayerIsPlaying_ = isPlaying;
        if (isPlaying)
            seekTimer_.cancel(); // the command that ends it would not be heard
    });
}

void AppWindow::mediaKeyPressed(NowPlaying::Command key) {
    using Key = NowPlaying::Command;
    constexpr std::pair<Key, RemoteCommand> Commands[] = {
        {Key::Play, Play}, {Key::Pause, Pause},    {Key::PlayOrPause, TogglePlayPause},
        {Key::Stop, Stop}, {Key::Next, NextTrack}, {Key::Previous, PreviousTrack},
    };
    for (const auto &[known, command] : Commands)
        if (known == key)
            remoteControlReceived(command);
}

void AppWindow::remoteControlReceived(int command) {
    if (isMVPlayerIsPlaying_)
        return;
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const bool isPlaying = player.isPlaying();
    switch (command) {
    case Play:
    case Pause:
        // True when the player is already in the wished state: Play while playing does nothing,
        // and Pause while paused only repeats pause(). Otherwise the command means a change and
        // falls through to the toggle, which rings.
        if (isPlaying == (command == Play)) {
            if (command == Pause)
                player.pause(); // what an interruption holds back stays so when that ends
            break;
        }
        [[fallthrough]];
    case TogglePlayPause:
        ringInHeadset("ringWhenPlay", "wav");
        isPlaying ? player.pause() : player.play();
        break;
    case Stop:
        player.pause();
        break;
    case NextTrack:
        ringInHeadset("ringWhenNext", "caf");
        player.playNext();
        break;
    case PreviousTrack:
        ringInHeadset("ringWhenUp", "mp3");
        player.playPrevious();
        break;
    case BeginSeekingBackward:
        beginSeeking(-SeekStepSeconds);
        break;
    case BeginSeekingForward:
        beginSeeking(SeekStepSeconds);
        break;
    case EndSeekingBackward:
    case EndSeekingForward:
        seekTimer_.cancel();
        break;
    }
}

void AppWindow::beginSeeking(double step) {
    const auto currentSong = [] { return AuMusicPlayer::sharedMusicPlayer().currentMediaItem(); };
    // The song is captured at the start and compared at each tick, so that a held button doesn't
    // wind on through the next song.
    seekTimer_ = RunLoop::every(std::chrono::seconds(1), [=, this, song = currentSong()] {
        song == currentSong() ? seekOn(step) : seekTimer_.cancel();
    });
}

void AppWindow::seekOn(double step) {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const double wanted = player.currentTime() + step;
    // With a duration of 200 seconds the last place is 199999 ms: from 197, a step of 6 wants 203,
    // lands there and ends the seeking. A duration of 0 gives 0 and not -1, which clamp() couldn't
    // take as its upper bound.
    const qint64 last = std::max(player.duration() * 1000LL - 1, 0LL); // the very end would be refused
    player.seekByMillisecond(std::clamp(static_cast<qint64>(wanted * 1000), qint64{0}, last));
    if (wanted < 0 || wanted >= player.duration())
        seekTimer_.cancel();
}
