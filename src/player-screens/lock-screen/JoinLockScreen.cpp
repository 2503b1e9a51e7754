/*
 * Fills three function slots of the playback services with lambdas that fetch the one
 * LockedScreenInfo on each call and pass the request on.
 */
#include "player-screens/lock-screen/JoinLockScreen.h"

#include "playback/PlaybackServices.h"
#include "player-screens/lock-screen/LockedScreenInfo.h"

void joinLockScreen() {
    auto &services = playbackServices();
    services.showControlCenterLyric = [](bool shown) {
        auto &info = LockedScreenInfo::sharedInstance();
        // Only the media panel's line stops here. The timer for the notices may run on, since
        // showBackgroundLyric does nothing while no music plays.
        if (!shown)
            return info.stopShowControlCenterLyric();
        info.startShowControlCenterLyric();
        info.startShowBackgroundStateLyicOnHomeScreen(); // the media keys start music in the background too
    };
    services.showLockedScreenLyric = [](bool shown) {
        auto &info = LockedScreenInfo::sharedInstance();
        if (shown)
            info.startShowLockedScreenLyric();
        else
            info.stopShowLockedScreenLyric();
    };
    services.whenAppInBackgroundShowPlayingMusic = [](const QString &text) {
        LockedScreenInfo::sharedInstance().whenAppInBackgroundShowPlayingMusic(text);
    };
}
