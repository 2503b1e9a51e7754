/*
 * Looks for MPEG sound near the start of a file, behind an ID3v2 tag if there is one. hasMpegSound
 * reads a stretch and hasFrames searches it byte by byte.
 */
#include "library/tags/MpegSound.h"

#include "engine/parsers/MpegHeader.h"

#include <QFile>
#include <taglib/id3v2header.h>

namespace library {

namespace {

std::optional<engine::MpegHeader> headerAt(QByteArrayView bytes, qsizetype at) {
    if (at + static_cast<qsizetype>(engine::MpegHeader::Bytes) > bytes.size())
        return std::nullopt;
    return engine::MpegHeader::decode(
        {reinterpret_cast<const std::uint8_t *>(bytes.data()) + at, engine::MpegHeader::Bytes});
}

// One header can turn up by chance, so a second of the same stream must stand one frame length on:
// after one at 100 with length 417, at 517. Both must lie within the bytes read.
bool hasFrames(QByteArrayView bytes) {
    for (qsizetype at = 0; at < bytes.size(); ++at)
        if (const auto header = headerAt(bytes, at))
            if (const auto next = headerAt(bytes, at + header->frameLength);
                next && next->sameStream(*header))
                return true;
    return false;
}

} // namespace

bool hasMpegSound(const QString &path) {
    constexpr qint64 Nearest = 8192;
    constexpr qint64 Farthest = 0x50000;
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return false;
    const auto tag = file.read(TagLib::ID3v2::Header::size());
    const bool isTag = tag.startsWith("ID3") && tag.size() == TagLib::ID3v2::Header::size();
    const qint64 start =
        isTag ? TagLib::ID3v2::Header(TagLib::ByteVector(tag.data(), unsigned(tag.size()))).completeTagSize()
              : 0;
    // The longer read starts over at the same place, so it also finds a pair that crosses the end
    // of the first 8192 bytes.
    for (const qint64 reach : {Nearest, Farthest})
        if (file.seek(start) && hasFrames(file.read(reach)))
            return true;
    return false;
}

} // namespace library
