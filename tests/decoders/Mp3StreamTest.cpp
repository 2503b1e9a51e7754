// What holds for a stream whatever sound is in it: cuts, jumps, damage and the results that tell of them.
#include "Layer3Encoder.h"
#include "support/Mp3Session.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// A frame of silence, Layer II, 44100 Hz, 192 kbit/s.
std::vector<std::uint8_t> silentFrame() {
    // 144 * 192000 / 44100 = 626.9, rounded down as there is no padding. The zeros behind the
    // header allocate no bits to any subband, hence the silence.
    std::vector<std::uint8_t> frame(626);
    std::ranges::copy(std::initializer_list<std::uint8_t>{0xff, 0xfd, 0xa0, 0x00}, frame.begin());
    return frame;
}

std::vector<std::uint8_t> join(std::initializer_list<std::vector<std::uint8_t>> parts) {
    std::vector<std::uint8_t> result;
    for (const auto &part : parts)
        result.insert(result.end(), part.begin(), part.end());
    return result;
}

} // namespace

TEST(Mp3Stream, soundsTheSameHoweverItIsCut) {
    for (const char *name : {"mp3-128-joint.mp3", "mp3-vbr-crc.mp3", "mp3-freeformat-400.mp3",
                             "mp3-56-mpeg2.mp3", "mp2-64-mono.mp2"}) {
        auto stream = readFile(testAudioPath(name));
        // With a gap, after which it has to be found again.
        const auto middle = stream.begin() + static_cast<std::ptrdiff_t>(stream.size() / 2);
        stream.erase(middle, middle + 300);
        Mp3Session whole;
        whole.feed(stream);
        // Blocks of one byte split each header; those of 5000 can hold several frames. Neither the
        // samples nor the number of refused frames may depend on it.
        for (const std::size_t blockSize : {1, 417, 5000}) {
            SCOPED_TRACE(testing::Message() << name << " in blocks of " << blockSize);
            Mp3Session cut;
            cut.feed(stream, blockSize);
            EXPECT_EQ(cut.refused, whole.refused);
            EXPECT_TRUE(cut.samples == whole.samples);
        }
    }
}

TEST(Mp3Stream, goesOnElsewhereAfterAFlush) {
    const struct {
        const char *name;
        // Counted over both channels: 1152 * 2 is one frame, and 2 * 576 * 2 is two of the shorter
        // MPEG-2 frames.
        std::size_t unlikeSamples; // the first ones lack what came before
    } cases[] = {{"mp3-128-joint.mp3", 1152 * 2},
                 {"mp3-freeformat-400.mp3", 1152 * 2},
                 {"mp3-56-mpeg2.mp3", 2 * 576 * 2},
                 {"mp2-192.mp2", 1152 * 2}};
    for (const auto &[name, unlikeSamples] : cases) {
        SCOPED_TRACE(name);
        const auto stream = readFile(testAudioPath(name));
        Mp3Session session;
        session.feed(stream);
        // Leaves the session's list empty, so that it later holds only what follows the flush.
        const auto whole = std::exchange(session.samples, {});
        session.flush();
        session.feed(std::span(stream).subspan(stream.size() / 3));

        const auto &rest = session.samples;
        ASSERT_GT(rest.size(), whole.size() * 2 / 3 - 6 * 1152 * 2);
        // Both runs end at the same byte, so they are lined up at their ends: the last samples of
        // the whole run, as many as remain after the skipped ones, must be equal.
        EXPECT_TRUE(std::equal(rest.begin() + static_cast<std::ptrdiff_t>(unlikeSamples), rest.end(),
                               whole.end() - static_cast<std::ptrdiff_t>(rest.size() - unlikeSamples)));
    }
}

TEST(Mp3Stream, findsFramesAmongOtherBytes) {
    const auto frame = silentFrame();
    // Bytes of 0xff look like the beginning of a sync word, which makes them harder to skip than
    // zeros.
    const std::vector<std::uint8_t> noise(100, 0xff);
    auto alone = frame;
    // The first 300 of 626 bytes: a valid header without a next frame where its length promises
    // one.
    alone.resize(300);
    const struct {
        const char *name;
        std::vector<std::uint8_t> stream;
        int frames;
    } cases[] = {
        {"one frame proves nothing", frame, 0},
        {"a second one does", join({frame, frame}), 2},
        {"bytes before", join({noise, frame, frame}), 2},
        {"bytes between", join({frame, frame, noise, frame, frame}), 4},
        {"a tag at the end", join({frame, frame, {'T', 'A', 'G', 0, 0, 0, 0, 0, 0, 0}}), 2},
        {"the start of a frame before others", join({alone, frame, frame}), 2},
        {"a frame without its end", join({frame, frame, alone, frame, frame}), 4},
        {"no frame", std::vector<std::uint8_t>(2000, 0xe0), 0},
    };
    for (const auto &[name, stream, frames] : cases) {
        SCOPED_TRACE(name);
        Mp3Session session;
        EXPECT_EQ(session.feed(stream), frames);
        // Skipped bytes are not refused frames; that count is for frames that were found but
        // couldn't be decoded.
        EXPECT_EQ(session.refused, 0);
    }
}

TEST(Mp3Stream, keepsWhatItsCallerGaveBefore) {
    const auto frame = silentFrame();
    const auto stream = join({frame, frame, frame});
    Mp3Session session;
    // 1000 bytes hold one frame of 626 and 374 bytes of the second. The position of 1000 shows
    // that the decoder has taken those too, so the caller needn't give them again.
    EXPECT_EQ(session.feed(std::span(stream).first(1000)), 1);
    EXPECT_EQ(session.info.inputPosition, 1000);
    // Given and taken back unread.
    const auto rest = std::span(stream).subspan(1000);
    CodecBuffer input{const_cast<std::uint8_t *>(rest.data()), static_cast<std::uint32_t>(rest.size())};
    session.api.SetInputData(session.handle, &input);
    // Two frames come out only if the 374 bytes are still kept and the input set above is
    // replaced, not added to.
    EXPECT_EQ(session.feed(rest), 2);
}

TEST(Mp3Stream, refusesAFrameWithAWrongCheckWord) {
    // In a silent frame the check is over two bytes of the header and the empty allocation table: 188 bits.
    const auto checked = [](int mistake) {
        auto frame = silentFrame();
        // Clears the bit that says there is no check, so bytes 4 and 5 now hold one. The
        // allocation moves behind it, but as it is all zeros nothing else has to change.
        frame[1] = 0xfc;
        std::uint32_t check = 0xffff;
        for (int bit = 0; bit < 16 + 188; ++bit) {
            // Only byte 2 of the header has bits set. Byte 3 and the allocation are zero, so after
            // the first eight bits zeros are fed in.
            const bool one = bit < 8 && (frame[2] >> (7 - bit) & 1) != 0;
            check = (check << 1 ^ ((check >> 15 & 1) != one ? 0x8005u : 0)) & 0xffff;
        }
        frame[4] = static_cast<std::uint8_t>(check >> 8);
        frame[5] = static_cast<std::uint8_t>(check ^ static_cast<std::uint32_t>(mistake));
        return frame;
    };
    Mp3Session session;
    // The damaged frame still has a good header, so the one behind it is found and just the middle
    // one is lost.
    EXPECT_EQ(session.feed(join({checked(0), checked(1), checked(0)})), 2);
    EXPECT_EQ(session.refused, 1);
}

TEST(Mp3Stream, goesOnAfterAFrameWithAForbiddenCode) {
    // 8 granules of 576 samples, two to a frame, make 4 frames of equal size. A quarter of the
    // stream is therefore one frame.
    std::vector<double> sound(4 * 1152);
    for (std::size_t i = 0; i < sound.size(); ++i)
        sound[i] = i % 50 < 25 ? 0.1 : -0.1;
    auto stream = encodeLayer3({sound, sound}, {});
    // The first table of the second frame becomes number 4, which doesn't exist.
    std::uint8_t *const frame = stream.data() + stream.size() / 4;
    // The side information begins at byte 4. Before the table number come 20 + 12 + 9 + 8 + 4 + 1
    // = 54 bits, so it lies in the last two bits of byte 10 and the first three of byte 11. 00 and
    // 100 make 4.
    frame[10] &= 0xfc;
    frame[11] = static_cast<std::uint8_t>((frame[11] & 0x1f) | 0x80);
    Mp3Session session;
    EXPECT_EQ(session.feed(stream), 3);
    EXPECT_EQ(session.refused, 1);
}

TEST(Mp3Stream, answersWithItsCodes) {
    EXPECT_EQ(mp3DecoderGetApi(nullptr), Mp3Result::NullPointer);
    Mp3Session session;
    const auto &api = session.api;
    const auto handle = session.handle;
    auto stream = join({silentFrame(), silentFrame(), silentFrame()});
    CodecBuffer input{stream.data(), static_cast<std::uint32_t>(stream.size())};
    std::array<std::int16_t, 1152 * 2> samples;
    CodecBuffer output{samples.data(), sizeof samples};
    CodecOutputInfo info{};
    CodecAudioFormat format{};
    std::int32_t number = 0;

    EXPECT_EQ(api.SetInputData(handle, nullptr), Mp3Result::NullPointer);
    EXPECT_EQ(api.GetOutputData(nullptr, &output, &info), Mp3Result::NullPointer);
    EXPECT_EQ(api.GetOutputData(handle, nullptr, &info), Mp3Result::NoOutputRoom);
    // Without input the missing info doesn't matter, and the length is set to 0.
    EXPECT_EQ(api.GetOutputData(handle, &output, nullptr), Mp3Result::NeedsInput);
    EXPECT_EQ(output.length, 0u);

    EXPECT_EQ(api.SetInputData(handle, &input), 0u);
    // The length is the room in bytes on the way in and the bytes written on the way out, so it
    // has to be set again before each call.
    output.length = sizeof samples;
    EXPECT_EQ(api.GetOutputData(handle, &output, &info), 0u);
    EXPECT_EQ(output.length, sizeof samples);
    EXPECT_EQ(info.sampleRate, 44100);
    EXPECT_EQ(info.channels, 2);
    EXPECT_EQ(info.bitsPerSample, 16);
    EXPECT_EQ(info.inputPosition, 626);
    // One byte less than the 1152 * 2 samples of 2 bytes need: nothing is written in part.
    output.length = sizeof samples - 1;
    EXPECT_EQ(api.GetOutputData(handle, &output, &info), Mp3Result::NoOutputRoom);
    EXPECT_EQ(output.length, 0u);

    EXPECT_EQ(api.GetParam(handle, CodecFormatParam, &format), 0u);
    EXPECT_EQ(format.sampleRate, 44100);
    EXPECT_EQ(api.GetParam(handle, Mp3BitRateParam, &number), 0u);
    EXPECT_EQ(number, 192000);
    EXPECT_EQ(api.GetParam(handle, 1, &number), Mp3Result::UnknownParam);
    EXPECT_EQ(api.GetParam(handle, 1, nullptr), Mp3Result::NullPointer);

    // Here the unknown number is reported ahead of the null pointer, whereas GetParam above
    // reports the null pointer first.
    EXPECT_EQ(api.SetParam(handle, 1, nullptr), Mp3Result::UnknownParam);
    EXPECT_EQ(api.SetParam(handle, Mp3FlushParam, nullptr), Mp3Result::NullPointer);
    number = 0; // changes nothing: the third frame is still there
    EXPECT_EQ(api.SetParam(handle, Mp3FlushParam, &number), 0u);
    output.length = sizeof samples;
    EXPECT_EQ(api.GetOutputData(handle, &output, &info), 0u);
}
