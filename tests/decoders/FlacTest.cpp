/*
 * Checks the FLAC frame decoder in two ways: against recordings whose samples are known from WAV
 * files, and against tiny frames that ConstantFrame builds bit by bit. Recordings go through
 * decode(), which cuts a stream into frames by the byte count that flacDecodeFrame returns and
 * keeps the samples of each. The decoder takes its stream info from outside, so decoder.stream is
 * set before the first frame is given to it. samplesOf() reads what the last call left in the
 * decoder and must therefore run before the next one.
 */
#include "decoders/flac/FlacFrameDecoder.h"
#include "support/BitWriter.h"
#include "support/LosslessFiles.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

// What a frame holds, interleaved and at the width of the stream.
std::vector<std::int32_t> samplesOf(const FlacFrameDecoder &decoder) {
    std::vector<std::int32_t> samples;
    // More than two channels come out folded into two, so at most two are read. The shift below
    // undoes the scaling to FullScaleBits: a 16-bit sample moves right by FullScaleBits - 16.
    const auto channels = static_cast<std::size_t>(std::min(decoder.stream.channels, 2));
    for (std::size_t i = 0; i < static_cast<std::size_t>(decoder.frame.blockSize); ++i)
        for (std::size_t channel = 0; channel < channels; ++channel)
            samples.push_back(decoder.samples[channel][i] >>
                              (FlacFrameDecoder::FullScaleBits - decoder.frame.bitsPerSample));
    return samples;
}

// The bytes are a view into the memory of the stream and may be used only while that lives; the
// samples are an own copy.
struct Frame {
    std::span<const std::uint8_t> bytes;
    std::vector<std::int32_t> samples;
};

std::vector<Frame> decode(const FlacFile &file) {
    std::vector<Frame> frames;
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    for (auto rest = file.frames; !rest.empty();) {
        const int used = flacDecodeFrame(decoder, rest.data(), rest.size());
        EXPECT_GT(used, 0);
        // EXPECT_GT reports a failure but goes on. Without this break a negative result would turn
        // into a huge size, and a zero would repeat the same bytes forever.
        if (used <= 0)
            break;
        frames.push_back({rest.first(static_cast<std::size_t>(used)), samplesOf(decoder)});
        rest = rest.subspan(frames.back().bytes.size());
    }
    return frames;
}

// A frame of 16 samples whose channels are constant. The sample size is given as its code.
struct ConstantFrame {
    std::uint32_t assignment;
    std::uint32_t sampleSize;
    int bits;
    std::vector<std::int32_t> values;
    // Low bits that are zero in each value and are left out of the subframe. The values must
    // really end in so many zeros, or write() loses them.
    int wastedBits = 0;

    std::vector<std::uint8_t> write() const {
        BitWriter frame;
        frame.write(0xfff8, 16);
        frame.write(0x69, 8); // a block size of 8 bits, 44100 Hz
        frame.write(assignment, 4);
        // The code takes three bits; the shift leaves the reserved bit behind it at zero.
        frame.write(sampleSize << 1, 4);
        frame.write(0, 8);
        // The block size less one, so 15 means 16 samples.
        frame.write(15, 8);
        frame.write(check(frame.bytes()), 8);
        for (const auto value : values) {
            // The subframe's header: a padding bit of 0, six zeros for a constant subframe, and
            // the flag that wasted bits follow.
            frame.write(wastedBits > 0, 8);
            // The count is unary, zeros closed by a one: 5 wasted bits are sent as 00001.
            if (wastedBits > 0)
                frame.write(1, wastedBits);
            frame.write(static_cast<std::uint32_t>(value >> wastedBits), bits - wastedBits);
        }
        // Zeros up to the next whole byte, then 16 bits in place of the footer's check. The size
        // is unsigned, so its negative modulo 8 is the gap: a 12-bit mono frame has 56 + 8 + 12 =
        // 76 bits here, gets 4 + 16 more and ends at 96.
        frame.write(0, static_cast<int>(-frame.size() % 8) + 16);
        return frame.bytes();
    }
    // The CRC-8 that closes a frame header. When the top bit is set, the 0x100 in 0x107 cancels
    // the bit shifted out, so the value stays within 8 bits.
    static std::uint32_t check(std::span<const std::uint8_t> header) {
        std::uint32_t crc = 0;
        for (const auto byte : header) {
            crc ^= byte;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc & 0x80 ? (crc << 1 ^ 0x107) : crc << 1;
        }
        return crc;
    }
};

FlacStreamInfo streamOf(int channels) {
    // The final 16 is the sample width that holds when a frame gives the sample size code 0.
    return {4096, 4096, 0, 0, 44100, channels, 16};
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
        std::vector<std::int32_t> samples;
        for (const auto &frame : decode(FlacFile(bytes)))
            samples.insert(samples.end(), frame.samples.begin(), frame.samples.end());
        EXPECT_TRUE(samples == readWav(testAudioPath(source)).samples);
    }
}

TEST(Flac, decodesFramesInAnyOrder) {
    const auto bytes = readFile(testAudioPath("flac-hard.flac"));
    const FlacFile file(bytes);
    auto frames = decode(file);
    // Backwards, no frame finds the state that its predecessor in the stream would have left, so
    // equal samples show that frames don't depend on each other.
    std::ranges::reverse(frames);
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    for (const auto &frame : frames) {
        ASSERT_GT(flacDecodeFrame(decoder, frame.bytes.data(), frame.bytes.size()), 0);
        ASSERT_TRUE(samplesOf(decoder) == frame.samples) << "at sample " << decoder.frame.firstSample;
    }
}

TEST(Flac, waitsForTheRestOfAFrame) {
    const auto bytes = readFile(testAudioPath("flac-8.flac"));
    const FlacFile file(bytes);
    const auto whole = decode(file).front();
    FlacFrameDecoder decoder;
    decoder.stream = file.stream;
    // Lengths up to 100 are tried one by one, then in steps of 97: 197, 294 and so on. One decoder
    // serves throughout, so the whole frame after the loop also shows that the short attempts left
    // nothing harmful behind.
    for (std::size_t size = 0; size < whole.bytes.size(); size += size < 100 ? 1 : 97) {
        // An own copy, so that reading one byte too many is seen.
        const std::vector<std::uint8_t> part(whole.bytes.begin(),
                                             whole.bytes.begin() + static_cast<std::ptrdiff_t>(size));
        ASSERT_EQ(flacDecodeFrame(decoder, part.data(), part.size()), FlacNeedsMoreData) << size;
    }
    EXPECT_EQ(flacDecodeFrame(decoder, whole.bytes.data(), whole.bytes.size()),
              static_cast<int>(whole.bytes.size()));
    EXPECT_TRUE(samplesOf(decoder) == whole.samples);
}

TEST(Flac, foldsManyChannelsIntoTwo) {
    const struct {
        std::vector<std::int32_t> channels;
        std::int32_t left, right;
    } cases[] = {
        {{1600, 3200, 320}, 1100, 2100},
        {{1000, 2000, 300, 500}, 650, 1250},
        {{1600, 3200, 320, 800, 480}, 960, 1440},
        {{3200, 6400, 320, 640, 960, 1600}, 1450, 2650},
    };
    // The expected values fit fixed weights for each layout. With three channels a side is 5/8 of
    // its own channel and 5/16 of the third: 1600 * 5/8 + 320 * 5/16 = 1000 + 100 = 1100.
    for (const auto &[channels, left, right] : cases) {
        SCOPED_TRACE(channels.size());
        const auto count = static_cast<int>(channels.size());
        const auto frame = ConstantFrame{static_cast<std::uint32_t>(count - 1), 4, 16, channels}.write();
        FlacFrameDecoder decoder;
        decoder.stream = streamOf(count);
        EXPECT_EQ(flacDecodeFrame(decoder, frame.data(), frame.size()), static_cast<int>(frame.size()));
        const auto samples = samplesOf(decoder);
        ASSERT_EQ(samples.size(), 32u);
        EXPECT_EQ(samples[0], left);
        EXPECT_EQ(samples[31], right);
    }
    const auto frame = ConstantFrame{6, 4, 16, std::vector<std::int32_t>(7)}.write();
    FlacFrameDecoder decoder;
    decoder.stream = streamOf(7);
    EXPECT_EQ(flacDecodeFrame(decoder, frame.data(), frame.size()), FlacTooManyChannels);
}

TEST(Flac, bringsEveryWidthToFullScale) {
    const struct {
        std::uint32_t code;
        int bits, wastedBits;
    } cases[] = {{1, 8, 0}, {2, 12, 0}, {4, 16, 5}, {5, 20, 4}, {6, 24, 8}, {0, 16, 0}};
    for (const auto &[code, bits, wastedBits] : cases) {
        SCOPED_TRACE(bits);
        // The value is half of the negative full scale at its own width, -16384 for 16 bits, so
        // the same full-scale result is expected whatever the width.
        const auto frame = ConstantFrame{0, code, bits, {-(1 << (bits - 2))}, wastedBits}.write();
        FlacFrameDecoder decoder;
        decoder.stream = streamOf(1);
        EXPECT_EQ(flacDecodeFrame(decoder, frame.data(), frame.size()), static_cast<int>(frame.size()));
        EXPECT_EQ(decoder.frame.bitsPerSample, bits);
        EXPECT_EQ(decoder.samples[0].back(), -(1 << (FlacFrameDecoder::FullScaleBits - 2)));
    }
}

TEST(Flac, saysWhatIsWrongWithAFrame) {
    const struct {
        const char *what;
        std::size_t at;
        std::uint8_t value;
        int error;
    } cases[] = {
        {"no sync", 1, 0xf0, FlacNoSync},
        {"a reserved assignment", 3, 0xb8, FlacBadChannelAssignment},
        {"a channel more", 3, 0x28, FlacBadChannelAssignment},
        {"a reserved sample size", 3, 0x16, FlacBadSampleSize},
        {"the reserved bit", 3, 0x19, FlacReservedBitSet},
        {"a block of 32768 samples", 2, 0xf9, FlacBadBlockSize},
        {"no sample rate", 2, 0x6f, FlacBadSampleRate},
        {"another block size", 5, 14, FlacHeaderDamaged},
        {"padding in a subframe", 7, 0x80, FlacPaddingBitSet},
        {"a reserved subframe", 7, 0x04, FlacReservedSubframe},
        {"a predictor of 17 coefficients for 16 samples", 7, 0x60, FlacBadLpcSubframe},
    };
    for (const auto &[what, at, value, error] : cases) {
        auto frame = ConstantFrame{1, 4, 16, {1, 2}}.write();
        // Zeros behind the frame keep the decoder from asking for more data before it meets the
        // fault.
        frame.resize(64);
        // The header check in byte 6 stays as it was. A bad field must therefore be reported ahead
        // of the wrong check, which shows only where the field itself is valid, as with a block
        // size of 15 samples.
        frame[at] = value;
        FlacFrameDecoder decoder;
        decoder.stream = streamOf(2);
        EXPECT_EQ(flacDecodeFrame(decoder, frame.data(), frame.size()), error) << what;
    }
}

TEST(Flac, readsNumbersCodedLikeUtf8) {
    const struct {
        std::vector<std::uint8_t> bytes;
        std::int64_t number;
    } cases[] = {
        {{0x7f}, 127}, {{0xc2, 0x80}, 128},      {{0xfe, 0xbf, 0xbf, 0xbf, 0xbf, 0xbf, 0xbf}, 0xfffffffff},
        {{0x80}, -1},  {{0xe0, 0x80, 0x40}, -2},
    };
    for (const auto &[bytes, number] : cases) {
        decoders::BitReader bits(bytes.data(), bytes.size());
        EXPECT_EQ(flacReadUtf8Number(bits), number);
        // The bytes are used up after a bad number too.
        EXPECT_EQ(bits.bitsLeft(), 0u);
    }
}
