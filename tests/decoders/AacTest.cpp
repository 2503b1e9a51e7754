/*
 * Decodes sample streams and compares the result with the source or with another run of the
 * decoder, for whole, cut, damaged and padded input. A session collects the samples that come out
 * and counts what was refused. Packets from an MP4 file need `configure` with the file's config
 * first, while the other streams depend on the transport chosen. Where exact results and buffer
 * sizes matter, the tests call the codec's functions themselves. Checks of exact equality rely on
 * the decoder giving the same samples for the same frames.
 */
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
            // The delay has to be exact. A frame lost or added at the beginning would move it by
            // 1024.
            EXPECT_EQ(findDelay(from, to), delay);
            // The output is compared after taking out the delay, since a shift of even a few
            // samples would ruin the ratio in the higher bands.
            const auto bands = compareBands(from, to, delay, 16);
            EXPECT_NEAR(bands[0].level, 0, 0.1);
            for (std::size_t band = 0; band < signalToNoise.size(); ++band)
                EXPECT_GE(bands[band].signalToNoise, signalToNoise[band]) << "band " << band;
        }
    }
}

TEST(Aac, soundsTheSameHoweverTheStreamIsCut) {
    for (const auto *name : {"aac-lc-crc.aac", "aac-lc-96-adif.aac", "aac-lc-96-loas.aac"}) {
        auto stream = readFile(testAudioPath(name));
        // Cuts the stream off without regard to where a frame ends, so the last one may be
        // incomplete.
        stream.resize(20'000);
        std::vector<std::int16_t> whole;
        for (const std::size_t blockSize : {20'000, 1000, 97}) {
            SCOPED_TRACE(std::string(name) + " in blocks of " + std::to_string(blockSize));
            // The ADIF file goes in as ADTS too, so the decoder has to find out by itself what it
            // has got.
            AacSession session(std::string_view(name).ends_with("loas.aac") ? AacTransport::Loas
                                                                            : AacTransport::Adts);
            session.feed(stream, blockSize);
            EXPECT_EQ(session.refused, 0);
            // All of the last block must be taken, even if it ends within a frame. Blocks of 97
            // bytes leave 18 for the last one; the other sizes divide 20000, so their last block
            // is full.
            EXPECT_EQ(session.info.inputPosition,
                      static_cast<int>(20'000 % blockSize ? 20'000 % blockSize : blockSize));
            // The first size, the whole stream in one block, sets the result that the others are
            // compared with.
            if (whole.empty())
                whole = session.samples;
            // More than 40 stereo frames, or else outputs that are equally empty would pass.
            EXPECT_GT(whole.size(), 2 * 1024 * 40u);
            EXPECT_TRUE(session.samples == whole);
        }
    }
}

TEST(Aac, findsTheNextFrameAfterDamage) {
    const auto stream = readFile(testAudioPath("aac-lc-128.aac"));
    AacSession whole(AacTransport::Adts);
    whole.feed(stream);

    // A hole, and a false header that claims a long frame.
    auto damaged = stream;
    damaged.erase(damaged.begin() + 30'000, damaged.begin() + 30'300);
    const std::uint8_t header[] = {0xff, 0xf1, 0x50, 0x80, 0xff, 0xff, 0xfc};
    damaged.insert(damaged.begin() + 60'000, std::begin(header), std::end(header));
    AacSession session(AacTransport::Adts);
    session.feed(damaged, 4096);
    // The hole and the false header together may cost four frames.
    EXPECT_GE(session.samples.size(), whole.samples.size() - 2 * 1024 * 4u);
    // Counted from the end, since the lost frames shift everything behind them. Equal samples here
    // mean that nothing of the damage stays in the decoder's state.
    EXPECT_TRUE(
        std::equal(session.samples.end() - 100'000, session.samples.end(), whole.samples.end() - 100'000));
}

TEST(Aac, startsSilentAfterASeek) {
    const auto bytes = readFile(testAudioPath("m4a-lc-160.m4a"));
    const M4aFile file(bytes);
    AacSession whole;
    whole.play("m4a-lc-160.m4a", bytes);

    AacSession session;
    session.configure(file.config);
    // Fills the decoder with sound from elsewhere, which would be heard after the seek if the
    // flush left it there.
    for (int i = 0; i < 20; ++i)
        session.feed(file.packets[0]);
    session.set(AacFlushParam, 1);
    session.samples.clear();
    constexpr std::size_t Target = 100;
    // The frame is decoded but nothing is put out, because the half that it should overlap with is
    // missing. It only prepares the next one.
    EXPECT_EQ(session.feed(file.packets[Target]), 1);
    EXPECT_TRUE(session.samples.empty());
    session.feed(file.packets[Target + 1]);
    // Packet n of the full run gives the samples from 2 * 1024 * n on, so packet 101 begins at
    // 206848. Both ends are compared, so exactly one frame must have come out.
    const auto first = whole.samples.begin() + 2 * 1024 * (Target + 1);
    EXPECT_TRUE(std::equal(session.samples.begin(), session.samples.end(), first, first + 2 * 1024));
}

TEST(Aac, losesOnlyTheDamagedFramesOfAnMp4File) {
    const auto bytes = readFile(testAudioPath("m4a-lc-160.m4a"));
    const M4aFile file(bytes);
    AacSession session;
    session.configure(file.config);
    for (std::size_t i = 0; i < 60; ++i) {
        const auto packet = file.packets[i];
        std::vector padded(packet.begin(), packet.end());
        // Packets 5, 15 and so on lose their second half and must give no frame. The others get
        // zero, one or two extra bytes and must still decode, including the one right after a
        // damaged packet.
        padded.resize(i % 10 == 5 ? packet.size() / 2 : packet.size() + i % 3);
        EXPECT_EQ(session.feed(padded), i % 10 == 5 ? 0 : 1) << i;
    }
}

TEST(Aac, playsMp4FramesThatAreFilledUpWithZeros) {
    const auto bytes = readFile(testAudioPath("m4a-lc-160.m4a"));
    const M4aFile file(bytes);
    AacSession whole, session;
    whole.configure(file.config);
    session.configure(file.config);
    for (const auto packet : file.packets) {
        whole.feed(packet);
        std::vector padded(packet.begin(), packet.end());
        // The zeros come after the end of the raw data block and must not be taken for another
        // one.
        padded.resize(packet.size() + 3);
        session.feed(padded);
    }
    EXPECT_EQ(session.samples, whole.samples);
}

TEST(Aac, answersForItsParameters) {
    AacSession session;
    const auto format = [&] {
        CodecAudioFormat result{};
        EXPECT_EQ(session.api.GetParam(session.handle, CodecFormatParam, &result), 0u);
        return std::array{result.sampleRate, result.channels, result.bitsPerSample};
    };
    EXPECT_EQ(format(), (std::array{44100, 2, 16}));
    // Each of these is refused for a reason of its own, so the caller can tell a wrong value from
    // an unknown parameter.
    EXPECT_EQ(session.set(AacChannelsParam, 9), AacResult::WrongChannelCount);
    EXPECT_EQ(session.set(AacSampleRateParam, 44000), AacResult::WrongSampleRate);
    EXPECT_EQ(session.set(AacObjectTypeParam, 3), AacResult::Unsupported);
    EXPECT_EQ(session.set(0x12345678, 0), AacResult::UnknownParam);
    const CodecAudioFormat wanted{32000, 1, 24};
    EXPECT_EQ(session.api.SetParam(session.handle, CodecFormatParam, &wanted), 0u);
    // The rate and the channels are taken over, but the output stays at 16 bits although 24 were
    // asked for without an error.
    EXPECT_EQ(format(), (std::array{32000, 1, 16}));

    const struct {
        std::vector<std::uint8_t> config;
        int objectType, sampleRate, channels;
    } configs[] = {
        {{0x12, 0x10}, 2, 44100, 2},
        {{0x09, 0xa8}, 1, 48000, 5},
        {{0x2b, 0x92, 0x08, 0x00}, 5, 22050, 2},       // twice the rate is announced at the beginning,
        {{0x13, 0x90, 0x56, 0xe5, 0xa0}, 5, 22050, 2}, // or at the end
        {{0x12, 0x38}, 2, 44100, 8},
    };
    // One session takes all the configs in turn, so each has to replace everything that the one
    // before had set. Where twice the rate is announced, the rate reported is still the lower one,
    // 22050.
    for (const auto &[config, objectType, sampleRate, channels] : configs) {
        EXPECT_EQ(session.configure(config), AacResult::Success);
        EXPECT_EQ(session.get(AacObjectTypeParam), objectType);
        EXPECT_EQ(session.get(AacSampleRateParam), sampleRate);
        EXPECT_EQ(session.get(AacChannelsParam), channels);
    }
}

TEST(Aac, refusesBsacFrames) {
    AacSession session;
    // The type can be set without an error; it is refused only when a frame is to be decoded.
    ASSERT_EQ(session.set(AacObjectTypeParam, 22), AacResult::Success);
    std::array<std::uint8_t, 200> frame{};
    // Room for more than a stereo frame, so that the result can't be about the size of the output.
    std::array<std::int16_t, 4096> samples;
    CodecBuffer input{frame.data(), frame.size()}, output{samples.data(), sizeof samples};
    CodecOutputInfo info{};
    session.api.SetInputData(session.handle, &input);
    EXPECT_EQ(AacResult(session.api.GetOutputData(session.handle, &output, &info)), AacResult::Unsupported);
}

TEST(Aac, keepsTheFrameWhenTheOutputIsTooSmall) {
    const auto stream = readFile(testAudioPath("aac-lc-128.aac"));
    AacSession session;
    session.set(AacTransportParam, 1);
    CodecBuffer input{const_cast<std::uint8_t *>(stream.data()), 2000};
    std::array<std::int16_t, 2048> samples;
    // A stereo frame takes 1024 * 2 * 2 = 4096 bytes, so this is one byte too few.
    CodecBuffer output{samples.data(), 4095};
    CodecOutputInfo info{};
    const auto decode = [&] {
        return static_cast<AacResult>(session.api.GetOutputData(session.handle, &output, &info));
    };
    // The size of the output is checked before the input: without any input, a short buffer gives
    // this error and a sufficient one asks for data.
    EXPECT_EQ(decode(), AacResult::OutputTooSmall);
    output.length = 4096;
    EXPECT_EQ(decode(), AacResult::NeedsInput);
    session.api.SetInputData(session.handle, &input);
    output.length = 4095;
    EXPECT_EQ(decode(), AacResult::OutputTooSmall);
    // Nothing has been consumed, so the same frame can be decoded once there is room.
    EXPECT_EQ(info.inputPosition, 0);
    output.length = 4096;
    EXPECT_EQ(decode(), AacResult::Success);
    EXPECT_EQ(output.length, 4096u);
    // Only the first frame was taken from the 2000 bytes. Had the failed call used up anything,
    // the position would differ.
    EXPECT_EQ(info.inputPosition, 371);
}
