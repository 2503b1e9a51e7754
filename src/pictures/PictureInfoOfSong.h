#pragma once

#include "pictures/PictureInfoCacheItem.h"

#include <functional>

class MediaItem;

// A song's picture record: the pictures known for it and the one that it shows. It lives in a file named by
// the song's identifier, which any thread may read and write.
struct PictureInfoOfSong {
    QList<PictureInfoCacheItem> pictureInfoCacheItems;
    QString lastUsedArtist;
    QString lastUsedPictureName; // empty: no choice yet
    qint64 chosenAt = 0;         // by the user, in milliseconds; 0: it was found by itself
    QString chosenFor = {};      // the identifier of a missing song for which this one only stands

    // An empty record when the file is missing or damaged.
    [[nodiscard]] static PictureInfoOfSong pictureInfoOfSongFromCacheFile(const QString &identifier);
    bool saveAsFileWithName(const QString &identifier) const;
    // Reads, changes and writes the record while nobody else saves one.
    static void changeCacheFile(const QString &identifier,
                                const std::function<void(PictureInfoOfSong &)> &change);

    // The song has another identifier now, or else a missing one lends what was chosen for it. The last
    // choice counts, and what was found by itself never comes before one. On loan it replaces no choice.
    // Whether another picture shows now.
    static bool follow(const QString &former, const QString &present, bool isLent);

    // All that the user can choose from: no picture, the song's own, those on the disk, those on a server.
    [[nodiscard]] static PictureInfoOfSong fullPictureInfoOfSong(const MediaItem &song);
    [[nodiscard]] static QUrl usedPictureUrlOfMediaItem(const MediaItem &song);

    [[nodiscard]] const PictureInfoCacheItem *itemOfPicture(const QString &name) const;
    [[nodiscard]] int selectedIndex() const; // -1: none
    [[nodiscard]] bool containMultipleArtistInCacheItems() const;

    void use(const PictureInfoCacheItem &item);
    void setChosen(bool byUser); // or else found by itself
    void addNoPictureItem();
    void addEmbededPictureItem(bool exists);
    void markLocalPicture();
    void sortByLocation();
    void reomveItemsUnDownloadable();
    void removeCacheItemWithPictureName(const QString &name);
    void keepOnlyCacheItemsWithArtist(const QString &artist);

    bool operator==(const PictureInfoOfSong &) const = default;
};
