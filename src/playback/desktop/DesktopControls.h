#pragma once

#include "platform/core/Deferred.h"
#include "platform/desktop/NowPlaying.h"
#include "playback/player/AuMusicPlayer.h"

struct NowPlayingInfo;

// Shows the player's song on the desktop and does what its media keys say.
class DesktopControls {
public:
    explicit DesktopControls(AuMusicPlayer &player);
    // The keys are the handler's to carry out, and the window can be brought to the front.
    DesktopControls(AuMusicPlayer &player, std::function<void(NowPlaying::Command)> keyHandler,
                    std::function<void()> showWindow);
    DesktopControls(const DesktopControls &) = delete;
    DesktopControls &operator=(const DesktopControls &) = delete;

private:
    void command(NowPlaying::Command command);
    void itemChanged(const MediaItemPtr &item);
    void statusChanged();
    void infoSet(const NowPlayingInfo &info);
    void imageSet(const QImage &image);

    AuMusicPlayer &player_;
    MediaItemPtr shown_;
    QImage picture_;   // of that song
    Lifetime reading_; // it from the song's file
    NowPlaying desktop_;
    std::vector<Observation> observations_;
};
