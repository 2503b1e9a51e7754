/*
 * Turns JSON from outside into a map and reads its fields so that a wrong kind yields an empty
 * value instead of an error. The readers by key fetch the value and leave the conversion to Values
 * or to the static functions, which also serve for values that have no key.
 */
#include "foundation/network/ReplyEntry.h"

#include "foundation/text/Text.h"
#include "platform/core/Values.h"
#include "platform/net/WebAddress.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <limits>

std::optional<ReplyEntry> ReplyEntry::fromJson(const QByteArray &text) {
    // Longer lists come in pages of fifty. Each song takes some kilobytes.
    constexpr qsizetype MostElements = 1000;
    const auto json = QJsonDocument::fromJson(text);
    if (!json.isObject())
        return std::nullopt;
    QVariantMap values;
    const QJsonObject object = json.object();
    for (auto field = object.begin(); field != object.end(); ++field) {
        // Shortened before the conversion, so that surplus elements aren't turned into variants:
        // of 1200 the first 1000 remain. Lists deeper inside the object keep their length.
        QJsonArray array = field->toArray();
        while (array.size() > MostElements)
            array.removeLast();
        values.insert(field.key(), field->isArray() ? array.toVariantList() : field->toVariant());
    }
    return values;
}

bool ReplyEntry::has(const char *key) const {
    return !Values::isAbsent(value(key));
}

int ReplyEntry::integer(const char *key) const {
    return integerOf(value(key));
}

std::optional<int> ReplyEntry::optionalInteger(const char *key) const {
    // Lets a caller tell a field that is 0 from one that is missing, which integer() can't.
    return has(key) ? std::optional(integer(key)) : std::nullopt;
}

QString ReplyEntry::text(const char *key) const {
    return Values::text(value(key));
}

QString ReplyEntry::name(const char *key) const {
    return truncateByMaxLength(text(key), LongestName);
}

QString ReplyEntry::webAddress(const char *key) const {
    return webAddressOf(value(key));
}

int ReplyEntry::integerOf(const QVariant &value) {
    using Limits = std::numeric_limits<int>;
    // Clamped before the cast, which would otherwise change the number: 3000000000 reads as
    // 2147483647.
    return static_cast<int>(std::clamp<qlonglong>(Values::integer(value), Limits::min(), Limits::max()));
}

QString ReplyEntry::webAddressOf(const QVariant &value) {
    const QString address = Values::text(value);
    return isWebAddress(QUrl(address)) ? address : QString();
}

QList<ReplyEntry> ReplyEntry::entriesOf(const QVariant &array) {
    QList<ReplyEntry> entries;
    // Elements of another kind are left out, so the result may be shorter than the array and its
    // positions may differ.
    for (const QVariant &element : array.toList())
        if (element.typeId() == QMetaType::QVariantMap)
            entries.append(element.toMap());
    return entries;
}
