#include "library/tags/BareFile.h"

#include "engine/parsers/AdtsHeader.h"
#include "library/tags/PlainFrames.h"

#include <QFile>
#include <taglib/apefooter.h>
#include <taglib/id3v2header.h>

namespace library {

namespace {

using engine::AdtsHeader;

std::optional<AdtsHeader> headerAt(QByteArrayView bytes) {
    return AdtsHeader::decode(
        {reinterpret_cast<const std::uint8_t *>(bytes.data()), static_cast<size_t>(bytes.size())});
}

// Goes from frame to frame, from the device's place on: their sizes differ too much to tell the length from a
// few.
SoundProperties soundOfAac(QIODevice &frames) {
    constexpr qint64 HeaderSize = static_cast<qint64>(AdtsHeader::Bytes);
    constexpr int FarthestWithoutSound = 0x50000;

    std::optional<AdtsHeader> stream;
    qint64 samples = 0;
    qint64 bytes = 0;
    for (int lost = 0; lost < FarthestWithoutSound;) {
        const auto header = headerAt(frames.peek(HeaderSize));
        qint64 frame = header ? static_cast<qint64>(header->frameLength) : 0;
        // Other bytes may look like a header by chance, but not once more where the frame would end.
        if (frame > 0 && !stream && !headerAt(frames.peek(frame + HeaderSize).mid(frame)))
            frame = 0;
        if (frame < HeaderSize || (stream && !header->sameStream(*stream))) {
            ++lost;
            if (frames.skip(1) < 1)
                break;
            continue;
        }
        if (frames.skip(frame) < frame)
            break;
        stream = header;
        samples += header->samplesPerFrame();
        bytes += frame;
        lost = 0;
    }
    if (samples == 0)
        return {};
    const double seconds = double(samples) / stream->sampleRate;
    return {static_cast<int>(seconds), qRound(double(bytes) * 8 / seconds / 1000), stream->sampleRate,
            stream->channelConfiguration == 1 ? 1 : 2};
}

} // namespace

BareFile::BareFile(TagLib::FileName path, bool measureAac) : File(path) {
    if (!isValid())
        return;
    qint64 sound = 0;
    if (readBlock(3) == "ID3") {
        tag_ = std::make_unique<TagLib::ID3v2::Tag>(this, 0, &PlainFrames::instance());
        sound = tag_->header()->completeTagSize();
    }
    const auto isAt = [this](const char *mark, long place) {
        seek(std::max(place, 0L));
        return place >= 0 && readBlock(qstrlen(mark)) == mark;
    };
    constexpr long ShortTagBytes = 128;
    long end = length();
    if (isAt("TAG", end - ShortTagBytes)) {
        end -= ShortTagBytes;
        id3v1Tag_ = std::make_unique<TagLib::ID3v1::Tag>(this, end);
    }
    const auto footer = end - static_cast<long>(TagLib::APE::Footer::size());
    if (isAt("APETAGEX", footer))
        apeTag_ = std::make_unique<TagLib::APE::Tag>(this, footer);
    QFile frames(QFile::decodeName(path));
    if (measureAac && frames.open(QIODevice::ReadOnly) && frames.seek(sound))
        sound_ = soundOfAac(frames);
}

} // namespace library
