#pragma once

#include "platform/core/Deferred.h"
#include "platform/desktop/NowPlaying.h"
#include "playback/player/AuMusicPlayer.h"

// Shows the player's song on the desktop and does what its media keys say.
class DesktopControls {
public:
    explicit DesktopControls(AuMusicPlayer &player);
    DesktopControls(const DesktopControls &) = delete;
    DesktopControls &operator=(const DesktopControls &) = delete;

private:
    void command(NowPlaying::Command command);
    void itemChanged(const MediaItemPtr &item);
    void statusChanged();

    Lifetime lifetime_;
    AuMusicPlayer &player_;
    MediaItemPtr shown_;
    NowPlaying desktop_;
    Timer end_;
    std::vector<Observation> observations_;
};
