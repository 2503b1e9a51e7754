/*
 * Asks the shared screens to share a song, with origin and picture chosen by isPlaying; without a
 * player controller, even the playing song goes with the given view.
 */
#include "library-screens/menus/SongSharing.h"

#include "screen-framework/ControllerUtility.h"
#include "screen-framework/PlayerViews.h"
#include "screen-framework/SharedScreens.h"

void shareSongFromMenu(const MediaItemPtr &song, bool isPlaying, const ViewPtr &view) {
    const auto player = isPlaying ? ControllerUtility::musicPlayerController() : nullptr;
    sharedScreens().share({.origin = isPlaying ? Share::Origin::PlayingSong : Share::Origin::Song,
                           .song = song,
                           .snapView = player ? player->view() : view});
}
