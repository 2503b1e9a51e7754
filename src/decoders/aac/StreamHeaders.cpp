/*
 * Parses the two kinds of stream header into a StreamFormat. Both readers fill a local result and
 * move it to the caller's format only after the last check, so a failure leaves that format as it
 * was. readAudioSpecificConfig goes through object type, rate and channels, then the general part
 * and a possible late extension; readAdifHeader takes its format from the first of the program
 * configs. The fields have no markers, so each has to be read or skipped in exactly this order.
 */
#include "decoders/aac/StreamHeaders.h"

#include "decoders/aac/RateTables.h"

#include <algorithm>
#include <string_view>

namespace decoders::aac {

namespace {

// Types from 32 on don't fit in five bits: 31 followed by 10 in six bits means 42.
int readObjectType(BitReader &bits) {
    constexpr std::uint32_t Escape = 31;
    const auto type = bits.read(5);
    return static_cast<int>(type == Escape ? 32 + bits.read(6) : type);
}

// In Hz, or 0 for an index without a rate.
int readSampleRate(BitReader &bits) {
    constexpr int Explicit = 15;
    const int index = static_cast<int>(bits.read(4));
    if (index == Explicit)
        return static_cast<int>(bits.read(24));
    return index < RateCount ? rateTables(index).sampleRate : 0;
}

// What every object type here but BSAC has in common.
void readGeneralConfig(BitReader &bits, std::size_t start, int channelConfiguration, StreamFormat &format) {
    bits.skip(1); // frames of 960 samples, which nothing makes
    if (bits.readBit())
        bits.skip(14); // delay of the core coder
    // The flag is needed only after the program config, but it lies before it in the stream.
    const bool hasExtension = bits.readBit();
    if (channelConfiguration == 0)
        format.setProgram(readProgramConfig(bits, start));
    if (!hasExtension)
        return;
    // BSAC has to be asked for first, because its number, 22, also counts as error resilient.
    if (format.objectType == ObjectType::Bsac)
        bits.skip(5 + 11); // sub-frames and layer length
    else if (format.isErrorResilient())
        bits.skip(3); // resilience flags
    bits.skip(1);
}

// Older decoders stop before this announcement of spectral band replication.
void readLateExtension(BitReader &bits, StreamFormat &format) {
    constexpr std::uint32_t Sync = 0x2b7;
    // 16 bits are the sync word and a short object type. Without them, or without the sync word,
    // nothing is consumed.
    if (format.extensionType != 0 || bits.bitsLeft() < 16 || bits.peek(11) != Sync)
        return;
    bits.skip(11);
    if (readObjectType(bits) == ObjectType::Replication && bits.readBit())
        format.extensionType = ObjectType::Replication;
}

} // namespace

AacResult readAudioSpecificConfig(BitReader &bits, StreamFormat &format) {
    const auto start = bits.position();
    StreamFormat result;
    int objectType = readObjectType(bits);
    result.sampleRate = readSampleRate(bits);
    const int channelConfiguration = static_cast<int>(bits.read(4));
    if (!result.setObjectType(objectType))
        return AacResult::Unsupported;
    // Here the extension came first and the core's own type follows. setObjectType clears
    // extensionType, so it is put back afterwards: types 5 and then 2 end as core 2 with extension
    // 5.
    if (const int extension = result.extensionType; extension != 0) {
        readSampleRate(bits); // after replication: always twice the core's
        if (!result.setObjectType(readObjectType(bits)))
            return AacResult::Unsupported;
        result.extensionType = extension;
    }
    // An explicit rate can be any number, but the frames can only be read with one that has
    // tables.
    if (rateIndex(result.sampleRate) < 0)
        return AacResult::WrongSampleRate;
    if (channelConfiguration > 7)
        return AacResult::WrongChannelCount;
    result.channels = channelsOfConfiguration(channelConfiguration);
    readGeneralConfig(bits, start, channelConfiguration, result);
    // Configuration 0 gave no channels; the count then comes from the program config, which may
    // hold none or too many.
    if (result.channels < 1 || result.channels > MostChannels)
        return AacResult::WrongChannelCount;
    readLateExtension(bits, result);
    format = std::move(result);
    return AacResult::Success;
}

bool beginsAdif(std::span<const std::uint8_t> bytes) noexcept {
    constexpr std::string_view Id = "ADIF";
    // At least one byte has to follow the four letters; the size is tested first so that the
    // comparison stays within the bytes.
    return bytes.size() > Id.size() && std::equal(Id.begin(), Id.end(), bytes.begin());
}

AacResult readAdifHeader(BitReader &bits, StreamFormat &format) {
    const auto start = bits.position();
    bits.skip(32);
    if (bits.readBit())
        bits.skip(72); // copyright
    bits.skip(2);      // original, home
    const bool hasConstantRate = !bits.readBit();
    bits.skip(23); // bit rate
    const int programCount = static_cast<int>(bits.read(4)) + 1;
    ProgramConfig program;
    // All the configs have to be read to reach the end of the header, though only the first is
    // kept.
    for (int i = 0; i < programCount; ++i) {
        if (hasConstantRate)
            bits.skip(20); // fullness of the buffer
        auto config = readProgramConfig(bits, start);
        if (i == 0)
            program = std::move(config);
    }
    alignToByte(bits, start);

    StreamFormat result;
    if (program.channels() < 1 || program.channels() > MostChannels)
        return AacResult::WrongChannelCount;
    if (!result.setObjectType(program.objectType))
        return AacResult::Unsupported;
    // Has to be tested before the index is used on the tables below.
    if (program.rateIndex >= RateCount)
        return AacResult::WrongSampleRate;
    result.sampleRate = rateTables(program.rateIndex).sampleRate;
    result.setProgram(std::move(program));
    format = std::move(result);
    return AacResult::Success;
}

} // namespace decoders::aac
