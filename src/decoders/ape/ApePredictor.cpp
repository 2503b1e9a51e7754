/*
 * Undoes the last prediction stage with a few coefficients per channel. Each residual gets a
 * prediction from the channel's terms, and with two channels from the other's terms too; the sign
 * of the residual then adapts the coefficients. Channel::enter records the restored sample for the
 * next prediction and returns the output. The order of these steps matters, since each sample
 * depends on the state left by the one before.
 */
#include "decoders/ape/ApePredictor.h"

#include "decoders/Arithmetic.h"

namespace {

using decoders::signOf;
using decoders::wrappingAdd;
using decoders::wrappingMultiply;
using decoders::wrappingSubtract;

// `Count` may be less than the five terms: a channel's own prediction leaves out the oldest one.
template <std::size_t Count>
std::int32_t predict(const std::array<std::int32_t, Count> &coefficients,
                     const std::array<std::int32_t, 5> &terms) {
    std::int32_t sum = 0;
    for (std::size_t i = Count; i-- > 0;) // the newest last: only its product is waited for
        sum = wrappingAdd(sum, wrappingMultiply(coefficients[i], terms[i]));
    return sum;
}

template <std::size_t Count>
void adapt(std::array<std::int32_t, Count> &coefficients, const std::array<std::int32_t, 5> &signs,
           std::int32_t direction) {
    for (std::size_t i = 0; i < Count; ++i)
        coefficients[i] += signs[i] * direction;
}

} // namespace

// Gives the sample as it sounds: most of the one before is added.
std::int32_t ApePredictor::Channel::enter(std::int32_t sample) {
    const auto change = wrappingSubtract(sample, terms[0]);
    // The terms hold the sample without the share added below. After 100, a sample of 130 puts 130
    // and the change 30 in front.
    terms = {sample, change, terms[1], terms[2], terms[3]};
    signs = {signOf(sample), signOf(change), signs[1], signs[2], signs[3]};
    // Adds 31/32 of the last output: 320 before and a sample of 10 give 310 + 10 = 320.
    return output = wrappingAdd(sample, wrappingMultiply(output, 31) >> 5);
}

// With all calls inlined, the few numbers stay in registers: through memory it takes three times as long.
[[gnu::flatten]] void ApePredictor::restore(std::span<std::int32_t> samples) {
    auto channel = channels_[0];
    for (auto &sample : samples) {
        const auto residual = sample;
        const auto predicted = predict(channel.ownCoefficients, channel.terms) >> 10;
        // The signs must still be those of the terms just used, so this comes before enter
        // replaces them.
        adapt(channel.ownCoefficients, channel.signs, signOf(residual));
        sample = channel.enter(wrappingAdd(residual, predicted));
    }
    channels_[0] = channel;
}

std::int32_t ApePredictor::restore(std::int32_t residual, Channel &channel, const Channel &other) {
    const auto own = predict(channel.ownCoefficients, channel.terms);
    const auto fromOther = predict(channel.otherCoefficients, other.terms);
    const auto direction = signOf(residual);
    adapt(channel.ownCoefficients, channel.signs, direction);
    adapt(channel.otherCoefficients, other.signs, direction);
    // The other channel counts half: two sums of 2048 make 2048 + 1024, which is 3 after the
    // shift.
    return channel.enter(wrappingAdd(residual, wrappingAdd(own, fromOther >> 1) >> 10));
}

[[gnu::flatten]] void ApePredictor::restore(std::span<std::int32_t> left, std::span<std::int32_t> right) {
    auto [first, second] = channels_;
    for (std::size_t i = 0; i < left.size(); ++i) {
        // The first channel is predicted from the second's previous sample, the second from the
        // first's current one. Swapping the two lines would change the result.
        left[i] = restore(left[i], first, second);
        right[i] = restore(right[i], second, first);
    }
    // The loop works on copies, so they have to be stored for the next call.
    channels_ = {first, second};
}
