#include "SongReader.h"
#include "engine/core/EngineSettings.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

using namespace engine;

namespace {

std::vector<std::int16_t> upper16Bits(const WavSound &sound) {
    std::vector<std::int16_t> samples;
    for (const auto sample : sound.samples) {
        samples.push_back(static_cast<std::int16_t>(sample >> (sound.bits - 16)));
    }
    return samples;
}

} // namespace

TEST(Song, losslessOnesGiveEverySampleFromAnyPlace) {
    const struct {
        const char *file, *source;
    } cases[] = {
        {"music-44100-stereo.wav", "music-44100-stereo.wav"},
        {"music-44100-24bit.wav", "music-44100-24bit.wav"},
        {"music-44100-mono.wav", "music-44100-mono.wav"},
        {"flac-0.flac", "music-44100-stereo.wav"},
        {"flac-5.flac", "music-44100-stereo.wav"},
        {"flac-8.flac", "music-44100-stereo.wav"},
        {"flac-24bit.flac", "music-44100-24bit.wav"},
        {"flac-hard.flac", "hard-44100-stereo.wav"},
        {"flac-mono.flac", "music-44100-mono.wav"},
        {"alac-16bit.m4a", "music-44100-stereo.wav"},
        {"alac-16bit.caf", "music-44100-stereo.wav"},
        {"alac-24bit.m4a", "music-44100-24bit.wav"},
        {"alac-hard.m4a", "hard-44100-stereo.wav"},
        {"alac-mono.m4a", "music-44100-mono.wav"},
        {"ape-c1.ape", "music-44100-stereo.wav"},
        {"ape-c3.ape", "music-44100-stereo.wav"},
        {"ape-c5.ape", "music-44100-stereo.wav"},
        {"ape-24bit.ape", "music-44100-24bit.wav"},
        {"ape-hard.ape", "hard-44100-stereo.wav"},
        {"ape-mono.ape", "music-44100-mono.wav"},
    };
    for (const auto &[file, sourceFile] : cases) {
        SCOPED_TRACE(file);
        const auto source = readWav(testAudioPath(sourceFile));
        const auto samples = upper16Bits(source);
        const auto total = static_cast<std::int64_t>(source.frames());
        SongReader song;
        ASSERT_EQ(song.open(testAudioPath(file)), RaKErrNone);
        EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime(total, source.sampleRate));
        for (const std::int64_t first :
             {std::int64_t{0}, std::int64_t{1}, std::int64_t{4095}, std::int64_t{4096}, total / 3,
              total / 2 + 7, total - 4097, total - 1}) {
            SCOPED_TRACE(first);
            const auto time = samplesToTime(first, source.sampleRate);
            const auto sound = song.decodeFrom(time);
            EXPECT_EQ(sound.end, RaKErrEof);
            EXPECT_EQ(sound.channels, source.channels);
            EXPECT_EQ(timeToSamples(sound.start, source.sampleRate), first);
            EXPECT_TRUE(std::ranges::equal(sound.samples, std::span(samples).subspan(static_cast<std::size_t>(
                                                              first * source.channels))));
        }
        std::int64_t frame = 0;
        EXPECT_EQ(song.proxy.Seek(song.proxy.MediaDuration(), frame), RaKErrEof);
    }
}
