/*
 * Parses and checks the header in front of a FLAC frame. flacReadFrameHeader takes the fields in
 * the order of the bits; a block size or sample rate too unusual for its code follows the frame
 * number, block size first, so the helpers must be called in that order. A code of 0 falls back on
 * the stream's description. At the end the same bytes are read again for the CRC-8.
 */
#include "decoders/flac/FlacFrameDecoder.h"

namespace {

using decoders::BitReader;

// The CRC-8 of each byte value. XOR with 0x107 also clears the bit shifted out at the top, so crc
// stays below 256: 1 becomes 0x80 after seven shifts, then 0x100 ^ 0x107 = 7.
constexpr std::array<std::uint8_t, 256> CrcTable = [] {
    std::array<std::uint8_t, 256> table{};
    for (unsigned i = 0; i < 256; ++i) {
        unsigned crc = i;
        for (int bit = 0; bit < 8; ++bit)
            crc = crc << 1 ^ (crc & 0x80 ? 0x107 : 0);
        table[i] = static_cast<std::uint8_t>(crc);
    }
    return table;
}();

constexpr int SampleRates[] = {0,     88200, 176400, 192000, 8000,  16000,
                               22050, 24000, 32000,  44100,  48000, 96000};
constexpr int SampleSizes[] = {0, 8, 12, -1, 16, 20, 24, -1};

int readBlockSize(BitReader &bits, unsigned code, const FlacStreamInfo &stream) {
    switch (code) {
    case 0:
        return stream.minBlockSize;
    case 1:
        return 192;
    case 6:
        return static_cast<int>(bits.read(8)) + 1;
    case 7:
        return static_cast<int>(bits.read(16)) + 1;
    default:
        return code < 6 ? 576 << (code - 2) : 256 << (code - 8);
    }
}

int readSampleRate(BitReader &bits, unsigned code, const FlacStreamInfo &stream) {
    switch (code) {
    case 0:
        return stream.sampleRate;
    case 12:
        return static_cast<int>(bits.read(8)) * 1000;
    case 13:
        return static_cast<int>(bits.read(16));
    case 14:
        return static_cast<int>(bits.read(16)) * 10;
    default:
        return SampleRates[code];
    }
}

} // namespace

std::int64_t flacReadUtf8Number(BitReader &bits) {
    const auto first = static_cast<std::uint8_t>(bits.read(8));
    const int ones = std::countl_one(first);
    if (ones == 0)
        return first;
    if (ones == 1)
        return -1;
    // The leading ones count the bytes, and the mask keeps what follows them: E2 82 AC has three,
    // and 2, 2 and 0x2c join to 8364.
    std::int64_t number = first & 0x7f >> ones;
    for (int i = 1; i < ones; ++i) {
        const auto next = bits.read(8);
        if (next >> 6 != 2)
            return -2;
        number = number << 6 | (next & 0x3f);
    }
    return number;
}

int flacReadFrameHeader(BitReader &bits, const FlacStreamInfo &stream, FlacFrameHeader &header) {
    const auto start = bits.position();
    if (bits.read(15) != 0x3ffe << 1)
        return FlacNoSync;
    bits.skip(1); // whether the block size varies; the stream's description has told that already
    const auto blockSizeCode = bits.read(4);
    const auto sampleRateCode = bits.read(4);

    const auto assignment = bits.read(4);
    if (assignment > 10 || stream.channels != (assignment < 8 ? static_cast<int>(assignment) + 1 : 2))
        return FlacBadChannelAssignment;
    // 8, 9 and 10 become LeftSide, RightSide and MidSide, so the order of the enum matters.
    header.channelAssignment = static_cast<FlacChannelAssignment>(assignment < 8 ? 0 : assignment - 7);
    const auto sampleSizeCode = bits.read(3);
    header.bitsPerSample = sampleSizeCode == 0 ? stream.bitsPerSample : SampleSizes[sampleSizeCode];
    if (header.bitsPerSample < 1 || header.bitsPerSample > FlacFrameDecoder::FullScaleBits)
        return FlacBadSampleSize;
    if (bits.readBit())
        return FlacReservedBitSet;

    const auto number = flacReadUtf8Number(bits);
    // With a fixed block size the number counts frames: frame 10 of 4096 samples each begins at
    // 40960.
    header.firstSample = stream.minBlockSize == stream.maxBlockSize ? number * stream.minBlockSize : number;
    header.blockSize = readBlockSize(bits, blockSizeCode, stream);
    if (header.blockSize < 1 || header.blockSize > stream.maxBlockSize)
        return FlacBadBlockSize;
    // SampleRates ends at code 11 and readSampleRate handles 12 to 14, so 15 must be turned away
    // before the call.
    if (sampleRateCode == 15)
        return FlacBadSampleRate;
    header.sampleRate = readSampleRate(bits, sampleRateCode, stream);

    // The fields together fill whole bytes, so the division is exact. The last read below takes
    // the stored CRC and leaves the reader at the first subframe.
    const auto length = (bits.position() - start) / 8;
    bits.setPosition(start);
    std::uint8_t crc = 0;
    for (std::size_t i = 0; i < length; ++i)
        crc = CrcTable[crc ^ bits.read(8)];
    return bits.read(8) == crc ? 0 : FlacHeaderDamaged;
}
