/*
 * Builds an ASF file in memory around an encoded stream, so that tests can vary the container
 * without keeping a file for each case. An AsfFile is a growing byte buffer whose private methods
 * append numbers, GUIDs and whole objects and can be chained. of() fills one buffer with packets
 * first, since the header states their count, then another with the header's objects, and joins
 * the two. Lengths are taken from finished buffers, so inner parts are always built before outer
 * ones.
 */
#pragma once

#include "support/wma/Encoding.h"

namespace wmatest {

// "wma-1.wma", "wma-2.wma" or "wma-pro.wma": 16384 samples of music().
inline std::string samplePath(const std::string &name) {
    return testAudioPath("../engine/wma/samples/" + name);
}

struct AsfSettings {
    std::size_t payloadsPerPacket = 1;
    bool hasOtherStream = false;    // its header and its payloads come first
    bool packetsTellLength = false; // and have no padding
    bool isVariableBitRate = false;
};

// A stream in its container.
class AsfFile {
public:
    static std::vector<std::uint8_t> of(const Stream &stream, const AsfSettings &settings = {}) {
        const auto &record = stream.record;
        // Room for payloads of up to blockAlign bytes each with their heads, and 30 for the
        // packet's own. Longer payloads could make the padding negative. Two payloads with a
        // blockAlign of 1000 give 2 * 1060 + 30 = 2150.
        const std::size_t packetSize = settings.payloadsPerPacket * (record.blockAlign + 60) + 30;
        AsfFile packets;
        std::int64_t frames = 0, count = 0;
        for (auto rest = std::span(stream.payloads); !rest.empty(); ++count) {
            // payloadsPerPacket must be at least 1, or nothing is taken and the loop never ends.
            // The last packet may hold fewer.
            const auto payloads = rest.first(std::min(settings.payloadsPerPacket, rest.size()));
            rest = rest.subspan(payloads.size());
            // In milliseconds, from the frames begun before this packet; the end counts those
            // begun in it too. Multiplying first keeps precision: 10 frames of 2048 at 44100 Hz
            // give 464.
            const auto start = frames * stream.frameLength * 1000 / record.sampleRate;
            for (const auto &payload : payloads)
                frames += payload.framesBegun;
            packets.packet(payloads, settings, packetSize, start,
                           frames * stream.frameLength * 1000 / record.sampleRate);
        }

        constexpr int Preroll = 1500;
        AsfFile objects;
        // The play time includes the preroll and is in units of 100 nanoseconds: 16384 samples at
        // 44100 Hz are 371 ms, so 1871 * 10,000. The packet size stands twice, as smallest and
        // largest.
        objects.object("8CABDCA1-A947-11CF-8EE4-00C00C205365",
                       AsfFile()
                           .number(0, 32)
                           .number(count, 8)
                           .number((stream.samples * 1000 / record.sampleRate + Preroll) * 10'000, 8)
                           .number(0, 8)
                           .number(Preroll, 8)
                           .number(2, 4)
                           .number(packetSize, 4)
                           .number(packetSize, 4)
                           .number(record.bitRate, 4));
        // Stream 1 stands before the audio, so a reader has to choose by type and not by position.
        if (settings.hasOtherStream)
            objects.streamProperties("BC19EFC0-5B4D-11CF-A8FD-00805F5C442B", 1, AsfFile().number(0x160, 40));
        // The codec's own data comes last, right after its length.
        objects.streamProperties("F8699E40-5B4D-11CF-A8FD-00805F5C442B", AudioStream,
                                 AsfFile()
                                     .number(static_cast<int>(record.formatTag), 2)
                                     .number(record.channels, 2)
                                     .number(record.sampleRate, 4)
                                     .number(record.bitRate / 8, 4)
                                     .number(record.blockAlign, 2)
                                     .number(16, 2)
                                     .number(record.codecData.size(), 2)
                                     .append(record.codecData));
        AsfFile entry;
        // The 12 is the size in bytes of the name that follows, and the last 2 that of its value.
        entry.number(1, 4).number(AudioStream, 2).number(12, 2).number(2, 2).number(2, 4);
        // Looping over the literal includes its closing zero: 6 characters of 2 bytes make the 12
        // announced above.
        for (const char letter : "IsVBR")
            entry.number(letter, 2);
        AsfFile metadata;
        metadata.object("C5F8CBEA-5BAF-4877-8467-AA8C44FA4CCA", entry.number(settings.isVariableBitRate, 2));
        objects.object("5FBF03B5-A92E-11CF-8EE3-00C00C205365",
                       AsfFile().number(0, 18).number(metadata.bytes_.size(), 4).append(metadata.bytes_));

        // The header says how many objects it holds: the file's properties, the audio stream and
        // the extension with the metadata make 3, and another stream makes 4. The packets follow
        // in the second object, with the same count as in the file's properties.
        return AsfFile()
            .object("75B22630-668E-11CF-A6D9-00AA0062CE6C",
                    AsfFile().number(3 + settings.hasOtherStream, 4).number(0x201, 2).append(objects.bytes_))
            .object("75B22636-668E-11CF-A6D9-00AA0062CE6C",
                    AsfFile().number(0, 16).number(count, 8).number(0x101, 2).append(packets.bytes_))
            .bytes_;
    }

private:
    static constexpr int AudioStream = 2;

    // Lowest byte first: 0x201 in 2 bytes gives 01 02. A size of 0 writes nothing, which is how
    // optional fields are left out; a size beyond the value's own fills up with zeros, and one too
    // small drops the high bytes.
    AsfFile &number(std::uint64_t value, std::size_t size) {
        for (; size > 0; --size, value >>= 8)
            bytes_.push_back(static_cast<std::uint8_t>(value));
        return *this;
    }
    AsfFile &append(const std::vector<std::uint8_t> &more) {
        bytes_.insert(bytes_.end(), more.begin(), more.end());
        return *this;
    }
    AsfFile &guid(const std::string &text) {
        // The first three groups are stored with their bytes reversed and the rest as written:
        // 75B22630-668E-11CF-A6D9 begins 30 26 B2 75 8E 66 CF 11 A6 D9.
        for (const int at : {6, 4, 2, 0, 11, 9, 16, 14, 19, 21, 24, 26, 28, 30, 32, 34})
            number(std::stoi(text.substr(at, 2), nullptr, 16), 1);
        return *this;
    }
    AsfFile &object(const std::string &id, const AsfFile &content) {
        // The length counts the object's own head too: 16 bytes of GUID and 8 of the length
        // itself.
        return guid(id).number(24 + content.bytes_.size(), 8).append(content.bytes_);
    }
    void streamProperties(const std::string &type, int streamNumber, const AsfFile &format) {
        // Some numbers are written wider than their field to cover zero fields after it: the
        // format's length takes 4 of its 8 bytes, the stream number 2 of its 6.
        object("B7DC0791-A9B7-11CF-8EE6-00C00C205365", AsfFile()
                                                           .guid(type)
                                                           .number(0, 24)
                                                           .number(format.bytes_.size(), 8)
                                                           .number(streamNumber, 6)
                                                           .append(format.bytes_));
    }

    void packet(std::span<const Stream::Payload> payloads, const AsfSettings &settings, std::size_t size,
                std::int64_t start, std::int64_t end) {
        // Depends on the settings and not on this packet's payloads, so a last packet with just
        // one still has the count and lengths that the others have.
        const bool hasSeveral = settings.payloadsPerPacket > 1 || settings.hasOtherStream;
        AsfFile body;
        // Left out for a single payload. Three audio payloads, each with one of the other stream,
        // give 0x86.
        body.number(0x80 | payloads.size() * (1 + settings.hasOtherStream), hasSeveral ? 1 : 0);
        const auto add = [&](int streamNumber, const std::vector<std::uint8_t> &bytes) {
            body.number(0x80 | streamNumber, 1)
                .number(0, 5)
                .number(8, 1)
                .number(bytes.size(), 4)
                .number(start, 4);
            // Without a length of its own, a single payload reaches up to the padding.
            body.number(bytes.size(), hasSeveral ? 2 : 0).append(bytes);
        };
        for (const auto &payload : payloads) {
            if (settings.hasOtherStream)
                add(1, {1, 2, 3});
            add(AudioStream, payload.bytes);
        }
        // 13 is the size of the head written below, the same in both forms. One payload of 1000
        // bytes uses 13 + 15 + 1000 = 1028, and a packet of 1090 then gets 62 of padding.
        const std::size_t used = 13 + body.bytes_.size();
        const std::size_t padding = settings.packetsTellLength ? 0 : size - used;
        number(0x82, 3).number((settings.packetsTellLength ? 0x40 : 0x10) | hasSeveral, 1).number(0x5d, 1);
        // The same 2 bytes hold either the packet's length or its padding, as the flag before them
        // says.
        number(settings.packetsTellLength ? used : padding, 2).number(start, 4).number(end - start, 2);
        append(body.bytes_).number(0, padding);
    }

    std::vector<std::uint8_t> bytes_;
};

} // namespace wmatest
