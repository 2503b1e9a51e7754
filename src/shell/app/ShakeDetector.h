/*
 * Counts readings beyond Jolt in either direction and skips at the tenth. setEnabled keeps the
 * subscription in readings_, and an empty Observation put there ends it.
 */
#pragma once

#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SplashSound.h"
#include "shell/app/OutsideClients.h"

// Skips to the next song when the device is shaken while music plays.
class ShakeDetector {
public:
    void setEnabled(bool enabled) {
        const auto &watch = outsideClients().watchAccelerometer;
        readings_ =
            enabled && watch ? watch(Interval, [this](double x) { didAccelerate(x); }) : Observation();
    }

private:
    static constexpr double Interval = 0.025;
    static constexpr double Jolt = 1.2; // g
    static constexpr int JoltsInAShake = 10;

    void didAccelerate(double x) {
        // A quiet reading returns before the increment, so it neither counts nor resets.
        if (std::abs(x) <= Jolt || ++jolts_ < JoltsInAShake)
            return;
        // Cleared before the player is asked, so a shake during a pause is used up too.
        jolts_ = 0;
        auto &player = AuMusicPlayer::sharedMusicPlayer();
        if (player.playbackStatus() == PlaybackStatus::Playing && !isSplashSound(player.currentMediaItem()))
            player.playNext();
    }

    int jolts_ = 0;
    Observation readings_;
};
