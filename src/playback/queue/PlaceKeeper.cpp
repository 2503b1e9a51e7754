/*
 * Copies the player's current song and time into LastPlaybackLocation and has them saved. This
 * happens when a song begins, after a seek, at each change of status and, while the status is
 * Playing, every 15 seconds.
 */
#include "playback/queue/PlaceKeeper.h"

#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"

using enum PlaybackStatus;

namespace {

constexpr std::chrono::seconds BetweenStores(15);

} // namespace

PlaceKeeper::PlaceKeeper(AuMusicPlayer &player) : player_(player) {
    observations_.push_back(Notices::PlayItemChanged.observe([this] { store(); }));
    observations_.push_back(Notices::PlayPositionJumped.observe([this] { store(); }));
    observations_.push_back(
        Notices::PlayStatusChanged.observe([this](const PlayStatus &now) { follow(now); }));
}

void PlaceKeeper::follow(const PlayStatus &now) {
    store();
    // Any other status puts an empty timer here, which ends the ticking. The store before it has
    // already caught the place of a pause.
    whilePlaying_ = now.status == Playing ? RunLoop::every(BetweenStores, [this] { store(); }) : Timer();
}

void PlaceKeeper::store() const {
    const MediaItemPtr &song = player_.currentMediaItem();
    // Returning here leaves the song stored before as the last one.
    if (!song || song->songId() < 0) // the splash's sound, or a file from outside the library
        return;
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();
    location.setSong(*song);
    location.progress = static_cast<int>(player_.currentTime());
    location.saveToSettingFile();
}
