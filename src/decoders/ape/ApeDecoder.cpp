/*
 * Decodes the frames of an APE stream, a run of blocks at a time. Starting a frame reads its CRC
 * and flags, starts the range decoder and makes a fresh Frame. Each decoding call then takes up
 * the saved range state, reads residuals into the caller's buffers and restores them there in
 * place: adaptive filters, predictor, left and right, and last the wrap to the sample width. The
 * adaptive state stays in Frame between calls, so blocks must be decoded in order.
 */
#include "decoders/ape/ApeDecoder.h"

#include "decoders/Arithmetic.h"
#include "decoders/ape/ApeFilter.h"
#include "decoders/ape/ApePredictor.h"
#include "decoders/ape/ApeResiduals.h"

#include <algorithm>

namespace {

// Bits of frameFlags.
constexpr std::uint32_t FirstSilent = 1;
// Counts only where two channels are decoded; such a frame is silent when both bits are set.
constexpr std::uint32_t SecondSilent = 2;
// Both channels are alike: one is decoded and then copied.
constexpr std::uint32_t PseudoStereo = 4;

// Pairs of taps and shift, in the order in which they are applied. Level 1000 has no filters and
// works with the predictor alone.
std::vector<ApeFilter> filtersOf(int compressionLevel) {
    switch (compressionLevel) {
    case 2000:
        return {{16, 11}};
    case 3000:
        return {{64, 11}};
    case 4000:
        return {{32, 10}, {256, 13}};
    case 5000:
        return {{16, 11}, {256, 13}, {1280, 15}};
    default:
        return {};
    }
}

bool canDecode(const ApeStreamInfo &stream) {
    const auto level = stream.compressionLevel;
    const auto bits = stream.bitsPerSample;
    return stream.version >= 3970 && level >= 1000 && level <= 5000 && level % 1000 == 0 &&
           (bits == 8 || bits == 16 || bits == 24) && (stream.channels == 1 || stream.channels == 2);
}

// From the side (difference) and mid channels.
void makeLeftAndRight(std::span<std::int32_t> differences, std::span<std::int32_t> middles) {
    for (std::size_t i = 0; i < differences.size(); ++i) {
        const auto difference = differences[i];
        // A middle of 10 and a difference of 5 give 8 and 13. The division rounds towards zero,
        // which a shift would not do: with a difference of -5 they are 12 and 7.
        differences[i] = decoders::wrappingSubtract(middles[i], difference / 2);
        middles[i] = decoders::wrappingAdd(differences[i], difference);
    }
}

// Loud passages are predicted beyond the width of the samples, where they are meant to wrap.
void wrap(std::span<std::int32_t> samples, int bits) {
    // Keeps the lowest bits and extends their sign: in 16 bits, 40000 becomes -25536.
    for (auto &sample : samples)
        sample = static_cast<std::int32_t>(static_cast<std::uint32_t>(sample) << (32 - bits)) >> (32 - bits);
}

// Where the caller goes on.
void report(const ApeRangeDecoder &range, int &byteIndex, std::size_t &consumed) {
    // Position 10 is reported as 8 bytes consumed and byte index 1; the next call turns that index
    // back into position 2 of its data.
    consumed = range.position() & ~std::size_t{3};
    byteIndex = 3 - static_cast<int>(range.position() & 3);
}

} // namespace

// Made anew for each frame, so that nothing learned from one gets into the next.
struct ApeDecoder::Frame {
    explicit Frame(int compressionLevel) : filters(filtersOf(compressionLevel)) {}

    ApeRangeDecoder::State range{};
    ApeResidualSize leftSize;
    ApeResidualSize rightSize;
    std::vector<ApeFilter> filters;
    ApePredictor predictor;
};

// These are defined here because destroying the unique_ptr needs the complete Frame, which the
// header only declares.
ApeDecoder::ApeDecoder() = default;
ApeDecoder::ApeDecoder(const ApeStreamInfo &info) : stream(info) {}
ApeDecoder::ApeDecoder(ApeDecoder &&) noexcept = default;
ApeDecoder &ApeDecoder::operator=(ApeDecoder &&) noexcept = default;
ApeDecoder::~ApeDecoder() = default;

int apeDecoderStartFrame(ApeDecoder &decoder, std::span<const std::uint8_t> data, int &byteIndex,
                         std::size_t &consumed) {
    consumed = 0;
    if (!canDecode(decoder.stream))
        return -1;
    ApeRangeDecoder range(data, 3 - static_cast<std::size_t>(byteIndex));
    constexpr std::uint32_t HasFlags = 1u << 31;
    decoder.frameCrc = range.readWord();
    // The top bit of the CRC word tells whether a word of flags follows. It is no part of the CRC
    // and is cleared below.
    decoder.frameFlags = decoder.frameCrc & HasFlags ? range.readWord() : 0;
    decoder.frameCrc &= ~HasFlags;
    decoder.blocksDone = 0;
    range.start();
    decoder.frame = std::make_unique<ApeDecoder::Frame>(decoder.stream.compressionLevel);
    decoder.frame->range = range.state();
    report(range, byteIndex, consumed);
    return 0;
}

int apeDecoderDecodeBlocks(ApeDecoder &decoder, std::span<const std::uint8_t> data, int &byteIndex,
                           std::size_t &consumed, std::int32_t *left, std::int32_t *right, int count) {
    consumed = 0;
    // Without a started frame there is no state to go on from.
    if (!decoder.frame || count < 0 || (decoder.stream.channels == 2 && !right))
        return -1;
    auto &frame = *decoder.frame;
    const int version = decoder.stream.version;
    const auto flags = decoder.frameFlags;
    const bool stereo = decoder.stream.channels == 2 && !(flags & PseudoStereo);
    const bool silent = flags & FirstSilent && (!stereo || flags & SecondSilent);
    const auto size = static_cast<std::size_t>(count);
    const std::span first(left, size), second(right, right ? size : 0);

    ApeRangeDecoder range(data, 3 - static_cast<std::size_t>(byteIndex), frame.range);
    if (silent) {
        std::fill(first.begin(), first.end(), 0);
        std::fill(second.begin(), second.end(), 0);
    } else {
        // An empty span tells the later stages that there is just one channel to restore.
        const auto other = stereo ? second : std::span<std::int32_t>();
        if (!apeReadResiduals(range, version, first, frame.leftSize, other, frame.rightSize))
            return -1;
        // The filters run in the order of filtersOf, each on the output of the one before, and the
        // predictor has to come after them all.
        for (auto &filter : frame.filters)
            filter.restore(first, other, version);
        if (stereo) {
            frame.predictor.restore(first, second);
            makeLeftAndRight(first, second);
        } else {
            frame.predictor.restore(first);
            // Does nothing when `right` is null, as `second` is empty then.
            std::copy_n(first.begin(), second.size(), second.begin());
        }
    }
    wrap(first, decoder.stream.bitsPerSample);
    wrap(second, decoder.stream.bitsPerSample);
    decoder.blocksDone += static_cast<std::uint32_t>(count);
    // Only the last block moves the position behind the frame, so frameBlocks has to be set before
    // this call. Silent frames pass here too.
    if (decoder.blocksDone >= decoder.frameBlocks)
        range.finish();
    frame.range = range.state();
    report(range, byteIndex, consumed);
    return 0;
}
