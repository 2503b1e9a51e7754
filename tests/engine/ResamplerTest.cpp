/*
 * Checks that the resampler keeps pitch, level and length when a second of stereo sound reaches it
 * in pieces of uneven size. Each case makes two tones at the old rate, feeds them through Convert
 * and Finish into one output, then compares each channel with the same tone computed at the new
 * rate. What does not fit that tone counts as noise.
 */
#include "engine/plugins/Resampler.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr double Loudness = 20000;

double tone(double frequency, int rate, std::size_t sample) {
    return Loudness * std::sin(2 * std::numbers::pi * frequency * static_cast<double>(sample) / rate);
}

// A tone on the left, one of three times the frequency on the right.
std::vector<std::int16_t> tones(double frequency, int rate, std::size_t frames) {
    std::vector<std::int16_t> samples;
    for (std::size_t i = 0; i < frames; ++i) {
        samples.push_back(static_cast<std::int16_t>(std::lround(tone(frequency, rate, i))));
        samples.push_back(static_cast<std::int16_t>(std::lround(tone(3 * frequency, rate, i))));
    }
    return samples;
}

} // namespace

TEST(Resampler, keepsToneAndLengthInBlocksOfAnySize) {
    constexpr double Frequency = 1000;
    const struct {
        Resampler::Method method;
        int from, to;
        double leastSignalToNoise;
    } cases[] = {
        {Resampler::Method::Filtered, 48000, 44100, 70}, {Resampler::Method::Filtered, 96000, 44100, 70},
        {Resampler::Method::Filtered, 22050, 44100, 70}, {Resampler::Method::Filtered, 192000, 48000, 70},
        {Resampler::Method::Linear, 48000, 44100, 30},
    };
    for (const auto &[method, from, to, least] : cases) {
        SCOPED_TRACE(testing::Message() << from << " to " << to);
        const auto frames = static_cast<std::size_t>(from); // a second
        const auto input = tones(Frequency, from, frames);
        Resampler resampler(method);
        resampler.Setup(from, to, 2);
        std::vector<std::int16_t> output;
        std::size_t block = 2;
        // The block stays even, so a stereo frame is never split: 2, 14, 74, 374, 1874, 9374, then
        // 6882 after the modulo. The position moves on by the old block before the next size is
        // worked out.
        for (std::size_t at = 0; at < input.size(); at += block, block = (block * 5 + 2) % 9998 + 2) {
            block = std::min(block, input.size() - at);
            resampler.Convert(std::span(input).subspan(at, block), output);
        }
        resampler.Finish(output);
        EXPECT_EQ(output.size(), static_cast<std::size_t>(2 * to));
        for (std::size_t channel = 0; channel < 2; ++channel) {
            double expected2 = 0;
            double product = 0;
            double actual2 = 0;
            // 200 frames at either end are left out, where the resampler has sound on one side
            // only.
            for (std::size_t i = 200; i + 200 < output.size() / 2; ++i) {
                const double expected = tone(channel == 0 ? Frequency : 3 * Frequency, to, i);
                const double actual = output[2 * i + channel];
                expected2 += expected * expected;
                product += expected * actual;
                actual2 += actual * actual;
            }
            const double gain = product / expected2; // a little below 1: room for what the filter overshoots
            EXPECT_GT(gain, 0.88);
            EXPECT_LE(gain, 1.001);
            // The part of the output's energy that lies along the expected tone; the rest of
            // actual2 is noise. 70 dB allows a ten-millionth of the signal.
            const double signal = gain * product;
            EXPECT_GT(10 * std::log10(signal / (actual2 - signal)), least);
        }
    }
}
