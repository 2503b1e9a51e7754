/*
 * Predicts each spectral line from its own past with two adaptive stages, and adds the prediction
 * where the stream asks for it. The process method runs the lines of all predictable bands through
 * Line::process, then clears those that the stream or noise coding resets. The state in lines_
 * carries over between frames, so frames must come in order.
 */
#include "decoders/aac/MainPredictor.h"

#include <algorithm>
#include <bit>

namespace decoders::aac {

namespace {

constexpr float Attenuation = 61.0f / 64;
constexpr float Memory = 29.0f / 32;

// Encoder and decoder only predict alike if they round alike: ISO/IEC 14496-3 keeps all that is
// remembered, and what is predicted, in the upper 16 bits of a float.
float truncated(float value) noexcept {
    return std::bit_cast<float>(std::bit_cast<std::uint32_t>(value) & 0xffff0000);
}
// Adds half of the last kept bit before cutting. A carry may run into the exponent, which rightly
// turns a value just below 2 into 2.
float rounded(float value) noexcept {
    return std::bit_cast<float>((std::bit_cast<std::uint32_t>(value) + 0x8000) & 0xffff0000);
}

// The correlation between one frame's value and the next.
float gain(float correlation, float energy) noexcept {
    constexpr float LeastEnergy = 2;
    if (energy < LeastEnergy)
        return 0;
    // The quotient is rounded as if the energy lay between 1 and 2.
    const auto bits = std::bit_cast<std::uint32_t>(energy);
    // An energy of 6 splits into 1.5 times 4: 0.953125 / 1.5 is rounded to 0.63671875 and only
    // then divided by 4.
    const auto mantissa = std::bit_cast<float>((bits & 0x007fffff) | 0x3f800000);
    const auto powerOfTwo = std::bit_cast<float>(bits & 0x7f800000);
    return correlation * rounded(Attenuation / mantissa) / powerOfTwo;
}

} // namespace

MainPredictor::MainPredictor() noexcept {
    reset(0, FrameLength);
}

void MainPredictor::reset(int first, int end, int step) noexcept {
    for (int i = first; i < end; i += step)
        lines_[i] = {};
}

void MainPredictor::process(const ChannelStream &channel, const RateTables &rate,
                            Samples &spectrum) noexcept {
    constexpr int ResetGroups = 30;
    if (channel.window.isShort()) {
        reset(0, FrameLength);
        return;
    }

    const auto &prediction = channel.prediction;
    for (int band = 0; band < rate.predictedCount; ++band) {
        // Decides only whether the prediction is added; the filter adapts either way.
        const bool isUsed = prediction.present && prediction.used[band] && channel.books[band] != NoiseBook;
        for (int i = rate.longBands.start[band]; i < rate.longBands.start[band + 1]; ++i)
            lines_[i].process(spectrum[i], isUsed);
    }

    if (prediction.present && prediction.resetGroup > 0)
        reset(prediction.resetGroup - 1, FrameLength, ResetGroups);
    channel.forEachBand([&](int index, int first, int count) {
        if (channel.books[index] == NoiseBook)
            reset(first, first + count);
    });
}

void MainPredictor::Line::process(float &value, bool isUsed) noexcept {
    const float gain0 = gain(first.correlation, first.energy);
    const float gain1 = gain(second.correlation, second.energy);
    const float predicted = gain0 * first.value;
    if (isUsed)
        value += rounded(predicted + gain1 * second.value);

    const float before = first.value;
    // Both stages learn from the finished value, with the prediction already in it, and with the
    // gain from before this update.
    second.follow(value - predicted, Attenuation * (before - gain0 * value));
    first.follow(value, Attenuation * value);
}

// The old value is paired with the new input, so it may be replaced only at the end.
void MainPredictor::Stage::follow(float input, float next) noexcept {
    correlation = truncated(Memory * correlation + value * input);
    energy = truncated(Memory * energy + (value * value + input * input) / 2);
    value = truncated(next);
}

} // namespace decoders::aac
