/*
 * Reads one offered file from a reply or from stored JSON, writes it back, and derives its label,
 * byte size and length. The service's values stay as text, and the derived ones are worked out at
 * each call. Lists go to the database and back through the two JSON functions, which use the same
 * per-file parser and writer as the rest.
 */
#include "library/records/OnlineMusicUrlInfoModel.h"

#include "library/records/MediaItem.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <array>

QString OnlineMusicUrlInfoModel::type_description() const {
    // The limits are uneven on purpose of the comparisons: 187 is still normal and 188 high, 299
    // is high and 300 extreme high, and 320 is the last before lossless.
    return Bundle::text(bitrate <= 64    ? "Compressed Quality"
                        : bitrate <= 187 ? "Normal Quality"
                        : bitrate < 300  ? "High Quality"
                        : bitrate <= 320 ? "Extreme High Quality"
                                         : "Lossless Quality");
}

qint64 OnlineMusicUrlInfoModel::sizeBytes() const {
    // "4.5M" comes to 4718592 bytes; a negative number is raised to 0.
    return size.endsWith(u'M') ? std::max<qint64>(Values::integer(Values::real(size) * 1024 * 1024), 0) : 0;
}

std::chrono::seconds OnlineMusicUrlInfoModel::length() const {
    constexpr qint64 BytesInKilobit = 1000 / 8;
    const int told = MediaItem::secondsFromString(duration);
    // A told duration goes first. Without a positive bit rate there is nothing to divide by, so
    // the told value is returned as it is.
    if (told > 0 || bitrate <= 0)
        return std::chrono::seconds(told);
    // "4M" at 128 kbit/s: 4194304 / 125 / 128 gives 262 whole seconds.
    return std::chrono::seconds(std::min<qint64>(sizeBytes(), INT32_MAX) / BytesInKilobit / bitrate);
}

void OnlineMusicUrlInfoModel::parseFromData(const ReplyEntry &data) {
    url = data.webAddress("url");
    type = data.integer("type");
    bitrate = data.integer("bitrate");
    duration = data.text("duration");
    format = data.text("format");
    size = data.text("size");
    repliedLabel = data.text("type_description");
}

QJsonObject OnlineMusicUrlInfoModel::toDictionary() const {
    // The label written is our own, not repliedLabel, so an entry read back from this holds our
    // text there.
    return {{"timestamp", 0},   {"type", type},        {"type_description", type_description()},
            {"url", url},       {"size", size},        {"bitrate", bitrate},
            {"format", format}, {"duration", duration}};
}

QList<OnlineMusicUrlInfoModel> OnlineMusicUrlInfoModel::urlInfosWithJSONString(const QString &text) {
    QList<OnlineMusicUrlInfoModel> infos;
    if (text.isEmpty())
        return infos;
    // Unreadable text yields an empty array. An element that is no object still adds an entry,
    // parsed from an empty map.
    for (const QJsonValue element : QJsonDocument::fromJson(text.toUtf8()).array())
        infos.emplaceBack().parseFromData(element.toObject().toVariantMap());
    return infos;
}

QString OnlineMusicUrlInfoModel::JSONStringWithUrlInfos(const QList<OnlineMusicUrlInfoModel> &infos) {
    // An empty list is stored as empty text, not "[]", which the reader above takes back as an
    // empty list.
    if (infos.isEmpty())
        return {};
    QJsonArray elements;
    for (const auto &info : infos)
        elements.append(info.toDictionary());
    return QString::fromUtf8(QJsonDocument(elements).toJson(QJsonDocument::Compact));
}

int OnlineMusicUrlInfoModel::downloadQualityTypeForButtonIndex(int row) noexcept {
    // Indexed by row: row 1 gives type 5 and row 4 type 1. Type 2 has no row, and a row outside
    // the menu gives 3.
    constexpr std::array Types = {0, 5, 4, 3, 1};
    return row >= 0 && static_cast<size_t>(row) < Types.size() ? Types[static_cast<size_t>(row)] : 3;
}
