/*
 * Checks the helpers that compare sounds, on a recording changed by a known delay, gain and added
 * tone, so that the right figures can be worked out beforehand.
 */
#include "support/SoundComparison.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(SoundComparison, findsDelayLevelAndNoise) {
    const auto source = channelOf(readWav(testAudioPath("music-44100-stereo.wav")), 0);
    for (const int delay : {0, 1105, -529}) {
        std::vector<double> decoded(source.size());
        for (int i = 0; i < static_cast<int>(decoded.size()); ++i) {
            // With a delay of -529, decoded sample 0 is source sample 529, and the last 529
            // samples, which have no source, stay zero.
            const int from = i - delay;
            if (from >= 0 && from < static_cast<int>(source.size()))
                decoded[static_cast<std::size_t>(i)] = source[static_cast<std::size_t>(from)] * 1.01;
        }
        ASSERT_EQ(findDelay(source, decoded), delay);
        const auto whole = compare(source, decoded, delay);
        // The difference is 0.01 of the source, which makes 20 * log10(1 / 0.01) = 40 dB.
        EXPECT_NEAR(whole.signalToNoise, 40, 0.01);
        EXPECT_NEAR(whole.level, 20 * std::log10(1.01), 0.001);
        for (const auto &band : compareBands(source, decoded, delay, 16)) {
            EXPECT_NEAR(band.signalToNoise, 40, 0.1);
            EXPECT_NEAR(band.level, 20 * std::log10(1.01), 0.001);
        }
    }
}

TEST(SoundComparison, putsNoiseIntoItsBand) {
    const auto source = channelOf(readWav(testAudioPath("music-44100-stereo.wav")), 1);
    auto decoded = source;
    for (std::size_t i = 0; i < decoded.size(); ++i) // a tone in the middle of band 2 of 8
        decoded[i] += 0.1 * std::sin(static_cast<double>(i) * 3.14159265 * 2.5 / 8);
    const auto bands = compareBands(source, decoded, 0, 8);
    // The tone stands at 2.5 eighths of the spectrum, so its neighbours on both sides have to stay
    // clear of it.
    EXPECT_LT(bands[2].signalToNoise, 20);
    EXPECT_GT(bands[1].signalToNoise, 60);
    EXPECT_GT(bands[3].signalToNoise, 60);
}
