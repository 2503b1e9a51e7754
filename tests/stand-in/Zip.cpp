/*
 * Writes the entries one after the other, then a directory of them, then the record that ends an
 * archive. Nothing is checked, so double names or false sizes go in as given.
 */
#include "stand-in/Zip.h"

#include <QDataStream>
#include <zlib.h>

namespace stand_in {
namespace {

// Each number takes the width of its type, so the casts decide the layout: quint16(20) becomes the
// bytes 14 00.
template <class... Numbers>
QByteArray littleEndian(Numbers... numbers) {
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream.setByteOrder(QDataStream::LittleEndian);
    (stream << ... << numbers);
    return bytes;
}

} // namespace

QByteArray zip(const QList<ZipEntry> &entries) {
    QByteArray files;
    QByteArray directory;
    for (const auto &entry : entries) {
        const auto &plain = entry.contents;
        // qCompress puts a length and zlib's frame around the deflated bytes.
        const auto packed = plain.isEmpty() ? plain : qCompress(plain).mid(6).chopped(4);
        const auto checksum =
            crc32(0, reinterpret_cast<const Bytef *>(plain.constData()), uInt(plain.size()));
        // The 26 bytes that both headers of an entry share, so a stated size stands in both.
        const auto facts =
            littleEndian(quint16(20), quint16(0x800), quint16(plain.isEmpty() ? 0 : Z_DEFLATED), quint32(0),
                         quint32(checksum), quint32(packed.size()), entry.statedSize.value_or(plain.size()),
                         quint16(entry.name.size()), quint16(0));
        // Before the entry is added to files, whose size is still the offset where it will begin.
        directory +=
            "PK\1\2" + littleEndian(quint16(0x314)) + facts +
            littleEndian(quint16(0), quint16(0), quint16(0), entry.mode << 16, quint32(files.size())) +
            entry.name;
        files += "PK\3\4" + facts + entry.name + packed;
    }
    const auto count = quint16(entries.size());
    return files + directory + "PK\5\6" +
           littleEndian(quint32(0), count, count, quint32(directory.size()), quint32(files.size()),
                        quint16(0));
}

} // namespace stand_in
