/*
 * Cuts WMA Pro packets into frames, decoding at most one per call, and joins frames that run over
 * packet borders. The first call for a packet reads its header and completes the frame in carry;
 * later calls resume at resumeBitOffset, and an unfinished last frame goes into carry. Init must
 * succeed first, since decoding dereferences frames.
 */
#include "decoders/wmapro/WmaProDecoder.h"

#include <utility>

using decoders::BitReader;
using Result = decoders::wmapro::FrameDecoder::Result;

namespace {

constexpr std::size_t MostFrameBits = 8 * 32768;

int losePacket(WmaProDecoder &decoder, int result) {
    decoder.carry.clear();
    decoder.packetFinished = true;
    return result;
}

// The length counts its own field, as the caller skips by it from the frame's start. With 5000
// there, 4999 bits are not enough; 0 is refused, as skipping by it would get nowhere.
bool beginsWithWholeFrame(const BitReader &bits, std::size_t available, const WmaProConfig &config) {
    const std::size_t length = bits.peek(config.frameFieldBits);
    return std::cmp_greater(available, config.frameFieldBits) && length > 0 && length <= available;
}

Result decodeFrame(WmaProDecoder &decoder, const BitReader &bits, std::span<float> sound,
                   std::size_t &written) {
    const Result result = decoder.frames->decode(bits, sound);
    // A damaged frame stops the && before the exchange, so the sound withheld is that of the first
    // good frame.
    if (result != Result::Damaged && !std::exchange(decoder.dropNextFrame, false))
        written = sound.size();
    return result;
}

// The header, and the end of the frame that began earlier. If that one is damaged, the others may be good.
void beginPacket(WmaProDecoder &decoder, BitReader &bits, std::span<float> sound, std::size_t &written) {
    const WmaProConfig &config = decoder.frames->config();
    auto &carry = decoder.carry;
    const unsigned sequence = bits.read(4);
    bits.skip(2);
    std::size_t straddleBits = bits.read(config.frameFieldBits);
    straddleBits = std::min(straddleBits, bits.bitsLeft());
    // Four bits wrap: after 15 comes 0. The new number is stored even after a gap, so the next
    // packet is compared with this one.
    const bool follows = sequence == (std::exchange(decoder.lastSequence, sequence) + 1) % 16;
    if (!follows || straddleBits == 0 || carry.bitCount() + straddleBits > MostFrameBits)
        carry.clear();
    if (carry.bitCount() > 0)
        carry.append(bits, straddleBits);
    bits.skip(straddleBits);
    // A frame may span more than two packets: until it is whole, carry stays and the next packet
    // adds to it.
    if (beginsWithWholeFrame(carry.reader(), carry.bitCount(), config)) {
        decodeFrame(decoder, carry.reader(), sound, written);
        carry.clear();
    }
}

} // namespace

int wmaProDecoderInit(const AsfAudioStreamRecord &stream, std::shared_ptr<const WmaTables> tables,
                      WmaProDecoder &decoder) {
    wmaProDecoderReset(decoder);
    WmaProConfig config;
    const int error = config.read(stream);
    if (error == 0)
        decoder.frames.emplace(std::move(config), std::move(tables));
    return error;
}

void wmaProDecoderReset(WmaProDecoder &decoder) {
    decoder = {};
}

int wmaProDecoderDecodePacket(WmaProDecoder &decoder, std::span<float> sound, std::size_t &written,
                              std::span<const std::uint8_t> data) {
    const WmaProConfig &config = decoder.frames->config();
    written = 0;
    if (std::ssize(sound) < config.channels * config.frameLength)
        return losePacket(decoder, WmaProInvalid);
    if (std::ssize(data) < (decoder.packetFinished ? config.blockAlign : 1))
        return losePacket(decoder, 0);
    sound = sound.first(config.channels * config.frameLength);

    BitReader bits(data.data(), data.size());
    if (decoder.packetFinished) {
        beginPacket(decoder, bits, sound, written);
    } else {
        bits.skip(decoder.resumeBitOffset);
        // Without a whole frame here, the rest is taken for the beginning of one that the next
        // packet continues, and goes into carry.
        auto result = Result::LastOfPacket;
        if (beginsWithWholeFrame(bits, bits.bitsLeft(), config)) {
            result = decodeFrame(decoder, bits, sound, written);
            bits.skip(bits.peek(config.frameFieldBits));
        }
        if (result == Result::Damaged)
            return losePacket(decoder, WmaProInvalid);
        decoder.carry.clear();
        if (result == Result::LastOfPacket) {
            decoder.carry.begin(data, bits.position());
            bits.skip(bits.bitsLeft());
        }
    }
    decoder.packetFinished = bits.bitsLeft() == 0;
    // A byte used only in part is handed in again: at bit 1003 this returns 125 bytes and resumes
    // at bit 3.
    decoder.resumeBitOffset = bits.position() % 8;
    return static_cast<int>(std::min(bits.position() / 8, data.size()));
}
