/*
 * Converts between variants and the XML form of property lists. Reader walks through the document
 * once and builds nested values by recursion; whatever is wrong is raised as an error of the XML
 * stream, which ends the loops on all levels. read() then gives up the result, while readable()
 * keeps what came before. Writer appends to out_ by the same kind of recursion, and a false from
 * any level makes the result empty. Both refuse values nested deeper than DeepestPropertyList.
 */
#include "platform/core/XmlPropertyList.h"

#include "platform/core/PropertyListTypes.h"

#include <QDateTime>
#include <QLocale>
#include <QTimeZone>
#include <QXmlStreamReader>
#include <cmath>

namespace {

// "T" and "Z" are plain letters to Qt, so this format carries no time zone: reading and writing
// each have to see to UTC themselves.
const QString DateFormat = QStringLiteral("yyyy-MM-ddTHH:mm:ssZ");

// Good for one pass: the stream can't go back, so call either read() or readable(), and only once.
class Reader {
public:
    explicit Reader(const QByteArray &bytes) : xml_(bytes) {}

    QVariant read() {
        const auto result = readable();
        return xml_.hasError() ? QVariant() : result;
    }

    // Up to the first damage.
    QVariant readable() {
        if (!xml_.readNextStartElement())
            return {};
        // Some writers leave the outer element out.
        if (xml_.name() == u"plist" && !xml_.readNextStartElement())
            return {};
        const auto result = value(0);
        // Finds damage behind the outer value as well, which read() must know of. The result no
        // longer changes.
        while (!xml_.atEnd())
            xml_.readNext();
        return result;
    }

private:
    // The value of the element that has just begun, up to its end.
    QVariant value(int depth) {
        // Copied, because name() is only a view into the reader, and the type is still needed
        // after readElementText() has moved on.
        const auto type = xml_.name().toString();
        // Each level is one more call on the stack, so a file can't be let nest without end. The
        // outer value has depth 0, and DeepestPropertyList itself is still allowed.
        if (depth > DeepestPropertyList)
            return damaged();
        if (type == u"dict")
            return dictionary(depth);
        if (type == u"array") {
            QVariantList list;
            // False at the array's end and also after an error, so damage in an entry ends the
            // loop too.
            while (xml_.readNextStartElement())
                list.append(value(depth + 1));
            return list;
        }
        // Needed for <true/> as well, since it moves past the end tag. An element inside the text
        // is an error, which it raises itself.
        const auto text = xml_.readElementText();
        // <string/> is an empty text and must not come back as null, which Values::isAbsent()
        // takes for no value.
        if (type == u"string")
            return text.isNull() ? QStringLiteral("") : text;
        if (type == u"true" || type == u"false")
            return type == u"true";
        if (type == u"data")
            return data(text);

        const auto plain = text.trimmed();
        if (type == u"integer")
            return integer(plain);
        bool valid = false;
        if (type == u"real") {
            const double number = plain.toDouble(&valid);
            return valid ? QVariant(number) : damaged();
        }
        if (type == u"date") {
            auto date = QDateTime::fromString(plain, DateFormat);
            // The date was read as local time. This changes the zone and leaves the clock as it
            // is: 12:00:00Z stays 12:00, now in UTC.
            date.setTimeZone(QTimeZone::utc());
            return date.isValid() ? QVariant(date) : damaged();
        }
        return damaged();
    }

    QVariant dictionary(int depth) {
        QVariantMap map;
        while (xml_.readNextStartElement()) {
            const bool isKey = xml_.name() == u"key";
            const auto key = isKey ? xml_.readElementText() : QString();
            // Keys and values are siblings in turn, as in <key>a</key><true/>. A value without a
            // key is damage, and so is a key without a value.
            if (!isKey || !xml_.readNextStartElement()) {
                damaged();
                break;
            }
            const auto member = value(depth + 1);
            // Damage inside a member drops all of that member: of a = 1 and b = {c = 2, damage},
            // only a is kept. A key that comes twice keeps its last value.
            if (!xml_.hasError())
                map.insert(key, member);
        }
        return map;
    }

    QVariant integer(const QString &text) {
        bool valid = false;
        // In base 16 Qt skips the "0x" by itself, so "0x1F" is 31.
        const int base = text.contains(u'x') ? 16 : 10;
        if (const auto number = text.toLongLong(&valid, base); valid)
            return number;
        // Only numbers from 2^63 up to 2^64 - 1 come out of here as unsigned; smaller ones were
        // returned as signed, and larger ones are damage.
        const auto large = text.toULongLong(&valid, base);
        return valid ? QVariant(large) : damaged();
    }

    QVariant data(const QString &text) {
        QByteArray base64 = text.toLatin1();
        // Files break long data into indented lines, and the strict decoding below would stop at
        // the first blank.
        base64.removeIf([](char c) { return std::isspace(static_cast<unsigned char>(c)); });
        const auto decoded = QByteArray::fromBase64Encoding(base64, QByteArray::AbortOnBase64DecodingErrors);
        // Empty data is a value too, so it gets an empty array instead of a null one.
        return decoded ? QVariant((*decoded).isNull() ? QByteArray("") : *decoded) : damaged();
    }

    // Once the error is raised, the stream reads no further and hasError() stays true, so callers
    // can simply return what they have.
    QVariant damaged() {
        xml_.raiseError(QStringLiteral("not a property list"));
        return {};
    }

    QXmlStreamReader xml_;
};

class Writer {
public:
    QByteArray write(const QVariant &value) {
        out_ = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n";
        // On failure out_ holds half a document, which is dropped here. An empty result can't be
        // mistaken for a good one, which has at least the header.
        return add(value, 0) ? out_ + "</plist>\n" : QByteArray();
    }

private:
    bool add(const QVariant &value, int depth) {
        if (depth > DeepestPropertyList)
            return false;
        switch (propertyListType(value)) {
        case PropertyListType::Boolean:
            out_.append(depth, '\t').append(value.toBool() ? "<true/>\n" : "<false/>\n");
            return true;
        case PropertyListType::Integer:
            return element("integer", QByteArray::number(value.toLongLong()), depth);
        case PropertyListType::Unsigned:
            return element("integer", QByteArray::number(value.toULongLong()), depth);
        case PropertyListType::Real:
            // The shortest digits that give the same double when read again.
            return element("real", QByteArray::number(value.toDouble(), 'g', QLocale::FloatingPointShortest),
                           depth);
        case PropertyListType::Date:
            // The "Z" is written whatever the zone is, so the time must be in UTC by then: 14:00
            // at +02:00 becomes 12:00:00Z.
            return element("date", value.toDateTime().toUTC().toString(DateFormat).toLatin1(), depth);
        case PropertyListType::Data:
            return element("data", value.toByteArray().toBase64(), depth);
        case PropertyListType::Text:
            return element("string", escaped(value.toString()), depth);
        case PropertyListType::List:
            return list(value.toList(), depth);
        case PropertyListType::Dictionary:
            return dictionary(value.toMap(), depth);
        // An absent value gets this far only as the outermost one, since lists and dictionaries
        // skip theirs.
        case PropertyListType::Absent:
        case PropertyListType::None:
            break;
        }
        return false;
    }

    bool list(const QVariantList &values, int depth) {
        out_.append(depth, '\t').append("<array>\n");
        // Entries behind an absent one move up: 1, absent, 2 is written as 1, 2. One that can't be
        // written fails the whole list.
        for (const auto &value : values)
            if (propertyListType(value) != PropertyListType::Absent && !add(value, depth + 1))
                return false;
        out_.append(depth, '\t').append("</array>\n");
        return true;
    }

    bool dictionary(const QVariantMap &values, int depth) {
        out_.append(depth, '\t').append("<dict>\n");
        for (auto entry = values.begin(); entry != values.end(); ++entry) {
            // Decided before the key is written, because a key without a value would be damage to
            // the Reader.
            if (propertyListType(*entry) == PropertyListType::Absent)
                continue;
            element("key", escaped(entry.key()), depth + 1);
            if (!add(*entry, depth + 1))
                return false;
        }
        out_.append(depth, '\t').append("</dict>\n");
        return true;
    }

    // The text goes in as it is, so it must be escaped already; numbers, dates and base64 have
    // nothing to escape. The result is always true, for add() to pass on.
    bool element(const char *name, const QByteArray &text, int depth) {
        out_.append(depth, '\t').append('<').append(name).append('>').append(text);
        out_.append("</").append(name).append(">\n");
        return true;
    }

    // A character that XML has no way to write would make the whole file unreadable: it is left out.
    static QByteArray escaped(const QString &text) {
        QString result;
        result.reserve(text.size());
        // XML readers turn a bare "\r" into "\n", so it is written as a reference. Characters
        // beyond U+FFFF pass as two surrogates, which both lie below 0xfffe.
        for (const QChar c : text)
            if (c == u'&')
                result += u"&amp;";
            else if (c == u'<')
                result += u"&lt;";
            else if (c == u'>')
                result += u"&gt;";
            else if (c == u'\r')
                result += u"&#13;";
            else if ((c >= u' ' || c == u'\n' || c == u'\t') && c < QChar(0xfffe))
                result += c;
        return result.toUtf8();
    }

    QByteArray out_;
};

} // namespace

QVariant readXmlPropertyList(const QByteArray &bytes) {
    return Reader(bytes).read();
}

QVariantMap readableXmlPropertyList(const QByteArray &bytes) {
    // Any outer value but a dictionary gives an empty map.
    return Reader(bytes).readable().toMap();
}

QByteArray writeXmlPropertyList(const QVariant &value) {
    return Writer().write(value);
}
