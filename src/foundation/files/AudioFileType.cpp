/*
 * Recognises three audio formats by their first bytes and falls back on the path's extension.
 */
#include "foundation/files/AudioFileType.h"

#include <QFile>

QString FileExt(const QString &path) {
    constexpr QByteArrayView AsfHeader("\x30\x26\xB2\x75\x8E\x66\xCF\x11\xA6\xD9\x00\xAA\x00\x62\xCE\x6C",
                                       16);
    constexpr qint64 SampleLength = 32;

    QFile file(path);
    const auto start = file.open(QIODevice::ReadOnly) ? file.read(SampleLength) : QByteArray();
    // A shorter or unreadable file goes straight to its extension, so sliced(4) below has enough
    // bytes to work on.
    if (start.size() == SampleLength) {
        if (start.startsWith(AsfHeader))
            return QStringLiteral("WMA");
        if (start.startsWith("ftyp") || QByteArrayView(start).sliced(4).startsWith("ftyp"))
            return QStringLiteral("M4A");
        if (start.startsWith("MAC "))
            return QStringLiteral("APE");
    }
    return pathExtension(path);
}

QString pathExtension(const QString &path) {
    const auto name = path.mid(path.lastIndexOf(u'/') + 1);
    const qsizetype dot = name.lastIndexOf(u'.');
    // A name's leading dot doesn't count: ".mp3" has no extension, while "a.tar.gz" gives "gz".
    return dot > 0 ? name.mid(dot + 1) : QString();
}
