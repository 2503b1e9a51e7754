#pragma once

#include "foundation/network/ReplyEntry.h"

#include <QJsonObject>
#include <QList>
#include <QString>
#include <chrono>

// One file that the online service offers for a song: to listen to, to download, or its music video.
struct OnlineMusicUrlInfoModel {
    QString url;
    int type = 0;     // quality, 0 to 5
    int bitrate = 0;  // kbit/s
    QString duration; // "minutes:seconds"
    QString format;
    QString size;         // megabytes, followed by "M"
    QString repliedLabel; // what the service itself calls the quality; type_description() is what we show

    // The quality's name in the user's language, by bit rate.
    [[nodiscard]] QString type_description() const;
    // 0 unless the size text ends in "M".
    [[nodiscard]] qint64 sizeBytes() const;
    // Where the service tells no duration, by size and bit rate; 0 when it doesn't tell these either.
    [[nodiscard]] std::chrono::seconds length() const;

    void parseFromData(const ReplyEntry &data); // a URL that is no web address is left out
    [[nodiscard]] QJsonObject toDictionary() const;

    // Lists stand as JSON text in the song database. Text that is no JSON array gives no entries.
    [[nodiscard]] static QList<OnlineMusicUrlInfoModel> urlInfosWithJSONString(const QString &text);
    [[nodiscard]] static QString JSONStringWithUrlInfos(const QList<OnlineMusicUrlInfoModel> &infos);

    // The quality type of a row of the download-quality menu.
    [[nodiscard]] static int downloadQualityTypeForButtonIndex(int row) noexcept;

    bool operator==(const OnlineMusicUrlInfoModel &) const = default;
};
