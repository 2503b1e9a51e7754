#include "decoders/ape/ApeDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

// The bytes that a frame's check word runs over.
std::uint32_t updateCrc(std::uint32_t crc, std::int32_t sample, int bits) {
    const auto value = static_cast<std::uint32_t>(bits == 8 ? sample + 128 : sample);
    const std::uint8_t bytes[] = {static_cast<std::uint8_t>(value), static_cast<std::uint8_t>(value >> 8),
                                  static_cast<std::uint8_t>(value >> 16)};
    return apeCrcUpdate(bytes, static_cast<std::size_t>(bits) / 8, crc);
}

struct Sound {
    std::vector<std::int32_t> samples;
    int badFrames = 0;
};

// Decodes frame by frame, `step` blocks at a time. Each call sees no more than `window` bytes.
Sound decode(const ApeFile &file, int step = 1024, std::size_t window = 1 << 20) {
    Sound sound;
    ApeDecoder decoder(file.stream);
    std::vector<std::int32_t> left(static_cast<std::size_t>(step)), right(left.size());
    for (const auto &frame : file.frames) {
        auto data = frame.data;
        int byteIndex = frame.byteIndex;
        const auto next = [&] { return data.first(std::min(window, data.size())); };
        std::size_t consumed = 0;
        int error = apeDecoderStartFrame(decoder, next(), byteIndex, consumed);
        decoder.frameBlocks = frame.blocks;
        auto crc = apeCrcInit();
        while (error == 0 && decoder.blocksDone < frame.blocks) {
            data = data.subspan(std::min(consumed, data.size()));
            const auto count = std::min(static_cast<std::uint32_t>(step), frame.blocks - decoder.blocksDone);
            error = apeDecoderDecodeBlocks(decoder, next(), byteIndex, consumed, left.data(), right.data(),
                                           static_cast<int>(count));
            for (std::size_t i = 0; i < count; ++i)
                for (int channel = 0; channel < file.stream.channels; ++channel) {
                    sound.samples.push_back(channel == 0 ? left[i] : right[i]);
                    crc = updateCrc(crc, sound.samples.back(), file.stream.bitsPerSample);
                }
        }
        if (error != 0 || apeCrcFinish(crc) != decoder.frameCrc)
            ++sound.badFrames;
    }
    return sound;
}

} // namespace

TEST(Ape, givesEverySampleOfTheSource) {
    const struct {
        const char *file, *source;
    } cases[] = {
        {"ape-c1.ape", "music-44100-stereo.wav"},  {"ape-c2.ape", "music-44100-stereo.wav"},
        {"ape-c3.ape", "music-44100-stereo.wav"},  {"ape-c4.ape", "music-44100-stereo.wav"},
        {"ape-c5.ape", "music-44100-stereo.wav"},  {"ape-24bit.ape", "music-44100-24bit.wav"},
        {"ape-hard.ape", "hard-44100-stereo.wav"}, {"ape-mono.ape", "music-44100-mono.wav"},
    };
    for (const auto &[name, source] : cases) {
        SCOPED_TRACE(name);
        const auto bytes = readFile(testAudioPath(name));
        const auto sound = decode(ApeFile(bytes));
        EXPECT_EQ(sound.badFrames, 0);
        EXPECT_TRUE(sound.samples == readWav(testAudioPath(source)).samples);
    }
}
