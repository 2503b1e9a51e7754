/*
 * Decodes ALAC packets into interleaved PCM. Init checks the cookie and sizes the two work spaces,
 * and decoding relies on both. decodePacket then walks the packet's tagged elements: one or two
 * channels at a time are read into mixU and mixV, turned back into left and right, given their low
 * bits and written to their places in the output. The Packet handed along carries the number of
 * samples, which an element may shorten for all that follows. When an element fails, its channels
 * and those after it are silenced.
 */
#include "decoders/alac/AlacDecoder.h"

#include "decoders/Arithmetic.h"
#include "decoders/alac/AlacChannel.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>

namespace {

using decoders::BitReader;

// Encoders make packets of 4096 samples. A cookie that promises far more is damaged.
constexpr std::uint32_t MostFrameLength = 1 << 18;

// The values are the 3-bit tags of the stream, so their order is fixed.
enum ElementTag { SingleChannel, ChannelPair, Coupling, LowFrequency, DataStream, ProgramConfig, Fill, End };

// What the steps of decoding one packet share. `samples` starts as the caller's number and can
// only shrink; `channels` is also the stride of the output.
struct Packet {
    AlacDecoder &decoder;
    BitReader &bits;
    std::span<std::uint8_t> output;
    std::uint32_t samples;
    std::uint32_t channels;

    // Hands out just the part of a work space that is in use. `samples` must not exceed
    // frameLength, which alacDecoderDecode checks beforehand.
    [[nodiscard]] std::span<std::int32_t> mix(std::size_t channel) const {
        return std::span(channel == 0 ? decoder.mixU : decoder.mixV).first(samples);
    }
};

// Makes left and right of U, a weighted middle of both, and V, their difference.
void unmix(std::span<std::int32_t> u, std::span<std::int32_t> v, int mixBits, std::int32_t mixRes) {
    for (std::size_t i = 0; i < u.size(); ++i) {
        const auto share = decoders::shiftRight(decoders::wrappingMultiply(mixRes, v[i]), mixBits);
        // With mixBits 2 and mixRes 1, u = 10 and v = 4 give a share of 1, so left is 13 and right
        // 9. Left has to be stored first, as right is made from it.
        u[i] = decoders::wrappingSubtract(decoders::wrappingAdd(u[i], v[i]), share);
        v[i] = decoders::wrappingSubtract(u[i], v[i]);
    }
}

// Uncompressed samples come interleaved and at full depth, with no mixing and no low bits set
// apart, so they need no further step before writing.
void readPlainSamples(const Packet &packet, std::size_t channels) {
    for (std::uint32_t i = 0; i < packet.samples; ++i)
        for (std::size_t channel = 0; channel < channels; ++channel)
            packet.mix(channel)[i] = packet.bits.readSigned(packet.decoder.config.bitDepth);
}

bool readCompressedSamples(const Packet &packet, std::size_t channels, int shiftedBits) {
    auto &bits = packet.bits;
    const auto &config = packet.decoder.config;
    // The difference of two samples needs one bit more than they do: a pair of 24-bit channels
    // with 8 bits shifted out is coded in 17. A 32-bit pair with nothing shifted out would need 33
    // and is refused.
    const int width = config.bitDepth - shiftedBits + (channels == 2 ? 1 : 0);
    if (width < 1 || width > 32)
        return false;

    const auto mixBits = static_cast<int>(bits.read(8));
    const auto mixRes = bits.readSigned(8);
    std::array<AlacPredictor, 2> predictors;
    for (std::size_t channel = 0; channel < channels; ++channel)
        predictors[channel].read(bits);

    // The lowest bits of wide samples are noise, so they are stored uncompressed.
    BitReader lowBits = bits;
    // `lowBits` stays at the start of the low bits while `bits` goes on to the residuals behind
    // them, because the low bits are needed only after prediction.
    bits.skip(packet.samples * channels * static_cast<std::size_t>(shiftedBits));

    for (std::size_t channel = 0; channel < channels; ++channel)
        if (!alacDecodeChannel(bits, packet.mix(channel), config, predictors[channel], width))
            return false;
    // With mixRes 0 the two channels are left and right already.
    if (channels == 2 && mixRes != 0)
        unmix(packet.mix(0), packet.mix(1), mixBits, mixRes);

    // This has to follow unmix, since the low bits belong to left and right, not to U and V. They
    // are interleaved, hence the order of the loops. A sample of 0x12 with the low bits 0x34
    // becomes 0x1234.
    if (shiftedBits > 0)
        for (std::uint32_t i = 0; i < packet.samples; ++i)
            for (std::size_t channel = 0; channel < channels; ++channel) {
                auto &sample = packet.mix(channel)[i];
                sample = decoders::shiftLeft(sample, shiftedBits) |
                         static_cast<std::int32_t>(lowBits.read(shiftedBits));
            }
    return true;
}

template <std::size_t Bytes>
void writeChannel(const Packet &packet, std::span<const std::int32_t> samples, std::size_t channel) {
    // The second of two 16-bit channels starts at byte 2 and goes on every 4 bytes.
    auto *to = packet.output.data() + channel * Bytes;
    for (const auto sample : samples) {
        for (std::size_t byte = 0; byte < Bytes; ++byte)
            to[byte] = static_cast<std::uint8_t>(sample >> 8 * byte);
        to += packet.channels * Bytes;
    }
}

void writeChannel(const Packet &packet, std::span<std::int32_t> samples, std::size_t channel) {
    const auto &config = packet.decoder.config;
    // 0x12345 becomes 0x123450 and is written as the bytes 50 34 12. The shift changes the work
    // space itself, so a decoded channel must be written only once.
    if (config.bitDepth == 20)
        for (auto &sample : samples)
            sample = decoders::shiftLeft(sample, 4);
    if (config.bytesPerSample() == 2)
        writeChannel<2>(packet, samples, channel);
    else if (config.bytesPerSample() == 3)
        writeChannel<3>(packet, samples, channel);
    else
        writeChannel<4>(packet, samples, channel);
}

// One or two channels, which become the output's `channel` and the one after it.
bool decodeChannels(Packet &packet, std::size_t channels, std::size_t channel) {
    auto &bits = packet.bits;
    packet.decoder.elementTags |= static_cast<std::uint16_t>(1 << bits.read(4));
    if (bits.read(12) != 0)
        return false;
    const bool partial = bits.readBit();
    const auto bytesShifted = static_cast<int>(bits.read(2));
    const bool plain = bits.readBit();
    if (bytesShifted == 3)
        return false;
    // A partial element states its own length. It may be shorter than the packet's but not longer,
    // or it would run over the work spaces and the output.
    const auto samples = partial ? bits.read(32) : packet.samples;
    if (samples > packet.samples)
        return false;
    packet.samples = samples;

    if (plain)
        readPlainSamples(packet, channels);
    else if (!readCompressedSamples(packet, channels, 8 * bytesShifted))
        return false;
    // One check covers all reads of the element, and it comes before any of its samples reach the
    // output.
    if (bits.overrun() > 0)
        return false;
    for (std::size_t i = 0; i < channels; ++i)
        writeChannel(packet, packet.mix(i), channel + i);
    return true;
}

void skipDataStream(BitReader &bits) {
    bits.skip(4);
    const bool aligned = bits.readBit();
    auto count = bits.read(8);
    // A count of 255 goes on in a second byte: 255 and 10 make 265 bytes.
    if (count == 255)
        count += bits.read(8);
    // The padding stands between the count and the data, so aligning any earlier would misplace
    // both.
    if (aligned)
        bits.alignToByte();
    bits.skip(8 * std::size_t{count});
}

void skipFill(BitReader &bits) {
    auto count = bits.read(4);
    // Here the sum is one less than in a data stream: 15 and 3 make 17 bytes.
    if (count == 15)
        count += bits.read(8) - 1;
    bits.skip(8 * std::size_t{count});
}

void silence(const Packet &packet, std::size_t firstChannel) {
    const auto width = packet.decoder.config.bytesPerSample();
    // Each turn clears the end of one interleaved group, so the channels before `firstChannel`
    // keep their sound.
    for (std::size_t i = 0; i < packet.samples; ++i)
        std::fill_n(packet.output.begin() +
                        static_cast<std::ptrdiff_t>((i * packet.channels + firstChannel) * width),
                    (packet.channels - firstChannel) * width, std::uint8_t{0});
}

int decodePacket(Packet &packet) {
    auto &bits = packet.bits;
    std::size_t channel = 0;
    while (bits.bitsLeft() > 0) {
        const auto tag = bits.read(3);
        if (tag == SingleChannel || tag == LowFrequency || tag == ChannelPair) {
            const std::size_t channels = tag == ChannelPair ? 2 : 1;
            // An element with more channels than the output has left is no error: decoding ends
            // there with 0 and the remaining channels silent. A ChannelPair for an output of one
            // channel is such a case.
            const bool hasRoom = channel + channels <= packet.channels;
            if (!hasRoom || !decodeChannels(packet, channels, channel)) {
                silence(packet, channel);
                return hasRoom ? AlacBadData : 0;
            }
            channel += channels;
        } else if (tag == DataStream) {
            skipDataStream(bits);
        } else if (tag == Fill) {
            skipFill(bits);
        } else if (tag == End) {
            // The next packet begins at a whole byte.
            bits.alignToByte();
            return 0;
        } else {
            // Coupling and ProgramConfig are neither decoded nor skipped, so the walk can't go on
            // behind them.
            break;
        }
    }
    // What follows the last channel can't spoil it any more.
    return channel == packet.channels ? 0 : AlacBadData;
}

// The container may have wrapped the cookie in the atoms "frma" and "alac", 12 bytes each before the config.
BitReader findConfig(std::span<const std::uint8_t> cookie) {
    constexpr std::size_t AtomSize = 12;
    // An atom has its type at byte 4. The two are tried in turn, so either may be missing; with
    // both, the config starts at byte 24.
    for (const char *const type : {"frma", "alac"})
        if (cookie.size() >= AtomSize && std::memcmp(cookie.data() + 4, type, 4) == 0)
            cookie = cookie.subspan(AtomSize);
    return {cookie.data(), cookie.size()};
}

} // namespace

int alacDecoderInit(AlacDecoder &decoder, const std::uint8_t *cookie, std::size_t size) {
    auto bits = findConfig({cookie, size});
    AlacConfig config;
    // The order of the reads is the layout of the config, 24 bytes in all. A shorter one shows up
    // as an overrun below.
    config.frameLength = bits.read(32);
    config.compatibleVersion = static_cast<std::uint8_t>(bits.read(8));
    config.bitDepth = static_cast<std::uint8_t>(bits.read(8));
    config.pb = static_cast<std::uint8_t>(bits.read(8));
    config.mb = static_cast<std::uint8_t>(bits.read(8));
    config.kb = static_cast<std::uint8_t>(bits.read(8));
    config.numChannels = static_cast<std::uint8_t>(bits.read(8));
    config.maxRun = static_cast<std::uint16_t>(bits.read(16));
    config.maxFrameBytes = bits.read(32);
    config.avgBitRate = bits.read(32);
    config.sampleRate = bits.read(32);

    const bool knownDepth =
        config.bitDepth == 16 || config.bitDepth == 20 || config.bitDepth == 24 || config.bitDepth == 32;
    // The length is checked before it sizes anything: 2^18 entries are 1 MiB for each work space.
    if (bits.overrun() > 0 || config.compatibleVersion != 0 || !knownDepth || config.kb < 1 ||
        config.kb > 31 || config.frameLength == 0 || config.frameLength > MostFrameLength)
        return AlacBadData;
    try {
        decoder.mixU.assign(config.frameLength, 0);
        decoder.mixV.assign(config.frameLength, 0);
    } catch (const std::bad_alloc &) {
        return AlacOutOfMemory;
    }
    decoder.config = config;
    return 0;
}

int alacDecoderDecode(AlacDecoder &decoder, AlacBitBuffer &bits, std::span<std::uint8_t> output,
                      std::uint32_t numSamples, std::uint32_t numChannels, std::uint32_t &decodedSamples) {
    decodedSamples = 0;
    decoder.elementTags = 0;
    const auto packetSize = std::uint64_t{numSamples} * numChannels * decoder.config.bytesPerSample();
    // A size of 0 means no samples, no channels, or a decoder without a config, whose bit depth is
    // still 0.
    if (packetSize == 0 || numSamples > decoder.config.frameLength || output.size() < packetSize)
        return AlacBadData;
    Packet packet{decoder, bits, output, numSamples, numChannels};
    const int error = decodePacket(packet);
    // Read back from the packet, as a partial element may have shortened it. After an error the
    // count stays 0, even if silence was written.
    if (error == 0)
        decodedSamples = packet.samples;
    return error;
}
