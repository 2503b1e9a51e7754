/*
 * Undoes one stage of adaptive prediction. For each residual, a channel sums its past samples
 * times their coefficients, moves the coefficients by the sign of the residual, and adds the
 * rounded sum to get the sample. The sample and its step then join the histories, which both
 * channels index with the same next_. Samples must therefore come in order, and the state lasts
 * from call to call.
 */
#include "decoders/ape/ApeFilter.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <cstdlib>

using decoders::signOf;

namespace {

// The histories move to the front only once for so many samples.
constexpr std::size_t Room = 512;

} // namespace

ApeFilter::Channel::Channel(std::size_t taps)
    : coefficients(taps), samples(taps + Room), steps(taps + Room) {}

ApeFilter::ApeFilter(int taps, int shift)
    : taps_(taps),
      shift_(shift),
      channels_{Channel(static_cast<std::size_t>(taps)), Channel(static_cast<std::size_t>(taps))},
      next_(static_cast<std::size_t>(taps)) {}

// Makes the number of taps a compile-time constant. A size without its own case would run as 1280
// and overrun its histories.
void ApeFilter::restore(std::span<std::int32_t> left, std::span<std::int32_t> right, int version) {
    switch (taps_) {
    case 16:
        return restore<16>(left, right, version);
    case 32:
        return restore<32>(left, right, version);
    case 64:
        return restore<64>(left, right, version);
    case 256:
        return restore<256>(left, right, version);
    default:
        return restore<1280>(left, right, version);
    }
}

// Both channels side by side, since each sample has to wait for the one before it.
template <int Taps>
void ApeFilter::restore(std::span<std::int32_t> left, std::span<std::int32_t> right, int version) {
    for (std::size_t i = 0; i < left.size(); ++i, ++next_) {
        // With 16 taps the histories hold 528 entries: at 528, the last 16 move to the front and
        // next_ goes back to 16.
        if (next_ == Taps + Room) {
            for (auto &channel : channels_)
                for (auto *history : {&channel.samples, &channel.steps})
                    std::copy_n(history->end() - Taps, Taps, history->begin());
            next_ = Taps;
        }
        left[i] = channels_[0].restore<Taps>(left[i], next_, shift_, version);
        if (!right.empty())
            right[i] = channels_[1].restore<Taps>(right[i], next_, shift_, version);
    }
}

template <int Taps>
std::int32_t ApeFilter::Channel::restore(std::int32_t residual, std::size_t next, int shift, int version) {
    auto *const taps = coefficients.data();
    const auto *const past = &samples[next - Taps];
    auto *const moves = &steps[next - Taps];
    // Sums of 16-bit products that wrap: the compiler makes vector code of these two lines.
    const int direction = -signOf(residual);
    // Half of the divisor, so that the shift rounds to the nearest: 1024 for a shift of 11.
    std::uint32_t sum = 1u << (shift - 1);
    for (int i = 0; i < Taps; ++i) {
        sum += static_cast<std::uint32_t>(taps[i] * past[i]);
        // A coefficient moves only after its product is taken. Steps have the opposite sign of
        // their sample and `direction` that of the residual, so a positive sample and a positive
        // residual raise the coefficient.
        taps[i] = static_cast<std::int16_t>(taps[i] + moves[i] * direction);
    }
    const auto sample = decoders::wrappingAdd(residual, static_cast<std::int32_t>(sum) >> shift);

    // Only the history is limited to 16 bits; the caller gets the full sample.
    samples[next] = decoders::saturate<std::int16_t>(sample);
    if (version >= 3980) {
        // Steps fade with age: one of 32 counts 16 for the second sample after it, then 8, and 4
        // from the eighth entry back.
        moves[Taps] = step(sample);
        moves[Taps - 1] >>= 1;
        moves[Taps - 2] >>= 1;
        moves[Taps - 8] >>= 1;
    } else {
        moves[Taps] = static_cast<std::int16_t>(-4 * signOf(sample));
        moves[Taps - 4] >>= 1;
        moves[Taps - 8] >>= 1;
    }
    return sample;
}

// Samples that are large against the running mean adapt the filter more.
std::int16_t ApeFilter::Channel::step(std::int32_t sample) {
    const auto size = std::abs(std::int64_t{sample});
    // With a mean of 300, sizes above 900 weigh 32, those above 400 weigh 16 and the rest 8. The
    // mean from before this sample is used.
    const int weight = size > 3 * std::int64_t{mean} ? 32 : 3 * size > 4 * std::int64_t{mean} ? 16 : 8;
    mean += static_cast<std::int32_t>((size - mean) / 16);
    return static_cast<std::int16_t>(-weight * signOf(sample));
}
