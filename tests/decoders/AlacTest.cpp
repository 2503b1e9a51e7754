#include "decoders/alac/AlacDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

struct Sound {
    std::vector<std::int32_t> samples;
    int error = 0;
};

Sound decode(const AlacFile &file) {
    Sound sound;
    AlacDecoder decoder;
    sound.error = alacDecoderInit(decoder, file.cookie.data(), file.cookie.size());
    const auto &config = decoder.config;
    const auto width = config.bytesPerSample();
    std::vector<std::uint8_t> output(config.frameLength * config.numChannels * width);
    for (const auto packet : file.packets) {
        AlacBitBuffer bits(packet.data(), packet.size());
        std::uint32_t count = 0;
        if (const int error =
                alacDecoderDecode(decoder, bits, output, config.frameLength, config.numChannels, count);
            error != 0)
            sound.error = error;
        EXPECT_EQ(bits.bitsLeft(), 0u);
        for (std::size_t at = 0; at < count * config.numChannels * width; at += width) {
            std::uint32_t sample = 0;
            for (std::size_t byte = width; byte-- > 0;)
                sample = sample << 8 | output[at + byte];
            const auto unused = 32 - 8 * width;
            sound.samples.push_back(static_cast<std::int32_t>(sample << unused) >> unused);
        }
    }
    return sound;
}

} // namespace

TEST(Alac, givesEverySampleOfTheSource) {
    const struct {
        const char *file, *source;
    } cases[] = {
        {"alac-16bit.m4a", "music-44100-stereo.wav"}, {"alac-16bit.caf", "music-44100-stereo.wav"},
        {"alac-24bit.m4a", "music-44100-24bit.wav"},  {"alac-hard.m4a", "hard-44100-stereo.wav"},
        {"alac-mono.m4a", "music-44100-mono.wav"},
    };
    for (const auto &[name, source] : cases) {
        SCOPED_TRACE(name);
        const auto bytes = readFile(testAudioPath(name));
        const auto sound = decode(AlacFile(bytes));
        const auto expected = readWav(testAudioPath(source)).samples;
        EXPECT_EQ(sound.error, 0);
        EXPECT_EQ(sound.samples.size(), expected.size());
        const auto differs =
            std::mismatch(sound.samples.begin(), sound.samples.end(), expected.begin(), expected.end());
        EXPECT_EQ(differs.first - sound.samples.begin(), static_cast<std::ptrdiff_t>(expected.size()));
    }
}
