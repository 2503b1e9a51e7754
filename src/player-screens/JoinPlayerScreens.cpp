/*
 * Sets a maker that builds a new now-playing screen for each request, then joins the bars and the
 * lock screen.
 */
#include "player-screens/JoinPlayerScreens.h"

#include "player-screens/bars/JoinPlayerBars.h"
#include "player-screens/lock-screen/JoinLockScreen.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "screen-framework/SharedScreens.h"

void joinPlayerScreens() {
    sharedScreens().nowPlaying = [] { return make<MusicPlayerController>(); };
    joinPlayerBars();
    joinLockScreen();
}
