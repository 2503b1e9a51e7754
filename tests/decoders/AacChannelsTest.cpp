// Which channel plays where, how loud, and what prediction makes of the frames before:
// seen with steady tones.
#include "AacEncoder.h"
#include "decoders/aac/ChannelLayout.h"
#include "support/AacSession.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace {

using enum AacEncoder::Element;
using decoders::aac::FrameLength;

constexpr float Loudness = 3000;
constexpr int Period = 4096; // all tones repeat after this many samples

// Tone n makes 40 * (n + 1) whole cycles in a period, and so 10 * (n + 1) in a frame of 1024
// samples. Over whole frames the tones are therefore orthogonal, which lets `hear` tell them
// apart. At 44100 Hz tone 0 lies at about 431 Hz and each further one as much higher.
double frequency(std::size_t tone) {
    return 2 * std::numbers::pi * 40 * static_cast<double>(tone + 1) / Period;
}

// Channel i plays tone i.
std::vector<std::vector<float>> tones(std::size_t channels, int frame) {
    std::vector<std::vector<float>> sound(channels, std::vector<float>(FrameLength));
    for (std::size_t channel = 0; channel < channels; ++channel) {
        for (int i = 0; i < FrameLength; ++i)
            sound[channel][static_cast<std::size_t>(i)] =
                Loudness * static_cast<float>(std::sin(frequency(channel) * (frame * FrameLength + i)));
    }
    return sound;
}

// How loud each tone is at the end of a channel of the output.
std::vector<double> hear(const CodecSession &session, int channel, std::size_t toneCount,
                         int length = Period) {
    std::vector<double> levels;
    const auto channels = static_cast<std::size_t>(session.info.channels);
    // The channels are interleaved, so the end of the output is `length` samples times the number
    // of channels. The session must hold at least that many, or the unsigned difference wraps
    // around.
    const auto first = session.samples.size() - static_cast<std::size_t>(length) * channels;
    for (std::size_t tone = 0; tone < toneCount; ++tone) {
        // Correlating with a sine and a cosine makes the level independent of the phase, so the
        // decoder's delay doesn't matter. A tone of amplitude A gives A * length / 2, which the
        // last step scales so that 3000 becomes 1. The other tones cancel out only if `length` is
        // a multiple of 1024.
        double sine = 0, cosine = 0;
        for (int i = 0; i < length; ++i) {
            const double sample = session.samples[first + static_cast<std::size_t>(i) * channels +
                                                  static_cast<std::size_t>(channel)];
            sine += sample * std::sin(frequency(tone) * i);
            cosine += sample * std::cos(frequency(tone) * i);
        }
        levels.push_back(2 * std::hypot(sine, cosine) / length / Loudness);
    }
    return levels;
}

// A pair whose channels share a window of so many bands, and have no sound of their own.
std::vector<std::uint8_t> predictTogether(std::uint32_t bands) {
    // In a common window the prediction of both channels stands before the gain of either. The
    // encoder's own blocks can't show this, as `writeBlock` gives each channel of a pair its own
    // window.
    BitWriter block;
    block.write(static_cast<std::uint32_t>(Pair), 3);
    block.write(1, 4 + 1); // a common window
    block.write(0, 4);     // long, with sine slopes
    block.write(bands, 6);
    block.write(1, 1);
    for (int channel = 0; channel < 2; ++channel) {
        block.write(1, 1);
        block.write(1536, 11);
        block.write(4, 3);
        // One flag for each band, all set. `bands` may be 30 at most: the section length below has
        // five bits, where 31 would mean that more of the length follows.
        block.write((1U << bands) - 1, static_cast<int>(bands));
    }
    block.write(0, 2); // no middle and side
    for (int channel = 0; channel < 2; ++channel) {
        // A gain of 0 and the codebook without lines. The single section then covers all bands,
        // and no scale factors follow it.
        block.write(0, 8 + 4);
        block.write(bands, 5);
        block.write(0, 3);
    }
    block.write(7, 3);
    return block.bytes();
}

// A program config with a pair in front and one behind.
BitWriter quadProgram() {
    // The object type is written less one, as in the header that `adtsFrame` makes: 1 here goes
    // with the 2 given there.
    constexpr std::uint32_t ProgramElement = 5, LowComplexity = 1, RateIndex = 4;
    BitWriter program;
    program.write(ProgramElement, 3);
    program.write(0, 4);
    program.write(LowComplexity, 2);
    program.write(RateIndex, 4);
    program.write(0x101, 12);        // front, side and back elements
    program.write(0, 2 + 3 + 4 + 3); // no others, no mixdown
    program.write(0b10000'10001, 10);
    // 47 bits stand before this, so one zero completes the sixth byte. The bytes count from the
    // start of the raw data block, which is why the program has to be the first thing in it.
    program.write(0, 8 - static_cast<int>(program.size() % 8));
    program.write(0, 8); // no comment
    return program;
}

} // namespace

TEST(AacChannels, playWhereTheyBelong) {
    constexpr int Whole = 0, Stereo = 49;
    using Levels = std::vector<double>;
    // Tones are numbered in the order of the stream, where a single channel in front comes before
    // its pair. So for "three" the output begins with tone 1, the left of the pair, and tone 0
    // comes second. Of the cases that reduce more than two channels to stereo, 5.1 alone expects a
    // mix; the others expect just the front pair.
    const struct {
        const char *name;
        std::vector<AacEncoder::Element> elements;
        int configuration, mode;
        std::vector<Levels> expected; // of each channel put out, the level of each channel of the stream
    } cases[] = {
        {"mono", {Single}, 1, Stereo, {{1}}},
        {"doubled mono", {Single}, 1, 2, {{1}, {1}}},
        {"stereo", {Pair}, 2, Stereo, {{1, 0}, {0, 1}}},
        {"left on both", {Pair}, 2, 17, {{1, 0}, {1, 0}}},
        {"right on both", {Pair}, 2, 18, {{0, 1}, {0, 1}}},
        {"right of mono", {Single}, 1, 18, {{1}}},
        {"stereo to mono", {Pair}, 2, 33, {{0.5, 0.5}}},
        {"three", {Single, Pair}, 3, Whole, {{0, 1, 0}, {1, 0, 0}, {0, 0, 1}}},
        {"three, the pair first", {Pair, Single}, 3, Whole, {{1, 0, 0}, {0, 0, 1}, {0, 1, 0}}},
        {"three to stereo", {Single, Pair}, 3, Stereo, {{0, 1, 0}, {0, 0, 1}}},
        {"four", {Single, Pair, Single}, 4, Whole, {{0, 1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}},
        {"five to stereo", {Single, Pair, Pair}, 5, Stereo, {{0, 1, 0, 0, 0}, {0, 0, 1, 0, 0}}},
        {"5.1",
         {Single, Pair, Pair, LowFrequency},
         6,
         Whole,
         {{0, 1, 0, 0, 0, 0},
          {1, 0, 0, 0, 0, 0},
          {0, 0, 1, 0, 0, 0},
          {0, 0, 0, 1, 0, 0},
          {0, 0, 0, 0, 1, 0},
          {0, 0, 0, 0, 0, 1}}},
        {"5.1 to stereo",
         {Single, Pair, Pair, LowFrequency},
         6,
         Stereo,
         {{0.2275, 0.3203, 0, 0.2275, 0, 0}, {0.2275, 0, 0.3203, 0, 0.2275, 0}}},
        {"7.1 to stereo",
         {Single, Pair, Pair, Pair, LowFrequency},
         7,
         Stereo,
         {{0, 1, 0, 0, 0, 0, 0, 0}, {0, 0, 1, 0, 0, 0, 0, 0}}},
        {"two pairs", {Pair, Pair}, 0, Whole, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}},
        {"two pairs to stereo", {Pair, Pair}, 0, Stereo, {{1, 0, 0, 0}, {0, 1, 0, 0}}},
    };
    for (const auto &[name, elements, configuration, mode, expected] : cases) {
        SCOPED_TRACE(name);
        // Every row has a level for each channel of the stream, so its length tells how many tones
        // to encode, even where fewer channels are put out.
        const auto channels = expected[0].size();
        AacEncoder encoder(elements);
        AacSession session(AacTransport::Adts);
        session.set(AacChannelModeParam, mode);
        // `hear` measures the last four of these six frames. The first two are left out because
        // the encoder starts from silence, and a frame's sound is complete only when the next one
        // has been decoded.
        for (int frame = 0; frame < 6; ++frame) {
            // Configuration 0 leaves the layout to the stream itself, so each frame then starts
            // with the program config.
            const auto block =
                encoder.encode(tones(channels, frame), configuration == 0 ? quadProgram() : BitWriter());
            session.feed(adtsFrame({block}, 2, configuration));
        }
        EXPECT_EQ(session.refused, 0);
        // Stops here on a wrong count, because `hear` would step through the samples with it.
        ASSERT_EQ(session.info.channels, static_cast<int>(expected.size()));
        for (std::size_t i = 0; i < expected.size(); ++i) {
            const auto levels = hear(session, static_cast<int>(i), channels);
            for (std::size_t tone = 0; tone < channels; ++tone)
                EXPECT_NEAR(levels[tone], expected[i][tone], 0.003) << "channel " << i << ", tone " << tone;
        }
    }
}

TEST(AacPrediction, continuesTheSoundByItself) {
    constexpr int LongTermPrediction = 4, Main = 1;
    constexpr int Frames = 40; // the Main profile's prediction takes that long to adapt itself
    const struct {
        const char *name;
        int profile;
        // 15 periods of the first tone and 30 of the second, almost as loud as before.
        std::vector<std::uint8_t> block;
        double mostError; // what the predictors lose in one frame
    } cases[] = {
        {"long-term", LongTermPrediction, AacEncoder({Pair}).predict({1536, 4}), 0.03},
        {"long-term, in fewer bands than before", LongTermPrediction, predictTogether(30), 0.03},
        {"main", Main, AacEncoder({Pair}).predictMain(), 0.13},
    };
    for (const auto &[name, profile, block, mostError] : cases) {
        SCOPED_TRACE(name);
        AacEncoder encoder({Pair});
        AacSession session(AacTransport::Adts);
        // These frames don't use prediction themselves. They give the decoder the past from which
        // the last block is predicted.
        for (int frame = 0; frame < Frames; ++frame)
            session.feed(adtsFrame({encoder.encode(tones(2, frame))}, profile, 2));
        // This block has no lines, so whatever it adds to the output comes from the predictors.
        session.feed(adtsFrame({block}, profile, 2));
        EXPECT_EQ(session.refused, 0);
        for (int channel = 0; channel < 2; ++channel) {
            double error = 0;
            // The output is one frame behind: decoding block 40 completes the sound of frame 39,
            // one half of the overlap coming from the last encoded frame and the other from the
            // prediction. The channel is copied, as the vector around it is gone after this line.
            const auto expected = tones(2, Frames - 1)[static_cast<std::size_t>(channel)];
            const auto *sample =
                &session
                     .samples[session.samples.size() - 2 * FrameLength + static_cast<std::size_t>(channel)];
            for (const float value : expected) {
                // The largest deviation of a single sample counts, so an error of phase shows as
                // much as one of loudness.
                error = std::max(error, std::abs(value - static_cast<double>(*sample)));
                sample += 2;
            }
            EXPECT_LT(error / Loudness, mostError);
        }
    }
}

TEST(AacChannels, playEachBlockOfAFrame) {
    AacEncoder encoder({Pair});
    AacSession session(AacTransport::Adts);
    for (int frame = 0; frame < 9; frame += 3) {
        std::vector<std::vector<std::uint8_t>> blocks;
        for (int i = 0; i < 3; ++i)
            blocks.push_back(encoder.encode(tones(2, frame + i)));
        // The result counts the raw data blocks, not the ADTS frames around them.
        EXPECT_EQ(session.feed(adtsFrame(blocks, 2, 2)), 3);
    }
    EXPECT_EQ(session.refused, 0);
    EXPECT_NEAR(hear(session, 0, 1)[0], 1, 0.003);
}
