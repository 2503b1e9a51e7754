#include "decoders/mpeg/Mp3Decoder.h"
#include "support/CodecSession.h"
#include "support/SoundComparison.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <array>

namespace {

struct Mp3Session : CodecSession {
    Mp3Session() : CodecSession(mp3DecoderGetApi, Mp3Result::NeedsInput) {}
};

// The source with every second sample, for a stream of half its rate. What that folds down is faint in the
// music.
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
        ASSERT_EQ(session.info.channels, wav.channels);
        for (int channel = 0; channel < wav.channels; ++channel) {
            auto from = channelOf(wav, channel);
            if (session.info.sampleRate != wav.sampleRate)
                from = everySecond(from);
            const auto to = channelOf(session.samples, wav.channels, channel);
            const int delay = findDelay(from, to);
            const auto bands = compareBands(from, to, delay, 16);
            EXPECT_NEAR(bands[0].level, level, 0.1);
            for (std::size_t band = 0; band < signalToNoise.size(); ++band)
                EXPECT_GE(bands[band].signalToNoise, signalToNoise[band]) << "band " << band;
        }
    }
}
