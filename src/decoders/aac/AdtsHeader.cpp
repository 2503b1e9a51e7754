/*
 * Reads the seven fixed bytes at the front of an ADTS frame and turns down bits that only look
 * like them. A header that parses then guides the reader: skip goes from the frame's start to its
 * first raw data block, skipBlockEnd from one block to the next, and apply carries type, rate and
 * channels over to the format.
 */
#include "decoders/aac/AdtsHeader.h"

#include "decoders/aac/RateTables.h"

namespace decoders::aac {

namespace {
constexpr int ChecksumBits = 16;
} // namespace

std::optional<AdtsHeader> AdtsHeader::parse(std::span<const std::uint8_t> bytes) noexcept {
    constexpr std::uint32_t Sync = 0xfff;
    constexpr std::size_t MostChannelBytes = 2048;
    BitReader bits(bytes.data(), bytes.size());
    if (bits.read(12) != Sync)
        return {};
    bits.skip(1); // MPEG-2 or MPEG-4
    if (bits.read(2) != 0)
        return {};
    AdtsHeader header{};
    header.hasChecksum = !bits.readBit();
    header.objectType = static_cast<int>(bits.read(2)) + 1;
    header.rateIndex = static_cast<int>(bits.read(4));
    bits.skip(1); // private
    header.channelConfiguration = static_cast<int>(bits.read(3));
    bits.skip(4); // original, home, copyright
    header.frameLength = bits.read(13);
    bits.skip(11); // fullness of the buffer
    header.blockCount = static_cast<int>(bits.read(2)) + 1;

    // The 13 bits of the length reach 8191, so the bound matters for few channels only: one
    // channel allows 2048 bytes for one block and 4096 for two. Configuration 0 leaves the count
    // open and gets the widest bound.
    const auto channels = static_cast<std::size_t>(
        header.channelConfiguration == 0 ? MostChannels
                                         : channelsOfConfiguration(header.channelConfiguration));
    if (header.rateIndex >= RateCount || header.frameLength <= Size ||
        header.frameLength > channels * MostChannelBytes * static_cast<std::size_t>(header.blockCount))
        return {};
    return header;
}

bool AdtsHeader::sameStream(const AdtsHeader &other) const noexcept {
    return objectType == other.objectType && rateIndex == other.rateIndex &&
           channelConfiguration == other.channelConfiguration;
}

void AdtsHeader::skip(BitReader &bits) const noexcept {
    bits.skip(8 * Size);
    // One block has just the 16 bits of the checksum; four blocks have three positions and the
    // checksum, 4 * 16 bits.
    if (hasChecksum) // before it stands where the other blocks begin
        bits.skip(static_cast<std::size_t>(blockCount * ChecksumBits));
}

void AdtsHeader::skipBlockEnd(BitReader &bits) const noexcept {
    bits.alignToByte();
    if (hasChecksum)
        bits.skip(ChecksumBits);
}

void AdtsHeader::apply(StreamFormat &format) const {
    const int sampleRate = rateTables(rateIndex).sampleRate;
    const bool channelsInStream = channelConfiguration == 0;
    // What such a stream says about its channels stands in some of its frames only.
    if (channelsInStream && format.channelsInStream && format.sampleRate == sampleRate)
        return;
    // This also drops whatever else the format held, so an unchanged configuration 0 has to return
    // before it.
    format = {};
    format.objectType = objectType;
    format.sampleRate = sampleRate;
    format.channelsInStream = channelsInStream;
    format.channels = channelsInStream ? 2 : channelsOfConfiguration(channelConfiguration);
}

} // namespace decoders::aac
