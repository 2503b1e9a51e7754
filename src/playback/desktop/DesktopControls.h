#pragma once

#include "platform/desktop/NowPlaying.h"
#include "playback/player/AuMusicPlayer.h"

// Shows the player's song on the desktop and does what its media keys say.
class DesktopControls {
public:
    explicit DesktopControls(AuMusicPlayer &player);
    ~DesktopControls() { *alive_ = false; }
    DesktopControls(const DesktopControls &) = delete;
    DesktopControls &operator=(const DesktopControls &) = delete;

private:
    void command(NowPlaying::Command command);
    void itemChanged(const MediaItemPtr &item);
    void statusChanged();

    const std::shared_ptr<bool> alive_ = std::make_shared<bool>(true); // for pictures on their way
    AuMusicPlayer &player_;
    MediaItemPtr shown_;
    NowPlaying desktop_;
    Timer end_;
    std::vector<Observation> observations_;
};
