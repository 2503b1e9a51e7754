/*
 * Decodes whole APE files and hand-made frames and compares the samples with their sources. A
 * Session walks through a frame: it starts it, then decodes blocks in steps, moving `rest` on by
 * the bytes consumed and feeding the samples into a checksum that must match the frame's own.
 * Afterwards `rest` and `byteIndex` tell where the frame ended, which is how the tests check that
 * the next one follows directly.
 */
#include "decoders/ape/ApeDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::span<const std::uint8_t>;

// Decodes frames one after another, `step` blocks at a time. No call sees more than `window` bytes.
class Session {
public:
    // `left_` is declared before `right_`, so its size is already known here.
    explicit Session(const ApeStreamInfo &stream, int step = 1024, std::size_t window = 16384)
        : decoder_(stream), window_(window), left_(static_cast<std::size_t>(step)), right_(left_.size()) {}

    // Whether the frame is sound and its check word right.
    bool decode(const ApeFile::Frame &frame) {
        samples.clear();
        rest = frame.data;
        byteIndex = frame.byteIndex;
        std::size_t consumed = 0;
        if (apeDecoderStartFrame(decoder_, next(), byteIndex, consumed) != 0)
            return false;
        rest = rest.subspan(consumed);
        // Starting a frame doesn't tell its length, so it is set here, before the first blocks are
        // decoded.
        decoder_.frameBlocks = frame.blocks;
        auto crc = apeCrcInit();
        while (decoder_.blocksDone < frame.blocks) {
            // The last step is shorter when the blocks left don't fill the buffers.
            const auto count = std::min<std::size_t>(left_.size(), frame.blocks - decoder_.blocksDone);
            if (apeDecoderDecodeBlocks(decoder_, next(), byteIndex, consumed, left_.data(), right_.data(),
                                       static_cast<int>(count)) != 0 ||
                consumed > rest.size())
                return false;
            rest = rest.subspan(consumed);
            for (std::size_t i = 0; i < count; ++i)
                for (int channel = 0; channel < decoder_.stream.channels; ++channel) {
                    samples.push_back(channel == 0 ? left_[i] : right_[i]);
                    crc = update(crc, samples.back());
                }
        }
        // Damage in the sound may show only here, as any numbers decode to some samples.
        return apeCrcFinish(crc) == decoder_.frameCrc;
    }

    std::vector<std::int32_t> samples;
    // Where the frame ended.
    Bytes rest;
    int byteIndex = 3;

private:
    [[nodiscard]] Bytes next() const { return rest.first(std::min(window_, rest.size())); }

    [[nodiscard]] std::uint32_t update(std::uint32_t crc, std::int32_t sample) const {
        const int bits = decoder_.stream.bitsPerSample;
        // The checksum is over the bytes of a WAV file, where samples of 8 bits are unsigned: -128
        // is stored as 0.
        const auto value = static_cast<std::uint32_t>(bits == 8 ? sample + 128 : sample);
        const std::uint8_t bytes[] = {static_cast<std::uint8_t>(value), static_cast<std::uint8_t>(value >> 8),
                                      static_cast<std::uint8_t>(value >> 16)};
        return apeCrcUpdate(bytes, static_cast<std::size_t>(bits) / 8, crc);
    }

    ApeDecoder decoder_;
    std::size_t window_;
    std::vector<std::int32_t> left_, right_;
};

// Writes the lowest byte first, so the top bit of a word is in its fourth byte.
void append(std::vector<std::uint8_t> &bytes, std::uint32_t word) {
    for (int i = 0; i < 4; ++i)
        bytes.push_back(static_cast<std::uint8_t>(word >> 8 * i));
}

// Set in the check word when a word with flags follows it; it isn't part of the checksum itself.
constexpr std::uint32_t HasFlags = 1u << 31;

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
        const ApeFile file(bytes);
        Session session(file.stream);
        std::vector<std::int32_t> samples;
        for (const auto &frame : file.frames) {
            EXPECT_TRUE(session.decode(frame));
            samples.insert(samples.end(), session.samples.begin(), session.samples.end());
            // The next frame begins in the middle of a word, right behind this one.
            if (&frame != &file.frames.back()) {
                // The frames lie next to each other in their container, so [1] is the following
                // one; the condition above keeps it from going past the last.
                EXPECT_EQ(session.rest.data(), (&frame)[1].data.data());
                EXPECT_EQ(session.byteIndex, (&frame)[1].byteIndex);
            }
        }
        EXPECT_TRUE(samples == readWav(testAudioPath(source)).samples);
    }
}

TEST(Ape, decodesFramesInAnyOrderAndInAnySteps) {
    const auto bytes = readFile(testAudioPath("ape-hard.ape"));
    const ApeFile file(bytes);
    // One takes up to 2^18 blocks at a time and sees the whole file, the other takes 7 blocks and
    // sees 256 bytes. Results must not depend on where a call stops.
    Session wide(file.stream, 1 << 18, bytes.size()), narrow(file.stream, 7, 256);
    // Runs from the last frame to the first, so anything left over from an earlier frame would
    // show.
    for (std::size_t i = file.frames.size(); i-- > 0;) {
        EXPECT_TRUE(wide.decode(file.frames[i]));
        EXPECT_TRUE(narrow.decode(file.frames[i]));
        EXPECT_TRUE(wide.samples == narrow.samples) << "frame " << i;
    }
}

TEST(Ape, noticesDamage) {
    const auto bytes = readFile(testAudioPath("ape-c2.ape"));
    const ApeFile file(bytes);
    const auto &frame = file.frames.front();
    Session session(file.stream);
    // One flipped bit each, from the very start to far inside; the frame has to be longer than
    // 90'000 bytes.
    for (const std::size_t at : {0, 9, 5000, 90'000}) {
        std::vector<std::uint8_t> damaged(frame.data.begin(), frame.data.end());
        damaged[at] ^= 1;
        EXPECT_FALSE(session.decode({damaged, frame.byteIndex, frame.blocks})) << at;
    }
    EXPECT_FALSE(session.decode({frame.data.first(50'000), frame.byteIndex, frame.blocks}));
    // The same session must still decode the sound frame after all those failures.
    EXPECT_TRUE(session.decode(frame));
}

TEST(Ape, givesSilenceWithoutReadingIt) {
    constexpr std::uint32_t BothSilent = 3, Blocks = 3000;
    std::uint32_t crc = apeCrcInit();
    // 3000 blocks of two channels with 2 bytes each are 12000 zero bytes.
    for (std::uint32_t i = 0; i < 4 * Blocks; ++i)
        crc = apeCrcUpdate(std::array<std::uint8_t, 1>{}.data(), 1, crc);
    std::vector<std::uint8_t> bytes;
    append(bytes, apeCrcFinish(crc) | HasFlags);
    append(bytes, BothSilent);
    // The frame holds no coded sound, just zeros behind the flags, so the silence has to come from
    // the flags alone.
    append(bytes, 0);
    append(bytes, 0);
    Session session({.version = 3990, .compressionLevel = 2000, .bitsPerSample = 16, .channels = 2});
    EXPECT_TRUE(session.decode({bytes, 3, Blocks}));
    EXPECT_TRUE(session.samples == std::vector<std::int32_t>(2 * Blocks));
}

TEST(Ape, givesBothChannelsTheSameSoundWhenTheFrameHasOne) {
    constexpr std::uint32_t PseudoStereo = 4;
    const auto file = readFile(testAudioPath("ape-mono.ape"));
    const ApeFile mono(file);
    const auto &frame = mono.frames.front();
    // The frame must begin at the start of a word, or the first four bytes wouldn't be the check
    // word and the flags would go into the wrong place.
    ASSERT_EQ(frame.byteIndex, 3);
    std::vector<std::uint8_t> bytes(frame.data.begin(), frame.data.begin() + 4);
    // The fourth byte is the top one of the check word, so this sets its highest bit.
    bytes.back() |= HasFlags >> 24;
    append(bytes, PseudoStereo);
    bytes.insert(bytes.end(), frame.data.begin() + 4, frame.data.end());

    Session expected(mono.stream);
    EXPECT_TRUE(expected.decode(frame));
    auto stream = mono.stream;
    stream.channels = 2;
    Session session(stream);
    // The result is ignored on purpose: the checksum now runs over twice as many samples.
    session.decode({bytes, 3, frame.blocks}); // the check word is that of one channel
    ASSERT_EQ(session.samples.size(), 2 * expected.samples.size());
    // Samples are interleaved, so 2 * n and 2 * n + 1 must both equal sample n of the mono frame.
    for (std::size_t i = 0; i < session.samples.size(); ++i)
        ASSERT_EQ(session.samples[i], expected.samples[i / 2]) << i;
}
