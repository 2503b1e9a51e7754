/*
 * Stands between the player and the desktop's media panel. Notices from the player and from
 * NowPlayingInfo are turned into song, picture, lyric and state for desktop_, while the desktop's
 * keys, seeking and questions about the position go back to the player through the callbacks given
 * to it. The picture takes a way of its own: it is read in the background for each new song, and
 * gives way to an image that is set meanwhile.
 */
#include "playback/desktop/DesktopControls.h"

#include "platform/desktop/ScreenSaver.h"
#include "playback/desktop/NowPlayingInfo.h"

using Command = NowPlaying::Command;
using enum PlaybackStatus;

namespace {

// Cuts off the rest: 1.2345 seconds are 1234 milliseconds.
Milliseconds milliseconds(double seconds) {
    return std::chrono::duration_cast<Milliseconds>(std::chrono::duration<double>(seconds));
}

} // namespace

// Here the keys go to command() and there is no way to show the window.
DesktopControls::DesktopControls(AuMusicPlayer &player)
    : DesktopControls(player, std::bind_front(&DesktopControls::command, this), {}) {}

DesktopControls::DesktopControls(AuMusicPlayer &player, std::function<void(Command)> keyHandler,
                                 std::function<void()> showWindow)
    : player_(player),
      desktop_({.command = std::move(keyHandler),
                .position = [this] { return milliseconds(player_.currentTime()); },
                .seek = [this](Milliseconds position) { player_.seekByMillisecond(position.count()); },
                .show = std::move(showWindow)}) {
    // The observations are the last member and so are destroyed first, while desktop_ and the
    // player's reference, which their handlers use, still exist.
    observations_.push_back(
        Notices::PlayItemChanged.observe([this](const auto &item) { itemChanged(item); }));
    observations_.push_back(Notices::PlayStatusChanged.observe([this] { statusChanged(); }));
    observations_.push_back(Notices::DurationUpdated.observe([this] { statusChanged(); }));
    observations_.push_back(Notices::PlayPositionJumped.observe([this] { desktop_.positionJumped(); }));
    observations_.push_back(Notices::NowPlayingInfoSet.observe([this](const auto &info) { infoSet(info); }));
    observations_.push_back(
        Notices::NowPlayingImageSet.observe([this](const auto &image) { imageSet(image); }));
}

void DesktopControls::command(Command command) {
    switch (command) {
    case Command::Play:
        // play() acts as the play button, as PlayOrPause shows, so a Play key must not reach it
        // while the music plays.
        if (!player_.isPlaying())
            player_.play();
        break;
    case Command::Pause:
    case Command::Stop:
        player_.pause();
        break;
    case Command::PlayOrPause:
        player_.play(); // the play button
        break;
    case Command::Next:
        player_.playNext();
        break;
    case Command::Previous:
        player_.playPrevious();
        break;
    }
}

void DesktopControls::itemChanged(const MediaItemPtr &item) {
    desktop_.setSong(NowPlaying::Song{item->title(), item->artist(), item->album(),
                                      std::chrono::seconds(item->duration())});
    // The same item again keeps the picture at hand, be it read or set, and spares another
    // reading.
    if (std::exchange(shown_, item) == item)
        return desktop_.setPicture(picture_);
    // The picture is in the song's file: that may take a while.
    reading_ = {};
    picture_ = {};
    DispatchQueue::global().async(
        [item] {
            constexpr int LongestSide = 512; // the desktop gets it from the main thread
            const QImage picture = item->artwork();
            // 1024 by 768 becomes 512 by 384; smaller pictures aren't enlarged.
            return std::max(picture.width(), picture.height()) > LongestSide
                       ? picture.scaled(LongestSide, LongestSide, Qt::KeepAspectRatio,
                                        Qt::SmoothTransformation)
                       : picture;
        },
        {reading_, [this](const QImage &picture) { imageSet(picture); }});
}

void DesktopControls::infoSet(const NowPlayingInfo &info) {
    // The song is only tested here, not shown: its title and the rest come from itemChanged.
    if (info.song)
        return desktop_.setLyric(info.lyric);
    // Forgotten, so that the same item counts as new when it comes again and its picture is read
    // anew.
    shown_ = nullptr;
    desktop_.setSong({});
}

void DesktopControls::imageSet(const QImage &image) {
    reading_ = {}; // one that is given wins
    picture_ = image;
    desktop_.setPicture(image);
}

void DesktopControls::statusChanged() {
    const PlaybackStatus status = player_.playbackStatus();
    // Playing is asked first and wins. What neither plays nor is Idle or Failed counts as paused.
    const bool isPlaying = player_.isPlaying(), isStopped = status == Idle || status == Failed;
    ScreenSaver::stayAwake(AwakeFor::Music, isPlaying);
    desktop_.setDuration(std::chrono::seconds(player_.duration()));
    desktop_.setState(isPlaying   ? NowPlaying::State::Playing
                      : isStopped ? NowPlaying::State::Stopped
                                  : NowPlaying::State::Paused);
}
