/*
 * Reads an MPEG audio frame header bit by bit, works out the frame's length and takes the CRC over
 * the header's part. The parser rejects impossible headers before it writes to the result, so a
 * failed call leaves the caller's header as it was. A free-format frame gets length 0; once its
 * length is measured, bitRateOf turns that back into a bit rate. The checksum can be continued
 * from crcComputed over further bytes.
 */
#include "decoders/mpeg/MpegFrameHeader.h"

#include <array>

namespace {

// In kbit/s, by bit-rate index; 0 is free format. ISO/IEC 11172-3 and 13818-3.
constexpr int BitRates[2][3][15] = {
    {{0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
     {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
     {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320}},
    {{0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
     {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160}},
};
// Three for each version in the order of MpegVersion: MPEG-2 with index 1 is 3 * 1 + 1 = 4, so
// 24000.
constexpr int SampleRates[9] = {44100, 48000, 32000, 22050, 24000, 16000, 11025, 12000, 8000};

constexpr std::uint16_t Polynomial = 0x8005;

constexpr std::uint16_t crcBit(std::uint16_t crc, bool bit) {
    const bool feedback = (crc >> 15 != 0) != bit;
    return static_cast<std::uint16_t>(crc << 1 ^ (feedback ? Polynomial : 0));
}

// What eight turns of crcBit make of each upper byte, so that mpegCrc16 can take whole bytes.
constexpr auto CrcOfByte = [] {
    std::array<std::uint16_t, 256> table{};
    for (std::size_t byte = 0; byte < table.size(); ++byte) {
        table[byte] = static_cast<std::uint16_t>(byte << 8);
        for (int bit = 0; bit < 8; ++bit)
            table[byte] = crcBit(table[byte], false);
    }
    return table;
}();

// 144 for a frame of 1152 samples: an eighth of them.
int bytesPerBitASample(const MpegFrameHeader &header) {
    if (header.layer == 1)
        return 48;
    // Layer III has only 576 samples a frame at the low sample rates, and 576 / 8 is 72.
    return header.layer == 3 && header.lowSampleRate() ? 72 : 144;
}

} // namespace

int mp3ParseHeader(std::span<const std::uint8_t> bytes, MpegFrameHeader &header) noexcept {
    if (bytes.size() < MpegHeaderReach || bytes[0] != 0xff || bytes[1] < 0xe0)
        return -1;
    const int version = bytes[1] >> 3 & 3, layer = 4 - (bytes[1] >> 1 & 3);
    const int bitRateIndex = bytes[2] >> 4, sampleRateIndex = bytes[2] >> 2 & 3;
    if (version == 1 || bitRateIndex == 15 || sampleRateIndex == 3)
        return -1;

    header.version = version == 3   ? MpegVersion::Mpeg1
                     : version == 2 ? MpegVersion::Mpeg2
                                    : MpegVersion::Mpeg25;
    header.layer = layer == 4 ? 3 : layer;
    header.crcPresent = (bytes[1] & 1) == 0;
    header.sampleRateIndex = 3 * static_cast<int>(header.version) + sampleRateIndex;
    header.sampleRate = SampleRates[header.sampleRateIndex];
    header.padding = bytes[2] >> 1 & 1;
    // The bits run from stereo at 0 to single at 3, the reverse of the enumeration.
    header.mode = static_cast<MpegChannelMode>(3 - (bytes[3] >> 6));
    header.modeExtension = bytes[3] >> 4 & 3;
    header.channels = header.mode == MpegChannelMode::Single ? 1 : 2;

    const int kilobits = BitRates[header.lowSampleRate()][header.layer - 1][bitRateIndex];
    header.bitRate = 1000 * kilobits;
    header.freeFormat = kilobits == 0;
    if (header.freeFormat)
        header.frameLength = 0;
    else if (header.layer == 1)
        header.frameLength = (12 * header.bitRate / header.sampleRate + header.padding) * 4;
    else
        header.frameLength = bytesPerBitASample(header) * header.bitRate / header.sampleRate + header.padding;

    header.crcStored = 0;
    header.crcComputed = 0;
    header.headerLength = 4;
    if (header.crcPresent) {
        header.crcStored = static_cast<std::uint16_t>(bytes[4] << 8 | bytes[5]);
        // Of the header only the third and fourth bytes count, starting from 0xffff.
        header.crcComputed = mpegCrc16(0xffff, bytes.subspan(2, 2), 16);
        header.headerLength = 6;
    }
    return header.headerLength;
}

int MpegFrameHeader::bitRateOf(int length) const noexcept {
    // The length was rounded down to whole bytes, or in Layer I to groups of four.
    const int unit = layer == 1 ? 4 : 1;
    // One unit more makes up for the rounding, so the result is not below the true rate: 417 bytes
    // at 44100 give 418 * 44100 / 144 = 128012 for a stream of 128000.
    return static_cast<int>(std::int64_t{length - paddingBytes() + unit} * sampleRate /
                            bytesPerBitASample(*this));
}

std::uint16_t mpegCrc16(std::uint16_t crc, std::span<const std::uint8_t> bytes, std::size_t bits) noexcept {
    std::size_t at = 0;
    for (; bits >= 8 && at < bytes.size(); bits -= 8, ++at)
        crc = static_cast<std::uint16_t>(crc << 8 ^ CrcOfByte[crc >> 8 ^ bytes[at]]);
    // Fewer than eight bits are left, taken from the highest down. Both loops also stop where the
    // bytes end.
    for (int bit = 7; bits > 0 && at < bytes.size(); --bits, --bit)
        crc = crcBit(crc, (bytes[at] >> bit & 1) != 0);
    return crc;
}
