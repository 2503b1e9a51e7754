/*
 * Runs a decoder for MPEG audio over two kinds of streams and compares the sound with its source.
 * Stored files are held against wave files, at a delay that is measured for each channel and in
 * separate frequency bands. Streams that encodeLayer1 and encodeLayer3 make from sums of sines are
 * held against those sines by signalToNoise, at the fixed delay of encoder and decoder. Both kinds
 * pass through an Mp3Session, whose interleaved samples channelOf takes apart.
 */
#include "Layer1Encoder.h"
#include "Layer3Encoder.h"
#include "support/Mp3Session.h"
#include "support/SoundComparison.h"
#include "support/TestAudio.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

// How much later than its source the sound of an encoder and the decoder comes.
constexpr int Layer1Delay = 481, Layer3Delay = Layer1Delay + 576;

// Twelve frames of tones, given in parts of the sample rate.
std::vector<double> tones(std::initializer_list<double> frequencies) {
    // The samples start at 0, so that the tones can be added up. With 0.1 for each, six tones peak
    // at 0.6 at most and stay below full scale.
    std::vector<double> samples(12 * 1152);
    for (std::size_t i = 0; i < samples.size(); ++i)
        for (const double frequency : frequencies)
            samples[i] += 0.1 * std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i));
    return samples;
}

// How well a channel gives tones back that were sent `level` times as loud.
double signalToNoise(const Mp3Session &session, int channel, std::vector<double> source, double level,
                     int delay) {
    // The source is passed by value, so scaling it here leaves the caller's tones as they were for
    // the next comparison.
    for (double &sample : source)
        sample *= level;
    // Both spans must lie within their sounds, for subspan doesn't check. With Layer3Delay, 481 +
    // 576 = 1057, the decoded part runs from 3057 to 12057, and the source has 12 * 1152 = 13824
    // samples.
    constexpr std::size_t Start = 2000, Length = 9000; // without the ends, where the tones are cut off
    // The samples are taken apart as two channels whatever the session reports, so this serves
    // stereo streams only.
    const auto decoded = channelOf(session.samples, 2, channel);
    return compare(std::span(source).subspan(Start, Length),
                   std::span(decoded).subspan(Start + static_cast<std::size_t>(delay), Length), 0)
        .signalToNoise;
}

// The source with every second sample, for a stream of half its rate.
// What that folds down is faint in the music.
std::vector<double> everySecond(const std::vector<double> &samples) {
    std::vector<double> result;
    for (std::size_t i = 0; i < samples.size(); i += 2)
        result.push_back(samples[i]);
    return result;
}

} // namespace

TEST(Mp3, soundsLikeTheSource) {
    // One of the encoders makes the sound 5% fainter at low bit rates.
    constexpr double Fainter = -0.446;
    // The level is in decibels: 5% fainter is 20 * log10(0.95) = -0.446. The least signal-to-noise
    // ratios fall towards the higher bands, and each row has its own, since they depend on the bit
    // rate of the file.
    const struct {
        const char *file, *source;
        double level;
        // Of the lowest six of sixteen bands. Noise makes up most of the music above the first, hence the
        // small numbers; a wrong table, sign or window takes them to 0.
        std::array<double, 6> signalToNoise;
    } cases[] = {
        {"mp3-128-joint.mp3", "music-44100-stereo.wav", Fainter, {24, 17, 12, 9, 8, 7}},
        {"mp3-vbr-crc.mp3", "music-44100-stereo.wav", 0, {33, 21, 17, 15, 14, 13}},
        {"mp3-freeformat-400.mp3", "music-44100-stereo.wav", 0, {47, 31, 27, 26, 25, 24}},
        {"mp3-320-48000.mp3", "music-48000-stereo.wav", 0, {42, 26, 21, 18, 18, 16}},
        {"mp3-64-mono.mp3", "music-44100-mono.wav", Fainter, {23, 16, 11, 8, 7, 5}},
        {"mp3-56-mpeg2.mp3", "music-22050-stereo.wav", Fainter, {20, 16, 12, 10, 7, 5}},
        {"mp3-32-mpeg25.mp3", "music-22050-stereo.wav", Fainter, {20, 17, 9, 9, 4, 5}},
        {"mp2-192.mp2", "music-44100-stereo.wav", 0, {31, 18, 14, 11, 10, 8}},
        {"mp2-64-mono.mp2", "music-44100-mono.wav", 0, {25, 15, 10, 7, 7, 4}},
    };
    for (const auto &[name, source, level, signalToNoise] : cases) {
        SCOPED_TRACE(name);
        Mp3Session session;
        session.feed(readFile(testAudioPath(name)));
        EXPECT_EQ(session.refused, 0);
        const auto wav = readWav(testAudioPath(source));
        // Stops here on a mismatch, since the channel count of the wave file is used below to take
        // the decoded samples apart.
        ASSERT_EQ(session.info.channels, wav.channels);
        for (int channel = 0; channel < wav.channels; ++channel) {
            auto from = channelOf(wav, channel);
            // Any difference in rate is taken to be a half; the ratio itself isn't checked. This
            // has to come before findDelay, which counts in samples of the decoded rate.
            if (session.info.sampleRate != wav.sampleRate)
                from = everySecond(from);
            const auto to = channelOf(session.samples, wav.channels, channel);
            // Measured instead of fixed, unlike for the streams encoded here.
            const int delay = findDelay(from, to);
            // Sixteen bands are compared, but the level is checked in the lowest only and the
            // noise in the lowest six. In the loop below, signalToNoise is the array of the case,
            // which hides the function of that name.
            const auto bands = compareBands(from, to, delay, 16);
            EXPECT_NEAR(bands[0].level, level, 0.1);
            for (std::size_t band = 0; band < signalToNoise.size(); ++band)
                EXPECT_GE(bands[band].signalToNoise, signalToNoise[band]) << "band " << band;
        }
    }
}

// Each list of blocks is tried at both kinds of sample rate, with and without mid and side, which
// makes 16 streams. Type 0 is the long window, 1 leads from long to short, 2 is short and 3 leads
// back. Overlapping halves of neighbouring windows must match to cancel their aliasing, hence the
// order 0, 1, 2, 2, 3. A stream of nothing but type 2 needs no transitions.
TEST(Mp3, decodesAllKindsOfBlocks) {
    const struct {
        const char *name;
        std::vector<Layer3Recipe::Block> blocks;
        double signalToNoise;
    } cases[] = {
        {"long", {{0}}, 50},
        {"all", {{0}, {1}, {2}, {2}, {3}}, 34},
        {"short", {{2}}, 30},
        {"mixed", {{0}, {1, true}, {2, true}, {2, true}, {3, true}}, 34},
    };
    // The sides share the tones at 0.003 and 0.13 and differ in the others. So neither the middle
    // nor the side signal is silent, and exchanged channels would be noticed.
    const auto left = tones({0.003, 0.011, 0.05, 0.13, 0.3}), right = tones({0.003, 0.015, 0.08, 0.13, 0.4});
    for (const auto &[name, blocks, least] : cases) {
        for (const bool lowSampleRate : {false, true}) {
            for (const bool midSide : {false, true}) {
                SCOPED_TRACE(testing::Message() << name << (lowSampleRate ? ", MPEG-2" : ", MPEG-1")
                                                << (midSide ? ", mid and side" : ""));
                Mp3Session session;
                session.feed(encodeLayer3(
                    {left, right}, {.lowSampleRate = lowSampleRate, .blocks = blocks, .midSide = midSide}));
                EXPECT_EQ(session.refused, 0);
                EXPECT_GT(signalToNoise(session, 0, left, 1, Layer3Delay), least);
                EXPECT_GT(signalToNoise(session, 1, right, 1, Layer3Delay), least);
            }
        }
    }
}

// Sends one sound with a position and expects it in both channels at the levels that belong to
// this position. In MPEG-1 these follow from a tangent and add up to 1: position 2 has a ratio of
// tan(30°) = 0.577, so the left gets 0.577 / 1.577 = 0.366 and the right 0.634. In MPEG-2 one side
// keeps its full level and the other is lowered, the left for the odd position 3 and the right for
// the even position 4.
TEST(Mp3, placesIntensityStereo) {
    const auto ratio = [](int position) { return std::tan(position * std::numbers::pi / 12); };
    const double half = 1 / std::numbers::sqrt2;
    // Position 6 is written as 1 and 0 instead of by the formula: the tangent of a computed
    // quarter turn is huge but finite, so the right level would come out just above 0 and miss the
    // check for silence. Coarse positions double the step: exp2(-2 / 4.0) is 0.707, exp2(-2 / 2.0)
    // is 0.5.
    const struct {
        Layer3Recipe recipe;
        double left, right;
    } cases[] = {
        {{.position = 0}, 0, 1},
        {{.position = 2}, ratio(2) / (1 + ratio(2)), 1 / (1 + ratio(2))},
        {{.midSide = true, .position = 2}, ratio(2) / (1 + ratio(2)), 1 / (1 + ratio(2))},
        {{.position = 6}, 1, 0},
        {{.position = 7}, 1, 0}, // none: the channels stay as they are, or are mid and side
        {{.midSide = true, .position = 7}, half, half},
        {{.lowSampleRate = true, .position = 0}, 1, 1},
        {{.lowSampleRate = true, .position = 3}, std::exp2(-2 / 4.0), 1},
        {{.lowSampleRate = true, .position = 4}, 1, std::exp2(-2 / 4.0)},
        {{.lowSampleRate = true, .position = 3, .coarsePositions = true}, std::exp2(-2 / 2.0), 1},
        {{.lowSampleRate = true, .midSide = true, .position = 15}, half, half},
    };
    const auto sound = tones({0.003, 0.011, 0.05, 0.13, 0.3, 0.4});
    for (const auto &[recipe, left, right] : cases) {
        for (const int blockType : {0, 2}) {
            SCOPED_TRACE(testing::Message()
                         << (recipe.lowSampleRate ? "MPEG-2" : "MPEG-1") << ", position " << recipe.position
                         << (recipe.midSide ? ", mid and side" : "") << ", block type " << blockType);
            // The recipe of the case is constant and serves both block types, so each gets a copy
            // to complete.
            auto own = recipe;
            own.intensity = true;
            own.blocks = {{blockType}};
            Mp3Session session;
            session.feed(encodeLayer3({sound}, own));
            EXPECT_EQ(session.refused, 0);
            // A level of 0 stands for exact silence. A ratio of signal to noise would mean nothing
            // there, so every sample is compared with 0.
            for (const auto &[channel, level] : {std::pair{0, left}, std::pair{1, right}})
                if (level > 0)
                    EXPECT_GT(signalToNoise(session, channel, sound, level, Layer3Delay), 30);
                else
                    EXPECT_THAT(channelOf(session.samples, 2, channel), testing::Each(0));
        }
    }
}

TEST(Mp3, decodesLayer1) {
    const auto left = tones({0.003, 0.05, 0.2});
    const auto right = tones({0.009, 0.1});
    Mp3Session stereo;
    stereo.feed(encodeLayer1({left, right}, false));
    EXPECT_EQ(stereo.refused, 0);
    EXPECT_GT(signalToNoise(stereo, 0, left, 1, Layer1Delay), 70);
    EXPECT_GT(signalToNoise(stereo, 1, right, 1, Layer1Delay), 70);

    // In the joint stream both channels share samples in some bands and differ there only by their
    // scale. The right channel is therefore the left at half the level; other tones couldn't come
    // back from shared samples.
    auto half = left;
    for (double &sample : half)
        sample /= 2;
    Mp3Session joint;
    joint.feed(encodeLayer1({left, half}, true));
    EXPECT_EQ(joint.refused, 0);
    EXPECT_GT(signalToNoise(joint, 0, left, 1, Layer1Delay), 70);
    EXPECT_GT(signalToNoise(joint, 1, left, 0.5, Layer1Delay), 70);
}

// The tone peaks at 0.1 * 16 = 1.6, beyond full scale. It is encoded as it is, and only then is
// the copy to compare with cut off at 1, so that the cutting is left to the decoder.
TEST(Mp3, cutsOffWhatIsTooLoud) {
    auto sound = tones({0.01});
    for (double &sample : sound)
        sample *= 16;
    Mp3Session session;
    session.feed(encodeLayer1({sound, sound}, false));
    for (double &sample : sound)
        sample = std::clamp(sample, -1.0, 1.0);
    EXPECT_GT(signalToNoise(session, 0, sound, 1, Layer1Delay), 60);
    // The exact ends of the 16-bit range must be reached. Samples that wrapped around instead of
    // stopping there would also spoil the comparison above.
    EXPECT_EQ(std::ranges::max(session.samples), 32767);
    EXPECT_EQ(std::ranges::min(session.samples), -32768);
}
