/*
 * Checks the ALAC decoder against real files with known sources and against packets from the
 * encoder beside it, whose settings the files may lack. A Session is set up from a cookie, decodes
 * packets into its byte buffer and appends them to a list as signed numbers. The remaining tests
 * feed it damaged cookies, cut packets and more channels or samples than there is room for, and
 * expect an error or silence.
 */
#include "AlacEncoder.h"
#include "decoders/alac/AlacDecoder.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace {

// A decoder with the room for its output.
struct Session {
    AlacDecoder decoder;
    std::vector<std::uint8_t> output;

    explicit Session(std::span<const std::uint8_t> cookie) {
        EXPECT_EQ(alacDecoderInit(decoder, cookie.data(), cookie.size()), 0);
        const auto &config = decoder.config;
        // Room for one full packet, as the configuration from the cookie describes it; that is why
        // the decoder has to be set up first.
        output.resize(config.frameLength * config.numChannels * config.bytesPerSample());
    }

    int decode(AlacBitBuffer &bits, std::vector<std::int32_t> &samples) {
        const auto &config = decoder.config;
        const auto width = config.bytesPerSample();
        // Starts at 0, so a packet that fails before a count is set adds no samples.
        std::uint32_t count = 0;
        const int error =
            alacDecoderDecode(decoder, bits, output, config.frameLength, config.numChannels, count);
        for (std::size_t at = 0; at < count * config.numChannels * width; at += width) {
            std::uint32_t sample = 0;
            // Fills the low bytes of `sample`, which takes a little-endian machine. Shifting up
            // and back then extends the sign: with 2 bytes, 0xfffe becomes -2.
            std::memcpy(&sample, &output[at], width);
            const auto unused = 32 - 8 * width;
            samples.push_back(static_cast<std::int32_t>(sample << unused) >> unused);
        }
        return error;
    }
    int decode(std::span<const std::uint8_t> packet, std::vector<std::int32_t> &samples) {
        AlacBitBuffer bits(packet.data(), packet.size());
        return decode(bits, samples);
    }
};

// Something like music, with silence and full scale in it.
std::vector<std::int32_t> makeSamples(const AlacEncoding &encoding, std::size_t count) {
    // The fixed seed gives the same samples on every run.
    std::mt19937 random(1);
    const std::int64_t most = (std::int64_t{1} << (encoding.bitDepth - 1)) - 1;
    std::vector<std::int32_t> samples;
    std::int64_t value = 0, slope = 0;
    for (std::size_t i = 0; i < count; ++i) {
        // The slope takes a random push, up to 1% of full scale, and loses an eighth of itself, so
        // it can't grow without end.
        slope += static_cast<std::int64_t>(random() % 2001 - 1000) * most / 100'000 - slope / 8;
        value = std::clamp<std::int64_t>(value + slope, -most - 1, most);
        // The first 100 of each 500 are silent while `value` moves on underneath, so the sound
        // returns with a jump.
        samples.push_back(i % 500 < 100 ? 0 : static_cast<std::int32_t>(value));
    }
    return samples;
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
        const AlacFile file(bytes);
        Session session(file.cookie);
        std::vector<std::int32_t> samples;
        // One session takes the packets in order, as their samples are compared with the source as
        // one long list.
        for (const auto packet : file.packets)
            EXPECT_EQ(session.decode(packet, samples), 0);
        EXPECT_TRUE(samples == readWav(testAudioPath(source)).samples);
    }
}

TEST(Alac, decodesWhateverAnEncoderMayChoose) {
    // The orders include the two special ones: 0 for no prediction and 31 for plain differences.
    // Low bytes are split off for 24 and 32 bits, and 32 bits in mono use the full width of a
    // number.
    const AlacEncoding cases[] = {
        {.channels = 1, .order = 0},
        {.order = 1, .shift = 0, .mixRes = 1},
        {.order = 8, .mode = 1, .mixRes = 3},
        {.bitDepth = 20, .order = 5, .mixRes = 2},
        {.bitDepth = 24, .order = 16, .bytesShifted = 1},
        {.bitDepth = 24, .channels = 1, .order = 30, .shift = 4},
        {.bitDepth = 32, .order = 31, .bytesShifted = 2, .mixRes = 1},
        {.bitDepth = 32, .channels = 1, .order = 4},
    };
    for (const auto &encoding : cases) {
        SCOPED_TRACE(testing::Message() << encoding.bitDepth << " bits, order " << encoding.order);
        const auto expected = makeSamples(encoding, 4000);
        BitWriter packets; // two in a row
        // Both parts are even, so no stereo pair is torn apart, and both stay below the 4096
        // samples per channel of the cookie.
        for (const auto part : {std::span(expected).first(3000), std::span(expected).last(1000)}) {
            alacWriteElement(packets, encoding, part);
            alacWriteEnd(packets);
        }
        Session session(alacCookie(encoding, 4096));
        AlacBitBuffer bits(packets.bytes().data(), packets.bytes().size());
        std::vector<std::int32_t> samples;
        EXPECT_EQ(session.decode(bits, samples), 0);
        // The second packet is read from the same buffer, which works only if the first call
        // stopped right behind the padding.
        EXPECT_EQ(session.decode(bits, samples), 0);
        EXPECT_EQ(bits.bitsLeft(), 0u);
        // Samples of 20 bits come out in the upper part of 3 bytes, 16 times too large.
        if (encoding.bitDepth == 20)
            for (auto &sample : samples)
                sample >>= 4;
        EXPECT_TRUE(samples == expected);
    }
}

TEST(Alac, findsItsConfigurationInsideTheContainersAtoms) {
    // The first atom has 12 bytes, the second 36: 12 of its own and the 24 of the cookie. The last
    // of the zeros is the one that ends the literal, which std::end includes.
    constexpr char Atoms[] = "\0\0\0\014frmaalac\0\0\0\044alac\0\0\0";
    std::vector<std::uint8_t> wrapped(std::begin(Atoms), std::end(Atoms));
    std::ranges::copy(alacCookie({}, 4096), std::back_inserter(wrapped));
    AlacDecoder decoder;
    EXPECT_EQ(alacDecoderInit(decoder, wrapped.data(), wrapped.size()), 0);
    EXPECT_EQ(decoder.config.frameLength, 4096u);
    EXPECT_EQ(decoder.config.sampleRate, 44100u);
}

TEST(Alac, refusesDamagedConfigurations) {
    const auto good = alacCookie({}, 4096);
    // `at` counts bytes in the cookie, so it depends on the order in which alacCookie() writes its
    // fields.
    const struct {
        const char *what;
        std::size_t at;
        std::uint8_t value;
    } cases[] = {
        {"packets of 2^30 samples", 0, 0x40}, {"a later version", 4, 1},
        {"samples of 12 bits", 5, 12},        {"no bits for a number", 8, 0},
        {"more than 31 bits for one", 8, 32},
    };
    AlacDecoder decoder;
    EXPECT_EQ(alacDecoderInit(decoder, good.data(), good.size() - 1), AlacBadData);
    for (const auto &[what, at, value] : cases) {
        // A fresh copy each time, so that just one byte is wrong.
        auto cookie = good;
        cookie[at] = value;
        EXPECT_EQ(alacDecoderInit(decoder, cookie.data(), cookie.size()), AlacBadData) << what;
    }
}

TEST(Alac, leavesChannelsSilentThatHaveNoRoom) {
    const AlacEncoding one{.channels = 1}, two{.channels = 2};
    BitWriter packet;
    // The single channel takes the first of two places, so the pair behind it doesn't fit in the
    // one that is left.
    alacWriteElement(packet, one, std::vector<std::int32_t>(10, 1000));
    alacWriteElement(packet, two, std::vector<std::int32_t>(20, 2000));
    alacWriteEnd(packet);
    Session session(alacCookie(two, 10));
    // Without this, a channel that the decoder never touched would look silent; now it would give
    // -1.
    std::ranges::fill(session.output, std::uint8_t{0xff});
    std::vector<std::int32_t> samples;
    EXPECT_EQ(session.decode(packet.bytes(), samples), 0);
    ASSERT_EQ(samples.size(), 20u);
    for (std::size_t i = 0; i < samples.size(); ++i)
        EXPECT_EQ(samples[i], i % 2 == 0 ? 1000 : 0);
}

TEST(Alac, refusesPacketsThatAreCutOrTooLong) {
    const AlacEncoding encoding;
    const auto samples = makeSamples(encoding, 200);
    BitWriter packet;
    alacWriteElement(packet, encoding, samples);
    alacWriteEnd(packet);
    std::vector<std::int32_t> decoded;
    // 200 interleaved samples are 100 for each channel, which just fit here and are one too many
    // for the 99 below.
    Session session(alacCookie(encoding, 100));
    // Ends two bytes short of the whole, since the last byte may hold nothing but the end mark and
    // padding.
    for (std::size_t size = 0; size + 1 < packet.bytes().size(); ++size)
        EXPECT_EQ(session.decode(std::span(packet.bytes()).first(size), decoded), AlacBadData) << size;
    EXPECT_TRUE(decoded.empty());
    // The refused packets must not have spoiled the session for a whole one.
    EXPECT_EQ(session.decode(packet.bytes(), decoded), 0);
    EXPECT_EQ(Session(alacCookie(encoding, 99)).decode(packet.bytes(), decoded), AlacBadData);
}
