/*
 * Decodes whole songs and stretches of them through SongReader and compares the samples, lengths
 * and results with what is known of the files. Lossless songs are held against the WAV they were
 * made from, lossy ones against their own decoding from the start, so that a jump must give the
 * same sound as playing up to that place. Other songs are built in memory, by joining, patching or
 * rewrapping test files, and written to a temporary file before they are opened. The helpers at
 * the top write the big-endian fields, CAF chunks and MP4 boxes for these.
 */
#include "SongReader.h"
#include "engine/core/EngineSettings.h"
#include "engine/parsers/Mp4Boxes.h"
#include "support/BitWriter.h"
#include "support/LosslessFiles.h"
#include "support/SoundComparison.h"
#include "support/TemporaryFile.h"
#include "support/TestAudio.h"

#include <bit>
#include <gtest/gtest.h>

using namespace engine;

namespace {

// Drops the low bits without rounding, so 0x123456 of 24 bits becomes 0x1234, while 16-bit samples
// are shifted by 0 and stay as they are. The lossless tests compare for equality, so the decoded
// sound has to be shortened in the same way.
std::vector<std::int16_t> upper16Bits(const WavSound &sound) {
    std::vector<std::int16_t> samples;
    for (const auto sample : sound.samples)
        samples.push_back(static_cast<std::int16_t>(sample >> (sound.bits - 16)));
    return samples;
}

// Writes the highest byte first: 0x10000 in 4 bytes gives 00 01 00 00. The count is lowered before
// the shift, which therefore runs from 8 * (bytes - 1) down to 0 and stays below 64 for up to 8
// bytes. Higher bits of a value that is too wide are cut off.
std::string number(std::uint64_t value, int bytes) {
    std::string text;
    while (bytes-- > 0)
        text += static_cast<char>(value >> 8 * bytes);
    return text;
}

// With the sound in packets of ALAC. The width of the samples has a number of its own.
std::vector<std::uint8_t> cafFile(const std::string &cookie, const std::vector<std::string> &packets,
                                  std::uint64_t frames, int widthNumber, int channels) {
    // The size of a CAF chunk counts its content alone, without the 12 bytes of type and size
    // before it.
    const auto chunk = [&](const char *type, const std::string &content) {
        return type + number(content.size(), 8) + content;
    };
    // The packet table starts with the number of packets and of valid frames. The last 8 zero
    // bytes say that no frames are to be dropped at the beginning or the end.
    std::string sizes = number(packets.size(), 8) + number(frames, 8) + number(0, 8);
    // In CAF the data chunk opens with a 4-byte edit count, before the first packet.
    std::string sound = number(0, 4);
    for (const std::string &packet : packets) {
        // Each size takes three groups of 7 bits, the highest first, with 0x80 set while another
        // follows. 49164 becomes 0x83 0x80 0x0c, that is 3 * 16384 + 0 * 128 + 12. number keeps
        // the lowest byte only, which cuts off bits that belong to the group before. Packets must
        // stay below 2 MiB, or the first group overflows.
        sizes += number(0x80 | packet.size() >> 14, 1) + number(0x80 | packet.size() >> 7, 1) +
                 number(packet.size() & 0x7f, 1);
        sound += packet;
    }
    // The rate is stored as the bits of a double. Bytes per packet are 0 because the packets
    // differ in size, which is why the packet table is needed, and each packet is declared to hold
    // 4096 frames.
    const std::string caf =
        "caff" + number(0x10000, 4) +
        chunk("desc", number(std::bit_cast<std::uint64_t>(44100.0), 8) + "alac" +
                          number(static_cast<std::uint64_t>(widthNumber), 4) + number(0, 4) +
                          number(4096, 4) + number(static_cast<std::uint64_t>(channels), 4) + number(0, 4)) +
        chunk("kuki", cookie) + chunk("pakt", sizes) + chunk("data", sound);
    return {caf.begin(), caf.end()};
}

// The boxes of an MP4 file as films have them: the chunks' places in 64 bits, and the decoder's boxes behind
// more fields and in a box of their own.
std::string filmBoxes(Bytes boxes) {
    // Unlike a CAF chunk, an MP4 box counts its own 8 bytes of size and type.
    const auto box = [](const std::string &type, const std::string &content) {
        return number(content.size() + 8, 4) + type + content;
    };
    std::string written;
    // Each turn takes the next box off the front, until none is left.
    while (const auto old = takeMp4Box(boxes)) {
        const std::string type(old->type.begin(), old->type.end());
        std::string content(old->content.begin(), old->content.end());
        if (type == "moov" || type == "trak" || type == "mdia" || type == "minf" || type == "stbl") {
            // Boxes that hold others are rebuilt from the inside out, so that their sizes include
            // what was added further down.
            written += box(type, filmBoxes(old->content));
        } else if (type == "stco") {
            // The first 8 bytes, version, flags and count, stay as they are. Each 4-byte place
            // then gets four zero bytes in front, which in big-endian order leaves its value
            // unchanged. The places are not moved, so they stay right only if the sound stands
            // before the boxes that grow here.
            std::string places = content.substr(0, 8);
            for (std::size_t at = 8; at < content.size(); at += 4)
                places += std::string(4, '\0') + content.substr(at, 4);
            written += box("co64", places);
        } else if (type == "stsd") {
            // An stsd box has 8 bytes of version, flags and count, then the entry with its own
            // size and type, so the entry's fields begin at 16. Byte 9 of them is the low byte of
            // their version. Version 1 announces 16 more bytes after the first 28, and the boxes
            // that followed these go into wave.
            constexpr std::size_t Version = 9, Fields = 28;
            const std::string entry = content.substr(16);
            std::string fields = entry.substr(0, Fields);
            fields[Version] = 1;
            written += box(type, content.substr(0, 8) +
                                     box(content.substr(12, 4),
                                         fields + std::string(16, '\0') + box("wave", entry.substr(Fields))));
        } else {
            written += box(type, content);
        }
    }
    return written;
}

} // namespace

// Each file is decoded in full and from several places, and has to give the upper 16 bits of its
// source exactly.
TEST(Song, losslessOnesGiveEverySampleFromAnyPlace) {
    const struct {
        const char *file, *source;
    } cases[] = {
        {"music-44100-stereo.wav", "music-44100-stereo.wav"},
        {"music-44100-24bit.wav", "music-44100-24bit.wav"},
        {"music-44100-mono.wav", "music-44100-mono.wav"},
        {"flac-0.flac", "music-44100-stereo.wav"},
        {"flac-5.flac", "music-44100-stereo.wav"},
        {"flac-8.flac", "music-44100-stereo.wav"},
        {"flac-24bit.flac", "music-44100-24bit.wav"},
        {"flac-hard.flac", "hard-44100-stereo.wav"},
        {"flac-mono.flac", "music-44100-mono.wav"},
        {"alac-16bit.m4a", "music-44100-stereo.wav"},
        {"alac-16bit.caf", "music-44100-stereo.wav"},
        {"alac-24bit.m4a", "music-44100-24bit.wav"},
        {"alac-hard.m4a", "hard-44100-stereo.wav"},
        {"alac-mono.m4a", "music-44100-mono.wav"},
        {"ape-c1.ape", "music-44100-stereo.wav"},
        {"ape-24bit.ape", "music-44100-24bit.wav"},
        {"ape-hard.ape", "hard-44100-stereo.wav"},
        {"ape-mono.ape", "music-44100-mono.wav"},
    };
    for (const auto &[file, sourceFile] : cases) {
        SCOPED_TRACE(file);
        const auto source = readWav(testAudioPath(sourceFile));
        const auto samples = upper16Bits(source);
        const auto total = static_cast<std::int64_t>(source.frames());
        SongReader song;
        ASSERT_EQ(song.open(testAudioPath(file)), RaKErrNone);
        EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime(total, source.sampleRate));
        const auto whole = song.decodeFrom(MediaTime::zero());
        EXPECT_EQ(whole.end, RaKErrEof);
        EXPECT_EQ(whole.channels, source.channels);
        EXPECT_TRUE(whole.samples == samples);
        // The second sample, a multiple of 4096, an uneven place in the middle and the very last
        // sample. From the last one, a single frame is left to hear.
        for (const auto first : {std::int64_t{1}, std::int64_t{4096}, total / 2 + 7, total - 1}) {
            SCOPED_TRACE(first);
            const auto sound = song.decodeFrom(samplesToTime(first, source.sampleRate), 1000);
            EXPECT_EQ(timeToSamples(sound.start, source.sampleRate), first);
            const auto expected =
                std::span(samples).subspan(static_cast<std::size_t>(first * source.channels));
            // The limit counts values, not frames, so 1000 are 500 frames of stereo. More may
            // come, because decodeFrom takes over whole buffers and drains the decoder; near the
            // end there are fewer.
            EXPECT_GE(sound.samples.size(), std::min<std::size_t>(expected.size(), 1000));
            EXPECT_TRUE(std::equal(sound.samples.begin(), sound.samples.end(), expected.begin()));
        }
        // The duration is the time just after the last sample, so there is no frame to seek to.
        std::int64_t frame = 0;
        EXPECT_EQ(song.proxy.Seek(song.proxy.MediaDuration(), frame), RaKErrEof);
    }
}

TEST(Song, othersAreMeasuredExactlyAndGoOnAnywhereAsIfNothingHappened) {
    // Samples are counted per channel, as frames times the length of a frame: 1152 for MP2 and for
    // MP3 at 44100 Hz, 576 for MP3 at the lower rates, 1024 for AAC. 232 * 1152 are 267264
    // samples, about 6.06 seconds.
    const struct {
        const char *file;
        std::int64_t samples;
        int sampleRate;
    } cases[] = {
        {"mp3-128-joint.mp3", 232 * 1152, 44100}, {"mp3-vbr-crc.mp3", 232 * 1152, 44100},
        {"mp3-64-mono.mp3", 231 * 1152, 44100},   {"mp3-56-mpeg2.mp3", 156 * 576, 22050},
        {"mp3-32-mpeg25.mp3", 79 * 576, 11025},   {"mp2-192.mp2", 230 * 1152, 44100},
        {"mp2-64-mono.mp2", 230 * 1152, 44100},   {"aac-lc-128.aac", 261 * 1024, 44100},
        {"aac-lc-crc.aac", 261 * 1024, 44100},    {"aac-lc-64-mono.aac", 261 * 1024, 44100},
        {"m4a-lc-160.m4a", 261 * 1024, 44100},
    };
    for (const auto &[file, samples, sampleRate] : cases) {
        SCOPED_TRACE(file);
        SongReader song;
        ASSERT_EQ(song.open(testAudioPath(file)), RaKErrNone);
        EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime(samples, sampleRate));
        // Lossy files have no source to match bit by bit, so the decoding from the start is the
        // measure for the jumps below.
        const auto whole = song.decodeFrom(MediaTime::zero());
        EXPECT_EQ(whole.sampleRate, sampleRate);
        EXPECT_EQ(std::ssize(whole.samples), samples * whole.channels);
        // These places mostly fall inside a frame: 267264 / 7 is 38180, which is 164 samples into
        // the 34th frame of 1152. The decoder must have been warmed up by then, and the samples
        // before the place cut off exactly.
        for (const auto first : {samples / 7, samples / 2, samples - 1000}) {
            SCOPED_TRACE(first);
            const auto sound = song.decodeFrom(samplesToTime(first, sampleRate));
            EXPECT_EQ(timeToSamples(sound.start, sampleRate), first);
            // The lengths are compared as well, so a jump must also end where the whole song does.
            EXPECT_TRUE(std::ranges::equal(
                sound.samples,
                std::span(whole.samples).subspan(static_cast<std::size_t>(first * whole.channels))));
        }
    }
}

TEST(Song, rebuiltTrebleIsThereAtOnceAfterAJump) {
    // The noise in it is never the same twice, but the rest is.
    for (const auto *file : {"aac-he-48.aac", "aac-hev2-32.aac", "m4a-he-64.m4a", "m4a-hev2-40.m4a"}) {
        SCOPED_TRACE(file);
        SongReader song;
        ASSERT_EQ(song.open(testAudioPath(file)), RaKErrNone);
        const auto whole = song.decodeFrom(MediaTime::zero());
        EXPECT_EQ(whole.sampleRate, 44100);
        EXPECT_EQ(whole.channels, 2);
        EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime(std::ssize(whole.samples) / 2, 44100));
        // Places in frames, while Length counts values of both channels and so covers 3000 frames.
        // The song has to be at least 173000 frames long for the last of them.
        for (const std::size_t first : {50'000, 90'000, 130'000, 170'000}) {
            SCOPED_TRACE(first);
            constexpr std::size_t Length = 6000;
            const auto sound =
                song.decodeFrom(samplesToTime(static_cast<std::int64_t>(first), 44100), Length);
            // Each channel is measured on its own, so that a good one cannot hide a bad one.
            for (const int channel : {0, 1}) {
                const auto expected =
                    channelOf(std::span(whole.samples).subspan(2 * first, Length), 2, channel);
                const auto actual = channelOf(std::span(sound.samples).first(Length), 2, channel);
                EXPECT_GT(compare(expected, actual, 0).signalToNoise, 15);
            }
        }
    }
}

TEST(Song, trebleThatIsRebuiltOnlyAfterSomeFramesIsStillThere) {
    const auto bytes = readFile(testAudioPath("aac-he-48.aac"));
    // Frames of silence, with the others' header and nothing to rebuild treble from.
    const auto silence = [&](int frames) {
        std::vector<std::uint8_t> frame(bytes.begin(), bytes.begin() + 7);
        constexpr std::uint8_t Length = 14;
        frame[3] &= 0xfc;
        frame[4] = Length >> 3;
        frame[5] = static_cast<std::uint8_t>(Length << 5 | (frame[5] & 0x1f));
        frame.insert(frame.end(), {0x20, 0, 0, 0, 0, 0, 0x0e});
        std::vector<std::uint8_t> all;
        for (int i = 0; i < frames; ++i)
            all.insert(all.end(), frame.begin(), frame.end());
        return all;
    };
    const auto decode = [](const std::vector<std::uint8_t> &song) {
        const TemporaryFile file("song.aac", song);
        // Declared after the file, so the reader is destroyed first and closes the song while the
        // file is still there.
        SongReader reader;
        EXPECT_EQ(reader.open(file.path()), RaKErrNone);
        return reader.decodeFrom(MediaTime::zero());
    };

    const auto expected = decode(bytes);
    auto late = silence(3);
    late.insert(late.end(), bytes.begin(), bytes.end());
    const auto sound = decode(late);
    ASSERT_EQ(sound.sampleRate, 44100);
    // Each silent frame lasts 2048 samples per channel at the doubled rate, so three of them add
    // 12288 values in stereo.
    EXPECT_NEAR(std::ssize(sound.samples) - std::ssize(expected.samples), 3 * 2048 * 2, 8);
    // One frame of both channels, 4096 values, is left out of the comparison, where the song's
    // beginning meets the silence.
    constexpr std::ptrdiff_t FadedOver = 2048 * 2;
    // Both are lined up at their ends, so the few values by which the lengths may differ do not
    // shift the comparison.
    EXPECT_TRUE(std::equal(expected.samples.begin() + FadedOver, expected.samples.end(),
                           sound.samples.end() - std::ssize(expected.samples) + FadedOver));

    // Without any such data the rate is the core's own.
    for (const int frames : {5, 40}) {
        // A frame then gives 1024 samples per channel instead of 2048: 10240 values for 5 frames,
        // 81920 for 40.
        const auto plain = decode(silence(frames));
        EXPECT_EQ(plain.sampleRate, 22050);
        EXPECT_EQ(std::ssize(plain.samples), frames * 1024 * 2);
    }
}

TEST(Song, aLongOneWithoutAnIndexIsNotReadThroughFirst) {
    // One that tells its length nowhere: the same frames again and again.
    constexpr int Times = 40;
    constexpr std::int64_t Frames = 231;
    const auto frames = readFile(testAudioPath("mp3-64-mono.mp3"));
    std::vector<std::uint8_t> bytes;
    for (int i = 0; i < Times; ++i)
        bytes.insert(bytes.end(), frames.begin(), frames.end());
    const TemporaryFile file("long.mp3", bytes);
    // 40 * 231 * 1152 are 10644480 samples, about 241 seconds.
    const auto length = samplesToTime(Times * Frames * 1152, 44100);

    SongReader song;
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    // Opening must not have counted the frames. The duration is an estimate at this point and may
    // be a second off, though it counts as sure.
    EXPECT_FALSE(song.proxy.IsFrameIndexDone());
    EXPECT_TRUE(song.proxy.IsDurationSure()); // its rate is the same everywhere
    EXPECT_NEAR(toMilliseconds(song.proxy.MediaDuration()), toMilliseconds(length), 1000);
    EXPECT_EQ(song.finishedIndexes, 0);

    // A jump lands in the same place before the frames are counted and after.
    const auto time = length * 3 / 4;
    const auto before = song.decodeFrom(time, 44100);
    // Now the frames are counted, and the duration has to be exact instead of near.
    song.finishIndex();
    EXPECT_EQ(song.finishedIndexes, 1);
    EXPECT_EQ(song.proxy.MediaDuration(), length);
    const auto after = song.decodeFrom(time, 44100);
    EXPECT_EQ(before.start, after.start);
    EXPECT_TRUE(before.samples == after.samples);
}

// Only the first of them is in the header of the first, and an even beginning says nothing of the rest.
TEST(Song, onesThatWereJoinedAreCountedThrough) {
    // The frames of one copy of each: 232 + 232 in the first case, 231 + 232 in the second.
    const struct {
        const char *first, *second;
        std::int64_t frames; // of both
    } cases[] = {{"mp3-vbr-crc.mp3", "mp3-vbr-crc.mp3", 464}, {"mp3-64-mono.mp3", "mp3-128-joint.mp3", 463}};
    for (const auto &[first, second, frames] : cases) {
        constexpr int Times = 8;
        std::vector<std::uint8_t> bytes;
        for (int part = 0; part < 2 * Times; ++part) {
            // Eight copies of the first file come before eight of the second, so the change in the
            // second case lies far behind the beginning.
            const auto next = readFile(testAudioPath(part < Times ? first : second));
            bytes.insert(bytes.end(), next.begin(), next.end());
        }
        const TemporaryFile file("joined.mp3", bytes);
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        // The length must be in doubt until finishIndex has counted the frames. Then it covers all
        // 16 parts: 8 * 464 * 1152 samples, about 97 seconds, in the first case.
        EXPECT_FALSE(song.proxy.IsDurationSure()) << second;
        song.finishIndex();
        EXPECT_TRUE(song.proxy.IsDurationSure()) << second;
        EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime(Times * frames * 1152, 44100)) << second;
    }
}

// Moves the packets of an MP4 file unchanged into a CAF file, together with their cookie. Any
// difference in sound must therefore come from the way the container is read.
TEST(Song, cafFilesMayHoldMoreThan16Bits) {
    const auto m4a = readFile(testAudioPath("alac-24bit.m4a"));
    const AlacFile packed(m4a);
    const auto source = readWav(testAudioPath("music-44100-24bit.wav"));
    std::vector<std::string> packets;
    for (const auto packet : packed.packets)
        packets.emplace_back(packet.begin(), packet.end());
    constexpr int From24Bits = 3;
    const auto caf =
        cafFile({packed.cookie.begin(), packed.cookie.end()}, packets, source.frames(), From24Bits, 2);
    const TemporaryFile file("24bit.caf", caf);
    SongReader song;
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    EXPECT_TRUE(song.decodeFrom(MediaTime::zero()).samples == upper16Bits(source));
}

TEST(Song, surroundSoundComesFromTheRightSides) {
    // Has to stay 4096, the number of frames per packet that cafFile writes into its description.
    constexpr std::uint32_t Length = 4096;
    enum Element { Single = 0, Pair = 1, LowFrequency = 3, End = 7 };
    using Levels = std::vector<std::uint32_t>;
    // Each channel holds one constant level, so the two values expected after mixing show which
    // channels went where. With 6 channels, the left is 640.6 from its front and 2047.5 from
    // centre and back, 2688.1 together; the right is 5148.7. The low frequencies have no share.
    // With 8 channels, the second pair alone is expected, unchanged.
    const struct {
        int channels;
        std::vector<std::pair<Element, Levels>> elements; // one packet of plain numbers, the centre first
        double left, right;
    } cases[] = {
        {6,
         {{Single, {1000}}, {Pair, {2000, 4000}}, {Pair, {8000, 16000}}, {LowFrequency, {30000}}},
         0.3203 * 2000 + 0.2275 * (1000 + 8000),
         0.3203 * 4000 + 0.2275 * (1000 + 16000)},
        {8,
         {{Single, {1000}},
          {Pair, {1, 2}},
          {Pair, {2000, 4000}},
          {Pair, {8000, 16000}},
          {LowFrequency, {30000}}},
         2000,
         4000},
    };
    for (const auto &[channels, elements, left, right] : cases) {
        SCOPED_TRACE(channels);
        BitWriter packet;
        for (const auto &[element, levels] : elements) {
            constexpr std::uint32_t IsUncompressed = 1;
            packet.write(element, 3);
            // The number 1 in 20 bits leaves the fields before the last bit at zero and sets just
            // that bit, which marks the samples as stored uncompressed.
            packet.write(IsUncompressed, 4 + 12 + 1 + 2 + 1);
            // The channels of an element take turns sample by sample: a pair writes left, right,
            // left, right.
            for (std::uint32_t i = 0; i < Length; ++i)
                for (const std::uint32_t level : levels)
                    packet.write(level, 16);
        }
        packet.write(End, 3);
        const std::string bytes(packet.bytes().begin(), packet.bytes().end());
        // The fields add up to 4 + 5 + 1 + 2 + 8 + 4 = 24 bytes, and only the channel count
        // changes between the cases. It has to agree with the count given to cafFile.
        const std::string cookie = number(Length, 4) + number(0x0010280a0e, 5) +
                                   number(static_cast<std::uint64_t>(channels), 1) + number(255, 2) +
                                   number(0, 8) + number(44100, 4);
        const TemporaryFile file("surround.caf", cafFile(cookie, {bytes}, Length, 1, channels));
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        const auto sound = song.decodeFrom(MediaTime::zero());
        EXPECT_EQ(sound.channels, 2);
        ASSERT_EQ(sound.samples.size(), 2 * Length);
        // The first frame, one from the middle and the last, which is 4095. The tolerance of 1
        // covers rounding in the mix.
        for (const std::size_t frame : {0U, 1500U, Length - 1}) {
            EXPECT_NEAR(sound.samples[2 * frame], left, 1);
            EXPECT_NEAR(sound.samples[2 * frame + 1], right, 1);
        }
    }
}

// Patches the tables so that one chunk holds all the samples. This works because the chunks of the
// original follow each other without gaps, and no box changes its size.
TEST(Song, mp4FilesMayHoldTheirSoundInOnePiece) {
    const std::string name = testAudioPath("m4a-lc-160.m4a");
    auto bytes = readFile(name);
    // The count of entries follows a box's name, version and flags; what stands behind them is left over.
    const auto entriesOf = [&](std::string_view box) { return std::ranges::search(bytes, box).begin() + 8; };
    // In stsz the size common to all samples comes before the count, hence 4 bytes further on.
    const auto sampleCount = entriesOf("stsz") + 4;
    // Four bytes, 0 0 0 1, make a big-endian count of one entry. The same is done for stsc below.
    std::fill_n(entriesOf("stco"), 3, std::uint8_t{0});
    *(entriesOf("stco") + 3) = 1;
    std::fill_n(entriesOf("stsc"), 3, std::uint8_t{0});
    *(entriesOf("stsc") + 3) = 1;
    // The first entry of stsc follows its 4-byte count and begins with the number of a chunk; the
    // samples per chunk come next, 8 bytes after the count. The total from stsz goes there.
    std::copy_n(sampleCount, 4, entriesOf("stsc") + 8);
    const TemporaryFile file("piece.m4a", bytes);
    SongReader song, original;
    ASSERT_EQ(original.open(name), RaKErrNone);
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    EXPECT_TRUE(song.decodeFrom(MediaTime::zero()).samples == original.decodeFrom(MediaTime::zero()).samples);
}

TEST(Song, mp4FilesMayBeWrittenAsFilms) {
    const auto bytes = readFile(testAudioPath("m4a-lc-160.m4a"));
    // The sound is copied as it is, and just the tables around it are rewritten, so both files
    // must decode to equal samples.
    const std::string film = filmBoxes(bytes);
    const TemporaryFile file("film.m4a", std::vector<std::uint8_t>(film.begin(), film.end()));
    SongReader song, original;
    ASSERT_EQ(original.open(testAudioPath("m4a-lc-160.m4a")), RaKErrNone);
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    EXPECT_TRUE(song.decodeFrom(MediaTime::zero()).samples == original.decodeFrom(MediaTime::zero()).samples);
}

// A mono part between two stereo ones has to come out in stereo, or it would add half as many
// values.
TEST(Song, oneChannelMayFollowTwo) {
    const auto music = readFile(testAudioPath("mp3-128-joint.mp3"));
    const auto speech = readFile(testAudioPath("mp3-64-mono.mp3"));
    auto bytes = music;
    bytes.insert(bytes.end(), speech.begin(), speech.end());
    bytes.insert(bytes.end(), music.begin(), music.end());
    const TemporaryFile file("broadcast.mp3", bytes);
    SongReader song;
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    const auto sound = song.decodeFrom(MediaTime::zero());
    EXPECT_EQ(sound.channels, 2);
    // 695 frames of 1152 samples make 800640 per channel, 1601280 values in all.
    EXPECT_EQ(std::ssize(sound.samples), (232 + 231 + 232) * 1152 * 2);
    song.finishIndex();
    EXPECT_EQ(song.proxy.MediaDuration(), samplesToTime((232 + 231 + 232) * 1152, 44100));
}

TEST(Song, mayConsistOfPartsOfDifferentKinds) {
    const std::vector<std::string> cases[] = {
        {"mp3-128-joint.mp3", "mp3-320-48000.mp3", "mp3-56-mpeg2.mp3", "mp3-128-joint.mp3"},
        {"aac-lc-128.aac", "aac-he-48.aac", "aac-lc-64-mono.aac", "aac-lc-128.aac"},
    };
    // An ID3 tag of 10 header bytes and 256 bytes of content. Its size holds 7 bits per byte, so
    // the last two bytes, 2 and 0, mean 2 * 128. One stands before each part, and the reader has
    // to get past it in the middle of the song too.
    const std::string tag = "ID3\x04" + number(0, 4) + number(2 << 8, 2) + std::string(256, '\xe2');
    for (const auto &parts : cases) {
        SCOPED_TRACE(parts.front());
        std::vector<std::uint8_t> bytes;
        MediaTime length{0};
        std::vector<std::int16_t> last;
        for (const auto &name : parts) {
            SongReader part;
            ASSERT_EQ(part.open(testAudioPath(name)), RaKErrNone);
            length += part.proxy.MediaDuration();
            // Overwritten by each part, so that the last one remains, decoded on its own.
            last = part.decodeFrom(MediaTime::zero()).samples;
            const auto content = readFile(testAudioPath(name));
            bytes.insert(bytes.end(), tag.begin(), tag.end());
            bytes.insert(bytes.end(), content.begin(), content.end());
        }
        const TemporaryFile file(parts.front(), bytes);
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        // A jump lands in the same place before the frames are counted and after.
        const auto inTheLastPart = length - std::chrono::seconds(4);
        // The last part lasts about 6 seconds in both cases, so 4 seconds before the end lies
        // about 2 seconds into it.
        const auto early = song.decodeFrom(inTheLastPart);
        song.finishIndex();
        EXPECT_NEAR(toMilliseconds(song.proxy.MediaDuration()), toMilliseconds(length), 1);
        const auto whole = song.decodeFrom(MediaTime::zero());
        // The parts have different rates, but the song comes out at 44100 Hz in stereo throughout.
        // Its number of frames at that rate must therefore match the sum of the parts' times.
        EXPECT_NEAR(toMilliseconds(samplesToTime(std::ssize(whole.samples) / 2, 44100)),
                    toMilliseconds(length), 2);
        for (const auto &sound : {early, song.decodeFrom(inTheLastPart)}) {
            // 4 seconds are 352800 values. One frame more or less is allowed for rounding.
            EXPECT_NEAR(std::ssize(sound.samples), 4 * 44100 * 2, 2);
            // Compared backwards from the common end, since the starts may differ by that frame.
            // The match with the last part alone shows that the parts before it leave no trace in
            // the sound.
            EXPECT_TRUE(std::equal(sound.samples.rbegin(), sound.samples.rend(), whole.samples.rbegin()));
            EXPECT_TRUE(std::equal(sound.samples.rbegin(), sound.samples.rend(), last.rbegin()));
        }
    }
}

// A beginning in mono or at half the rate must not bring the music after it down to its own
// format.
TEST(Song, afterAPlainBeginningTheRestIsHeardAsItIs) {
    const auto music = readFile(testAudioPath("mp3-128-joint.mp3"));
    SongReader original;
    ASSERT_EQ(original.open(testAudioPath("mp3-128-joint.mp3")), RaKErrNone);
    const auto expected = original.decodeFrom(MediaTime::zero()).samples;
    for (const auto *beginning : {"mp3-64-mono.mp3", "mp3-56-mpeg2.mp3"}) {
        SCOPED_TRACE(beginning);
        auto bytes = readFile(testAudioPath(beginning));
        for (int i = 0; i < 3; ++i)
            bytes.insert(bytes.end(), music.begin(), music.end());
        const TemporaryFile file("broadcast.mp3", bytes);
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        const auto sound = song.decodeFrom(MediaTime::zero()).samples;
        // The first three frames of the last copy, 6912 values, are left out, since other music
        // went before them here and none in the original.
        constexpr std::ptrdiff_t FirstFrames = 3 * 1152 * 2;
        // Three copies at full rate and in stereo, and the beginning on top of them.
        ASSERT_GT(sound.size(), 3 * expected.size());
        // Runs backwards over the last copy and stops before its first frames.
        EXPECT_TRUE(std::equal(expected.rbegin(), expected.rend() - FirstFrames, sound.rbegin()));
    }
}

TEST(Song, damageCostsNoMoreThanItself) {
    // In the middle of the file 3000 bytes are wrong; the end is as it was.
    constexpr std::ptrdiff_t Unharmed = 80000;
    for (const auto *name : {"flac-5.flac", "alac-16bit.m4a", "alac-16bit.caf", "mp3-128-joint.mp3",
                             "aac-lc-128.aac", "ape-c1.ape"}) {
        SCOPED_TRACE(name);
        auto bytes = readFile(testAudioPath(name));
        SongReader good;
        ASSERT_EQ(good.open(testAudioPath(name)), RaKErrNone);
        std::fill_n(bytes.begin() + std::ssize(bytes) / 2, 3000, std::uint8_t{0x55});
        const TemporaryFile file(name, bytes);
        SongReader damaged;
        ASSERT_EQ(damaged.open(file.path()), RaKErrNone);
        const auto expected = good.decodeFrom(MediaTime::zero());
        const auto sound = damaged.decodeFrom(MediaTime::zero());
        // Damaged frames must be passed over until the real end, instead of ending the song with
        // an error.
        EXPECT_EQ(sound.end, RaKErrEof);
        // Lined up at the end, because the damage may cost samples and so change the length before
        // it.
        EXPECT_TRUE(std::equal(expected.samples.end() - Unharmed, expected.samples.end(),
                               sound.samples.end() - Unharmed));
    }
}

TEST(Song, aFlacFileThatDoesNotKnowItsLengthIsMeasured) {
    // Past the signature, the header of the first block and 13 bytes of that block. The total is
    // 36 bits wide: the low half of this byte and the four bytes after it.
    constexpr std::size_t TotalSamples = 4 + 4 + 13;
    // 0 is how FLAC marks an unknown total. With 0x0f in each byte the total becomes more than 64
    // billion samples, some 17 days at 44100 Hz, which the length of the file cannot bear out.
    constexpr std::uint8_t Unknown = 0, Damaged = 0x0f;
    for (const std::uint8_t length : {Unknown, Damaged}) {
        auto bytes = readFile(testAudioPath("flac-8.flac"));
        // The high half belongs to the width of the samples and has to be kept.
        bytes[TotalSamples] = static_cast<std::uint8_t>((bytes[TotalSamples] & 0xf0) | length);
        std::fill_n(bytes.begin() + TotalSamples + 1, 4, length);
        const TemporaryFile file("stream.flac", bytes);
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        EXPECT_EQ(toMilliseconds(song.proxy.MediaDuration()), 6000);
    }
}

TEST(Song, theLastFrameOfAnApeFileIsNoLongerThanTheOthers) {
    constexpr std::size_t BlocksOfLastFrame = 52 + 8;
    auto bytes = readFile(testAudioPath("ape-c1.ape"));
    // The count is little-endian, so its fourth byte is the highest: 0x7f there claims more than
    // two billion blocks for the last frame.
    bytes[BlocksOfLastFrame + 3] = 0x7f;
    const TemporaryFile file("long.ape", bytes);
    SongReader song, original;
    ASSERT_EQ(original.open(testAudioPath("ape-c1.ape")), RaKErrNone);
    ASSERT_EQ(song.open(file.path()), RaKErrNone);
    EXPECT_LT(toMilliseconds(song.proxy.MediaDuration()), 7000);
    const auto expected = original.decodeFrom(MediaTime::zero()).samples;
    const auto sound = song.decodeFrom(MediaTime::zero()).samples;
    // The sound may be shorter than the original but not longer, and as far as it goes it must be
    // the same.
    EXPECT_LE(sound.size(), expected.size());
    EXPECT_TRUE(std::equal(sound.begin(), sound.end(), expected.begin()));
}

TEST(Song, flacOfMoreBitsOrChannelsIsNotCalledDamaged) {
    // This byte holds the end of the sample rate, three bits for the channels and the top bit of
    // the sample width. Both numbers are stored less one.
    constexpr std::size_t ChannelsAndWidth = 4 + 4 + 12;
    constexpr std::uint8_t EightChannels = 0x0e, ThirtyTwoBits = 0x01;
    for (const std::uint8_t more : {EightChannels, ThirtyTwoBits}) {
        auto bytes = readFile(testAudioPath("flac-8.flac"));
        // Setting 0x0e turns the channels into 7, meaning 8. Setting 0x01 adds 16 to the width, so
        // 15, meaning 16 bits, becomes 31, meaning 32.
        bytes[ChannelsAndWidth] |= more;
        const TemporaryFile file("wide.flac", bytes);
        SongReader song;
        // The answer must be that the format is not supported, rather than an error that speaks of
        // a broken file.
        EXPECT_EQ(song.open(file.path()), RaKErrNotSupported);
    }
}
