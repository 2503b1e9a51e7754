#include "engine/readers/PcmSource.h"
#include "support/PlayerEvents.h"
#include "support/Speaker.h"
#include "support/TemporaryFile.h"
#include "support/TestAudio.h"

#include <gmock/gmock.h>

using engine::PcmSource;
using enum RaPlayerEventCode;

namespace {

using Samples = std::vector<std::int16_t>;

struct Bytes : std::vector<std::uint8_t> {
    Bytes &text(std::string_view letters) {
        insert(end(), letters.begin(), letters.end());
        return *this;
    }
    // Writes the lowest width bytes of the value, highest first unless told otherwise: 0x1234 in 2
    // bytes is 12 34, or 34 12 with lowestFirst. A negative argument arrives as its two's
    // complement, so -1 fills the field with ff.
    Bytes &number(std::uint64_t value, int width, bool lowestFirst = false) {
        for (int i = 0; i < width; ++i)
            push_back(static_cast<std::uint8_t>(value >> 8 * (lowestFirst ? i : width - 1 - i)));
        return *this;
    }
    // The width of the size also tells the container: AIFF uses 4 bytes and pads odd content with
    // a zero that the size doesn't count, CAF uses 8 and has no padding.
    Bytes &chunk(std::string_view name, int sizeWidth, const Bytes &content) {
        text(name).number(content.size(), sizeWidth).insert(end(), content.begin(), content.end());
        return number(0, sizeWidth == 4 ? content.size() % 2 : 0);
    }
};

// Describes how the samples are stored and writes them that way. The defaults are 16-bit
// big-endian stereo at 44100 Hz, so a test names just what differs.
struct Coding {
    int width = 2;
    bool isFloat = false;
    bool lowestFirst = false;
    int channels = 2;
    int rate = 44100;

    // Integers are moved to the top of 32 bits and then down to their width: 0x1234 becomes 0x12
    // in one byte and 0x123400 in three. Floats are divided by 32768. A float whose width isn't 4
    // is written as a double, so its width has to be 8.
    Bytes &append(const Samples &samples, Bytes &bytes) const {
        for (const std::int64_t sample : samples) {
            bytes.number(!isFloat     ? sample * 65536 >> (32 - 8 * width)
                         : width == 4 ? std::bit_cast<std::uint32_t>(sample / 32768.f)
                                      : std::bit_cast<std::uint64_t>(sample / 32768.),
                         width, lowestFirst);
        }
        return bytes;
    }
    // The sound stands before its description, behind a chunk of odd length.
    Bytes aiff(const Samples &samples, std::string_view name = {}) const {
        // AIFF stores the rate as an 80-bit float: a 16-bit exponent with a bias of 16383, then a
        // 64-bit mantissa whose top bit is set. 44100 needs 16 bits, so the exponent is 16382 + 16
        // = 16398 and the mantissa is 44100 shifted left by 48. The rate must not be 0, as the
        // shift would then be 64.
        const int bits = std::bit_width<unsigned>(rate);
        Bytes common, sound;
        common.number(channels, 2).number(samples.size() / channels, 4).number(8 * width, 2);
        common.number(16382 + bits, 2).number(std::uint64_t(rate) << (64 - bits), 8).text(name);
        // The sound chunk begins with an offset of 3 and a block size of 0. The offset covers the
        // three letters of "gap", which a reader has to skip to find the first sample.
        append(samples, sound.number(3, 4).number(0, 4).text("gap"));
        return Bytes().chunk("FORM", 4,
                             Bytes()
                                 .text(name.empty() ? "AIFF" : "AIFC")
                                 .chunk("NAME", 4, Bytes().text("odd"))
                                 .chunk("SSND", 4, sound)
                                 .chunk("COMM", 4, common));
    }
    // As it is recorded: the sound goes on to the end of the file.
    Bytes caf(const Samples &samples) const {
        Bytes description, file;
        // In the flags of lpcm, bit 0 stands for floats and bit 1 for the lowest byte first.
        description.number(std::bit_cast<std::uint64_t>(double(rate)), 8)
            .text("lpcm")
            .number(isFloat | lowestFirst << 1, 4);
        // Bytes per packet, frames per packet, channels and bits per sample. Uncompressed sound
        // has one frame in each packet.
        description.number(width * channels, 4).number(1, 4).number(channels, 4).number(8 * width, 4);
        // 1 << 16 in four bytes is version 1 followed by empty flags. A data size of -1 means that
        // the size is unknown, and the 4 zero bytes after it are the edit count, which comes
        // before the samples.
        file.text("caff")
            .number(1 << 16, 4)
            .chunk("desc", 8, description)
            .text("data")
            .number(-1, 8)
            .number(0, 4);
        return append(samples, file);
    }
};

// Hands its sound over in pieces of its own, doesn't quite know how long it is, and may fail once.
struct LibraryItem final : PcmSource {
    LibraryItem(const Samples &all, std::atomic<RaResult> &failure) : all_(all), failure_(failure) {}

    // Announces 30'000 frames too few, about 0.7 seconds, so a player that trusted the number
    // would cut the song off.
    Format format() const override { return {44100, 2, std::ssize(all_) / 2 - 30'000}; }
    std::int64_t read(std::span<std::int16_t> samples) override {
        constexpr std::int64_t FailsAt = 2 * 240'000; // beyond what is read ahead before the song begins
        // next_ counts samples, two to a frame, so this lies about 5.4 seconds into the song. The
        // exchange clears the failure, and the next read carries on from the same place.
        if (next_ > FailsAt && failure_ != RaKErrNone)
            return static_cast<std::int64_t>(failure_.exchange(RaKErrNone));
        // 3002 samples are 1501 frames, an odd piece that is still made of whole stereo frames.
        const auto count = std::min({std::ssize(samples), std::ssize(all_) - next_, std::int64_t{3002}});
        std::copy_n(all_.begin() + next_, count, samples.begin());
        next_ += count;
        return count / 2;
    }
    bool seek(std::int64_t frame) override {
        next_ = std::min(2 * frame, std::ssize(all_));
        return true;
    }

private:
    // Both belong to the fixture, which has to outlive the item.
    const Samples &all_;
    std::atomic<RaResult> &failure_;
    std::int64_t next_ = 0;
};

class SystemReader : public testing::Test {
protected:
    SystemReader() {
        engine::MediaLibrarySources.set([this](const std::string &address) {
            return address == "library://1" ? std::make_unique<LibraryItem>(song, failure) : nullptr;
        });
    }
    // The registered function holds this, so it must not stay behind in the global once the
    // fixture is gone.
    ~SystemReader() override { engine::MediaLibrarySources.set({}); }

    // Plays from the given millisecond to the end and returns the sound as stereo samples. The
    // position is set before Play(), so nothing from the beginning gets into the result.
    Samples hear(const std::string &address, std::int64_t from = 0) {
        speaker.forget();
        player->SetDataSourceSync(address, ++sources);
        if (from > 0)
            player->SetPosition(from);
        EXPECT_EQ(player->Play(), RaKErrNone);
        events.waitFor(PlayCompleted);
        return speaker.heard();
    }
    Samples songFrom(int milliseconds) const {
        // Doubled last, so that the cut falls between two frames: 2510 ms are 110'691 frames, or
        // 221'382 samples.
        return {song.begin() + milliseconds * 441 / 10 * 2, song.end()};
    }
    RaResult refusal(const std::string &address) {
        player->SetDataSource(address, ++sources);
        return static_cast<RaResult>(events.waitFor(PlayException).first);
    }

    // The order of the members counts: song is built from wav, and the player comes last so that
    // it is destroyed before the events, the speaker and the song that it uses.
    const WavSound wav = readWav(testAudioPath("music-44100-stereo.wav"));
    const Samples song{wav.samples.begin(), wav.samples.end()};
    std::atomic<RaResult> failure = RaKErrNone;
    std::uint32_t sources = 0;
    Speaker speaker;
    PlayerEvents events;
    Ref<IRaMediaPlayer> player = CreateMediaPlayer(events, speaker.factory());
};

} // namespace

TEST_F(SystemReader, playsUncompressedAiffAndCaf) {
    // Samples that fit into 8 bits too.
    Samples samples(song.begin(), song.begin() + 50'002);
    // Clears the lower byte, so that 0x1234 becomes 0x1200. One byte can then hold the sample
    // without loss, and the same samples do for the comparison in each coding.
    for (auto &sample : samples)
        sample &= ~0xff;
    const struct {
        Coding coding;
        const char *name; // of the coding in an AIFF-C file
    } cases[] = {
        {{}, ""},
        {{.width = 1, .channels = 1, .rate = 8000}, ""},
        {{.width = 3}, "NONE"},
        {{.width = 4, .rate = 22050}, "twos"},
        {{.lowestFirst = true}, "sowt"},
        {{.width = 4, .isFloat = true}, "fl32"},
        {{.width = 8, .isFloat = true}, "fl64"},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        for (const auto &bytes : {row.coding.aiff(samples, row.name), row.coding.caf(samples)}) {
            // The temporary file exists until the end of the whole expression, and so for as long
            // as hear() plays it.
            EXPECT_TRUE(hear(TemporaryFile("song.snd", bytes).path()) ==
                        Speaker::stereo(samples, row.coding.channels));
            // The rate of the file is kept, but mono comes out as stereo.
            EXPECT_EQ(speaker.format(), (AudioFormat{row.coding.rate, 2}));
        }
    }
}

TEST_F(SystemReader, seeksToTheSampleAndLowersAHighRate) {
    const TemporaryFile file("song.aiff", Coding().aiff(song));
    player->SetDataSourceSync(file.path(), ++sources);
    EXPECT_EQ(player->Duration(), 6000);
    EXPECT_TRUE(hear(file.path(), 2510) == songFrom(2510));

    const auto heard = hear(TemporaryFile("song.caf", Coding{.rate = 88200}.caf(song)).path());
    EXPECT_EQ(speaker.format(), (AudioFormat{44100, 2}));
    // Half the rate leaves half the samples. The few samples of tolerance leave room for rounding
    // at the ends.
    EXPECT_NEAR(heard.size(), song.size() / 2, 8);
}

TEST_F(SystemReader, leavesAllElseToTheOwnParsers) {
    // ALAC is lossless, so even this compressed song can be compared sample by sample.
    EXPECT_TRUE(hear(testAudioPath("alac-16bit.caf")) == song);
    const Samples samples(song.begin(), song.begin() + 6000);
    // A compressed coding, six channels in either container, and a file without a single frame.
    for (const auto &bytes : {Coding().aiff(samples, "ima4"), Coding{.channels = 6}.aiff(samples),
                              Coding{.channels = 6}.caf(samples), Coding().aiff({})})
        EXPECT_EQ(refusal(TemporaryFile("song.snd", bytes).path()), RaKErrNotSupported);
    // The content is the same AIFF that plays under another name, but with the ending .wav it is
    // refused.
    EXPECT_EQ(refusal(TemporaryFile("song.wav", Coding().aiff(samples)).path()), RaKErrNotSupported);
}

TEST_F(SystemReader, playsAnItemOfTheMediaLibraryToItsTrueEnd) {
    // Equal to the whole song, including the 30'000 frames that the item's format leaves out.
    EXPECT_TRUE(hear("library://1") == song);
    EXPECT_TRUE(hear("library://1", 1500) == songFrom(1500));
    // The registered function returns nullptr for this address.
    EXPECT_EQ(refusal("library://2"), RaKErrAccessFailed);
}

TEST_F(SystemReader, anItemThatFailsWarnsAndWaits) {
    for (const auto error : {RaKErrSourceInterrupted, RaKErrAccessFailed}) {
        failure = error;
        speaker.forget();
        // The speaker stops taking sound at about 200'000 frames, before the 240'000 after which a
        // read fails. The failure is thus met while reading ahead, with sound still waiting to be
        // played.
        speaker.limit = 2 * 200'000;
        player->SetDataSourceSync("library://1", ++sources);
        ASSERT_EQ(player->Play(), RaKErrNone);
        EXPECT_EQ(events.waitFor(SourceWarning).first, error == RaKErrAccessFailed ? 0 : -50);
        EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Paused);

        // A seek starts the reading anew.
        player->SetPosition(4000);
        // Lifted before Resume(), or the speaker would take nothing more and the song would not
        // complete.
        speaker.limit = SIZE_MAX;
        player->Resume();
        events.waitFor(PlayCompleted);
        const auto expected = songFrom(4000), heard = speaker.heard();
        // The speaker also holds what it took before the pause, so just the tail is compared. The
        // size comes first, because last() must not be asked for more than there is.
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_TRUE(std::ranges::equal(std::span(heard).last(expected.size()), expected));
    }
}
