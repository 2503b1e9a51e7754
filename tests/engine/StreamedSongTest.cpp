/*
 * Compares a song that arrives bit by bit with the same song read from a local file. Download puts
 * bytes, a MemoryReader and a parser together, and the reader's available tells how much has
 * arrived. The frames are walked in step in both, with more bytes let in whenever the streamed
 * parser reports buffering, and afterwards a seek to the middle is compared. Another test checks
 * the length that is read from the tag in the first frame of an MP3.
 */
#include "MemoryReader.h"
#include "engine/parsers/CRaAACParser.h"
#include "engine/parsers/CRaMP3Parser.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

class Download final : public IRaMediaParserObserver {
public:
    template <class Parser>
    void openAs(const char *name, RaReaderId kind) {
        openAs<Parser>(readFile(testAudioPath(name)), kind);
    }
    template <class Parser>
    void openAs(std::vector<std::uint8_t> song, RaReaderId kind) {
        // Kept in a member because the reader is built on it. The members are destroyed in reverse
        // order: the parser, then the reader, then the bytes.
        bytes = std::move(song);
        reader = makeRef<MemoryReader>(bytes, kind);
        parser = std::make_unique<Parser>(*reader, *this);
        RaMediaInfo info;
        ASSERT_EQ(parser->Parse(info), RaKErrNone);
    }
    void FrameIndexDone() override {}

    std::vector<std::uint8_t> bytes;
    Ref<MemoryReader> reader;
    std::unique_ptr<IRaMediaParser> parser;
};

// Every frame from this one on, while a bit more of the song arrives whenever the next one isn't there.
void expectSameFrames(Download &streamed, Download &local, std::int64_t frame) {
    RaResult result = RaKErrNone;
    for (; result == RaKErrNone; ++frame) {
        RaFrameInfo actual;
        while ((result = streamed.parser->GetFrameInfo(frame, actual)) == RaKErrBuffering) {
            // Without this check, a parser that keeps buffering although the whole song is there
            // would loop forever.
            ASSERT_LT(streamed.reader->available, streamed.reader->Size());
            streamed.reader->available += 5000;
        }
        RaFrameInfo expected;
        // The results are compared as well, so both parsers have to reach the end at the same
        // frame.
        ASSERT_EQ(result, local.parser->GetFrameInfo(frame, expected)) << frame;
        ASSERT_EQ(actual.position, expected.position) << frame;
        ASSERT_EQ(actual.size, expected.size) << frame;
        ASSERT_EQ(actual.start, expected.start) << frame;
    }
    EXPECT_EQ(result, RaKErrEof);
}

template <class Parser>
void expectStreamed(const char *name, std::int64_t mostOff) {
    SCOPED_TRACE(name);
    Download local;
    Download streamed;
    local.openAs<Parser>(name, RaReaderId::File);
    streamed.openAs<Parser>(name, RaReaderId::Http);
    // Set after openAs, so Parse() has already run when this limit starts to hold.
    streamed.reader->available = 20'000;
    const auto length = engine::toMilliseconds(local.parser->MediaDuration());
    // The estimate may be off by a twentieth: 300 ms for a song of 6000 ms.
    EXPECT_NEAR(engine::toMilliseconds(streamed.parser->MediaDuration()), length, length / 20);
    expectSameFrames(streamed, local, 0);

    // A jump is a guess, but a good one, and it names a frame that exists.
    std::int64_t frame = 0;
    EXPECT_EQ(streamed.parser->Seek(local.parser->MediaDuration() / 2, frame), RaKErrNone);
    RaFrameInfo guessed;
    EXPECT_EQ(streamed.parser->GetFrameInfo(frame, guessed), RaKErrNone);
    RaFrameInfo meant;
    EXPECT_EQ(local.parser->GetFrameInfo(frame, meant), RaKErrNone);
    EXPECT_LE(std::abs(guessed.position - meant.position), mostOff);
}

} // namespace

TEST(StreamedSong, ofVariableBitRateTellsItsLengthInTheFirstFrame) {
    // There are two ways to write it there.
    constexpr std::uint8_t Frames = 231;
    const auto xing = readFile(testAudioPath("mp3-vbr-crc.mp3"));
    auto vbri = xing;
    // The four header bytes stay, so it is still the same kind of frame, but the Xing tag is wiped
    // out.
    std::fill(vbri.begin() + 4, vbri.begin() + 400, std::uint8_t{0});
    // A VBRI tag stands 32 bytes behind the header, so at 4 + 32 = 36.
    std::copy_n("VBRI", 4, vbri.begin() + 36);
    // The tag's frame count is a big-endian 32-bit number at its bytes 14 to 17. The upper three
    // were zeroed above, so the last byte alone makes it 231.
    vbri[36 + 17] = Frames;
    for (const auto &bytes : {xing, vbri}) {
        Download song;
        song.openAs<CRaMP3Parser>(bytes, RaReaderId::Http);
        EXPECT_FALSE(song.parser->IsFrameIndexDone());
        // The frame with the tag counts too: 232 * 1152 = 267264 samples, about 6.06 seconds.
        EXPECT_EQ(song.parser->MediaDuration(), engine::samplesToTime((1 + Frames) * 1152, 44100));
    }
}

TEST(StreamedSong, givesEveryFrameAsItArrives) {
    expectStreamed<CRaMP3Parser>("mp3-128-joint.mp3", 0);
    expectStreamed<CRaMP3Parser>("mp3-vbr-crc.mp3", 5000);
    expectStreamed<CRaAACParser>("aac-lc-128.aac", 5000);
}
