/*
 * Runs the commands that change the player's repeat mode and the favourites, and decides when two
 * records stand for one song. isCurrentSong builds on isSameSong, which is false for a null on
 * either side, so no song counts as current while the player has none.
 */
#include "player-screens/bars/PlayerCommands.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/settings/RaSetting.h"
#include "library-screens/menus/ListDialogs.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "ui-kit/alerts/RaToast.h"

bool isSameSong(const MediaItemPtr &one, const MediaItemPtr &other) {
    // A record with tag data equals no plain one, though the plain one equals it.
    return one && other && (one->isEqual(*other) || other->isEqual(*one));
}

bool isCurrentSong(const MediaItemPtr &song) {
    return isSameSong(song, AuMusicPlayer::sharedMusicPlayer().currentMediaItem());
}

QString advanceRepeatMode() {
    constexpr std::array Names = {"Repeat List", "Repeat One", "Normal", "Repeat Shuffle"};
    auto &settings = RaSetting::currentSettings();
    // The mode is read back from the settings after this, so the player and the returned name
    // follow the value the settings kept. That value must lie within 0 to 3, or at() throws.
    settings.setRepeatMode(settings.repeatMode() + 1);
    AuMusicPlayer::sharedMusicPlayer().setRepeatMode(static_cast<RepeatMode>(settings.repeatMode()));
    return Bundle::text(Names.at(settings.repeatMode()));
}

void toggleFavourite(const MediaItemPtr &song, Deferred<bool> changed) {
    if (!song)
        return;
    if (!song->isMusicFromNetwork() && song->songId() < 0) { // a file that was only opened
        RaToast::showWithText(Bundle::text("Song Outside Library"));
        return;
    }
    auto &collector = SongsCollector::sharedSongsCollector();
    // Removal reports false from the dialog's callback, possibly long after this function has
    // returned; collecting reports true at once, and a refused collect reports nothing.
    if (collector.isIncludeMediaItem(*song))
        ListDialogs::showUncollect(song, {Unowned, [changed = std::move(changed)] { changed(false); }});
    else if (collector.collectSongWithMediaItem(song))
        changed(true);
}
