/*
 * Exercises the WMA decoder for versions 1 and 2, along with its configuration, its tables and the
 * reader of ASF packets. Most sound tests go the same way: a source is encoded by the test
 * encoder, decoded again and compared channel by channel without any delay. Since no lossy stream
 * gives its source back exactly, each case has its own limit. The table and packet tests need no
 * sound, and feed the parsers small changed inputs whose outcome is known.
 */
#include "decoders/wma/AsfPacket.h"
#include "support/wma/Decoding.h"
#include "support/wma/WmaEncoder.h"

#include <gmock/gmock.h>

using namespace wmatest;
using testing::ElementsAre;
using testing::HasSubstr;

TEST(Wma, configurationFollowsFromTheHeader) {
    const struct {
        WmaSettings settings;
        int channels;
        // Each further block size is half the one before: four sizes under 2048 end at 256, five
        // at 128.
        int frameSamples, sizes, offsetFieldBits, pair;
        int noiseStart; // 0: no noise
    } cases[] = {
        {{2, 44100, 128'000, Usual}, 2, 2048, 4, 10, 2, 0},
        {{2, 44100, 128'000, Usual | 3 * MoreSizes}, 2, 2048, 5, 10, 2, 0},
        {{2, 44100, 48'000, Usual}, 2, 2048, 2, 9, 1, 0},
        {{2, 44100, 33'700, Huffman}, 2, 2048, 1, 8, 0, 0},
        {{2, 48000, 33'500, Huffman}, 2, 2048, 1, 8, 0, 819},
        {{1, 48000, 64'000, Lsp}, 1, 2048, 1, 10, 2, 1536},
        {{1, 32000, 22'000, Lsp}, 1, 1024, 1, 8, 0, 614},
        {{2, 32000, 32'000, Lsp}, 1, 2048, 1, 10, 1, 1434},
        {{2, 22050, 20'000, Lsp}, 2, 1024, 1, 7, 2, 717},
        {{2, 16000, 64'000, Usual}, 1, 512, 3, 10, 2, 256},
        {{2, 16000, 8000, Lsp}, 1, 512, 1, 7, 2, 154},
        {{2, 11025, 8000, Lsp}, 1, 512, 1, 7, 2, 358},
        {{2, 8000, 6000, Lsp}, 1, 512, 1, 7, 2, 333},
        {{2, 8000, 8000, Lsp}, 1, 512, 1, 8, 2, 0},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        const auto config = WmaConfig::of(recordOf(row.settings, row.channels)).value();
        EXPECT_EQ(config.frameSamples, row.frameSamples);
        EXPECT_EQ(std::ssize(config.blockSizes), row.sizes);
        EXPECT_EQ(config.offsetFieldBits, row.offsetFieldBits);
        EXPECT_EQ(config.coefficientPair, row.pair);
        // The expected noise starts are shares of the largest block, rounded: 819 is 0.4 of 2048,
        // 1536 is 0.75 of it and 333 is 0.65 of 512. Without noise filling the field does not
        // count, so 0 stands for it.
        EXPECT_EQ(config.noiseFill ? config.blockSizes[0].noiseStart : 0, row.noiseStart);
    }
}

TEST(Wma, bandsCoverEveryBlock) {
    // Gives the upper ends of the envelope bands for one block size, where size is an index: 0 is
    // the whole frame and each step halves it. The last end must be the block's length, or
    // coefficients would be left without a band.
    const auto ends = [](int version, int rate, int size) {
        const auto config = WmaConfig::of(recordOf({version, rate, 128'000, Usual | MoreSizes}, 2)).value();
        std::vector<int> all;
        for (const auto &band : config.blockSizes.at(size).envelopeBands)
            all.push_back(band.end);
        return all;
    };
    EXPECT_THAT(ends(2, 48000, 4), ElementsAre(4, 8, 12, 16, 20, 28, 36, 44, 56, 72, 92, 128));
    EXPECT_THAT(ends(2, 16000, 2),
                ElementsAre(4, 8, 12, 16, 20, 24, 28, 32, 36, 44, 52, 60, 72, 84, 104, 124, 128));
    // In version 1 short blocks have bands without any width, such as the second one here, which
    // ends at 1 like the first. They keep their place in the list.
    EXPECT_THAT(ends(1, 44100, 4), ElementsAre(1, 1, 2, 2, 3, 4, 4, 5, 6, 7, 9, 10, 12, 13, 16, 18, 21, 26,
                                               31, 37, 45, 55, 70, 90, 128));
    for (const int rate : {22050, 32000, 44100, 96000})
        for (int size = 0; size < 4; ++size)
            EXPECT_EQ(ends(2, rate, size).back(), (rate == 22050 ? 1024 : 2048) >> size);
}

TEST(Wma, refusesWhatIsNoSuchStream) {
    // Makes one change to a record that is otherwise good, so that a refusal can only come from
    // that change. The 8192 bytes of a frame are 2048 samples of 2 channels with 2 bytes each.
    const auto isTaken = [](const auto &change) {
        auto record = recordOf({}, 2);
        change(record);
        WmaDecoder decoder;
        std::size_t frameBytes = 0;
        return wmaDecoderInit(decoder, record, parsedTables(), frameBytes) == 0 && frameBytes == 8192;
    };
    // Missing codec data is no reason to refuse a stream, unlike the changes below.
    EXPECT_TRUE(isTaken([](auto &record) { record.codecData.clear(); }));
    EXPECT_FALSE(isTaken([](auto &record) { record.formatTag = WmaFormatTag::Pro; }));
    EXPECT_FALSE(isTaken([](auto &record) { record.channels = 3; }));
    EXPECT_FALSE(isTaken([](auto &record) { record.sampleRate = 0; }));
    // This rate doesn't fit into 32 bits, and its lower 32 bits are all zero, so it must be judged
    // before it is narrowed.
    EXPECT_FALSE(isTaken([](auto &record) { record.bitRate = std::int64_t{1} << 34; }));
}

TEST(Wma, givesTheSourceBack) {
    const struct {
        WmaSettings settings;
        int channels;
        // In dB, for the worst channel. The limits follow what the settings can give, from 12 at
        // 32'000 bits per second to 37 at the highest rates.
        double leastSignalToNoise;
    } cases[] = {
        {{2, 44100, 320'000, Huffman}, 2, 32},
        {{2, 44100, 320'000, Usual | MoreSizes}, 2, 37},
        {{2, 44100, 160'000, Huffman | VariableBlocks}, 1, 31},
        {{2, 44100, 160'000, Lsp | Reservoir | VariableBlocks}, 1, 31},
        {{2, 44100, 128'000, Usual, 1.1}, 2, 19},
        {{2, 44100, 48'000, Usual}, 2, 13},
        {{2, 44100, 32'000, Usual}, 2, 12},
        {{2, 16000, 64'000, Usual, 2.5, 1000}, 1, 32},
        {{2, 11025, 96'000, Lsp | Reservoir | VariableBlocks, 2.5, 1000}, 2, 37},
        {{1, 44100, 160'000, Huffman}, 1, 21},
        {{1, 44100, 320'000, Usual}, 2, 23},
        {{1, 32000, 256'000, Lsp | Reservoir, 2.5, 1000}, 2, 20},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        const auto source = music(row.channels, 49152, row.settings.version == 1 ? 0.05 : 0);
        const Decoded decoded(WmaEncoder::encode(source, row.settings));
        EXPECT_EQ(decoded.failures, 0);
        // This has to hold before the channels are compared, since both sides are matched sample
        // by sample from the start.
        ASSERT_EQ(decoded.samples.size(), source.size() * source[0].size());
        for (int channel = 0; channel < row.channels; ++channel) {
            const auto result =
                compare(source[channel], channelOf(decoded.samples, row.channels, channel), 0);
            EXPECT_GT(result.signalToNoise, row.leastSignalToNoise);
        }
    }
}

TEST(Wma, noiseBandsAreAsLoudAsTheSource) {
    Dice dice(1);
    Sound source(1);
    // Each sample keeps 0.7 of the last one and adds at most 0.1 either way, so the sum stays
    // within 0.1 / 0.3 = 0.33 and isn't clipped. The carried part makes low tones louder than high
    // ones, so the decoder can't pass with one noise level for all bands.
    for (double last = 0; source[0].size() < 65536;)
        source[0].push_back(last = 0.7 * last + (dice.below(2001) - 1000) / 10000.);
    for (const int version : {1, 2}) {
        for (const int flags : {Usual, Lsp}) {
            const Decoded decoded(WmaEncoder::encode(source, {version, 44100, 24'000, flags, 2.5, 1}));
            const auto bands = compareBands(source[0], channelOf(decoded.samples, 1, 0), 0, 10);
            // From four tenths of the spectrum to nine.
            for (int band = 4; band < 9; ++band) {
                EXPECT_NEAR(bands[band].level, 0, flags == Lsp ? 3 : 1.5) << version << flags << band;
                // Shows that the band was filled with noise and not coded: noise as loud as the
                // source but unrelated to it leaves an error of twice the source's power, about -3
                // dB.
                EXPECT_LT(bands[band].signalToNoise, 0);
            }
        }
    }
}

TEST(Wma, silenceFollowsSoundAndLoudSoundIsClipped) {
    Sound source(1, std::vector<double>(20480));
    // The sound fills frames 2 to 4 of 2048 samples. Its peaks reach 1.5 times full scale, so they
    // must stop at the limits of 16 bits and not wrap around.
    for (int i = 4096; i < 10240; ++i)
        source[0][i] = 1.5 * std::sin(i / 20.);
    const auto samples = Decoded(WmaEncoder::encode(source, {.flags = Huffman})).samples;
    // Both ends of the sound are left out, where it starts and stops abruptly and a lossy codec is
    // least exact.
    for (int i = 5000; i < 9000; ++i)
        ASSERT_NEAR(samples[i], std::clamp(source[0][i] * 32768, -32768., 32767.), 500) << i;
    // The last three frames begin at 14336, well after the sound's end at 10240, so nothing of
    // overlapping blocks may be left in them. Even a single step of rounding noise would fail
    // here.
    EXPECT_THAT(std::span(samples).last(6144), testing::Each(0));
}

TEST(Wma, goesOnAfterAPayloadIsLostOrDamaged) {
    const auto stream = WmaEncoder::encode(music(2, 65536), {.framesPerPayload = 1.1});
    const auto whole = Decoded(stream).samples;
    constexpr std::size_t Frame = 2 * 2048;
    // Such payloads mostly end one frame and begin one.
    for (const std::size_t size : {0, 20}) {
        auto damaged = stream;
        damaged.payloads[10].bytes.resize(size);
        const Decoded decoded(damaged);
        EXPECT_EQ(decoded.failures, size > 0);
        // 65536 samples make 32 frames. With about 1.1 of them in a payload, payload 10 touches
        // frames 11 and 12 or so, and the last 15 frames are far enough behind it to be whole
        // again.
        EXPECT_GE(decoded.samples.size(), whole.size() - 3 * Frame);
        EXPECT_TRUE(std::ranges::equal(std::span(decoded.samples).last(15 * Frame),
                                       std::span(whole).last(15 * Frame)));
    }
}

TEST(WmaTables, aMistakeIsNamed) {
    const std::string good = Tables::get().text();
    EXPECT_EQ(WmaTables::parse(good).problem, "");
    // In place of the first row of a table.
    const auto problemWith = [&](const std::string &table, const std::string &row) {
        // The position just after the heading and its line break, where the first row begins. The
        // row is replaced up to its own line break, which stays, so the numbers of the later lines
        // don't change.
        const auto at = good.find(table) + table.size() + 1;
        const auto result = WmaTables::parse(good.substr(0, at) + row + good.substr(good.find('\n', at)));
        EXPECT_FALSE(result.tables);
        return result.problem;
    };
    // A line that begins with # is skipped, so the table is one row short.
    EXPECT_EQ(problemWith("[envelope]", "# gone"), "[envelope]: expected 121 rows, found 120");
    EXPECT_THAT(problemWith("[envelope]", "0"), HasSubstr("begins with another"));
    // The heading has 13 characters, and the line break makes 14.
    const auto first = good.find("[noise-gains]") + 14;
    // With a 0 added to a code, the same code with a 1 added belongs to no row, so some bits could
    // no longer be decoded.
    EXPECT_EQ(problemWith("[noise-gains]", good.substr(first, good.find('\n', first) - first) + '0'),
              "[noise-gains]: the prefix code is not complete");
    EXPECT_THAT(problemWith("[envelope]", "012"), HasSubstr("zeros and ones"));
    EXPECT_THAT(problemWith("[envelope]", std::string(40, '1')), HasSubstr("zeros and ones"));
    // The code itself counts as one of the three values.
    EXPECT_THAT(problemWith("[pro-pairs]", "01 3"), HasSubstr("expected 3 values, found 2"));
    EXPECT_THAT(problemWith("[pro-pairs]", "01 3 16"), HasSubstr("from 0 to 15"));
    // NaN is neither below -2 nor above 2, so a check for those two alone would let it through.
    EXPECT_EQ(problemWith("[lsp]", "1 1 1 1 1 1 1 nan"), "line 4: expected a number from -2 to 2");
    EXPECT_THAT(problemWith("[lsp]", "[lsp]"), HasSubstr("was there before"));
    EXPECT_EQ(WmaTables::parse("").problem, "[envelope] is missing");
    EXPECT_EQ(WmaTables::read("/nowhere").problem, "the file can't be read");
    // This file has no end, so the reader must stop at a limit of its own instead of reading until
    // nothing more comes.
    EXPECT_EQ(WmaTables::read("/dev/zero").problem, "the file is too large");
}

TEST(AsfPacket, givesThePayloadsOfItsStream) {
    using Bytes = std::vector<std::uint8_t>;
    // Without media objects or offsets; the length of the replicated data is a byte.
    const struct {
        Bytes packet;
        int result;
        // Stays empty in the rows that fail: a refused packet must not hand over some of its
        // payloads.
        std::vector<Bytes> payloads = {};
    } cases[] = {
        {{0x82, 0, 0, 0x08, 0x41, 1, 0, 0, 0, 0, 0, 0, 0x81, 2, 9, 9, 5, 6, 7, 0}, 0, {{5, 6, 7}}},
        {{0x82, 0, 0, 0x22, 0x41, 16, 9, 0, 0, 0, 0, 0, 0, 1, 0, 5, 0, 0}, 0, {{5}}},
        {{0x82, 0, 0, 0, 0x41, 0, 0, 0, 0, 0, 0, 1, 1, 9, 2, 5, 6, 2, 7, 8}, 0, {{5, 6}, {7, 8}}},
        {{0x82, 0, 0, 1, 0x40, 0, 0, 0, 0, 0, 0, 0x82, 2, 1, 0, 4, 1, 1, 0, 5}, 0, {{5}}},
        {{0x82, 0, 0, 1, 0x40, 0, 0, 0, 0, 0, 0, 0x82, 1, 1, 0, 4, 1, 2, 0, 5}, AsfPacketDamaged},
        {{0x82, 0, 0, 1, 0x40, 0, 0, 0, 0, 0, 0, 0x41, 1, 1, 0, 4, 0, 0, 0, 0}, AsfPacketDamaged},
        {{0x82, 0, 0, 0x08, 0x41, 9, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0}, AsfPacketDamaged},
        {{0x82, 0, 0, 0x20, 0x41, 21, 0, 0, 0, 0, 0, 0}, AsfPacketTooLong},
        {{0x81, 0, 0, 0, 0x41, 0, 0, 0, 0, 0, 0}, AsfNoPacket},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        std::vector<std::span<const std::uint8_t>> payloads;
        EXPECT_EQ(asfParseDataPacket(row.packet, {.packetSize = 20, .streamNumber = 1}, payloads),
                  row.result);
        // The parser gives spans and the rows hold vectors, which have no common ==, so the inner
        // comparison goes byte by byte.
        EXPECT_TRUE(std::ranges::equal(payloads, row.payloads, std::ranges::equal));
    }
}
