#include "library/records/OnlineMusicUrlInfoModel.h"

#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <array>

QString OnlineMusicUrlInfoModel::type_description() const {
    return Bundle::text(bitrate <= 64    ? "Compressed Quality"
                        : bitrate <= 187 ? "Normal Quality"
                        : bitrate < 300  ? "High Quality"
                        : bitrate <= 320 ? "Extreme High Quality"
                                         : "Lossless Quality");
}

qint64 OnlineMusicUrlInfoModel::sizeBytes() const {
    return size.endsWith(u'M') ? static_cast<qint64>(Values::real(size) * 1024 * 1024) : 0;
}

void OnlineMusicUrlInfoModel::parseFromData(const QJsonObject &data) {
    const auto integer = [&](QLatin1String key) {
        return static_cast<int>(Values::integer(data[key].toVariant()));
    };
    const auto text = [&](QLatin1String key) { return Values::text(data[key].toVariant()); };
    url = text(QLatin1String("url"));
    type = integer(QLatin1String("type"));
    bitrate = integer(QLatin1String("bitrate"));
    duration = text(QLatin1String("duration"));
    format = text(QLatin1String("format"));
    size = text(QLatin1String("size"));
    repliedLabel = text(QLatin1String("type_description"));
}

QJsonObject OnlineMusicUrlInfoModel::toDictionary() const {
    return {{"timestamp", 0},   {"type", type},        {"type_description", type_description()},
            {"url", url},       {"size", size},        {"bitrate", bitrate},
            {"format", format}, {"duration", duration}};
}

QList<OnlineMusicUrlInfoModel> OnlineMusicUrlInfoModel::urlInfosWithJSONString(const QString &text) {
    QList<OnlineMusicUrlInfoModel> infos;
    if (text.isEmpty())
        return infos;
    for (const QJsonValue element : QJsonDocument::fromJson(text.toUtf8()).array())
        infos.emplaceBack().parseFromData(element.toObject());
    return infos;
}

QString OnlineMusicUrlInfoModel::JSONStringWithUrlInfos(const QList<OnlineMusicUrlInfoModel> &infos) {
    if (infos.isEmpty())
        return {};
    QJsonArray elements;
    for (const auto &info : infos)
        elements.append(info.toDictionary());
    return QString::fromUtf8(QJsonDocument(elements).toJson(QJsonDocument::Compact));
}

int OnlineMusicUrlInfoModel::downloadQualityTypeForButtonIndex(int row) noexcept {
    constexpr std::array types = {0, 5, 4, 3, 1};
    return row >= 0 && static_cast<size_t>(row) < types.size() ? types[static_cast<size_t>(row)] : 3;
}
