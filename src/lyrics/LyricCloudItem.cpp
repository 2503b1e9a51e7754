/*
 * Reads search results from XML, derives the code for a download and converts items to and from
 * archive fields. Both ways in, parse() and fromArchive(), read the ID through idOf(), so that a
 * missing or malformed one becomes none and not 0.
 */
#include "lyrics/LyricCloudItem.h"

#include "online/ServiceAddress.h"

#include <QCryptographicHash>
#include <QXmlStreamReader>

namespace {

std::optional<qint64> idOf(const QVariant &value) {
    bool isNumber = false;
    const auto id = value.toLongLong(&isNumber);
    return isNumber ? std::optional(id) : std::nullopt;
}

} // namespace

QList<LyricCloudItem> LyricCloudItem::parse(const QByteArray &reply) {
    QList<LyricCloudItem> items;
    QXmlStreamReader xml(reply);
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != u"lrc")
            continue;
        const auto attributes = xml.attributes();
        items.append({attributes.value("title").toString(), attributes.value("artist").toString(),
                      idOf(attributes.value("lrcID").toString()),
                      attributes.hasAttribute("trc") && attributes.value("trc") != u"0"});
    }
    // An error may appear after items have been collected, so they are dropped together.
    return xml.hasError() ? QList<LyricCloudItem>() : items;
}

QString LyricCloudItem::teaCode() const {
    // The order and the line breaks are part of what is hashed; changing either changes the code.
    // A missing ID counts as 0.
    const QStringList parts{ServiceAddress::value(ServiceValue::LyricKey), title, artist,
                            QString::number(lyricID.value_or(0))};
    const auto digest = QCryptographicHash::hash(parts.join(u'\n').toUtf8(), QCryptographicHash::Sha256);
    return QString::fromLatin1(digest.left(8).toHex());
}

// A missing ID is stored as an invalid QVariant, which idOf() reads back as none.
QVariantMap LyricCloudItem::archiveFields() const {
    return {
        {"Title", title}, {"Artist", artist}, {"LyricID", lyricID ? *lyricID : QVariant()}, {"IsTRC", trc}};
}

LyricCloudItem LyricCloudItem::fromArchive(const QVariantMap &fields) {
    return {fields["Title"].toString(), fields["Artist"].toString(), idOf(fields["LyricID"]),
            fields["IsTRC"].toBool()};
}
