#include "support/AacSession.h"
#include "support/SoundComparison.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <array>

TEST(Aac, soundsLikeTheSource) {
    constexpr int FirstEncoderDelay = 2048, SecondEncoderDelay = 1024;
    const struct {
        const char *file, *source;
        int delay;
        // Of the lowest ten of sixteen bands. A wrong table, sign or window takes them to 0; bands for which
        // the encoder only gave the energy are there by themselves.
        std::array<double, 10> signalToNoise;
    } cases[] = {
        {"aac-lc-128.aac",
         "music-44100-stereo.wav",
         FirstEncoderDelay,
         {35, 22, 20, 19, 20, 21, 20, 21, 21, 21}},
        {"aac-lc-crc.aac",
         "music-44100-stereo.wav",
         FirstEncoderDelay,
         {35, 22, 20, 19, 20, 21, 20, 21, 20, 21}},
        {"aac-lc-other.aac",
         "music-44100-stereo.wav",
         SecondEncoderDelay,
         {22, 11, 11, 11, 10, 10, 9, 9, 8, 8}},
        {"aac-lc-96-adif.aac",
         "music-44100-stereo.wav",
         FirstEncoderDelay,
         {32, 17, 14, 10, 4, 6, 2, 5, 3, 5}},
        {"aac-lc-96-loas.aac",
         "music-44100-stereo.wav",
         FirstEncoderDelay,
         {32, 17, 14, 10, 4, 6, 2, 5, 3, 5}},
        {"m4a-lc-160.m4a",
         "music-44100-stereo.wav",
         FirstEncoderDelay,
         {37, 26, 22, 22, 23, 25, 24, 25, 24, 24}},
        {"aac-lc-64-mono.aac",
         "music-44100-mono.wav",
         FirstEncoderDelay,
         {33, 17, 13, 12, 12, 12, 12, 13, 13, 12}},
    };
    for (const auto &[name, source, delay, signalToNoise] : cases) {
        SCOPED_TRACE(name);
        AacSession session;
        session.play(name, readFile(testAudioPath(name)));
        EXPECT_EQ(session.refused, 0);
        const auto wav = readWav(testAudioPath(source));
        ASSERT_EQ(session.info.sampleRate, wav.sampleRate);
        ASSERT_EQ(session.info.channels, wav.channels);
        for (int channel = 0; channel < wav.channels; ++channel) {
            const auto from = channelOf(wav, channel);
            const auto to = channelOf(session.samples, wav.channels, channel);
            EXPECT_EQ(findDelay(from, to), delay);
            const auto bands = compareBands(from, to, delay, 16);
            EXPECT_NEAR(bands[0].level, 0, 0.1);
            for (std::size_t band = 0; band < signalToNoise.size(); ++band)
                EXPECT_GE(bands[band].signalToNoise, signalToNoise[band]) << "band " << band;
        }
    }
}
