/*
 * Builds an MP4 in memory, byte by byte. Painted pictures go through the OpenH264 encoder, AAC
 * packets come from a test song, and both are repeated and laid out in time order until the wanted
 * length is reached. Each track notes where its samples landed, and the index boxes are written
 * from these notes afterwards. Every picture carries its number as bright and dark blocks, which
 * can be read back from a decoded frame.
 */
#include "stand-in/MusicVideo.h"

#include "stand-in/StandInService.h"
#include "support/M4aFile.h"
#include "support/TestAudio.h"

#include <QtEndian>
#include <wels/codec_api.h>

namespace stand_in {
namespace {

// Six bits reach 63, enough for the 60 pictures of a loop. Painting and reading must agree on it.
constexpr int NumberBits = 6; // as blocks along the bottom edge

// Keeps the low 32 bits of each value, high byte first, as MP4 fields want them; -1 becomes four
// bytes of 0xff.
QByteArray words(std::initializer_list<qint64> values) {
    QByteArray bytes;
    for (const qint64 value : values) {
        const auto word = qToBigEndian(static_cast<quint32>(value));
        bytes.append(reinterpret_cast<const char *>(&word), 4);
    }
    return bytes;
}

QByteArray zeros(int count) {
    return QByteArray(count, 0);
}

QByteArray box(const char *type, const QByteArray &content) {
    return words({content.size() + 8}) + type + content;
}

// A sunset: the sun sinks into the sea.
std::vector<unsigned char> paintPicture(QSize size, int number) {
    const int width = size.width(), height = size.height(), area = width * height;
    // Full-size brightness, then two colour planes of a quarter each: 160x90 gives 14400 + 3600 +
    // 3600 bytes.
    std::vector<unsigned char> planes(area * 3 / 2);
    const int sun = height / 4 + number * height / 200, radius = height / 7;
    for (int y = 0; y < height; ++y) {
        const bool isSea = y > height * 2 / 3;
        // Half the sun's chord in this row; max() keeps rows beyond the disc from taking the root
        // of a negative number.
        const int half = isSea ? 0 : int(std::sqrt(std::max(radius * radius - (y - sun) * (y - sun), 0)));
        std::memset(&planes[y * width], isSea ? 120 - 70 * y / height : 70 + 160 * y / height, width);
        std::memset(&planes[y * width + width / 2 - half], 225, 2 * half);
        std::memset(&planes[area + y / 2 * width / 2], isSea ? 150 : 150 - 100 * y / height, width / 2);
        std::memset(&planes[area * 5 / 4 + y / 2 * width / 2], isSea ? 118 : 128 + 70 * y / height,
                    width / 2);
        // The lowest bit is leftmost: number 5 lights the first and third blocks. Six blocks need
        // 96 pixels of width.
        for (int bit = 0; y >= height - 8 && bit < NumberBits; ++bit)
            std::memset(&planes[y * width + 16 * bit], number >> bit & 1 ? 235 : 16, 16);
    }
    return planes;
}

struct Film {
    QByteArray config;
    QList<QByteArray> samples;
};

Film encode(QSize size) {
    ISVCEncoder *encoder = nullptr;
    WelsCreateSVCEncoder(&encoder);
    int silence = WELS_LOG_QUIET;
    encoder->SetOption(ENCODER_OPTION_TRACE_LEVEL, &silence);
    const SEncParamBase settings{
        CAMERA_VIDEO_REAL_TIME,     size.width(), size.height(), 2'000'000, RC_OFF_MODE,
        MusicVideo::PicturesASecond};
    encoder->Initialize(&settings);
    // The last two bits of 0xff announce four-byte unit lengths, which the samples below carry.
    Film film{words({0x0142001f}) + '\xff', {}};
    for (int number = 0; number < MusicVideo::PicturesInLoop; ++number) {
        auto planes = paintPicture(size, number);
        const int width = size.width(), area = width * size.height();
        SSourcePicture picture{};
        picture.iColorFormat = videoFormatI420;
        picture.iPicWidth = picture.iStride[0] = width;
        picture.iPicHeight = size.height();
        picture.iStride[1] = picture.iStride[2] = width / 2;
        picture.pData[0] = &planes[0];
        picture.pData[1] = &planes[area];
        picture.pData[2] = &planes[area * 5 / 4];
        SFrameBSInfo coded{};
        encoder->EncodeFrame(&picture, &coded);
        QByteArray sample;
        for (const SLayerBSInfo &layer : std::span(coded.sLayerInfo, coded.iLayerNum)) {
            const auto *at = reinterpret_cast<const char *>(layer.pBsBuf);
            for (const int length : std::span(layer.pNalLengthInByte, layer.iNalCount)) {
                // The encoder puts a four-byte start code before each unit; MP4 wants the length
                // there instead.
                const QByteArray unit = words({length - 4}) + QByteArray(at + 4, length - 4);
                const int type = unit[4] & 0x1f; // 7 and 8 are the parameter sets
                // The avcC record wants a count and a two-byte length before each set, so mid(2)
                // drops the upper half of the four-byte one. Type 7 has to come first.
                if (type == 7 || type == 8)
                    film.config += (type == 7 ? '\xe1' : '\x01') + unit.mid(2);
                else
                    sample += unit;
                at += length;
            }
        }
        film.samples.append(sample);
    }
    encoder->Uninitialize();
    WelsDestroySVCEncoder(encoder);
    return film;
}

// Each sample is a chunk of its own.
struct Track {
    const char *kind;
    int timeScale;
    int sampleLength;
    QByteArray description;
    QList<QByteArray> loop;
    QList<qint64> positions = {};

    // Where the next sample would start: 45 pictures of 3000 units at 90000 a second give 1.5
    // seconds.
    double time() const { return double(positions.size()) * sampleLength / timeScale; }

    // Adding dataStart makes the positions absolute, as the chunk table wants them. Sample numbers
    // begin at 1, so a key distance of 60 marks samples 1, 61 and 121.
    QByteArray boxes(qint64 dataStart, int keyDistance, double delay) const {
        const qint64 count = positions.size();
        QByteArray sizes, chunks, keys;
        for (qint64 index = 0; index < count; ++index) {
            sizes += words({loop[index % loop.size()].size()});
            chunks += words({dataStart + positions[index]});
            if (index % keyDistance == 0)
                keys += words({index + 1});
        }
        const QByteArray table =
            box("stsd", words({0, 1}) + description) + box("stts", words({0, 1, count, sampleLength})) +
            box("stss", words({0, keys.size() / 4}) + keys) + box("stsc", words({0, 1, 1, 1, 1})) +
            box("stsz", words({0, 0, count}) + sizes) + box("stco", words({0, count}) + chunks);
        // An empty edit, marked by media time -1, holds the track back by the delay; the second
        // plays it whole. Both lengths are in the movie's thousandths of a second, and 1 << 16 is
        // normal speed.
        const QByteArray edits =
            words({0, 2, qint64(delay * 1000), -1, 1 << 16, qint64(time() * 1000), 0, 1 << 16});
        return box("trak", box("edts", box("elst", edits)) +
                               box("mdia", box("mdhd", words({0, 0, 0, timeScale, count * sampleLength, 0})) +
                                               box("hdlr", words({0, 0}) + kind + zeros(13)) +
                                               box("minf", box("stbl", table))));
    }
};

Track soundTrack() {
    const auto bytes = readFile(testAudioPath(MusicVideo::Song));
    const M4aFile song(bytes);
    const auto copy = [](Bytes part) {
        return QByteArray(reinterpret_cast<const char *>(part.data()), part.size());
    };
    const auto descriptor = [](char tag, const QByteArray &content) {
        return QByteArray(1, tag) + char(content.size()) + content;
    };
    const QByteArray decoder = descriptor(4, "\x40\x15" + zeros(11) + descriptor(5, copy(song.config)));
    Track track{"soun",
                MusicVideo::SampleRate,
                1024,
                box("mp4a", zeros(28) + box("esds", zeros(4) + descriptor(3, zeros(3) + decoder))),
                {}};
    for (const auto packet : song.packets)
        track.loop.append(copy(packet));
    return track;
}

const bool AreVideosAdded = StandInService::addPaths([](StandInService &service) {
    service.serve("/videos/", [](Call &call) {
        return bytes(
            MusicVideo{.size = call.path.endsWith("high.mp4") ? QSize(640, 360) : QSize(320, 180)}.file(),
            "video/mp4");
    });
});

} // namespace

QByteArray MusicVideo::file() const {
    const Film film = encode(size);
    Track pictures{"vide", 90000, 90000 / PicturesASecond, box("avc1", zeros(78) + box("avcC", film.config)),
                   film.samples};
    Track sound = soundTrack();
    QByteArray data;
    // The track that is behind goes next, pictures on a tie, so once it has reached the end the
    // other has too. Six seconds take 180 pictures and 259 sound packets.
    for (;;) {
        Track &next = hasSound && sound.time() < pictures.time() ? sound : pictures;
        if (next.time() >= seconds)
            break;
        const auto &sample = next.loop[next.positions.size() % next.loop.size()];
        next.positions.append(data.size());
        data += sample;
    }
    const auto movie = [&](qint64 dataStart) {
        return box("moov", box("mvhd", words({0, 0, 0, 1000, seconds * 1000}) + zeros(80)) +
                               pictures.boxes(dataStart, PicturesInLoop, picturesDelay) +
                               (hasSound ? sound.boxes(dataStart, 1, 0) : QByteArray()));
    };
    const QByteArray type = box("ftyp", "isom" + zeros(4));
    // Offsets take four bytes whatever their value, so a trial movie box built with 0 already has
    // the final size. The 8 is the header of mdat.
    const qint64 dataStart = type.size() + 8 + (beginsWithMovieBox ? movie(0).size() : 0);
    return beginsWithMovieBox ? type + movie(dataStart) + box("mdat", data)
                              : type + box("mdat", data) + movie(dataStart);
}

int MusicVideo::numberOn(const QImage &picture) {
    int number = 0;
    // Reads the middle of each block, away from edges that compression blurs. The picture must
    // have its coded size, since the block width is fixed.
    for (int bit = 0; bit < NumberBits; ++bit)
        number |= (qGray(picture.pixel(16 * bit + 8, picture.height() - 3)) > 128) << bit;
    return number;
}

} // namespace stand_in
