// Spectral band replication and parametric stereo in whole streams.
#include "AacEncoder.h"
#include "SbrPayload.h"
#include "support/AacSession.h"
#include "support/SoundComparison.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

TEST(AacReplication, soundsLikeTheSource) {
    // The sound passes through further filters when it is rebuilt, so the delay is longer than for
    // plain AAC. It is counted in samples of the output, and parametric stereo adds 2048 to it.
    constexpr int Delay = 5057, DelayWithParametricStereo = 7105;
    constexpr int Bands = 16;
    const struct {
        const char *name;
        int delay;
        int crossover, end;   // in bands: from here on the sound is rebuilt, and up to here there is any
        double signalToNoise; // of the core's lowest band
    } cases[] = {
        {"aac-he-48.aac", Delay, 5, 11, 25},
        {"m4a-he-64.m4a", Delay, 7, 14, 25},
        {"aac-hev2-32.aac", DelayWithParametricStereo, 4, 11, 6},
        {"m4a-hev2-40.m4a", DelayWithParametricStereo, 5, 12, 6},
    };
    const auto source = readWav(testAudioPath("music-44100-stereo.wav"));
    for (const auto &[name, delay, crossover, end, signalToNoise] : cases) {
        SCOPED_TRACE(name);
        AacSession session;
        session.play(name, readFile(testAudioPath(name)));
        EXPECT_EQ(session.refused, 0);
        ASSERT_EQ(session.info.sampleRate, 44100);
        ASSERT_EQ(session.info.channels, 2);

        std::array<std::vector<double>, 2> from, to;
        for (int channel = 0; channel < 2; ++channel) {
            from[channel] = channelOf(source, channel);
            to[channel] = channelOf(session.samples, 2, channel);
            EXPECT_EQ(findDelay(from[channel], to[channel]), delay);
        }
        constexpr std::size_t Second = 44100;
        // Each second is judged by itself, so a passage that went wrong can't hide in the average
        // of the whole piece.
        for (std::size_t start = 0; start < 5 * Second; start += Second) {
            SCOPED_TRACE(start / Second);
            const std::size_t delayed = start + delay;
            const auto sideOf = [&](int channel) {
                return compareBands(std::span(from[channel]).subspan(start, Second),
                                    std::span(to[channel]).subspan(delayed, Second), 0, Bands);
            };
            const auto left = sideOf(0), right = sideOf(1);
            // Only the lowest band is compared as a waveform. Rebuilt bands merely have the right
            // energy, so further up the levels have to do.
            EXPECT_GT(left[0].signalToNoise, signalToNoise);
            EXPECT_GT(right[0].signalToNoise, signalToNoise);
            // What is rebuilt loses a little where inverse filtering has taken the filters' bands out of
            // step, and the limiter moves energy to bands that need less amplification.
            constexpr double Loss = 1.5;
            double rebuilt = 0;
            for (int band = 0; band < end; ++band) {
                SCOPED_TRACE(band);
                const double level = (left[band].level + right[band].level) / 2;
                EXPECT_NEAR(level, band < crossover ? 0 : -Loss, 3);
                EXPECT_NEAR(left[band].level, right[band].level, 2.5);
                // Sums up to the mean level of the rebuilt bands. With a crossover of 5 and an end
                // of 11, each of the bands 5 to 10 adds a sixth. The mean has to be closer than
                // the single bands, because their deviations should even out.
                rebuilt += band < crossover ? 0 : level / (end - crossover);
            }
            EXPECT_NEAR(rebuilt, -Loss, 0.8);
        }
    }
}

TEST(AacReplication, startsStopsAndReturnsWithoutAClick) {
    constexpr int Rate = 44100, Frames = 40, FirstReplicated = 10;
    constexpr double Loudness = 8000, Turn = 2 * std::numbers::pi * 1000 / Rate;
    constexpr std::uint32_t FillElement = 6, Length = 14;
    // A fill element gives its length in four bits, where 15 would announce a longer count. The
    // payload is filled up with zeros to 14 bytes, and the check before makes sure that resizing
    // doesn't cut it.
    auto payload = SbrPayload{}.write(Rate);
    ASSERT_LE(payload.size(), Length);
    payload.resize(Length);
    BitWriter data;
    data.write(FillElement, 3);
    data.write(Length, 4);
    for (const auto byte : payload)
        data.write(byte, 8);

    AacEncoder encoder({AacEncoder::Element::Single});
    AacSession session(AacTransport::Adts);
    for (int frame = 0; frame < Frames; ++frame) {
        std::vector<float> sound(1024);
        // The phase runs on from frame to frame, so any jump in the output comes from the decoder.
        for (int i = 0; i < 1024; ++i)
            sound[i] = static_cast<float>(Loudness * std::sin(Turn * (1024 * frame + i)));
        // Frames 10 to 19 and 30 to 39 carry the replication data, the others don't.
        const bool isReplicated = frame / FirstReplicated % 2 == 1;
        session.feed(adtsFrame({encoder.encode({sound}, {}, isReplicated ? data : BitWriter())}, 2, 1));
        // The rate doubles with the first data and stays doubled in frames 20 to 29, which have
        // none. A change back would be heard as a break.
        EXPECT_EQ(session.info.sampleRate, frame < FirstReplicated ? Rate : 2 * Rate);
    }
    EXPECT_EQ(session.refused, 0);
    // Ten frames of 1024 samples and thirty of 2048, so no frame is lost where the data starts or
    // stops.
    ASSERT_EQ(session.samples.size(), 1024 * (FirstReplicated + 2 * (Frames - FirstReplicated)));

    // The joint itself, then one long tone.
    const auto doubled = std::span(session.samples).subspan(1024 * FirstReplicated);
    // A sine changes by at most Turn * Loudness from one sample to the next, about 1140 here, and
    // a tenth more is allowed.
    EXPECT_LT(std::abs(doubled[0] - session.samples[1024 * FirstReplicated - 1]), 1.1 * Turn * Loudness);
    for (std::size_t i = 2; i < doubled.size(); ++i) {
        // The second difference of a steady tone is at most its amplitude times the square of its
        // turn per sample. At twice the rate the turn is halved, hence the quarter, which gives
        // about 41; the limit is about 89. A click at frame 20 or 30 would go far beyond it.
        const double bend = doubled[i] - 2 * doubled[i - 1] + doubled[i - 2];
        ASSERT_LT(std::abs(bend), 2.2 * Turn * Turn / 4 * Loudness) << i;
    }
}
