#include "playback/desktop/DesktopControls.h"

#include "platform/core/RunLoop.h"
#include "platform/desktop/ScreenSaver.h"
#include "playback/desktop/NowPlayingInfo.h"

using Command = NowPlaying::Command;
using enum PlaybackStatus;

namespace {

Milliseconds milliseconds(double seconds) {
    return std::chrono::duration_cast<Milliseconds>(std::chrono::duration<double>(seconds));
}

} // namespace

DesktopControls::DesktopControls(AuMusicPlayer &player, std::function<void(Command)> keyHandler,
                                 std::function<void()> showWindow)
    : player_(player),
      desktop_(
          {.command = keyHandler ? std::move(keyHandler) : std::bind_front(&DesktopControls::command, this),
           .position = [this] { return milliseconds(player_.currentTime()); },
           .seek = [this](Milliseconds position) { player_.seekByMillisecond(position.count()); },
           .show = std::move(showWindow)}) {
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
    if (std::exchange(shown_, item) != item)
        givenPicture_ = {};
    desktop_.setSong(NowPlaying::Song{item->title(), item->artist(), item->album(),
                                      std::chrono::seconds(item->duration())});
    if (!givenPicture_.isNull())
        return desktop_.setPicture(givenPicture_);
    // The picture is in the song's file: that may take a while.
    DispatchQueue::global().async(
        [item] {
            constexpr int LongestSide = 512;
            QImage picture = item->artwork();
            if (std::max(picture.width(), picture.height()) > LongestSide)
                picture =
                    picture.scaled(LongestSide, LongestSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            return picture;
        },
        {lifetime_, [this, item](const QImage &picture) {
             if (item == shown_ && givenPicture_.isNull())
                 desktop_.setPicture(picture);
         }});
}

void DesktopControls::infoSet(const NowPlayingInfo &info) {
    if (!info.song) {
        shown_ = nullptr;
        return desktop_.setSong({});
    }
    if (info.song != shown_)
        itemChanged(info.song);
    desktop_.setLyric(info.lyric);
}

void DesktopControls::imageSet(const QImage &image) {
    givenPicture_ = image;
    desktop_.setPicture(image);
}

void DesktopControls::statusChanged() {
    const PlaybackStatus status = player_.playbackStatus();
    ScreenSaver::stayAwake(AwakeFor::Music, player_.isPlaying());
    if (player_.currentMediaItem() == shown_)
        desktop_.setDuration(std::chrono::seconds(player_.duration()));
    const bool isWaiting = status == Opening && player_.isPlaying(); // the play button pauses that, too
    if (status == Playing || isWaiting) {
        desktop_.setState(NowPlaying::State::Playing);
    } else if (status == Paused || status == Prepared || status == Opening) {
        desktop_.setState(NowPlaying::State::Paused);
    } else if (status == Idle || status == Failed) {
        desktop_.setState(NowPlaying::State::Stopped);
    } else if (status == Completed) {
        // The next song begins at once, or there is none.
        end_ = RunLoop::after(std::chrono::milliseconds(500), [this] {
            if (player_.playbackStatus() == Completed || player_.playbackStatus() == Idle)
                desktop_.setState(NowPlaying::State::Stopped);
        });
    }
}
