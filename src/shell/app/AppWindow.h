#pragma once

#include "foundation/settings/TypedSettings.h"
#include "platform/core/Observation.h"
#include "platform/desktop/NowPlaying.h"
#include "platform/ui/window/UIWindow.h"

// The application's one window. It keeps the shorter side of its first frame, in points, at any size, and
// carries out the commands of headsets and media keys unless a music video plays.
class AppWindow : public UIWindow {
public:
    enum RemoteCommand {
        Play = 100,
        Pause = 101,
        Stop = 102,
        TogglePlayPause = 103,
        NextTrack = 104,
        PreviousTrack = 105,
        BeginSeekingBackward = 106,
        EndSeekingBackward = 107,
        BeginSeekingForward = 108,
        EndSeekingForward = 109,
    };

    // The sounds that confirm the headset's commands. The page that tells of them stores this as on when it
    // is first opened; until then nothing rings.
    static constexpr SwitchSetting HeadsetSounds{"KSettingHeadsetSwitchSongTip", true};

    void init() override;

    void remoteControlReceived(int command) override;
    void mediaKeyPressed(NowPlaying::Command key);

private:
    void beginSeeking(double step);
    void seekOn(double step);

    bool isMVPlayerIsPlaying_ = false;
    Timer seekTimer_;
    Observation video_;
};
