/*
 * Reads a program_config_element, which lists the channel elements of a stream, and answers
 * questions about the channels they hold. The counts of all lists stand ahead of the lists
 * themselves, so readProgramConfig collects them first and then walks through the lists in the
 * order of the stream. Tags, mixdown data and the comment are passed over.
 */
#include "decoders/aac/ProgramConfig.h"

#include <numeric>

namespace decoders::aac {

namespace {

std::vector<std::uint8_t> readElements(BitReader &bits, int count) {
    std::vector<std::uint8_t> channels;
    for (int i = 0; i < count; ++i) {
        channels.push_back(bits.readBit() ? 2 : 1);
        bits.skip(4); // tag
    }
    return channels;
}

} // namespace

int ProgramConfig::channelsOf(const std::vector<std::uint8_t> &elements) noexcept {
    return std::accumulate(elements.begin(), elements.end(), 0);
}

int ProgramConfig::channels() const noexcept {
    return channelsOf(front) + channelsOf(side) + channelsOf(back) + lowFrequencyCount;
}

bool ProgramConfig::isTwoSingles() const noexcept {
    // Two elements in front already hold at least two channels, so neither can be a pair.
    return channels() == 2 && front.size() == 2;
}

ProgramConfig readProgramConfig(BitReader &bits, std::size_t start) {
    ProgramConfig config;
    bits.skip(4); // tag
    config.objectType = static_cast<int>(bits.read(2)) + 1;
    config.rateIndex = static_cast<int>(bits.read(4));
    const int front = static_cast<int>(bits.read(4));
    const int side = static_cast<int>(bits.read(4));
    const int back = static_cast<int>(bits.read(4));
    config.lowFrequencyCount = static_cast<int>(bits.read(2));
    const auto associatedData = bits.read(3);
    const auto coupling = bits.read(4);
    for (const int mixdownBits : {4, 4, 3}) // mono, stereo, matrix
        if (bits.readBit())
            bits.skip(static_cast<std::size_t>(mixdownBits));
    config.front = readElements(bits, front);
    config.side = readElements(bits, side);
    config.back = readElements(bits, back);
    // Tags of the low-frequency and data elements take 4 bits each, coupling entries 5: one of
    // each kind makes 13.
    bits.skip(4 * (static_cast<std::size_t>(config.lowFrequencyCount) + associatedData) + 5 * coupling);
    alignToByte(bits, start);
    bits.skip(8 * std::size_t{bits.read(8)}); // comment
    return config;
}

void alignToByte(BitReader &bits, std::size_t start) noexcept {
    // The unsigned difference wraps, and its low three bits are the gap: from start 3 and position
    // 13 it skips 6, to 16 bits after the start. An aligned position skips nothing.
    bits.skip((start - bits.position()) & 7);
}

} // namespace decoders::aac
