#include "decoders/flac/FlacFrameDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

struct Sound {
    std::vector<std::int32_t> samples;
    int error = 0;
};

Sound decode(const FlacFile &file) {
    Sound sound;
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    for (auto rest = file.frames; !rest.empty();) {
        const int used = flacDecodeFrame(decoder, rest.data(), rest.size());
        if (used < 0) {
            sound.error = used;
            break;
        }
        rest = rest.subspan(static_cast<std::size_t>(used));
        const int shift = FlacFrameDecoder::FullScaleBits - decoder.frame.bitsPerSample;
        for (std::size_t i = 0; i < static_cast<std::size_t>(decoder.frame.blockSize); ++i)
            for (std::size_t channel = 0; channel < static_cast<std::size_t>(file.stream.channels); ++channel)
                sound.samples.push_back(decoder.samples[channel][i] >> shift);
    }
    return sound;
}

} // namespace

TEST(Flac, givesEverySampleOfTheSource) {
    const struct {
        const char *file, *source;
    } cases[] = {
        {"flac-0.flac", "music-44100-stereo.wav"},   {"flac-5.flac", "music-44100-stereo.wav"},
        {"flac-8.flac", "music-44100-stereo.wav"},   {"flac-24bit.flac", "music-44100-24bit.wav"},
        {"flac-hard.flac", "hard-44100-stereo.wav"}, {"flac-mono.flac", "music-44100-mono.wav"},
    };
    for (const auto &[name, source] : cases) {
        SCOPED_TRACE(name);
        const auto bytes = readFile(testAudioPath(name));
        const auto sound = decode(FlacFile(bytes));
        EXPECT_EQ(sound.error, 0);
        EXPECT_TRUE(sound.samples == readWav(testAudioPath(source)).samples);
    }
}
