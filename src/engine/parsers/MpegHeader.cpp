/*
 * Decodes the first bytes of an MPEG audio frame by tables and arithmetic, and gives nothing as
 * soon as a field is reserved or not supported.
 */
#include "engine/parsers/MpegHeader.h"

#include <array>

namespace engine {
namespace {

// ISO/IEC 11172-3 and 13818-3, kbit/s by bit-rate index.
constexpr std::array<int, 16> Mpeg1Layer2{0,   32,  48,  56,  64,  80,  96,  112,
                                          128, 160, 192, 224, 256, 320, 384, 0};
constexpr std::array<int, 16> Mpeg1Layer3{0,   32,  40,  48,  56,  64,  80,  96,
                                          112, 128, 160, 192, 224, 256, 320, 0};
constexpr std::array<int, 16> Mpeg2{0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0};
constexpr std::array<int, 3> Mpeg1Rates{44100, 48000, 32000};

} // namespace

std::optional<MpegHeader> MpegHeader::decode(std::span<const std::uint8_t> bytes) noexcept {
    if (bytes.size() < Bytes || bytes[0] != 0xff || (bytes[1] & 0xe0) != 0xe0)
        return {};
    const int version = bytes[1] >> 3 & 3; // 0 is MPEG-2.5, 2 MPEG-2, 3 MPEG-1
    // The field counts backwards: 1 is Layer III and 2 is Layer II, while 0 becomes 4 and is
    // refused below.
    const int layer = 4 - (bytes[1] >> 1 & 3);
    const std::size_t bitRateIndex = bytes[2] >> 4;
    const std::size_t rateIndex = bytes[2] >> 2 & 3;
    // A rate index of 3 has to be refused before the lookup, as Mpeg1Rates has three entries.
    if (version == 1 || layer < 2 || layer > 3 || rateIndex == 3)
        return {};

    MpegHeader header;
    header.mpeg1 = version == 3;
    header.layer = layer;
    header.channels = bytes[3] >> 6 == 3 ? 1 : 2;
    const auto &bitRates = !header.mpeg1 ? Mpeg2 : layer == 2 ? Mpeg1Layer2 : Mpeg1Layer3;
    header.bitRate = bitRates[bitRateIndex] * 1000;
    // Bit-rate indexes 0 and 15 both end here.
    if (header.bitRate == 0)
        return {};
    header.sampleRate = Mpeg1Rates[rateIndex] / (version == 3 ? 1 : version == 2 ? 2 : 4);
    header.samplesPerFrame = header.mpeg1 || layer == 2 ? 1152 : 576;
    // Layer III at 128 kbit/s and 44100 Hz: 144 * 128000 / 44100 is 417, or 418 with the padding
    // bit. Multiplying first keeps the division from losing more than a fraction of a byte.
    header.frameLength =
        header.samplesPerFrame / 8 * header.bitRate / header.sampleRate + (bytes[2] >> 1 & 1);
    return header;
}

} // namespace engine
