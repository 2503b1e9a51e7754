/*
 * Splits payloads into frames and hands them to the frame decoder. With the reservoir, a frame may
 * begin in one payload and end in the next: its first part is kept in carry, gets its end when the
 * next payload is set, and is decoded ahead of that payload's own frames. A failure empties carry,
 * so decoding takes up again at the first frame that begins in a later payload.
 */
#include "decoders/wma/WmaDecoder.h"

#include <utility>

namespace {

constexpr std::size_t MostFrameBits = 8 * 16384;

int dropPayload(WmaDecoder &decoder) {
    decoder.carry.clear();
    // Equal counts make wmaDecoderDecodeFrames refuse further calls until a new payload is set.
    decoder.packetFrameCount = decoder.packetFrameIndex = 0;
    return -1;
}

// Behind the last whole frame begins the one that ends in the next payload.
void keepRest(WmaDecoder &decoder) {
    if (decoder.bits.bitsLeft() <= MostFrameBits)
        decoder.carry.begin(decoder.payload, decoder.bits.position());
}

} // namespace

int wmaDecoderInit(WmaDecoder &decoder, const AsfAudioStreamRecord &stream,
                   std::shared_ptr<const WmaTables> tables, std::size_t &frameBytes) {
    decoder = {};
    auto config = WmaConfig::of(stream);
    if (!config)
        return -1;
    // Worked out before the config is moved away.
    frameBytes = sizeof(std::int16_t) * config->channels * config->frameSamples;
    decoder.frames.emplace(std::move(*config), std::move(tables));
    return 0;
}

int wmaDecoderSetPacket(WmaDecoder &decoder, std::span<const std::uint8_t> payload) {
    // While frames are left undecoded, carry hasn't been filled from the end of their payload, so
    // what it holds doesn't lead up to this one.
    if (payload.empty() || decoder.packetFrameIndex < decoder.packetFrameCount)
        dropPayload(decoder);
    if (payload.empty())
        return 0;
    const WmaConfig &config = decoder.frames->config();
    auto &bits = decoder.bits;
    decoder.payload = payload;
    bits = {payload.data(), payload.size()};
    decoder.packetFrameIndex = 0;
    decoder.packetFrameCount = 1;
    if (!config.reservoirMode)
        return 1;

    // The count takes in the frame that began before, whether or not its beginning is at hand.
    bits.skip(4);
    decoder.packetFrameCount = std::max<int>(bits.read(4), 1);
    const std::size_t firstFrameBits = bits.read(config.offsetFieldBits + 3);
    if (decoder.carry.bitCount() > 0) {
        decoder.carry.append(bits, std::min(firstFrameBits, bits.bitsLeft()));
    } else {
        // Without its beginning, the frame that ends here can't be decoded: a count of 3 leaves 2,
        // and the first of those tells all its block sizes.
        --decoder.packetFrameCount;
        decoder.frames->expectAllBlockSizes();
    }
    bits.skip(firstFrameBits);
    // With no frame to decode, wmaDecoderDecodeFrames won't get to keep the rest, so it is done
    // here.
    if (decoder.packetFrameCount == 0)
        keepRest(decoder);
    return 1;
}

int wmaDecoderDecodeFrames(WmaDecoder &decoder, std::span<std::int16_t> pcm) {
    auto &frames = *decoder.frames;
    const WmaConfig &config = frames.config();
    if (decoder.packetFrameIndex >= decoder.packetFrameCount ||
        std::ssize(pcm) < config.channels * config.frameSamples)
        return dropPayload(decoder);
    if (decoder.carry.bitCount() > 0) {
        auto carried = decoder.carry.reader();
        if (decoder.carry.bitCount() > MostFrameBits || !frames.decode(carried, pcm))
            return dropPayload(decoder);
        // Once this is empty, the payload's other frames are read from its own bits.
        decoder.carry.clear();
        frames.expectAllBlockSizes();
    } else if (!frames.decode(decoder.bits, pcm)) {
        return dropPayload(decoder);
    }
    if (++decoder.packetFrameIndex == decoder.packetFrameCount && config.reservoirMode)
        keepRest(decoder);
    return config.frameSamples;
}
