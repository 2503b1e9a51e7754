/*
 * Rebuilds one channel's samples from its subframe: a constant, plain samples, or a prediction
 * plus residuals. For the predicted kinds the first samples are read plainly, flacDecodeResidual
 * fills the rest of the same span, and the restore function for the order turns residuals into
 * samples in place. All this happens at a width reduced by the wasted low bits, which are put back
 * at the end.
 */
#include "decoders/flac/FlacSubframe.h"

#include "decoders/Arithmetic.h"
#include "decoders/flac/FlacFrameDecoder.h"

#include <array>
#include <utility>

namespace {

using decoders::BitReader;

constexpr int MostCoefficients = 32;

// LPC synthesis: adds to every residual what the samples before it predict. `Order` is known to the compiler,
// so that it can keep the sum and the coefficients in registers.
template <int Order>
void restore(std::span<std::int32_t> samples, const std::int32_t *coefficients, int shift) {
    // Widened so that the products and their sum are taken in 64 bits.
    std::array<std::int64_t, Order> taps;
    std::copy_n(coefficients, Order, taps.begin());
    for (std::size_t i = Order; i < samples.size(); ++i) {
        std::int64_t sum = 0;
        for (std::size_t j = Order; j-- > 0;) // the newest sample last: only its product is waited for
            sum += taps[j] * samples[i - 1 - j];
        // The restored sample replaces the residual and feeds the next prediction, so the loop
        // must run upwards. With coefficients 2 and -1, samples 10 and 12 and the residual 1 give
        // 2 * 12 - 10 + 1 = 15.
        samples[i] = decoders::wrappingAdd(samples[i], static_cast<std::int32_t>(sum >> shift));
    }
}

using Restore = void (*)(std::span<std::int32_t> samples, const std::int32_t *coefficients, int shift);
// Entry order - 1 is restore<order>. Order 0 has no entry, so callers must leave it out.
constexpr auto RestoreByOrder = []<int... Before>(std::integer_sequence<int, Before...>) {
    return std::array<Restore, MostCoefficients>{restore<Before + 1>...};
}
(std::make_integer_sequence<int, MostCoefficients>());

// The fixed predictors: the polynomial through the last 1, 2, 3 or 4 samples, extrapolated by one.
constexpr std::int32_t FixedCoefficients[][4] = {{1}, {2, -1}, {3, -3, 1}, {4, -6, 4, -1}};

void readSamples(BitReader &bits, std::span<std::int32_t> samples, int width) {
    for (auto &sample : samples)
        sample = bits.readSigned(width);
}

} // namespace

int flacDecodeLpc(BitReader &bits, std::span<std::int32_t> samples, int order) {
    const auto precision = static_cast<int>(bits.read(4)) + 1;
    const auto shift = bits.readSigned(5);
    if (precision == 16 || shift < 0)
        return -1;
    std::int32_t coefficients[MostCoefficients];
    readSamples(bits, std::span(coefficients).first(static_cast<std::size_t>(order)), precision);
    if (flacDecodeResidual(bits, samples, order) != 0)
        return -1;
    RestoreByOrder[static_cast<std::size_t>(order) - 1](samples, coefficients, shift);
    return 0;
}

int flacDecodeSubframe(BitReader &bits, std::span<std::int32_t> samples, int width) {
    if (bits.readBit())
        return FlacPaddingBitSet;
    const auto type = static_cast<int>(bits.read(6));
    int wastedBits = 0;
    // The count is one more than the zeros before the next set bit: 0, 0, 1 means 3. It stops at
    // width, so a long run of zeros ends here and is rejected below.
    if (bits.readBit())
        for (wastedBits = 1; wastedBits < width && !bits.readBit();)
            ++wastedBits;
    width -= wastedBits;
    if (width < 1)
        return FlacReservedSubframe;

    if (type == 0) {
        std::fill(samples.begin(), samples.end(), bits.readSigned(width));
    } else if (type == 1) {
        readSamples(bits, samples, width);
    } else if (type >= 8 && type <= 12) {
        // Order 0 predicts nothing: the residuals are the samples.
        const int order = type - 8;
        if (samples.size() < static_cast<std::size_t>(order))
            return FlacBadFixedSubframe;
        readSamples(bits, samples.first(static_cast<std::size_t>(order)), width);
        if (flacDecodeResidual(bits, samples, order) != 0)
            return FlacBadFixedSubframe;
        if (order > 0)
            RestoreByOrder[static_cast<std::size_t>(order) - 1](samples, FixedCoefficients[order - 1], 0);
    } else if (type >= 32) {
        // The 6-bit type ends at 63, so the order is 1 to 32, just what RestoreByOrder covers.
        const int order = type - 31;
        if (samples.size() < static_cast<std::size_t>(order))
            return FlacBadLpcSubframe;
        readSamples(bits, samples.first(static_cast<std::size_t>(order)), width);
        if (flacDecodeLpc(bits, samples, order) != 0)
            return FlacBadLpcSubframe;
    } else {
        return FlacReservedSubframe;
    }

    // This comes last because the predictors work on the shortened samples.
    if (wastedBits > 0)
        for (auto &sample : samples)
            sample = decoders::shiftLeft(sample, wastedBits);
    return 0;
}
