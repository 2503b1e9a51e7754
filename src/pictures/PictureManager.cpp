/*
 * Decides which picture a song shows. loadLocalPicture tries the stored choice, the song's own
 * picture, a random file of the artist and then a known entry to download; if it settles nothing,
 * a search may follow. A picture that is settled on goes through choose, which saves the record,
 * renews the thumbnail and posts the notice, and successful downloads end there too. Listeners get
 * a path or marker, and loadImage turns it into pixels on a queue of its own, with the covers as a
 * cache.
 */
#include "pictures/PictureManager.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/UnsavedChange.h"
#include "foundation/text/Text.h"
#include "library/lists/ListManager.h"
#include "online/ServiceAddress.h"
#include "pictures/PictureUtil.h"
#include "pictures/SongPicture.h"
#include "platform/ui/drawing/ImageDecoding.h"

#include <QDir>
#include <QRandomGenerator>

namespace {

// "Off" once the user has switched all songs' own pictures off.
constexpr auto DisplayEmbeddedKey = "DisplayEmbededPicture";

// Asked only before fetching that the user didn't start; a search or choice made by the user
// doesn't depend on the setting.
bool mayFetchUnasked() {
    return ServiceAddress::isSet(Service::PictureSearch) && PictureUtil::autoDownloadPicture();
}

// A song without a record inherits the entries of another song of its artist. What a missing song has lent it
// goes with the loan.
PictureInfoOfSong recordOf(const MediaItem &song) {
    const auto hasRecord = [](const QString &identifier) {
        return QFile::exists(PictureUtil::pictureCacheFilePath(identifier));
    };
    if (hasRecord(song.identifier())) {
        const auto record = PictureInfoOfSong::pictureInfoOfSongFromCacheFile(song.identifier());
        // The loan lasts as long as the song stands for the missing one. After that an empty
        // record is returned, while the file stays until something is saved over it.
        const bool isOver = !record.chosenFor.isEmpty() &&
                            !ListManager::sharedListManager().standsFor(song.songId(), record.chosenFor);
        return isOver ? PictureInfoOfSong() : record;
    }
    for (const auto &other : ListManager::sharedListManager().identifierByArtist(song.artist())) {
        if (!hasRecord(other))
            continue;
        auto record = PictureInfoOfSong::pictureInfoOfSongFromCacheFile(other);
        // The other song's choice isn't this one's, so only its entries and last used artist are
        // taken over. Saving them at once lets the next call find a record.
        record.lastUsedPictureName.clear();
        record.setChosen(false);
        record.saveAsFileWithName(song.identifier());
        return record;
    }
    return {};
}

bool showsOwnPictures() {
    // Without a stored setting they count as switched on.
    return sharedSettingsDictionary()->value(DisplayEmbeddedKey) != "Off";
}

// A marker or a file; empty without one, or when the picture has gone. What nobody has chosen gives way to
// the song's own.
QString pathInUse(const PictureInfoOfSong &record, const MediaItem &song) {
    const PictureInfoCacheItem used{record.lastUsedPictureName, record.lastUsedArtist};
    const auto path = used.path();
    if (path == PictureMarker::Embedded)
        return song.embededPicExist() ? path : QString();
    // Showing nothing is a choice as well: the marker isn't empty, so loadLocalPicture stops here
    // and fetches nothing.
    if (path == PictureMarker::None)
        return path;
    const bool givesWay = record.chosenAt == 0 && song.embededPicExist() && showsOwnPictures();
    return !givesWay && !used.pictureName.isEmpty() && QFile::exists(path) ? path : QString();
}

void showEmbeddedPictures() {
    for (const auto &song : ListUtily::allSongCollection())
        if (song->embededPicExist())
            PictureInfoOfSong::changeCacheFile(
                song->identifier(),
                [](auto &record) {
                    // An unchanged record isn't written, and an earlier choice of the song's own
                    // picture keeps its time.
                    if (record.lastUsedPictureName == PictureMarker::Embedded)
                        return;
                    record.use({PictureMarker::Embedded});
                    // Counts as the user's choice, so in follow it can win over older ones.
                    record.setChosen(true);
                });
}

void hideEmbeddedPictures() {
    // Goes through the record files instead of the songs, so it also reaches records whose song
    // isn't in the collection now.
    for (const auto &file : QDir(PictureUtil::pictureCacheFileDirectory()).entryList({"*.pchache"}))
        PictureInfoOfSong::changeCacheFile(
            fileNameWithNoExtension(file),
            [](auto &record) {
                if (record.lastUsedPictureName != PictureMarker::Embedded)
                    return;
                // Back to no choice at all: the next loading looks for another picture.
                record.use({});
                record.setChosen(false);
            });
}

} // namespace

void PictureManager::loadPictureWithMediaItem(const MediaItemPtr &song) {
    // When fetching is allowed, loadLocalPicture fails only for a song whose record has no
    // entries. The empty record given here spares the fetcher reading the stored one.
    if (song && !loadLocalPicture(song) && mayFetchUnasked())
        searchPictureWithArtist({}, {}, song, PictureInfoOfSong(), true);
}

// True means that the song is settled for now: a picture was announced, a download has begun, or
// the user has to choose. False leaves it to the caller to search.
bool PictureManager::loadLocalPicture(const MediaItemPtr &song) {
    if (!song)
        return false;
    auto record = recordOf(*song);
    if (const auto path = pathInUse(record, *song); !path.isEmpty()) {
        if (path == PictureMarker::Embedded &&
            !QFile::exists(PictureUtil::songThumbnailFile(song->identifier())))
            thumbnails_.updateThumbnail(path, song); // it was switched on for all songs at once
        Notices::PictureLoadingFinished.post({song, path});
        return true;
    }
    // The choice is empty, gone or has given way, so whatever is found from here on is saved as
    // found by itself.
    record.setChosen(false);
    if (song->embededPicExist() && showsOwnPictures()) {
        choose({PictureMarker::Embedded}, song, record);
        return true;
    }
    // The artist used last may differ from the song's own, and is tried first.
    if (loadLocalPictureRandomlyWithArtist(record.lastUsedArtist, song, record) ||
        loadLocalPictureRandomlyWithArtist(song->artist(), song, record))
        return true;

    // Without a path, so that listeners don't go on showing the former picture while a download
    // runs; its end is announced separately.
    Notices::PictureLoadingFinished.post({song});
    if (record.containMultipleArtistInCacheItems())
        return true; // only the user knows which is meant
    if (record.pictureInfoCacheItems.isEmpty() || !mayFetchUnasked())
        return false;
    // Prefers the entry that was used last. If it isn't in the list, selectedIndex gives -1, which
    // becomes 0, the first entry.
    downloadPictureWithCacheItem(record.pictureInfoCacheItems[std::max(record.selectedIndex(), 0)], song,
                                 record);
    return true;
}

bool PictureManager::loadLocalPictureRandomlyWithArtist(const QString &artist, const MediaItemPtr &song,
                                                        const PictureInfoOfSong &record) {
    const auto files = PictureUtil::enumeratePictureArtistDirectory(artist);
    if (files.isEmpty())
        return false;
    // bounded gives 0 up to the number of files less one, so there must be at least one.
    const auto &file = files[QRandomGenerator::global()->bounded(files.size())];
    choose({fileNameWithNoExtension(file), artist}, song, record);
    return true;
}

// Takes the record by value, since it writes the item into it. The thumbnail and the notice follow
// even when saving fails: the picture shows now, and the result tells whether the choice will
// last.
bool PictureManager::choose(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                            PictureInfoOfSong record, std::optional<bool> downloadSucceeded) {
    record.use(item);
    const bool isKept = record.saveAsFileWithName(song->identifier());
    thumbnails_.updateThumbnail(item.path(), song);
    Notices::PictureLoadingFinished.post({song, item.path(), downloadSucceeded});
    return isKept;
}

void PictureManager::loadImage(const QString &path, const MediaItemPtr &song, QSize pixelsToCover,
                               Deferred<UIImage> done) {
    // The work on the queue reads this copy, so a change to the song in the meantime doesn't
    // disturb it. Without a song it gets an empty one.
    const auto copy = song ? std::make_shared<const MediaItem>(*song) : std::make_shared<const MediaItem>();
    // The name tells versions of the file apart. Only its disk knows them, and may take its time.
    const auto nameOfVersion = [=] {
        // A song's own picture lies within the song's file, so that file's date is the one that
        // counts.
        const QFileInfo file(path == PictureMarker::Embedded ? copy->absoluteUrl().toLocalFile() : path);
        if (!file.exists())
            return QString();
        // For example "200 200 5000 /a/b.jpg": another size or a newer file makes another name, so
        // an outdated picture isn't found.
        return QStringLiteral("%1 %2 %3 ")
                   .arg(pixelsToCover.width())
                   .arg(pixelsToCover.height())
                   .arg(file.lastModified().toMSecsSinceEpoch()) +
               file.filePath();
    };
    const auto load = [=, this, done = std::move(done)](const QString &name) {
        const auto known = imageCaches_.covers.find(name);
        const auto deliver = [this, name, done](const UIImage &image) {
            // A null name means that there was no file. Keeping such results would file them all
            // under one name.
            if (!name.isNull())
                imageCaches_.covers.insert(name, image);
            done(image);
        };
        const auto decode = [=] {
            // A known picture takes the same way through the queue, but isn't decoded again.
            const auto image = known.isNull() ? decodeSongPicture(path, *copy, pixelsToCover) : known;
            // Looks for this reason only after decoding has failed, and only for a song's own
            // picture. It runs on the queue, so the notice is sent by way of the main thread.
            if (image.isNull() && path == PictureMarker::Embedded && isOwnPictureTooLarge(*copy))
                Notices::SuperArtworkSize.postOnMain(song);
            return image;
        };
        decoding_.async(decode, {lifetime_, deliver});
    };
    decoding_.async(nameOfVersion, {lifetime_, load});
}

UIImage PictureManager::loadLocalImage(const MediaItemPtr &song) {
    const auto record = song ? recordOf(*song) : PictureInfoOfSong();
    // Markers are saved without an artist, so this gives pixels only for files from an artist's
    // folder, and a null picture for the song's own.
    return record.lastUsedArtist.isEmpty()
               ? UIImage()
               : UIImage(decodeImageFile(pathInUse(record, *song), {1024, 1024}).pixels());
}

void PictureManager::changePictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                                const std::optional<PictureInfoOfSong> &given) {
    if (!song)
        return;
    auto record = given ? *given : PictureInfoOfSong::pictureInfoOfSongFromCacheFile(song->identifier());
    // Leaves only what a server can deliver; the markers and the files on the disk are put in
    // again whenever the full list is made.
    record.reomveItemsUnDownloadable();
    if (record.containMultipleArtistInCacheItems())
        record.keepOnlyCacheItemsWithArtist(item.artist);
    // Set before the ways part: a downloaded picture is saved with the time of the choice, not
    // with that of the download's end.
    record.setChosen(true);
    if (item.locationType == PictureLocation::Remote)
        return downloadPictureWithCacheItem(item, song, record);
    // A request for another song is left running.
    if (fetchingFor_ == song->identifier())
        fetcher_.cancelRequest(); // its end would undo this choice
    if (!choose(item, song, record))
        tellOfUnsavedChange();
}

void PictureManager::searchPictureWithArtist(const QString &artist, const QString &title,
                                             const MediaItemPtr &song,
                                             const std::optional<PictureInfoOfSong> &record,
                                             bool autoSearch) {
    // Remembered so that a later choice can tell whose request it would cancel. It stays right
    // when the fetcher goes on from the search to a download, which is for the same song.
    fetchingFor_ = song->identifier();
    fetcher_.searchPictureWithArtist(artist, title, song, record, autoSearch);
}

void PictureManager::downloadPictureWithCacheItem(const PictureInfoCacheItem &item, const MediaItemPtr &song,
                                                  const PictureInfoOfSong &record) {
    fetchingFor_ = song->identifier();
    fetcher_.downloadPictureWithCacheItem(item, song, record);
}

void PictureManager::pictureSearchFinished(const PictureSearching &result) {
    Notices::PictureSearchingFinished.post(result);
}

void PictureManager::pictureDownloadFinished(const PictureDownload &result) {
    // A failed download and several artists both go on below.
    if (result.downloadSucceeded.value_or(false)) {
        choose(result.selectedItem, result.mediaItem, result.pictureInfoOfSong, true);
        return;
    }
    // The entries are kept for the picture panel; the choice stays what it is by now.
    PictureInfoOfSong::changeCacheFile(result.mediaItem->identifier(), [&](auto &record) {
        record.pictureInfoCacheItems = result.pictureInfoOfSong.pictureInfoCacheItems;
    });
    // Asks whether there is an outcome, not whether it is good; here it can only be a failure.
    // With several artists there was no download, and no notice is posted.
    if (result.downloadSucceeded)
        Notices::PictureLoadingFinished.post({result.mediaItem, {}, false});
}

void PictureManager::applyEmbededPictureToAllMediaItems(bool show) {
    // Changed before the long work begins, so a song loaded meanwhile already goes by the new
    // setting.
    changeSetting(DisplayEmbeddedKey, show ? "On" : "Off");
    // Rewrites many records, hence the queue. The notice comes after the last one, when listeners
    // can load their pictures again.
    switching_.async([show] {
        show ? showEmbeddedPictures() : hideEmbeddedPictures();
        Notices::ApplyAllEmbededPictures.postOnMain();
    });
}

QUrl PictureManager::getArtistPictureUrl(int singerId) {
    return ServiceAddress::singerPicture(singerId);
}
