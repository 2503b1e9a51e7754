/*
 * Turns one FLAC frame into left and right samples at a common full scale of 29 bits.
 * flacDecodeFrame lays a bit reader over the bytes; decodeFrame reads the header, then one
 * subframe per channel into decoder.samples, and hands over to mixChannels. That step undoes the
 * stereo coding or folds more than two channels into two, in place, so it must run once and after
 * the last subframe. An error can leave the decoder's frame and samples partly overwritten.
 */
#include "decoders/flac/FlacFrameDecoder.h"

#include "decoders/Arithmetic.h"
#include "decoders/flac/FlacSubframe.h"

namespace {

using decoders::BitReader;
using decoders::shiftLeft;
using decoders::wrappingAdd;
using decoders::wrappingSubtract;

struct Pair {
    std::int32_t left;
    std::int32_t right;
};

// The header reader admits 1 to 29 bits, so this is never negative: 16-bit samples are shifted by
// 13.
int shiftToFullScale(const FlacFrameDecoder &decoder) {
    return FlacFrameDecoder::FullScaleBits - decoder.frame.bitsPerSample;
}

// Gives both channels of a stereo frame their final samples.
template <typename Mix>
void mixPair(FlacFrameDecoder &decoder, Mix mix) {
    auto *left = decoder.samples[0].data();
    auto *right = decoder.samples[1].data();
    const int shift = shiftToFullScale(decoder);
    for (int i = 0; i < decoder.frame.blockSize; ++i) {
        const Pair mixed = mix(left[i], right[i]);
        left[i] = shiftLeft(mixed.left, shift);
        right[i] = shiftLeft(mixed.right, shift);
    }
}

// How much of each channel goes to the left and to the right when there are more than two, and by how much
// the sums are shifted right.
struct Fold {
    std::int64_t left[FlacFrameDecoder::MostChannels];
    std::int64_t right[FlacFrameDecoder::MostChannels];
    int shift;
};
// Indexed by the number of channels less 3. The weights for one side add up to at most 1 << shift,
// so the sum stays within the range of a sample. With three channels, left 1000 and centre 400
// give (10000 + 2000) >> 4 = 750.
constexpr Fold Folds[] = {
    {{10, 0, 5}, {0, 10, 5}, 4},                     // left, right, centre
    {{1, 0, 1, 0}, {0, 1, 0, 1}, 1},                 // the front pair, the back pair
    {{6, 0, 3, 6, 0}, {0, 6, 3, 0, 6}, 4},           // front, centre, back
    {{10, 0, 5, 5, 10, 0}, {0, 10, 5, 5, 0, 10}, 5}, // front, centre, low frequencies, back
};

void foldToStereo(FlacFrameDecoder &decoder) {
    const auto channels = static_cast<std::size_t>(decoder.stream.channels);
    const Fold &fold = Folds[channels - 3];
    const int shift = shiftToFullScale(decoder);
    for (std::size_t i = 0; i < static_cast<std::size_t>(decoder.frame.blockSize); ++i) {
        // 64 bits, since 29-bit samples times weights of 30 in all outgrow 32. Both sums are
        // complete before samples[0] and samples[1], inputs themselves, are replaced.
        std::int64_t left = 0, right = 0;
        for (std::size_t channel = 0; channel < channels; ++channel) {
            left += fold.left[channel] * decoder.samples[channel][i];
            right += fold.right[channel] * decoder.samples[channel][i];
        }
        decoder.samples[0][i] = shiftLeft(static_cast<std::int32_t>(left >> fold.shift), shift);
        decoder.samples[1][i] = shiftLeft(static_cast<std::int32_t>(right >> fold.shift), shift);
    }
}

void mixChannels(FlacFrameDecoder &decoder) {
    switch (decoder.frame.channelAssignment) {
    case FlacChannelAssignment::LeftSide:
        return mixPair(decoder, [](auto left, auto side) {
            return Pair{left, wrappingSubtract(left, side)};
        });
    case FlacChannelAssignment::RightSide:
        return mixPair(decoder, [](auto side, auto right) { return Pair{wrappingAdd(right, side), right}; });
    case FlacChannelAssignment::MidSide:
        // The middle is (left + right) >> 1; the bit lost there equals the lowest bit of the side,
        // left - right. For 7 and 4 they are 5 and 3: right = 5 - 1 = 4, left = 4 + 3 = 7.
        return mixPair(decoder, [](auto middle, auto side) {
            const auto right = wrappingSubtract(middle, side >> 1);
            return Pair{wrappingAdd(right, side), right};
        });
    case FlacChannelAssignment::Independent:
        if (decoder.stream.channels > 2)
            return foldToStereo(decoder);
        for (int channel = 0; channel < decoder.stream.channels; ++channel)
            for (auto &sample : decoder.samples[static_cast<std::size_t>(channel)])
                sample = shiftLeft(sample, shiftToFullScale(decoder));
    }
}

int decodeFrame(FlacFrameDecoder &decoder, BitReader &bits, FlacObserver observer) {
    auto &frame = decoder.frame;
    if (const int error = flacReadFrameHeader(bits, decoder.stream, frame); error != 0)
        return error;
    // The header allows up to eight channels, but samples has room for six.
    if (decoder.stream.channels > FlacFrameDecoder::MostChannels)
        return FlacTooManyChannels;
    const auto assignment = static_cast<int>(frame.channelAssignment);
    observer(assignment);

    // The side channel is a difference of two samples and takes one bit more: 17 for 16-bit sound.
    const int side = frame.channelAssignment == FlacChannelAssignment::Independent ? -1
                     : frame.channelAssignment == FlacChannelAssignment::RightSide ? 0
                                                                                   : 1;
    const auto blockSize = static_cast<std::size_t>(frame.blockSize);
    for (int channel = 0; channel < decoder.stream.channels; ++channel) {
        auto &samples = decoder.samples[static_cast<std::size_t>(channel)];
        samples.resize(blockSize);
        const int width = frame.bitsPerSample + (channel == side ? 1 : 0);
        if (const int error = flacDecodeSubframe(bits, samples, width); error != 0)
            return error;
        observer(assignment);
    }

    bits.alignToByte();
    bits.skip(16); // the frame's CRC-16; the sound is played even when it is wrong
    mixChannels(decoder);
    observer(assignment);
    return 0;
}

} // namespace

int flacIdentityCallback(int channelAssignment) {
    return channelAssignment;
}

int flacDecodeFrame(FlacFrameDecoder &decoder, const std::uint8_t *data, std::size_t length,
                    FlacObserver observer) {
    BitReader bits(data, length);
    // The error is held back until the overrun is known, as a frame cut short can look damaged.
    const int error = decodeFrame(decoder, bits, observer);
    // What was read past the end proves nothing.
    if (length == 0 || bits.overrun() > 0)
        return FlacNeedsMoreData;
    return error != 0 ? error : static_cast<int>(bits.position() / 8);
}
