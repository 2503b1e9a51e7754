/*
 * Holds independent helpers for text: escaping, digests, file names, cutting and Base64. They keep
 * no state and return new strings.
 */
#include "foundation/text/Text.h"

#include "platform/core/Values.h"

#include <QCryptographicHash>
#include <QUrl>
#include <algorithm>
#include <limits>

QString stringWithUrlFormat(const QString &text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text));
}

QString stringWithMD5Encryption(const QString &text) {
    if (text.isEmpty())
        return {};
    const auto digest = QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Md5);
    return QString::fromLatin1(digest.toHex().toUpper());
}

QString stringWithLegalFilePathFormat(const QString &text) {
    constexpr QStringView Refused = u"/\\*|:?\"<>";
    QString result = text;
    // One character replaces one, so the length stays: "AC/DC" becomes "AC_DC".
    std::replace_if(
        result.begin(), result.end(), [&](QChar c) { return Refused.contains(c); }, u'_');
    return result;
}

QString connectString(const QString &first, const QString &second) {
    if (first.isEmpty() || second.isEmpty())
        return first.isEmpty() ? second : first;
    return first + QStringLiteral(" - ") + second;
}

QString truncateByMaxLength(const QString &text, qsizetype length) {
    // A negative length gives an empty text, and one beyond the end gives the whole text.
    const auto end = std::clamp<qsizetype>(length, 0, text.size());
    // A cut between the two halves of a surrogate pair moves back by one unit. With "a" and a
    // two-unit character, length 2 gives just "a".
    const bool splitsCharacter = end > 0 && end < text.size() && text[end].isLowSurrogate();
    return text.left(splitsCharacter ? end - 1 : end);
}

QString fileNameWithNoExtension(const QString &path) {
    const auto name = path.mid(path.lastIndexOf(u'/') + 1);
    const qsizetype dot = name.lastIndexOf(u'.');
    // A dot at the very start begins no extension: ".name" stays whole, while "a.b.mp3" gives
    // "a.b".
    return dot > 0 ? name.left(dot) : name;
}

int onlineSongIdBeginOfFileName(const QString &name) {
    const qint64 id = Values::integer(name.left(name.indexOf(u'_')));
    // The range is checked before the cast, so a number too large for an int gives 0 and not
    // another song's id.
    return id > 0 && id <= std::numeric_limits<int>::max() ? static_cast<int>(id) : 0;
}

QString base64EncodedString(const QByteArray &bytes, int lineLength) {
    const auto line = QString::fromLatin1(bytes.toBase64());
    if (lineLength <= 0)
        return line;
    // Rounded up to whole groups of four characters: a length of 6 makes lines of 8.
    const qsizetype groupsInLine = (lineLength + 3) / 4;
    QString lines;
    for (qsizetype start = 0; start < line.size(); start += 4 * groupsInLine) {
        lines += QStringView(line).mid(start, 4 * groupsInLine);
        // A full last line gets its line feed too, a shorter one doesn't: 16 characters in lines
        // of 8 have two.
        if (start + 4 * groupsInLine <= line.size())
            lines += u'\n';
    }
    return lines;
}
