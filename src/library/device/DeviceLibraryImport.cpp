/*
 * Brings the device's media library into the song library by way of ListManager: first the songs,
 * then the albums' artwork, then the playlists, which name their songs by persistent id. The
 * modification date is read before the content and stored at the end, so an import whose songs
 * couldn't be written is tried again. Playlists find their lists by name.
 */
#include "library/device/DeviceLibraryImport.h"

#include "foundation/storage/SettingsDictionary.h"
#include "library/LibraryServices.h"
#include "library/lists/ListManager.h"

namespace {

const QString LastModificationKey = QStringLiteral("MediaLibraryLastModificationDate");
const QString PlayerUrlKey = QStringLiteral("GeminUrlOfPlayer");

} // namespace

bool DeviceLibraryImport::synchronizeiPodLibrary() {
    const auto imported = sharedSettingsDictionary()->value(LastModificationKey).toDateTime();
    const auto modified = libraryServices().deviceMediaLibrary->lastModifiedDate();
    // Whole seconds are compared, so a difference in the fraction alone starts no import. Without
    // a media library and an earlier import, both dates are invalid and count as equal.
    return imported.toSecsSinceEpoch() != modified.toSecsSinceEpoch() && synchronizeIPod();
}

bool DeviceLibraryImport::synchronizeIPod() {
    const auto device = libraryServices().deviceMediaLibrary;
    const auto modified = device->lastModifiedDate(); // what changes from here on is for the next time
    QList<MediaItemPtr> songs;
    for (const DeviceMediaLibrary::Item &item : device->songs()) {
        const auto song = ConcreteMediaItem::concreteMediaItemWithMPMediaItem(item);
        if (!song)
            continue;
        // Holds only for the first item that becomes a song, not for items skipped before it.
        if (songs.isEmpty()) {
            libraryServices().configGeminiWithUrl(item.assetUrl);
            sharedSettingsDictionary()->setValue(PlayerUrlKey, item.assetUrl.toString());
        }
        songs.append(song);
    }
    if (!lists_.synchronizeSongs(songs, {}, ListManager::Synchronize::MediaLibrary, false))
        return false;

    QList<ListManager::AlbumArtwork> albums;
    for (const DeviceMediaLibrary::Album &album : device->albums())
        if (album.representativeId != 0 && !album.title.isEmpty())
            albums.append({album.title, album.artist, album.representativeId});
    lists_.setAlbumPersistentId(albums);
    loadIPodPlaylists(device->playlists());
    sharedSettingsDictionary()->setValue(LastModificationKey, modified);
    return true;
}

void DeviceLibraryImport::loadIPodPlaylists(const QList<DeviceMediaLibrary::Playlist> &playlists) {
    for (const DeviceMediaLibrary::Playlist &playlist : playlists) {
        if (playlist.isSmart)
            continue;
        ListPtr list = lists_.userdefinedListByListName(playlist.name);
        if (const auto data = list ? lists_.listDataOfMediaList(*list) : nullptr) {
            // Only the songs of the media library leave the list before the playlist's present
            // ones are added; what the user has put there from elsewhere stays.
            QList<int> ownSongs;
            for (const auto &song : data->iPodSongs())
                ownSongs.append(song->songId());
            lists_.removeMediaItemWithIds(ownSongs, list);
        } else {
            lists_.setIdentifier(static_cast<qint64>(playlistFingerprint(playlist)), playlist.name);
            list = lists_.addMediaList(playlist.name, playlist.persistentId);
        }
        QList<qint64> ids;
        for (const DeviceMediaLibrary::Item &item : playlist.items)
            ids.append(item.persistentId);
        lists_.addMediaItemWithPersistentIDs(ids, list);
    }
}

quint64 playlistFingerprint(const DeviceMediaLibrary::Playlist &playlist) {
    constexpr int SecondsShift = 32;
    // An empty playlist gives 1. One item "Abc" of 2.9 seconds gives 98 + 99 for "bc", 2 shifted
    // by 32 bits for the whole seconds, and 1 at the end: 8589934790. Being a sum, it takes no
    // account of the items' order.
    quint64 sum = playlist.items.isEmpty() ? 1 : 0;
    for (const DeviceMediaLibrary::Item &item : playlist.items) {
        for (const QChar character : QStringView(item.title).mid(1))
            sum += character.unicode();
        sum += static_cast<quint64>(item.duration) << SecondsShift;
    }
    return playlist.items.isEmpty() ? sum : sum + 1;
}
