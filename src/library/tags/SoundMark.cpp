/*
 * Derives a number from a file's sound. mark skips leading tags and takes the digest that a FLAC
 * file carries; failing that, soundOf finds the sound's range by the first bytes, and a piece from
 * its middle is read. soundMark hashes the result. The walks over tags, chunks and boxes stop
 * after MostParts steps, and reads past the end give nothing or zeros, so damaged files come to an
 * end too.
 */
#include "library/tags/SoundMark.h"

#include "engine/parsers/Bytes.h"

#include <QCryptographicHash>
#include <QFile>
#include <algorithm>

namespace library {

namespace {

using namespace engine;

// Where the sound stands in a file. Tags may take any room before and after it.
struct Range {
    qint64 begin = 0;
    qint64 end = 0;
};

class SoundFile {
public:
    explicit SoundFile(const QString &path) : file_(path) {
        // If the file can't be opened, size_ stays 0, at finds nothing and the mark becomes 0.
        if (file_.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
            size_ = file_.size();
    }

    [[nodiscard]] QByteArray mark() {
        const qint64 begin = afterTags();
        const auto head = at(begin, 16);
        if (head.startsWith("fLaC"))
            if (const auto samples = digestOfSamples(begin + 4); !samples.isEmpty())
                return samples;
        const Range sound = soundOf(begin, head);
        // The middle tells more than the silence at both ends.
        constexpr qint64 MostBytes = 32768;
        const qint64 length = std::max<qint64>(sound.end - sound.begin, 0);
        const qint64 read = std::min(length, MostBytes);
        // Of 1,000,000 bytes, 32,768 are read from 483,616 on. The length is added to tell apart
        // sounds with the same middle.
        const auto bytes = at(sound.begin + (length - read) / 2, read);
        return bytes.isEmpty() ? bytes : bytes + QByteArray::number(length);
    }

private:
    static constexpr int MostParts = 1000; // of a damaged file, too

    QByteArray at(qint64 place, qint64 count) {
        return place >= 0 && place < size_ && file_.seek(place) ? file_.read(count) : QByteArray();
    }
    // The same, and zeros beyond the file's end.
    QByteArray whole(qint64 place, qint64 count) { return at(place, count).leftJustified(count, '\0'); }
    static const std::uint8_t *numbers(const QByteArray &bytes, qsizetype place = 0) {
        return reinterpret_cast<const std::uint8_t *>(bytes.constData()) + place;
    }

    qint64 afterTags() {
        constexpr qint64 HeaderSize = 10;
        qint64 place = 0;
        for (int tag = 0; tag < MostParts; ++tag) {
            const auto head = whole(place, HeaderSize);
            if (!head.startsWith("ID3"))
                break;
            // The size leaves out the header: 00 00 02 01 is 2 * 128 + 1 = 257, so the tag takes
            // 267 bytes, or 277 with a footer.
            qint64 size = 0; // seven bits in each byte
            for (int byte = 6; byte < 10; ++byte)
                size = size << 7 | (head[byte] & 0x7f);
            const bool hasFooter = (head[5] & 0x10) != 0;
            place += size + (hasFooter ? 2 * HeaderSize : HeaderSize);
        }
        return place;
    }

    // Peels tags off the end one by one, as several kinds may follow each other in any order. A
    // size that would reach before begin ends it.
    qint64 beforeTags(qint64 begin) {
        qint64 end = size_;
        for (int tags = 0; tags < MostParts; ++tags) {
            qint64 tag = 0;
            if (at(end - 128, 3) == "TAG") {
                tag = 128;
            } else if (const auto ape = whole(end - 32, 32); ape.startsWith("APETAGEX")) {
                // The APE size covers the items and this footer; a header, told by the top flag
                // bit, adds 32.
                const bool hasHeader = (littleEndian32(numbers(ape, 20)) & 0x80000000) != 0;
                tag = littleEndian32(numbers(ape, 12)) + (hasHeader ? 32 : 0);
            } else if (const auto lyrics = at(end - 15, 15); lyrics.endsWith("LYRICS200")) {
                // Six digits before the mark give the size without these 15 bytes:
                // "000120LYRICS200" makes 135.
                tag = lyrics.first(6).toLongLong() + 15;
            }
            if (tag <= 0 || end - tag < begin)
                break;
            end -= tag;
        }
        return end;
    }

    // What the encoder has noted of the samples themselves, if it has.
    QByteArray digestOfSamples(qint64 firstBlock) {
        // The stream information comes first: 4 bytes of block head, 10 of block and frame sizes,
        // 8 with sample rate and length, then 16 of MD5 digest. The last 24 are returned. A digest
        // of zeros means that none was noted, and a file that ends before it reads the same; mark
        // then turns to the bytes themselves.
        constexpr int RateAndLength = 4 + 10;
        constexpr int Digest = RateAndLength + 8;
        const auto information = whole(firstBlock, Digest + 16);
        return information.endsWith(QByteArray(16, '\0')) ? QByteArray() : information.mid(RateAndLength);
    }

    Range soundOf(qint64 begin, const QByteArray &head) {
        if (head.startsWith("RIFF") || head.startsWith("FORM") || head.startsWith("caff"))
            return dataChunk(begin, head.first(4));
        if (head.mid(4, 4) == "ftyp")
            return mediaOfMp4(begin);
        if (head.startsWith("\x30\x26\xb2\x75\x8e\x66\xcf\x11")) { // WMA: the header object, then the sound
            // Sizes are capped at size_ before they are added, since a damaged one near 2^63 would
            // overflow.
            const qint64 data = begin + std::min(objectSize(begin), size_);
            return {data + 50, std::min(data + std::min(objectSize(data), size_), size_)};
        }
        if (head.startsWith("fLaC"))
            return {afterFlacHeader(begin + 4), size_};
        return {begin, beforeTags(begin)};
    }

    static qint64 sizeIn(std::uint64_t number) { return static_cast<qint64>(number & 0x7fffffffffffffff); }
    // Of an object of a WMA file.
    qint64 objectSize(qint64 object) { return sizeIn(littleEndian64(numbers(whole(object + 16, 8)))); }

    // The chunk that holds the samples of a WAV, AIFF or CAF file.
    Range dataChunk(qint64 place, const QByteArray &form) {
        const bool isCaf = form == "caff";
        const qint64 headSize = isCaf ? 12 : 8;
        place += isCaf ? 8 : 12;
        for (int chunk = 0; chunk < MostParts && place < size_; ++chunk) {
            const auto head = whole(place, headSize);
            // CAF has big-endian 64-bit sizes, where -1 stands for unknown; AIFF has big-endian
            // and WAV little-endian 32-bit ones.
            const qint64 size = isCaf            ? static_cast<qint64>(bigEndian64(numbers(head, 4)))
                                : form == "RIFF" ? littleEndian32(numbers(head, 4))
                                                 : bigEndian32(numbers(head, 4));
            place += headSize;
            const bool isLast = size < 0 || size > size_ - place; // as encoders write that don't know it
            if (head.startsWith(form == "FORM" ? "SSND" : "data"))
                return {place, isLast ? size_ : place + size};
            if (isLast)
                break;
            // WAV and AIFF chunks are padded to even lengths: one of 5 bytes takes 6.
            place += isCaf ? size : size + (size & 1);
        }
        return {};
    }

    Range mediaOfMp4(qint64 place) {
        Range largest;
        for (int box = 0; box < MostParts && place < size_; ++box) {
            const auto head = whole(place, 16);
            const qint64 shortSize = bigEndian32(numbers(head));
            const qint64 headSize = shortSize == 1 ? 16 : 8;
            // A size of 1 means that the real one follows in 64 bits, and 0 that the box runs to
            // the file's end.
            qint64 size = shortSize == 1 ? sizeIn(bigEndian64(numbers(head, 8))) : shortSize;
            if (shortSize == 0 || size > size_ - place)
                size = size_ - place;
            if (size < headSize)
                break;
            if (head.mid(4, 4) == "mdat" && size - headSize > largest.end - largest.begin)
                largest = {place + headSize, place + size};
            place += size;
        }
        return largest;
    }

    // Needed only when the digest is missing. The mask drops the byte with flag and kind: 84 00 00
    // 28 moves on by 4 + 40 and ends the walk.
    qint64 afterFlacHeader(qint64 place) {
        for (int block = 0; block < MostParts && place < size_; ++block) {
            const auto head = whole(place, 4);
            place += 4 + (bigEndian32(numbers(head)) & 0xffffff);
            if ((head[0] & 0x80) != 0) // the last one
                break;
        }
        return place;
    }

    QFile file_;
    qint64 size_ = 0;
};

} // namespace

qint64 soundMark(const QString &path) {
    const auto mark = SoundFile(path).mark();
    if (mark.isEmpty())
        return 0;
    const auto digest = QCryptographicHash::hash(mark, QCryptographicHash::Md5);
    // The shift fits the first eight digest bytes into a qint64 without a sign, and the least
    // result is 1 because 0 means no sound.
    return std::max<qint64>(bigEndian64(reinterpret_cast<const std::uint8_t *>(digest.constData())) >> 1, 1);
}

} // namespace library
