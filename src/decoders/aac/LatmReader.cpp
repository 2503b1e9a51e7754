/*
 * Unpacks the transport around AAC access units: LoasHeader::parse finds the length of a frame,
 * and readConfig takes the multiplex configuration that may stand inside it. What readConfig
 * learns is kept in unitCount_ and fixedLength_, and readUnitLength depends on the latter. So a
 * configuration has to be read before the lengths of units are asked for.
 */
#include "decoders/aac/LatmReader.h"

#include "decoders/aac/StreamHeaders.h"

namespace decoders::aac {

namespace {

// Two bits tell how many bytes follow the first: 0 gives an 8-bit value, 3 a 32-bit one.
std::uint32_t readValue(BitReader &bits) {
    const auto moreBytes = bits.read(2);
    return bits.read(8 * (static_cast<int>(moreBytes) + 1));
}

} // namespace

std::optional<LoasHeader> LoasHeader::parse(std::span<const std::uint8_t> bytes) noexcept {
    constexpr std::uint32_t Sync = 0x2b7;
    BitReader bits(bytes.data(), bytes.size());
    if (bits.read(11) != Sync)
        return {};
    // The coded length leaves out the header: 100 becomes 103. A coded 0 is refused below.
    const LoasHeader header{bits.read(13) + Size};
    return header.frameLength > Size ? std::optional(header) : std::nullopt;
}

AacResult LatmReader::readConfig(BitReader &bits, StreamFormat &format) {
    if (bits.readBit()) // as before
        return unitCount_ > 0 ? AacResult::Success : AacResult::DamagedFrame;

    const bool isVersion1 = bits.readBit();
    if (isVersion1) {
        if (bits.readBit())
            return AacResult::Unsupported;
        readValue(bits); // fullness of the buffer
    }
    const bool isSameFraming = bits.readBit();
    const int unitCount = static_cast<int>(bits.read(6)) + 1;
    const auto morePrograms = bits.read(4);
    const auto moreLayers = bits.read(3);
    if (!isSameFraming || morePrograms != 0 || moreLayers != 0)
        return AacResult::Unsupported;

    if (isVersion1) {
        const std::size_t length = readValue(bits);
        // Parsed on a copy, so that `bits` still stands at the start and can skip the declared
        // length, with any padding.
        BitReader config = bits;
        if (const auto result = readAudioSpecificConfig(config, format); result != AacResult::Success)
            return result;
        if (config.position() > bits.position() + length)
            return AacResult::DamagedFrame;
        bits.skip(length);
    } else if (const auto result = readAudioSpecificConfig(bits, format); result != AacResult::Success) {
        return result;
    }

    enum { Prefixed, Fixed };
    std::optional<std::size_t> fixedLength;
    switch (bits.read(3)) {
    case Prefixed:
        bits.skip(8); // fullness of the buffer
        break;
    case Fixed:
        fixedLength = bits.read(9) + 20;
        break;
    default: // for speech coders
        return AacResult::Unsupported;
    }
    if (bits.readBit()) { // the length of other data
        if (isVersion1) {
            readValue(bits);
        } else {
            // A set bit announces one more byte after the next, a clear bit the last one.
            while (bits.readBit())
                bits.skip(8);
            bits.skip(8);
        }
    }
    if (bits.readBit())
        bits.skip(8); // checksum
    // Stored only now, so a failure above leaves the earlier configuration in force.
    unitCount_ = unitCount;
    fixedLength_ = fixedLength;
    return AacResult::Success;
}

std::size_t LatmReader::readUnitLength(BitReader &bits) const noexcept {
    return fixedLength_ ? *fixedLength_ : readByteSum(bits);
}

// The bytes 255, 255, 10 give 520, and a lone 0 gives 0.
std::size_t readByteSum(BitReader &bits) noexcept {
    std::size_t sum = 0;
    std::uint32_t byte = 0;
    do {
        byte = bits.read(8);
        sum += byte;
    } while (byte == 255);
    return sum;
}

} // namespace decoders::aac
