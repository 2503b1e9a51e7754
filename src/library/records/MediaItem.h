#pragma once

#include "library/records/OnlineMusicInfoModel.h"

#include <QImage>
#include <QString>
#include <QUrl>
#include <memory>
#include <optional>

class MediaItem;
using MediaItemPtr = std::shared_ptr<MediaItem>;

// Where a song lives. The numbers stand in the song database.
enum class LocationType {
    MediaLibrary = 0, // an item of the device's media library; its url is the item's own
    HomeRelative = 1, // a file below the application's home; its url has the path there ("/Documents/a.mp3")
    Online = 2,       // streamed from its url
    AbsolutePath = 3, // a file given by its whole path
    CachedRelative = 4, // an online song's file in the download cache, path as HomeRelative
    CachedAbsolute = 5, // the same, path as AbsolutePath
};

// The song as every part of the player passes it around: the library hands out its rows as records, the
// queue plays them, the screens show them. Holders share one record and see each other's changes.
class MediaItem {
public:
    MediaItem() = default;
    explicit MediaItem(const MediaItem &) = default; // everything; compare copy()
    // An online song. Caching its download addresses spares the player a request.
    MediaItem(const OnlineMusicInfoModel &song, bool cacheUrl);
    virtual ~MediaItem() = default;

    // -1 is the start-up sound, 0 a record that is not stored.
    [[nodiscard]] int songId() const noexcept { return songId_; }
    // The media library's id of the item (MediaLibrary), else the online song's id; absent when unknown.
    [[nodiscard]] std::optional<qint64> persistentID() const noexcept { return persistentID_; }
    [[nodiscard]] LocationType locationType() const noexcept { return locationType_; }
    [[nodiscard]] const QString &title() const noexcept { return title_; }
    [[nodiscard]] const QString &artist() const noexcept { return artist_; }
    [[nodiscard]] const QString &album() const noexcept { return album_; }
    [[nodiscard]] QUrl url() const;
    [[nodiscard]] int beginPos() const noexcept { return beginPos_; } // whole seconds; cue-sheet tracks only
    [[nodiscard]] int duration() const noexcept { return duration_; } // whole seconds
    [[nodiscard]] qint64 size() const noexcept { return size_; }
    [[nodiscard]] bool embededPicExist() const noexcept { return embededPicExist_; }
    [[nodiscard]] const QString &appBundleID() const noexcept { return appBundleID_; }
    [[nodiscard]] int bitrate() const noexcept { return bitrate_; } // kbit/s
    [[nodiscard]] bool hasMV() const noexcept { return hasMV_; }
    [[nodiscard]] int artistId() const noexcept { return artistId_; }
    [[nodiscard]] int rating() const noexcept { return rating_; }           // online: how often it was picked
    [[nodiscard]] int realBitrate() const noexcept { return realBitrate_; } // online: the highest one offered
    [[nodiscard]] int track() const noexcept { return track_; }
    [[nodiscard]] const QList<OnlineMusicUrlInfoModel> &MVURLLists() const noexcept { return mvUrls_; }
    [[nodiscard]] const QList<OnlineMusicUrlInfoModel> &downloadingURLLists() const noexcept {
        return downloadUrls_;
    }
    [[nodiscard]] const QList<OnlineMusicUrlInfoModel> &auditionURLLists() const noexcept {
        return auditionUrls_;
    }

    void setSongId(int id) noexcept { songId_ = id; }
    void setPersistentID(std::optional<qint64> id) noexcept { persistentID_ = id; }
    void setLocationType(LocationType type) noexcept { locationType_ = type; }
    void setTitle(const QString &title) { title_ = title; }
    void setArtist(const QString &artist) { artist_ = artist; }
    void setAlbum(const QString &album) { album_ = album; }
    void setUrl(const QUrl &url);
    void setFilePath(const QString &path); // the file URL of the path, without the cost of making one
    void setBeginPos(int seconds) noexcept { beginPos_ = seconds; }
    void setDuration(int seconds) noexcept; // never negative
    void setSize(qint64 bytes) noexcept { size_ = bytes; }
    void setEmbededPicExist(bool exists) noexcept { embededPicExist_ = exists; }
    void setBundleID(const QString &id) { appBundleID_ = id; }
    void setBitrate(int kilobits) noexcept { bitrate_ = kilobits; }
    void setHasMV(bool has) noexcept { hasMV_ = has; }
    void setArtistId(int id) noexcept { artistId_ = id; }
    void setRating(int rating) noexcept { rating_ = rating; }
    void setRealBitrate(int kilobits) noexcept { realBitrate_ = kilobits; }
    void setTrack(int track) noexcept { track_ = track; }
    void setMVURLLists(const QList<OnlineMusicUrlInfoModel> &urls) { mvUrls_ = urls; }
    void setDownloadingURLLists(const QList<OnlineMusicUrlInfoModel> &urls) { downloadUrls_ = urls; }
    void setAuditionURLLists(const QList<OnlineMusicUrlInfoModel> &urls) { auditionUrls_ = urls; }
    void setItemWithId(int songId, LocationType type, const QString &title, const QString &artist,
                       const QString &album);

    // Everything but its row.
    void updateMediaItemWithOnlineMusicInfo(const OnlineMusicInfoModel &song);
    [[nodiscard]] static int secondsFromString(const QString &minutesAndSeconds); // "03:25"

    // Where the player's next start of the song begins, in seconds.
    [[nodiscard]] float startPlayAtTime() const noexcept { return startPlayAtTime_; }
    void setStartPlayAtTime(float seconds) noexcept { startPlayAtTime_ = seconds; }

    // What the library has of the song by now, whole. Only where its next start begins stays.
    void renew(const MediaItem &newest);

    [[nodiscard]] bool isMusicFromNetwork() const noexcept { return locationType_ == LocationType::Online; }
    [[nodiscard]] bool isUUIdFolderLocated() const noexcept; // a file below the application's home
    [[nodiscard]] bool isFullPathLocated() const noexcept;   // a file given by its whole path
    [[nodiscard]] bool isLocalFile() const noexcept { return isUUIdFolderLocated() || isFullPathLocated(); }
    [[nodiscard]] bool haveMV() const noexcept { return !mvUrls_.isEmpty(); }
    [[nodiscard]] int onlineSongId() const noexcept; // 0 for an item of the device's media library

    // Names the song's cached lyric, picture and thumbnail: 32 hexadecimal digits of title, artist, album and
    // duration, so it changes with any of them.
    [[nodiscard]] QString identifier() const;
    [[nodiscard]] static QString identifierWithTitle(const QString &title, const QString &artist,
                                                     const QString &album, int duration);

    // Where the song can be read from right now.
    [[nodiscard]] QUrl absoluteUrl() const;
    // What the database knows the song's place by: the stored path of a file, else the URL's text.
    [[nodiscard]] QString contentOfURL() const;

    // The listening address in the quality that the settings ask for; empty when the song has none.
    [[nodiscard]] QUrl getDefaultAuditionUrl() const;
    [[nodiscard]] QUrl auditionURL() const;
    // The wanted quality, else the nearest lower one, else the highest.
    [[nodiscard]] std::optional<OnlineMusicUrlInfoModel> getUrlInfoByQulityType(int type,
                                                                                bool forDownload) const;
    [[nodiscard]] std::optional<OnlineMusicUrlInfoModel> getDownloadUrlInfoByQualityType(int type) const;
    [[nodiscard]] std::optional<OnlineMusicUrlInfoModel> getUrlInfoByBitrate(int bitrate) const;

    // The picture in the song's file, or that of the device's media library; a large one comes smaller.
    // Reads the file each time: not for scrolling.
    [[nodiscard]] QImage artwork() const;
    [[nodiscard]] static QImage artworkWithPersistentId(qint64 persistentId);
    [[nodiscard]] static QImage generateImage(const QByteArray &bytes);

    // Whether the song is among the favourites. Asks the database.
    [[nodiscard]] bool isFavorite() const;

    // Same song: same row and same persistent id. Not symmetric between a record and one with tag data.
    [[nodiscard]] virtual bool isEqual(const MediaItem &other) const;
    // A plain record without the url and what describes the file (bit rate, track, picture).
    [[nodiscard]] MediaItemPtr copy() const;
    [[nodiscard]] QString description() const;

    // A song's cached files follow it when its identifier changes.
    static void updateLyricPictureInfoOfOldIdentifier(const QString &oldIdentifier,
                                                      const QString &newIdentifier, bool isLent = false);
    // The same song has other names now, or another one stands for it: its lyric and picture follow it.
    static void keepChoices(const MediaItem &before, const MediaItem &after, bool isLent = false);

protected:
    MediaItem &operator=(const MediaItem &) = default;

private:
    QString title_;
    QString artist_;
    QString album_;
    QString address_; // a path when addressIsFile_, else the URL's text
    QString appBundleID_;
    QList<OnlineMusicUrlInfoModel> mvUrls_;
    QList<OnlineMusicUrlInfoModel> downloadUrls_;
    QList<OnlineMusicUrlInfoModel> auditionUrls_;
    std::optional<qint64> persistentID_;
    qint64 size_ = 0;
    int songId_ = 0;
    int beginPos_ = 0;
    int duration_ = 0;
    int bitrate_ = 0;
    int artistId_ = 0;
    int rating_ = 0;
    int realBitrate_ = 0;
    int track_ = 0;
    float startPlayAtTime_ = 0;
    LocationType locationType_ = LocationType::MediaLibrary;
    bool addressIsFile_ = false;
    bool embededPicExist_ = false;
    bool hasMV_ = false;
};
