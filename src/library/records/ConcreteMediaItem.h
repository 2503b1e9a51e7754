#pragma once

#include "library/records/MediaItem.h"

#include <QDateTime>

// A song record with what its file's tags and properties say: what the library stores.
class ConcreteMediaItem : public MediaItem {
public:
    [[nodiscard]] int year() const noexcept { return year_; }
    [[nodiscard]] int channels() const noexcept { return channels_; }
    [[nodiscard]] int sample_rate() const noexcept { return sampleRate_; }
    [[nodiscard]] const QString &genre() const noexcept { return genre_; }
    [[nodiscard]] const QString &comment() const noexcept { return comment_; }
    [[nodiscard]] const QString &mimeType() const noexcept { return mimeType_; } // the extension as written
    [[nodiscard]] const QDateTime &timeAdded() const noexcept { return timeAdded_; }
    [[nodiscard]] const QDateTime &timeModified() const noexcept { return timeModified_; }
    [[nodiscard]] const QDateTime &timeLastPlay() const noexcept { return timeLastPlay_; }

    void setYear(int year) noexcept { year_ = year; }
    void setChannels(int channels) noexcept { channels_ = channels; }
    void setSampleRate(int hertz) noexcept { sampleRate_ = hertz; }
    void setGenre(const QString &genre) { genre_ = genre; }
    void setComment(const QString &comment) { comment_ = comment; }
    void setMimeType(const QString &type) { mimeType_ = type; }
    void setTimeAdded(const QDateTime &time) { timeAdded_ = time; }
    void setTimeModified(const QDateTime &time) { timeModified_ = time; }
    void setTimeLastPlay(const QDateTime &time) { timeLastPlay_ = time; }

    [[nodiscard]] bool isEqual(const MediaItem &other) const override;

private:
    QString genre_;
    QString comment_;
    QString mimeType_;
    QDateTime timeAdded_;
    QDateTime timeModified_;
    QDateTime timeLastPlay_;
    int year_ = 0;
    int channels_ = 0;
    int sampleRate_ = 0;
};

using ConcreteMediaItemPtr = std::shared_ptr<ConcreteMediaItem>;
