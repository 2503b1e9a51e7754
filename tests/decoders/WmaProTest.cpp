/*
 * Runs the WMA Pro decoder on streams that the test encoder makes, and measures the result against
 * the sound that went in or against an undamaged run. The configuration is checked by itself
 * first: what it derives from a header and which headers it refuses. The last test takes away or
 * spoils one packet and expects the decoder to find its way back.
 */
#include "support/wma/Decoding.h"
#include "support/wma/WmaProEncoder.h"

#include <gmock/gmock.h>

using namespace wmatest;

TEST(WmaPro, configurationFollowsFromTheHeader) {
    const struct {
        ProSettings settings;
        int channels;
        // The low frequency channel is the one of mask bit 3, and its index is the number of mask
        // bits set below that: 3 for 0x3f, but 2 for 0x0b, which lacks bit 2. Without such a
        // channel it is -1.
        int result, frameLength = 0, lowFrequencyChannel = -1;
    } cases[] = {
        {{}, 2, 0, 2048},
        {{.sampleRate = 96000, .channelMask = 0x3f}, 6, 0, 4096, 3},
        {{.sampleRate = 22050, .otherFlags = 0x42, .channelMask = 0x0b}, 3, 0, 2048, 2},
        {{.halvings = 2, .otherFlags = 0x46}, 1, 0, 512},
        {{.otherFlags = 0}, 2, WmaProInvalid},
        {{.halvings = 6}, 2, WmaProInvalid},
        {{}, 9, WmaProNotSupported},
        {{.sampleRate = 8000, .halvings = 5}, 2, WmaProNotSupported},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        WmaProConfig config;
        ASSERT_EQ(config.read(recordOf(row.settings, row.channels)), row.result);
        if (row.result == 0) {
            EXPECT_EQ(config.frameLength, row.frameLength);
            EXPECT_EQ(config.lowFrequencyChannel, row.lowFrequencyChannel);
        }
    }

    auto record = recordOf(ProSettings(), 2);
    WmaProConfig config;
    ASSERT_EQ(config.read(record), 0);
    EXPECT_THAT(config.sizeOf(128).bandOffsets,
                testing::ElementsAre(0, 4, 8, 12, 16, 20, 24, 32, 36, 44, 56, 68, 88, 120, 128));
    EXPECT_EQ(config.sizeOf(2048).lowFrequencyCutoff, 21);
    // One missing byte must be enough for a refusal, even in a config that has read a good header
    // before.
    record.codecData.pop_back();
    EXPECT_EQ(config.read(record), WmaProInvalid);
}

TEST(WmaPro, givesTheSourceBack) {
    const struct {
        ProSettings settings;
        int channels;
    } cases[] = {
        {{.halvings = 0}, 1},
        {{}, 1},
        {{}, 2},
        {{.halvings = 1, .otherFlags = 0xc0, .hasSmallPackets = true}, 2},
        {{.sampleRate = 96000, .bitsPerSample = 24, .halvings = 5}, 2},
        {{.sampleRate = 16000, .halvings = 2, .step = 20}, 3},
        {{.halvings = 3}, 5},
        {{}, 6},
        {{.halvings = 2}, 8},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        const auto source = music(row.channels, 49152);
        const Decoded decoded(WmaProEncoder::encode(source, row.settings));
        EXPECT_EQ(decoded.failures, 0);
        // 49152 samples are a whole number of frames, 24 of 2048 or 12 of 4096, so the decoder has
        // to give exactly as many as went in.
        ASSERT_EQ(decoded.samples.size(), source.size() * source[0].size());
        for (int channel = 0; channel < row.channels; ++channel) {
            const auto result =
                compare(source[channel], channelOf(decoded.samples, row.channels, channel), 0);
            EXPECT_GT(result.signalToNoise, 53);
        }
    }
}

TEST(WmaPro, theLfeChannelHasOnlyBass) {
    auto source = music(6, 32768);
    std::vector<double> bass;
    // emplace_back returns the new element, so bass gets the slow tone alone while channel 3 gets
    // both tones.
    for (int i = 0; i < 32768; ++i)
        source[3][i] = bass.emplace_back(0.3 * std::sin(i / 150.)) + 0.3 * std::sin(i / 2.);
    const Decoded decoded(WmaProEncoder::encode(source, {.halvings = 1, .channelMask = 0x3f}));
    // Were the fast tone let through, it would be as loud as the slow one and the ratio would be
    // near 0 dB.
    EXPECT_GT(compare(bass, channelOf(decoded.samples, 6, 3), 0).signalToNoise, 25);
    EXPECT_GT(compare(source[4], channelOf(decoded.samples, 6, 4), 0).signalToNoise, 25);
}

TEST(WmaPro, goesOnAfterAPacketIsLostOrDamaged) {
    const auto stream = WmaProEncoder::encode(music(2, 65536), {});
    const auto whole = Decoded(stream).samples;
    constexpr std::size_t Frame = 2 * 2048;
    const auto expectTheRest = [&](const Stream &changed) {
        const Decoded decoded(changed);
        EXPECT_LT(decoded.samples.size(), whole.size());
        // At most the frames that begin in payload 3 may be missing, and the one that it should
        // have finished.
        EXPECT_GE(decoded.samples.size(), whole.size() - (stream.payloads[3].framesBegun + 1) * Frame);
        // Counted from the end, because the missing frames shift all that follows them. The
        // samples must be equal, not just close.
        EXPECT_TRUE(std::ranges::equal(std::span(decoded.samples).last(10 * Frame),
                                       std::span(whole).last(10 * Frame)));
        return decoded.failures;
    };
    auto lost = stream;
    lost.payloads.erase(lost.payloads.begin() + 3);
    EXPECT_EQ(expectTheRest(lost), 0);

    auto cutShort = stream;
    cutShort.payloads[3].bytes.pop_back();
    EXPECT_EQ(expectTheRest(cutShort), 1);

    auto damaged = stream;
    auto &bytes = damaged.payloads[3].bytes;
    // The first ten bytes stay as they were. What the decoder makes of the others is chance, so
    // the number of failures is left unchecked.
    std::fill(bytes.begin() + 10, bytes.end(), 0x55);
    expectTheRest(damaged);
}
