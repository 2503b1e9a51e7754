/*
 * Gives playback its offline lookup, then creates the storage, which starts observing.
 */
#include "downloads/JoinDownloads.h"

#include "downloads/OfflineStorage.h"
#include "playback/PlaybackServices.h"

void joinDownloads() {
    playbackServices().offlinePath = OfflineStorage::localPathWithOnlineSongId;
    OfflineStorage::sharedStorage();
}
