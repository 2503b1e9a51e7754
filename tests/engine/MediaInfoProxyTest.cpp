/*
 * Checks which format and error come of opening a file, and which reader an address gets. Small
 * helpers put tags, headers or junk in front of real test songs, and the result is written to a
 * temporary file whose name may contradict its content. Opening it with a SongReader then shows
 * which of the two decided.
 */
#include "SongReader.h"
#include "support/TemporaryFile.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes behind(Bytes start, const char *file) {
    const auto rest = readFile(testAudioPath(file));
    start.insert(start.end(), rest.begin(), rest.end());
    return start;
}

Bytes id3v2Tag(std::uint8_t size) {
    // The last byte of the length carries seven bits in ID3v2, so size has to be below 128. The
    // ten bytes of the header aren't counted: 100 makes 110 bytes.
    Bytes tag{'I', 'D', '3', 4, 0, 0, 0, 0, 0, size};
    tag.resize(tag.size() + size);
    return tag;
}

Bytes text(std::string_view start) {
    Bytes bytes(start.begin(), start.end());
    bytes.resize(100);
    return bytes;
}

// WAVE files may hold MPEG audio.
Bytes mpegInWave() {
    Bytes header{'R', 'I', 'F', 'F', 0,   0,  0, 0, 'W', 'A',  'V',
                 'E', 'f', 'm', 't', ' ', 16, 0, 0, 0,   0x55, 0};
    // Two of the 16 bytes that the fmt chunk declares are there already, and 14 zeros complete it.
    // The MPEG frames follow at once, without a data chunk.
    header.resize(header.size() + 14);
    return header;
}

} // namespace

TEST(MediaInfoProxy, knowsAFormatByItsContentAndOnlyThenByItsName) {
    const struct {
        const char *name;
        Bytes content;
        RaFormatId format;
        // Only the cases that fail name a result.
        RaResult result = RaKErrNone;
    } cases[] = {
        {"song.mp3", behind(id3v2Tag(100), "flac-8.flac"), RaFormatId::Flac},
        {"song.txt", behind(id3v2Tag(7), "ape-c1.ape"), RaFormatId::Ape},
        {"song.wma", behind({}, "mp3-64-mono.mp3"), RaFormatId::Mp3},
        {"song", behind({}, "aac-lc-64-mono.aac"), RaFormatId::Aac},
        {"junk-first.aac", behind(Bytes(50, 1), "aac-lc-64-mono.aac"), RaFormatId::Aac},
        {"song.wav", behind(mpegInWave(), "mp3-64-mono.mp3"), RaFormatId::Mp3},
        {"song.ogg", Bytes(100), RaFormatId::None, RaKErrNotSupported},
        {"opus", text("OggS"), RaFormatId::None, RaKErrNotSupported},
        {"song.wv", text("wvpk"), RaFormatId::None, RaKErrNotSupported},
        {"text.mp3", Bytes(1000, ' '), RaFormatId::None, RaKErrNoFrameAtEnd},
        {"empty.mp3", {}, RaFormatId::None, RaKErrNoFrameAtEnd},
    };
    for (const auto &[name, content, format, result] : cases) {
        SCOPED_TRACE(name);
        const TemporaryFile file(name, content);
        SongReader song;
        EXPECT_EQ(song.open(file.path()), result);
        const auto &streams = song.proxy.MediaInfo().streams;
        // A failed open must leave no stream, which counts as None.
        EXPECT_EQ(streams.empty() ? RaFormatId::None : streams[0].iFourCC, format);
    }
}

TEST(MediaInfoProxy, anAddressOfTheNetworkIsNeverAFile) {
    EXPECT_EQ(ReaderFor("http://host/song.mp3"), RaReaderId::Http);
    EXPECT_EQ(ReaderFor("HTTPS://host/song.mp3"), RaReaderId::Http);
    EXPECT_EQ(ReaderFor(testAudioPath("flac-8.flac")), RaReaderId::File);
    // One slash is too few for an address, and it isn't taken for a file either.
    EXPECT_EQ(ReaderFor("http:/"), RaReaderId::None);
}

TEST(MediaInfoProxy, whatIsNoFileCannotBeOpened) {
    SongReader song;
    EXPECT_EQ(song.open("/nowhere/song.mp3"), RaKErrAccessFailed);
    // An empty name gives the directory of the test songs.
    EXPECT_EQ(song.open(testAudioPath("")), RaKErrAccessFailed);
    EXPECT_EQ(song.open(""), RaKErrAccessFailed);
    // The same one opens the next song all the same.
    EXPECT_EQ(song.open(testAudioPath("flac-8.flac")), RaKErrNone);
    EXPECT_EQ(song.open(testAudioPath("mp3-64-mono.mp3")), RaKErrNone);
    // The stream of the song before is gone, not added to.
    EXPECT_EQ(song.proxy.MediaInfo().streams.size(), 1u);
}
