/*
 * Splits an ASF data packet into the payloads of one audio stream. The packet header is read
 * first: its size, length and padding bound the area of the payloads, and its property flags tell
 * how wide the fields before each payload are. All reading goes through Fields, whose flag is
 * checked after a run of reads instead of at each one.
 */
#include "decoders/wma/AsfPacket.h"

namespace {

using Bytes = std::span<const std::uint8_t>;

// Two bits of the flags tell each field's width.
enum Width { Absent = 0, Byte = 1, Word = 2, DoubleWord = 3 };

// Takes one field after the other; past the end it gives nothing and remembers that.
struct Fields {
    Bytes rest;
    bool isCutShort = false;

    Bytes take(std::size_t count) {
        // Once a read has failed, all later ones give nothing, even if bytes are left, so a number
        // read after that is 0.
        isCutShort = isCutShort || count > rest.size();
        const Bytes taken = rest.first(isCutShort ? 0 : count);
        rest = rest.subspan(taken.size());
        return taken;
    }
    std::uint32_t number(std::uint32_t width) {
        // Only the lowest two bits count, so callers can pass flags that are merely shifted into
        // place.
        const Bytes bytes = take((width & 3) == DoubleWord ? 4 : width & 3);
        std::uint32_t value = 0;
        // The lowest byte comes first: 34 12 is 0x1234.
        for (auto i = bytes.size(); i-- > 0;)
            value = value << 8 | bytes[i];
        return value;
    }
};

} // namespace

int asfParsePacketHeader(Bytes bytes, std::uint32_t packetSize, AsfPacketHeader &header) {
    constexpr std::uint32_t TwoBytesOfErrorCorrection = 0x82;
    Fields fields{bytes};
    if (fields.number(Byte) != TwoBytesOfErrorCorrection)
        return AsfNoPacket;
    fields.number(Word);
    const auto lengthFlags = fields.number(Byte);
    header.hasSeveralPayloads = lengthFlags & 1;
    header.propertyFlags = static_cast<std::uint8_t>(fields.number(Byte));
    // Flags of 0x09 mean several payloads, one byte of padding length and no length field, so the
    // packet has the file's packet size.
    header.length = (lengthFlags >> 5 & 3) == Absent ? packetSize : fields.number(lengthFlags >> 5);
    fields.number(lengthFlags >> 1); // sequence
    header.padding = fields.number(lengthFlags >> 3);
    fields.number(DoubleWord); // send time
    header.duration = static_cast<int>(fields.number(Word));
    header.size = bytes.size() - fields.rest.size();
    if (header.length > packetSize)
        return AsfPacketTooLong;
    // Header and padding together fit the length, and asfParseDataPacket relies on that when it
    // subtracts the padding and skips the header.
    return fields.isCutShort || header.size + header.padding > header.length ? AsfPacketDamaged : 0;
}

int asfParseDataPacket(Bytes packet, const AsfAudioStreamRecord &stream, std::vector<Bytes> &payloads) {
    payloads.clear();
    AsfPacketHeader header;
    if (const int error = asfParsePacketHeader(packet, stream.packetSize, header))
        return error;
    // The length was checked against the file's packet size, not against the bytes at hand.
    if (header.length > packet.size())
        return AsfPacketDamaged;
    Fields fields{packet.first(header.length - header.padding).subspan(header.size)};
    std::uint32_t count = 1;
    if (header.hasSeveralPayloads) {
        const auto flags = fields.number(Byte);
        count = flags & 0x3f;
        // The payload lengths below are read as two bytes, so no other width is accepted.
        if (flags >> 6 != Word)
            return AsfPacketDamaged;
    }
    for (; count > 0 && !fields.isCutShort; --count) {
        const auto streamNumber = static_cast<int>(fields.number(Byte) & 0x7f);
        fields.number(header.propertyFlags >> 4); // media object
        fields.number(header.propertyFlags >> 2); // offset into it
        const auto replicatedData = fields.take(fields.number(header.propertyFlags));
        // A lone payload has no length field and takes all that is left. Payloads of other streams
        // are read too, to get past them.
        Fields payload{fields.take(header.hasSeveralPayloads ? fields.number(Word) : fields.rest.size())};
        if (streamNumber != stream.streamNumber)
            continue;
        // A "compressed" payload is a row of small ones, each behind its length.
        const bool isCompressed = replicatedData.size() == 1;
        // Compressed, 02 aa bb 01 cc gives two payloads, aa bb and cc. Otherwise the first turn
        // takes everything, and an empty payload adds none.
        while (!payload.rest.empty() && !payload.isCutShort)
            payloads.push_back(payload.take(isCompressed ? payload.number(Byte) : payload.rest.size()));
    }
    if (!fields.isCutShort)
        return 0;
    // Payloads found before the damage are dropped as well.
    payloads.clear();
    return AsfPacketDamaged;
}
