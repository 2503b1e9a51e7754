#pragma once

#include "library/device/DeviceMediaLibrary.h"
#include "library/records/MediaItem.h"

#include <QDateTime>

struct CueSheetSong;
class ConcreteMediaItem;
using ConcreteMediaItemPtr = std::shared_ptr<ConcreteMediaItem>;

// A song record with what its file's tags and properties say: what the library stores.
class ConcreteMediaItem : public MediaItem {
public:
    ConcreteMediaItem() = default;
    explicit ConcreteMediaItem(const MediaItem &item) : MediaItem(item) {}
    using MediaItem::MediaItem;

    // Where records come from. Null: there is no such song.

    // A file below the application's home. Downloads carry their online song's id in their name: it is taken
    // from there when it's asked for and not known. A file without a title is called by its name.
    static ConcreteMediaItemPtr concreteMediaItemWithFilePath(const QString &path, const QString &bundleId,
                                                              qint64 persistentId = 0,
                                                              bool pickPersistentIdFromFileName = false);
    // The same for a file that is known by its whole path.
    static ConcreteMediaItemPtr
    concreteMediaItemOfAbsoulteUrlWithPath(const QString &path, qint64 persistentId = 0,
                                           bool pickPersistentIdFromFileName = false);
    static ConcreteMediaItemPtr concreteMediaItemWithMPMediaItem(const DeviceMediaLibrary::Item &item);
    static ConcreteMediaItemPtr concreteMediaItemWithOnlineMusicInfo(const OnlineMusicInfoModel &song);
    static ConcreteMediaItemPtr concreteMediaItemWithMediaItem(const MediaItem &item);
    // A part of this record's file.
    [[nodiscard]] ConcreteMediaItemPtr concreteMediaItemWithCueSheetSong(const CueSheetSong &song,
                                                                         int track) const;

    // "4711_Hello" is the song Hello with the online id 4711.
    struct TitleAndPersistentId {
        QString title;
        qint64 persistentId = 0;
    };
    [[nodiscard]] static TitleAndPersistentId titleAndPersistentIdFromFilePath(const QString &path);

    // What they say.

    [[nodiscard]] int year() const noexcept { return year_; }
    [[nodiscard]] int channels() const noexcept { return channels_; }
    [[nodiscard]] int sample_rate() const noexcept { return sampleRate_; }
    [[nodiscard]] const QString &genre() const noexcept { return genre_; }
    [[nodiscard]] const QString &comment() const noexcept { return comment_; }
    [[nodiscard]] const QString &mimeType() const noexcept { return mimeType_; } // the extension as written
    [[nodiscard]] const QDateTime &timeAdded() const noexcept { return timeAdded_; }
    [[nodiscard]] const QDateTime &timeModified() const noexcept { return timeModified_; }
    [[nodiscard]] const QDateTime &timeLastPlay() const noexcept { return timeLastPlay_; }
    // What the file's sound is known by, whatever its tags say; 0 when that isn't known.
    [[nodiscard]] qint64 soundMark() const noexcept { return soundMark_; }
    // To the millisecond; 0 when that isn't known.
    [[nodiscard]] qint64 soundLength() const noexcept { return soundLength_; }
    [[nodiscard]] bool isPartOfFile() const noexcept { return isPartOfFile_; } // a cue sheet's track
    // When the file got its contents or its name, in milliseconds since 1970; 0 when that isn't known.
    [[nodiscard]] qint64 fileChanged() const noexcept { return fileChanged_; }
    // The file's own number on its disk, which it keeps under other names; 0 when that isn't known.
    [[nodiscard]] qint64 fileNode() const noexcept { return fileNode_; }

    void setYear(int year) noexcept { year_ = year; }
    void setChannels(int channels) noexcept { channels_ = channels; }
    void setSampleRate(int hertz) noexcept { sampleRate_ = hertz; }
    void setGenre(const QString &genre) { genre_ = genre; }
    void setComment(const QString &comment) { comment_ = comment; }
    void setMimeType(const QString &type) { mimeType_ = type; }
    void setTimeAdded(const QDateTime &time) { timeAdded_ = time; }
    void setTimeModified(const QDateTime &time) { timeModified_ = time; }
    void setTimeLastPlay(const QDateTime &time) { timeLastPlay_ = time; }
    void setSoundMark(qint64 mark) noexcept { soundMark_ = mark; }
    void setSoundLength(qint64 milliseconds) noexcept { soundLength_ = milliseconds; }
    void setFileChanged(qint64 milliseconds) noexcept { fileChanged_ = milliseconds; }
    void setFileNode(qint64 node) noexcept { fileNode_ = node; }

    [[nodiscard]] bool isEqual(const MediaItem &other) const override;

private:
    QString genre_;
    QString comment_;
    QString mimeType_;
    QDateTime timeAdded_;
    QDateTime timeModified_;
    QDateTime timeLastPlay_;
    qint64 soundMark_ = 0;
    qint64 soundLength_ = 0;
    qint64 fileChanged_ = 0;
    qint64 fileNode_ = 0;
    int year_ = 0;
    int channels_ = 0;
    int sampleRate_ = 0;
    bool isPartOfFile_ = false;
};
