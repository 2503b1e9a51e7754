/*
 * Checks what is read from song files: names, sound properties, lengths, the mark that knows a
 * song by its sound, and the songs of a cue sheet. Most tests put bytes together, write them into
 * a temporary Documents folder and compare what SongTags::read or CueSheetParser makes of them.
 * Small helpers build tags byte by byte where the tag library would not write the odd form that is
 * wanted. The samples come from testSound, and many tests write to the same path again for the
 * next case.
 */
#include "library/LibraryServices.h"
#include "library/cue/CueSheetParser.h"
#include "library/records/ConcreteMediaItem.h"
#include "library/synchronization/SongFiles.h"
#include "library/tags/EmbeddedPicture.h"
#include "library/tags/MeasuredSound.h"
#include "library/tags/SongTags.h"
#include "library/tags/SoundMark.h"
#include "support/TaggedSong.h"
#include "support/TemporaryHome.h"

#include <QtEndian>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <taglib/apetag.h>
#include <taglib/fileref.h>
#include <taglib/id3v1tag.h>
#include <taglib/tpropertymap.h>
#include <taglib/xiphcomment.h>

namespace {

using library::SongTags;

QString textOf(const char *utf8) {
    return QString::fromUtf8(utf8);
}

TEST(SongTags, TellTheSoundOfEachFormat) {
    struct Case {
        const char *file;
        int length, bitrate, sampleRate, channels;
    };
    // Lengths are in seconds and bitrates in kilobits per second: the WAV file has 48000 samples ×
    // 2 channels × 16 bits, which makes 1536.
    const Case cases[] = {
        {"aac-lc-128.aac", 6, 128, 44100, 2},  {"aac-lc-64-mono.aac", 6, 64, 44100, 1},
        {"aac-he-48.aac", 6, 49, 44100, 2},    {"mp3-vbr-crc.mp3", 6, 134, 44100, 2},
        {"mp3-56-mpeg2.mp3", 4, 56, 22050, 2}, {"m4a-lc-160.m4a", 6, 161, 44100, 2},
        {"alac-mono.m4a", 6, 348, 44100, 1},   {"flac-24bit.flac", 3, 862, 44100, 2},
        {"ape-c2.ape", 6, 481, 44100, 2},      {"music-48000-stereo.wav", 4, 1536, 48000, 2},
        {"alac-16bit.caf", 6, 676, 44100, 2},
    };
    for (const auto &[file, length, bitrate, sampleRate, channels] : cases) {
        const library::SoundProperties sound =
            SongTags::read(QString::fromStdString(testAudioPath(file))).sound;
        // The length is in milliseconds, and the division drops the rest: 6900 would still count
        // as 6.
        EXPECT_EQ(sound.length / 1000, length) << file;
        // Rounding may differ by one, and an average over frames is seldom a whole number.
        EXPECT_NEAR(sound.bitrate, bitrate, 1) << file;
        EXPECT_EQ(sound.sampleRate, sampleRate) << file;
        EXPECT_EQ(sound.channels, channels) << file;
    }
}

// Members are initialised in the order they are declared, so home is in place before path asks for
// the Documents folder. The "9_" in the name matters to the test of files without a title.
class Tagged : public testing::Test {
protected:
    TemporaryHome home;
    static QString at(const QString &name) { return Home::documents() + u'/' + name; }
    const QString path = at("9_x.mp3");
};

TEST_F(Tagged, FilesAreKnownByTheirContents) {
    // An MP4 file under a name that ends in .mp3: the extension must not decide how it is read.
    writeFile(path, testSound("m4a-lc-160.m4a"));
    const SongTags tags = SongTags::read(path);
    EXPECT_EQ(tags.title, "Amber Road");
    EXPECT_EQ(tags.artist, "Test Tone Trio");
    EXPECT_EQ(tags.track, 3);
    EXPECT_EQ(tags.year, 2014);
}

// The tags at the end of an MP3 file only help out.
TEST_F(Tagged, SongsAreNamedByTheBestTag) {
    // Writes a song with its own tag in front and two more behind the sound. The ID3v1 tag goes
    // last because it is looked for in the final 128 bytes of a file. ASSERT_TRUE leaves just this
    // lambda, not the test.
    const auto write = [&](const char *album, const char *shortAlbum) {
        TagLib::ID3v1::Tag shortTag;
        shortTag.setTitle("Short title");
        shortTag.setAlbum(shortAlbum);
        shortTag.setYear(1999);
        TagLib::APE::Tag ape;
        ape.setAlbum("Album of the third tag");
        writeSong(path, {"Title", "Artist", textOf(album)});
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::Append));
        for (const TagLib::ByteVector &tag : {ape.render(), shortTag.render()})
            file.write(tag.data(), static_cast<qint64>(tag.size()));
    };
    write("Album", "Short album");
    EXPECT_EQ(SongTags::read(path).album, "Album");
    // The first tag has title, artist and album, so the 1999 of the short tag is not taken over.
    // Once the album is missing, the short tag gives both album and year, while the title stays
    // that of the first tag.
    EXPECT_EQ(SongTags::read(path).year, 0);
    write("", "Short album");
    EXPECT_EQ(SongTags::read(path).album, "Short album");
    EXPECT_EQ(SongTags::read(path).title, "Title");
    EXPECT_EQ(SongTags::read(path).year, 1999);
    // With no album in the short tag either, the APE tag has its turn.
    write("", "");
    EXPECT_EQ(SongTags::read(path).album, "Album of the third tag");
}

// Copies the bytes, so the result may outlive the vector, as it must for the temporaries that
// render() returns.
QByteArray bytesOf(const TagLib::ByteVector &data) {
    return {data.data(), static_cast<qsizetype>(data.size())};
}

// Title, artist and album each come from a different tag: "Night" from ID3v2 in front, "Anna" from
// ID3v1 at the end and "Album" from APE. The "Day" of the later tags must not replace "Night".
TEST_F(Tagged, WhatOneTagLacksStandsInAnother) {
    TagLib::ID3v2::Tag first;
    first.setTitle("Night");
    TagLib::APE::Tag ape;
    ape.setTitle("Day");
    ape.setAlbum("Album");
    TagLib::ID3v1::Tag last;
    last.setTitle("Day");
    last.setArtist("Anna");
    for (const char *sound : {"mp3-128-joint.mp3", "aac-lc-128.aac"}) {
        // For the MP3 case the name serves for the file alone, and the sound is the default
        // sample.
        const auto frames = sound[0] == 'm' ? testSound() : testSound(sound);
        const QString file = Home::documents() + u'/' + sound;
        writeFile(file, bytesOf(first.render()) + frames + bytesOf(ape.render()) + bytesOf(last.render()));
        const SongTags tags = SongTags::read(file);
        EXPECT_EQ(tags.title, "Night") << sound;
        EXPECT_EQ(tags.artist, "Anna") << sound;
        EXPECT_EQ(tags.album, "Album") << sound;
        // Now APE is the one tag left, so its title counts.
        writeFile(file, frames + bytesOf(ape.render()));
        EXPECT_EQ(SongTags::read(file).title, "Day") << sound;
    }
}

// An old tag has no room for more than 30 bytes.
TEST_F(Tagged, LongNamesAreTakenWhole) {
    const char *title = "A song whose name goes on and on and on";
    TagLib::ID3v1::Tag shortTag;
    // The title has 39 bytes, of which ID3v1 keeps 30. APE has a longer title that begins with the
    // same 30 bytes, so it is the same name and is taken whole. "Another" does not begin with
    // "Anna", so the artist of the short tag stays.
    shortTag.setTitle(title);
    shortTag.setArtist("Anna");
    shortTag.setAlbum("Album");
    TagLib::APE::Tag ape;
    ape.setTitle(title);
    ape.setArtist("Another");
    writeFile(path, testSound() + bytesOf(ape.render()) + bytesOf(shortTag.render()));
    EXPECT_EQ(SongTags::read(path).title, title);
    EXPECT_EQ(SongTags::read(path).artist, "Anna");
}

TEST_F(Tagged, ADamagedHeaderMakesNoSongLonger) {
    // The descriptor of an APE file has 52 bytes, and the number of blocks in the last frame
    // stands 8 bytes into the header behind it.
    constexpr qsizetype BlocksOfLastFrame = 52 + 8;
    auto song = testSound("ape-c2.ape");
    // The number has its lowest byte first, so this changes the highest one. 0x7f there means at
    // least 2,130,706,432 blocks, more than 13 hours at 44100 Hz, yet the song must still last 6
    // seconds.
    song[BlocksOfLastFrame + 3] = '\x7f';
    const QString file = Home::documents() + "/long.ape";
    writeFile(file, song);
    EXPECT_EQ(SongTags::read(file).sound.length / 1000, 6);
}

// As encoders leave it that write into a pipe.
TEST_F(Tagged, AFlacFileWithoutALengthIsMeasured) {
    // Comes to 22. The count of samples has 36 bits: the upper four share a byte with the sample
    // format, and the lower 32 fill the four bytes from here. A count of zero means that it is
    // unknown.
    constexpr qsizetype Length = 4 + 4 + 10 + 4; // after the mark, the block's header, sizes and rate
    const QString file = Home::documents() + "/streamed.flac";
    writeFile(file, testSound("flac-24bit.flac").replace(Length, 4, QByteArray(4, '\0')));
    EXPECT_EQ(SongTags::read(file).sound.length / 1000, 3);
    // The bitrate follows from size and length, so it can be right only if the length was measured
    // first.
    EXPECT_GT(SongTags::read(file).sound.bitrate, 800);
}

// Of raw AAC, WAV and some MP3 files none can know it.
TEST_F(Tagged, SongsWithoutTheirEndStillTellTheirLength) {
    // soundLength gives two lengths: how much sound is there, and how much the file states. Half a
    // file has 3 seconds there, but a header that tells its length still states 6. Where a format
    // tells nothing, the stated length is expected to be 0.
    constexpr auto Length = std::chrono::seconds(6);
    for (const auto &[name, tells] : {std::pair("mp3-vbr-crc.mp3", true),
                                      {"mp3-128-joint.mp3", true},
                                      {"mp3-64-mono.mp3", false},
                                      {"aac-lc-128.aac", false},
                                      {"m4a-he-64.m4a", true},
                                      {"alac-16bit.caf", true},
                                      {"flac-5.flac", true},
                                      {"ape-c2.ape", true},
                                      {"music-44100-stereo.wav", false}}) {
        const QByteArray whole = testSound(name);
        const auto seconds = [&](qsizetype bytes) {
            // Each format is written under the same .mp3 name, so here too the contents have to
            // tell the format.
            writeFile(path, whole.first(bytes));
            const auto [there, stated] = library::soundLength(path);
            // Half the bytes are not exactly half the time, so both lengths are rounded to the
            // nearest second before they are compared.
            return std::pair(std::chrono::round<std::chrono::seconds>(there),
                             std::chrono::round<std::chrono::seconds>(stated));
        };
        const auto stated = tells ? Length : Length * 0;
        EXPECT_EQ(seconds(whole.size()), std::pair(Length, stated)) << name;
        EXPECT_EQ(seconds(whole.size() / 2), std::pair(Length / 2, stated)) << name;
    }
    // 90,000 bytes of text must not be taken for sound, however many there are.
    writeFile(path, QByteArray("no sound\n").repeated(10'000));
    EXPECT_EQ(library::soundLength(path).there.count(), 0);
}

// Builds a RIFF chunk: four letters, the size with its lowest byte first, then the data. Chunks
// start at even places, so odd data gets one more byte that the size does not count: "Night" has
// the size 5 but takes up 4 + 4 + 5 + 1 = 14 bytes.
QByteArray chunk(const char *name, const QByteArray &data) {
    const auto size = qToLittleEndian(quint32(data.size()));
    return name + QByteArray(reinterpret_cast<const char *>(&size), sizeof size) + data +
           QByteArray(data.size() % 2, '\0');
}

// Or it would lose its lists when it is moved afterwards.
TEST_F(Tagged, ASongOfAnyFormatIsKnownByItsSoundWhateverItsTitle) {
    // AIFF has its numbers with the highest byte first, unlike the RIFF chunks above.
    const auto big = [](quint32 number) {
        number = qToBigEndian(number);
        return QByteArray(reinterpret_cast<const char *>(&number), sizeof number);
    };
    // The eight zeros are the offset and block size that open an SSND chunk. The samples are taken
    // from behind the 44 bytes of the WAV header.
    const QByteArray sound = QByteArray(8, '\0') + testSound("music-48000-stereo.wav").mid(44, 40'000);
    const QByteArray chunks = "AIFFCOMM" + big(18) +
                              QByteArray::fromHex("0002000027100010400ebb80000000000000") + "SSND" +
                              big(sound.size()) + sound;
    writeFile(at("a.aiff"), "FORM" + big(chunks.size()) + chunks);
    // One sample that is known to exist leads to the folder of them all.
    const QFileInfo samples(QString::fromStdString(testAudioPath("flac-5.flac")));
    for (const auto &format : audioMediaFileExtension())
        for (const auto &sample : samples.dir().entryInfoList({"*." + format}))
            EXPECT_TRUE(QFile::copy(sample.filePath(), at(sample.fileName())));
    const auto songs = QDir(Home::documents()).entryList(QDir::Files);
    // Without this the loop below would pass even if no sample had been found.
    EXPECT_GT(songs.size(), 30);
    for (const auto &song : songs) {
        const auto before = library::soundMark(at(song));
        // Sets a title of 3000 letters, which makes the tag grow and can push the sound to another
        // place in the file. It also succeeds where the library offers no tag, and then the mark
        // is compared for an unchanged file.
        const auto rename = [name = QFile::encodeName(at(song))] {
            const TagLib::FileRef file(name.constData()); // written once it is closed
            if (file.tag())
                file.tag()->setTitle(std::string(3000, 'x'));
            return !file.tag() || file.file()->save();
        };
        // The order matters: && makes sure that the second mark is taken after the file has been
        // renamed. A mark of 0 would mean that no sound was recognised, and two of those would be
        // equal without proving anything.
        EXPECT_TRUE(before != 0 && rename() && library::soundMark(at(song)) == before) << qPrintable(song);
    }
}

TEST_F(Tagged, EachKindOfTagNamesASong) {
    // The names of a WAV file are chunks within a LIST chunk, so chunk() is used on its own
    // results and each size includes the padding of the inner ones.
    const auto info = [](const QByteArray &title) {
        return chunk("LIST", "INFO" + chunk("INAM", title + '\0') + chunk("IART", "Anna"));
    };
    TagLib::ID3v1::Tag atEnd;
    atEnd.setTitle("Night");
    atEnd.setArtist("Anna");
    TagLib::ID3v2::Tag id3;
    id3.setTitle("Night");
    const QByteArray id3Chunk = chunk("ID3 ", bytesOf(id3.render()));
    // In the case with both kinds, INFO has "Nigh" and ID3v2 "Night", so the title shows that
    // ID3v2 goes first. The artist is in INFO alone and must still be found. The other cases put
    // an ID3v1 tag behind formats that usually have tags of their own.
    const struct {
        const char *description, *sound;
        QByteArray tags;
        const char *title;
    } cases[] = {
        {"INFO", "music-48000-stereo.wav", info("Night"), "Night"},
        {"INFO, Chinese", "music-48000-stereo.wav", info("\xc6\xdf\xc0\xef\xcf\xe3"), "七里香"},
        {"INFO and ID3v2", "music-48000-stereo.wav", info("Nigh") + id3Chunk, "Night"},
        {"ID3v1 after FLAC", "flac-24bit.flac", bytesOf(atEnd.render()), "Night"},
        {"ID3v1 after APE", "ape-c2.ape", bytesOf(atEnd.render()), "Night"},
        {"ID3v1 after AAC", "aac-lc-128.aac", bytesOf(atEnd.render()), "Night"},
    };
    for (const auto &[description, sound, tags, title] : cases) {
        const QString file = Home::documents() + u'/' + sound;
        // The tags are simply put behind the sample, and the size in the WAV header stays as it
        // was.
        writeFile(file, testSound(sound) + tags);
        const SongTags read = SongTags::read(file);
        EXPECT_EQ(read.title, textOf(title)) << description;
        EXPECT_EQ(read.artist, "Anna") << description;
    }
}

TEST_F(Tagged, SeveralSingersAreShownAlikeInEachFormat) {
    // The expected "Anna/Ben" shows both rules: singers are joined by a slash, and a name that
    // comes again is left out.
    TagLib::StringList singers("Anna");
    singers.append("Ben").append("Anna"); // some taggers write one twice
    for (const char *sound :
         {"mp3-128-joint.mp3", "flac-24bit.flac", "m4a-lc-160.m4a", "ape-c2.ape", "music-48000-stereo.wav"}) {
        const QString song = at(sound);
        writeFile(song, testSound(sound));
        {
            // Sound properties are not needed here, hence the false. The block closes the file
            // before it is read again.
            const TagLib::FileRef file(QFile::encodeName(song).constData(), false);
            TagLib::PropertyMap names;
            // A property map lets each format store the list in its own way, be it several fields
            // or one.
            names.insert("ARTIST", singers);
            file.file()->setProperties(names);
            ASSERT_TRUE(file.file()->save()) << sound;
        }
        EXPECT_EQ(SongTags::read(song).artist, "Anna/Ben") << sound;
    }
}

// One packet on a page of its own.
QByteArray oggPage(char number, const QByteArray &packet) {
    // The flag 2 marks the first page of a stream. The number fills the lowest of four bytes, and
    // the seven zeros behind it are the other three and an empty checksum. The page has one
    // segment whose size is a single byte, so a packet must stay below 255 bytes: 255 would mean
    // that it goes on in the next segment.
    const char flags = number == 0 ? 2 : 0;
    return "OggS" + QByteArray(1, '\0') + flags + QByteArray(12, '\0') + number + QByteArray(7, '\0') + '\1' +
           static_cast<char>(packet.size()) + packet;
}

TEST_F(Tagged, OggFilesAreReadByTheSoundInThem) {
    const auto hex = [](const char *digits) { return QByteArray::fromHex(digits); };
    TagLib::Ogg::XiphComment comment;
    comment.setTitle("Night");
    // Without the closing bit, since Vorbis wants it and FLAC does not. The '\1' behind the text
    // below adds it for Vorbis alone.
    const QByteArray text = bytesOf(comment.render(false));
    const QByteArray vorbis = oggPage(0, "\1vorbis" + hex("00000000 02 80bb0000") + QByteArray(14, '\1')) +
                              oggPage(1, "\3vorbis" + text + '\1');
    // The comment is the last block of the header, and its size has three bytes. Only the lowest
    // is filled, so the text must stay below 256 bytes.
    const QByteArray flac =
        oggPage(0, "\x7f" + QByteArray("FLAC") + hex("01000001") + "fLaC" + hex("00000022") +
                       QByteArray(10, '\0') + hex("0bb802f0") + QByteArray(20, '\0')) +
        oggPage(1, hex("840000") + static_cast<char>(text.size()) + text);
    const struct {
        const char *name;
        QByteArray contents;
        const char *title;
        int sampleRate;
    } cases[] = {{"a.ogg", vorbis, "Night", 48000},
                 {"b.oga", vorbis, "Night", 48000},
                 {"c.oga", flac, "Night", 48000},
                 {"d.oga", "neither", "", 0}};
    // The same extension .oga goes with Vorbis and with FLAC. A file that is neither gives an
    // empty title and a rate of 0 instead of an error.
    for (const auto &[name, contents, title, sampleRate] : cases) {
        const QString file = Home::documents() + u'/' + name;
        writeFile(file, contents);
        const SongTags tags = SongTags::read(file);
        EXPECT_EQ(tags.title, title) << name;
        EXPECT_EQ(tags.sound.sampleRate, sampleRate) << name;
    }
}

// A text frame of an ID3v2.3 tag, with the number of its encoding.
QByteArray frame(const char *name, char encoding, const QByteArray &text) {
    // The size counts the byte for the encoding too: "Night" gives 6, and the whole frame has 10 +
    // 6 bytes. Just the lowest of four size bytes is filled. Below 128 it reads the same in
    // ID3v2.3 and ID3v2.4, which counts seven bits to a byte.
    const QByteArray size(1, static_cast<char>(text.size() + 1));
    return name + QByteArray(3, '\0') + size + QByteArray(2, '\0') + encoding + text;
}

QByteArray id3(const QByteArray &frames) {
    // The size of a tag has seven bits to a byte, so that it never looks like the start of an MP3
    // frame. 200 bytes become 1 and 72, as 1 × 128 + 72 = 200. Two bytes are filled here, enough
    // for 16,383. The explicit 8 keeps the zeros in the literal.
    return QByteArray("ID3\3\0\0\0\0", 8) + static_cast<char>(frames.size() >> 7) +
           static_cast<char>(frames.size() & 0x7f) + frames;
}

// At the end of a file it is found by its footer.
QByteArray id3AtEnd(const QByteArray &frames) {
    constexpr char HasFooter = 0x10;
    QByteArray tag = id3(frames);
    // Footers came with version 2.4, so the version is raised along with the flag.
    tag[3] = 4;
    tag[5] = HasFooter;
    // The footer repeats version, flags and size of the header behind its letters in reverse, so a
    // reader that comes from the end can tell where the tag begins.
    return tag + "3DI" + tag.sliced(3, 7);
}

QByteArray vorbisComment(const QByteArray &entry) {
    const auto counted = [](const QByteArray &text) {
        const auto size = qToLittleEndian(quint32(text.size()));
        return QByteArray(reinterpret_cast<const char *>(&size), sizeof size) + text;
    };
    // The name of the writing program, the number of entries, which is one, and the entry itself.
    // Counts have their lowest byte first.
    return counted("rip") + QByteArray("\1\0\0\0", 4) + counted(entry);
}

QByteArray apeTag(const QByteArray &title) {
    TagLib::APE::Tag tag; // the tag library writes UTF-8 alone
    // As many letters as the title has bytes stand in for it, so the sizes within the tag are
    // still right after the bytes have been exchanged.
    tag.setTitle(std::string(static_cast<size_t>(title.size()), 'x'));
    return bytesOf(tag.render()).replace(QByteArray(title.size(), 'x'), title);
}

TEST_F(Tagged, OldTagsAreReadInTheirCharacterSet) {
    const QByteArray gbk = "\xb7\xe3 (Live)";
    // Eight characters of two bytes, lowest byte first. The length is given since the text
    // contains zeros.
    const QByteArray utf16("\xab\x67 \0(\0L\0i\0v\0e\0)\0", 16);
    const QByteArray mp3 = testSound(), flac = testSound("flac-24bit.flac"), ape = testSound("ape-c2.ape");
    const auto shortTag = [](const QByteArray &title) { return "TAG" + title.leftJustified(125, '\0'); };
    const QByteArray comment = vorbisComment("Title=" + gbk);
    // Each case must come to the same title. The ID3v2.2 tag has names of three letters and sizes
    // of three bytes; its 0x0a is one byte for the encoding and nine of title. The other byte
    // order is made by swapping the first pair and moving the zeros in front of the letters. In
    // the FLAC case the first block loses its mark as the last one, the comment follows as the new
    // last block, and the frames begin at their sync code.
    const struct {
        const char *description, *name;
        QByteArray contents;
    } cases[] = {
        {"ID3v2", "a.mp3", id3(frame("TIT2", 0, gbk)) + mp3},
        {"ID3v1", "b.mp3", mp3 + shortTag(gbk)},
        {"ID3v1 after an empty title", "b2.mp3",
         id3(frame("TIT2", 0, QByteArray(2, '\0'))) + mp3 + shortTag(gbk)},
        {"ID3v2.2", "b3.mp3",
         id3("TT2" + QByteArray(2, '\0') + '\x0a' + '\0' + gbk).replace(3, 1, "\2") + mp3},
        {"UTF-16 without a mark", "c.mp3", id3(frame("TIT2", 1, utf16)) + mp3},
        {"the same in the other order", "c2.mp3",
         id3(frame("TIT2", 1, '\x67' + utf16.sliced(0, 1) + '\0' + utf16.sliced(2, 13))) + mp3},
        {"an ID3v2 tag after an empty one", "d.mp3", id3({}) + id3(frame("TIT2", 0, gbk)) + mp3},
        {"an ID3v2 tag at the end", "e.mp3", mp3 + id3AtEnd(frame("TIT2", 0, gbk)) + shortTag("")},
        {"an APE tag", "f.mp3", mp3 + apeTag(gbk)},
        {"an ID3v2 tag before APE", "g.ape", id3(frame("TIT2", 0, gbk)) + ape},
        {"a Vorbis comment", "h.flac",
         "fLaC" + flac.sliced(4, 38).replace(0, 1, QByteArray(1, '\0')) + QByteArray("\x84\0\0", 3) +
             static_cast<char>(comment.size()) + comment + flac.sliced(flac.indexOf("\xff\xf8"))},
    };
    for (const auto &[description, name, contents] : cases) {
        writeFile(at(name), contents);
        const SongTags tags = SongTags::read(at(name));
        EXPECT_EQ(tags.title, textOf("枫 (Live)")) << description;
        // The added tags must not keep the sound from being found.
        EXPECT_GT(tags.sound.length, 0) << description;
    }
}

// As some taggers leave them.
TEST_F(Tagged, EmptyFramesAndExtendedHeadersHideNoNames) {
    // A frame with a size of 0 lacks even the byte for its encoding. Reading must go on behind it.
    const QByteArray empty = "TCOM" + QByteArray(6, '\0');
    const QByteArray names = empty + frame("TIT2", 0, "Night") + empty + frame("TALB", 0, "First");
    // Version 2.3 does not count the four size bytes of the extended header: 0x0a is 2 + 4 + 4.
    // Version 2.4 does: 0x0c is 4 + 1 + 1 + 1 + 5. The flags 0xc0 add the escaping of bytes, where
    // ff 00 e0 stands for ff e0, so the header takes one byte more than it counts. In the last
    // case the flag is set, but the frames begin at once.
    const struct {
        const char *description;
        char version, flags;
        const char *extendedHeader;
    } cases[] = {
        {"no extended header", 3, 0, ""},
        {"one with a checksum", 3, 0x40, "0000000a 8000 00000000 12345678"},
        {"the same with an escaped byte", 3, '\xc0', "0000000a 8000 00000000 ff00e05678"},
        {"one that counts itself", 4, 0x40, "0000000c 01 20 05 0102030405"},
        {"one that is announced but not there", 3, 0x40, ""},
    };
    for (const auto &[description, version, flags, extendedHeader] : cases) {
        // The zeros at the end are padding, which must not be read as frames. fromHex skips the
        // spaces in the digits.
        QByteArray tag = id3(QByteArray::fromHex(extendedHeader) + names + QByteArray(50, '\0'));
        tag[3] = version;
        tag[5] = flags;
        writeFile(path, tag + testSound());
        EXPECT_EQ(SongTags::read(path).title, "Night") << description;
        EXPECT_EQ(SongTags::read(path).album, "First") << description;
    }
}

TEST_F(Tagged, TheNamesOfASongTellTheirCharacterSetTogether) {
    // Title and artist are in Big5, while the plain letters of the album fit any of the character
    // sets and so tell nothing.
    const auto big5 = id3(frame("TIT2", 0, "\xaf\x42\xb8\xd8") +
                          frame("TPE1", 0, "\xb3\xaf\xab\xb3\xa8\xb3") + frame("TALB", 0, "U87"));
    writeFile(path, big5 + testSound());
    const SongTags tags = SongTags::read(path);
    EXPECT_EQ(tags.title, textOf("浮誇"));
    EXPECT_EQ(tags.artist, textOf("陳奕迅"));
    EXPECT_EQ(tags.album, "U87");

    // The six bytes are valid both as three letters of UTF-8 and as three characters of GBK, so
    // being valid UTF-8 is not enough to be taken for it.
    writeFile(path, testSound() + apeTag("\xd1\xa6\xd6\xae\xc7\xab")); // in UTF-8 it is "Ѧ֮ǫ"
    EXPECT_EQ(SongTags::read(path).title, textOf("薛之谦"));
}

// Its first letters, "APETAGEX", stand where those of an old tag would.
TEST_F(Tagged, AnApeTagOfAnySizeIsNoOldTag) {
    const QByteArray title(53, 'a');
    // A header of 32 bytes, an item of 67 and a footer of 32 make 131. The last 128 bytes then
    // begin three bytes into the tag, right at the "TAG" of its first letters, where an ID3v1 tag
    // would have the same three.
    ASSERT_EQ(apeTag(title).size(), 128 + 3);
    writeFile(path, testSound() + apeTag(title));
    EXPECT_EQ(SongTags::read(path).title, QString::fromLatin1(title));
}

TEST_F(Tagged, FilesWithoutATitleAreCalledByTheirName) {
    using Record = ConcreteMediaItem;
    writeFile(path, testSound());
    // The number in front of the title is split off when the last argument asks for it or when an
    // ID is given, as the 5 below. With neither, the whole name "9_x" is the title.
    const auto named = Record::concreteMediaItemWithFilePath(path, {}, 0, true);
    EXPECT_EQ(named->title(), "x");
    EXPECT_EQ(named->persistentID(), 9);
    EXPECT_EQ(Record::concreteMediaItemWithFilePath(path, {}, 5)->title(), "x");
    EXPECT_EQ(Record::concreteMediaItemWithFilePath(path, {})->title(), "9_x");
    // A title in the tag goes before any name made from the path.
    writeSong(path, {"Song"});
    EXPECT_EQ(Record::concreteMediaItemWithFilePath(path, {}, 0, true)->title(), "Song");

    // A prefix counts if it is a whole number with a title behind the underscore: "12a_b", "12_"
    // and "4711" stay as they are. So does "0_abc", as 0 stands for no ID. The -1 is cut off but
    // gives no ID.
    const std::pair<const char *, std::pair<const char *, int>> names[] = {
        {"/a/4711_Hello World.mp3", {"Hello World", 4711}},
        {"-1_雨天.mp3", {"雨天", 0}}, // a download from elsewhere
        {"0_abc.mp3", {"0_abc", 0}},
        {"12a_b.mp3", {"12a_b", 0}},
        {"12_.mp3", {"12_", 0}},
        {"4711.mp3", {"4711", 0}}};
    for (const auto &[file, expected] : names) {
        const auto [title, id] = Record::titleAndPersistentIdFromFilePath(textOf(file));
        EXPECT_EQ(title, textOf(expected.first));
        EXPECT_EQ(id, expected.second);
    }
    // A file in the cache folder is known by its path, and the function used decides whether its
    // location is relative or absolute.
    const auto cached = home.path("Library/ORVAN/User/WebCache/7_y.mp3");
    writeFile(cached, testSound());
    EXPECT_EQ(Record::concreteMediaItemWithFilePath(cached, {})->locationType(),
              LocationType::CachedRelative);
    EXPECT_EQ(Record::concreteMediaItemOfAbsoulteUrlWithPath(cached)->locationType(),
              LocationType::CachedAbsolute);
    // For a file that does not exist there is no item at all.
    EXPECT_FALSE(Record::concreteMediaItemWithFilePath(home.path("none.mp3"), {}));
}

// What is expected of one song in a sheet. The start and the duration are in whole seconds, and a
// duration of 0 means that the end is unknown.
struct CueSong {
    const char *title;
    const char *performer;
    int seconds;
    int duration;
};

TEST_F(Tagged, CueSheetsAreReadInTheirCharacterSetAndNeverWritten) {
    // A broken byte in UTF-8 becomes U+FFFD and must not make the whole sheet count as another
    // character set. The others are told apart by their bytes alone, as the sheet names no
    // character set.
    const std::pair<QByteArray, const char *> cases[] = {
        {"\xb0\xae", "爱"},
        {"七里香\xff", "七里香\uFFFD"},
        {"D\xe9j\xe0 vu", "Déjà vu"},
        {"\xcf\xe5\xf1\xed\xff \xef\xf0\xee \xe4\xee\xeb\xe3\xf3\xfe \xe4\xee\xf0\xee\xe3\xf3 "
         "\xe4\xee\xec\xee\xe9",
         "Песня про долгую дорогу домой"},
    };
    for (const auto &[title, expected] : cases) {
        const QByteArray sheet =
            "FILE \"CDImage.wav\" WAVE\nTRACK 01 AUDIO\nTITLE \"" + title + "\"\nINDEX 01 00:00:00\n";
        writeFile(path, sheet);
        CueSheetParser parser;
        ASSERT_TRUE(parser.parse(path));
        EXPECT_EQ(parser.songs().value(0).title, textOf(expected));
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        // Compares the bytes, so a sheet that was saved again in UTF-8 would be noticed.
        EXPECT_EQ(file.readAll(), sheet);
    }
}

TEST_F(Tagged, CueSheetsListTheSongsOfAFile) {
    // In the first sheet INDEX 00 ends the song before it: 3 × 60 + 58 = 238, with the 40 frames
    // dropped, while the next begins at 240. In the second, an unquoted title ends at the space,
    // and tracks without a title get that of the album; 05:30:74 is 330, and 360 − 330 gives 30.
    // In the third, the track with the incomplete time is not listed, and an unclosed quote gives
    // an empty title. The last has a number too large and words without values, which give no
    // songs but no failure either.
    const std::pair<const char *, std::vector<CueSong>> cases[] = {
        {"PERFORMER A\nTITLE Album\nFILE \"x y.wav\" WAVE\r\n  TRACK 01 AUDIO\r\n    title \"One\"\n INDEX "
         "01 00:00:00\n"
         "TRACK 02 AUDIO\n TITLE \"Two\"\n INDEX 00 03:58:40\n INDEX 01 04:00:00",
         {{"One", "A", 0, 238}, {"Two", "A", 240, 0}}},
        {"TITLE My Song\nTRACK 1 AUDIO\nINDEX 01 05:30:74\nTRACK 2 AUDIO\nINDEX 01 06:00:00",
         {{"My", "", 330, 30}, {"My", "", 360, 0}}},
        {"TRACK 1 AUDIO\nTITLE \"a\"\nINDEX 01 5:30\nINDEX 01 00:01:00\nTRACK 2 AUDIO\nTITLE \"b\nINDEX 1 "
         "00:02:00",
         {{"", "", 2, 0}}},
        {"INDEX 01 99999999999:00:00\nINDEX\nFILE\nTITLE\n\"\nREM x\n", {}},
    };
    for (const auto &[sheet, expected] : cases) {
        writeFile(path, sheet);
        CueSheetParser parser;
        ASSERT_TRUE(parser.parse(path));
        // Must end the test on a mismatch, since the loop reads as many songs as are expected.
        ASSERT_EQ(static_cast<size_t>(parser.songs().size()), expected.size()) << sheet;
        for (size_t index = 0; index < expected.size(); ++index) {
            const CueSheetSong &song = parser.songs()[static_cast<qsizetype>(index)];
            EXPECT_EQ(song.title, textOf(expected[index].title));
            EXPECT_EQ(song.performer, textOf(expected[index].performer));
            EXPECT_EQ(song.seconds, expected[index].seconds);
            EXPECT_EQ(song.duration, expected[index].duration);
        }
    }
    EXPECT_FALSE(CueSheetParser().parse(path + u'x'));

    ASSERT_TRUE(QFile::remove(path));
    // Opening a pipe to read usually waits until somebody writes, so the parser must refuse it
    // rather than hang. The file is removed first because mkfifo does not replace one.
    ASSERT_EQ(mkfifo(QFile::encodeName(path).constData(), 0600), 0);
    EXPECT_FALSE(CueSheetParser().parse(path)) << "nobody writes into this pipe";
}

} // namespace
