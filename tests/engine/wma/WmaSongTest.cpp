#include "../SongReader.h"
#include "engine/core/EngineSettings.h"
#include "support/PlayerEvents.h"
#include "support/Speaker.h"
#include "support/TemporaryFile.h"
#include "support/wma/AsfFile.h"
#include "support/wma/WmaEncoder.h"
#include "support/wma/WmaProEncoder.h"

#include <gmock/gmock.h>

using namespace engine;
using namespace std::literals;
using namespace wmatest;
using enum RaPlayerEventCode;

namespace {

using Bytes = std::vector<std::uint8_t>;

class WmaSong : public testing::Test {
protected:
    WmaSong() { WmaTablesPath.set(tables.path()); }
    ~WmaSong() override { WmaTablesPath.set({}); }

    static Bytes bytesOf(const std::string &text) { return {text.begin(), text.end()}; }
    static RaResult open(const Bytes &bytes, SongReader &song) {
        return song.open(TemporaryFile("song.wma", bytes).path());
    }

    const TemporaryFile tables{"tables.txt", bytesOf(Tables::get().text())};
    std::uint32_t sources = 0;
    Speaker speaker;
    PlayerEvents events;
    Ref<IRaMediaPlayer> player = CreateMediaPlayer(events, speaker.factory());
};

} // namespace

TEST_F(WmaSong, isHeardAsItsSourceAndGoesOnAnywhere) {
    constexpr int Samples = 65536;
    const Sound mono = music(1, Samples, 0.05), stereo = music(2, Samples, 0.05), six = music(6, Samples);
    const struct {
        const Sound &source;
        Stream stream;
        AsfSettings container;
        RaFormatId format;
    } cases[] = {
        {mono, WmaEncoder::encode(mono, {1, 44100, 192'000, Huffman}), {4}, RaFormatId::Wma},
        {stereo, WmaEncoder::encode(stereo, {1, 44100, 384'000, Usual}), {}, RaFormatId::Wma},
        {mono,
         WmaEncoder::encode(mono, {2, 44100, 192'000, Huffman | VariableBlocks}),
         {.packetsTellLength = true},
         RaFormatId::Wma},
        {mono, WmaEncoder::encode(mono, {2, 8000, 30'720, Lsp | Reservoir}), {2}, RaFormatId::WmaFloat},
        {stereo,
         WmaEncoder::encode(stereo, {2, 44100, 384'000, Usual, 1.1}),
         {.isVariableBitRate = true},
         RaFormatId::WmaFloat},
        {stereo, WmaEncoder::encode(stereo, {2, 44100, 384'000}), {3, true}, RaFormatId::Wma},
        {mono, WmaProEncoder::encode(mono, {.step = 40, .hasSmallPackets = true}), {}, RaFormatId::WmaPro},
        {stereo, WmaProEncoder::encode(stereo, {.step = 40}), {2, true}, RaFormatId::WmaPro},
        {six, WmaProEncoder::encode(six, {.channelMask = 0x3f}), {}, RaFormatId::WmaPro},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        const int rate = row.stream.record.sampleRate, channels = std::min(row.stream.record.channels, 2);
        const TemporaryFile file("song.wma", AsfFile::of(row.stream, row.container));
        speaker.forget();
        player->SetDataSourceSync(file.path(), ++sources);
        EXPECT_EQ(player->Duration(), Samples * 1000 / rate);
        ASSERT_EQ(player->Play(), RaKErrNone);
        events.waitFor(PlayCompleted);
        const auto heard = speaker.heard();
        EXPECT_EQ(speaker.format(), (AudioFormat{rate, 2}));
        ASSERT_EQ(std::ssize(heard), Samples * 2);
        for (int channel = 0; channel < channels; ++channel)
            EXPECT_GT(compare(row.source[channel], channelOf(heard, 2, channel), 0).signalToNoise, 18);

        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        EXPECT_EQ(song.proxy.MediaInfo().streams[0].iFourCC, row.format);
        for (int first = 1; first < Samples - 100; first += 5003) {
            const auto sound = song.decodeFrom(samplesToTime(first, rate));
            EXPECT_EQ(timeToSamples(sound.start, rate), first);
            EXPECT_TRUE(std::ranges::equal(Speaker::stereo(sound.samples, channels),
                                           std::span(heard).subspan(first * 2)))
                << first;
        }
        EXPECT_EQ(song.decodeFrom(song.proxy.MediaDuration()).samples.size(), 0u);
    }
}

TEST_F(WmaSong, seeksWhileItPlays) {
    const auto source = music(2, 131072);
    for (const auto &stream : {WmaEncoder::encode(source, {}), WmaProEncoder::encode(source, {})}) {
        const TemporaryFile file("song.wma", AsfFile::of(stream));
        SongReader song;
        ASSERT_EQ(song.open(file.path()), RaKErrNone);
        const auto whole = song.decodeFrom(0s).samples;
        speaker.forget();
        speaker.limit = 0;
        player->SetDataSourceSync(file.path(), ++sources);
        ASSERT_EQ(player->Play(), RaKErrNone);
        player->SetPosition(1500);
        speaker.limit = SIZE_MAX;
        events.waitFor(PlayCompleted);
        const auto expected = std::span(whole).subspan(2 * 66150);
        const auto heard = speaker.heard();
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_LE(heard.size(), expected.size() + Speaker::Fade);
        EXPECT_TRUE(std::ranges::equal(std::span(heard).last(expected.size()), expected));
    }
}

TEST_F(WmaSong, isRefusedWithoutGoodTables) {
    const TemporaryFile cutShort("tables.txt", bytesOf(Tables::get().text().substr(0, 50'000)));
    for (const auto &path : {"/nowhere"s, cutShort.path()}) {
        for (const auto *name : {"wma-2.wma", "wma-pro.wma"}) {
            WmaTablesPath.set(path);
            player->SetDataSource(samplePath(name), ++sources);
            EXPECT_EQ(events.waitFor(PlayException).first, static_cast<int>(RaKErrNoCodeTables));
        }
    }
    EXPECT_THAT(speaker.heard(), testing::IsEmpty());
}

// The tests' encoders made them. The fuzzers begin with them, and would not get far if the tests' tables had
// changed since they were made.
TEST_F(WmaSong, theSamplesFitTheTables) {
    for (const auto *name : {"wma-1.wma", "wma-2.wma", "wma-pro.wma"}) {
        SongReader song;
        ASSERT_EQ(song.open(samplePath(name)), RaKErrNone);
        const auto samples = song.decodeFrom(0s).samples;
        ASSERT_EQ(samples.size(), 2 * 16384u) << name;
        EXPECT_GT(compare(music(1, 16384)[0], channelOf(samples, 2, 0), 0).signalToNoise, 5) << name;
    }
}

TEST_F(WmaSong, aLongOneIsIndexedInTheBackground) {
    auto stream = WmaEncoder::encode(music(1, 8192), {.flags = Huffman});
    const auto frames = stream.payloads;
    for (; stream.samples < 60 * 44100; stream.samples += 8192)
        stream.payloads.insert(stream.payloads.end(), frames.begin(), frames.end());
    const auto bytes = AsfFile::of(stream);
    SongReader hurried;
    ASSERT_EQ(open(bytes, hurried), RaKErrNone);
    EXPECT_FALSE(hurried.proxy.IsFrameIndexDone());
    const auto before = hurried.decodeFrom(45s);
    EXPECT_EQ(std::ssize(before.samples), stream.samples - 45 * 44100);

    SongReader patient;
    ASSERT_EQ(open(bytes, patient), RaKErrNone);
    patient.finishIndex();
    EXPECT_EQ(patient.finishedIndexes, 1);
    EXPECT_TRUE(patient.decodeFrom(45s).samples == before.samples);
}

TEST_F(WmaSong, damageCostsLittleMoreThanItself) {
    const auto source = music(2, 131072);
    for (const auto &stream : {WmaEncoder::encode(source, {}), WmaProEncoder::encode(source, {})}) {
        auto bytes = AsfFile::of(stream);
        SongReader good;
        ASSERT_EQ(open(bytes, good), RaKErrNone);
        const auto whole = good.decodeFrom(0s).samples;
        std::fill_n(bytes.begin() + std::ssize(bytes) / 2, stream.record.blockAlign + 200, 0x55);
        SongReader damaged;
        ASSERT_EQ(open(bytes, damaged), RaKErrNone);
        const auto sound = damaged.decodeFrom(0s);
        EXPECT_EQ(sound.end, RaKErrEof);
        EXPECT_GT(sound.samples.size(), whole.size() * 3 / 4);
        EXPECT_TRUE(std::ranges::equal(std::span(sound.samples).last(80000), std::span(whole).last(80000)));
    }
}

TEST_F(WmaSong, aProStreamOfNothingButDamageFails) {
    auto stream = WmaProEncoder::encode(music(1, 65536), {.hasSmallPackets = true});
    stream.record.blockAlign += 1;
    SongReader song;
    ASSERT_EQ(open(AsfFile::of(stream), song), RaKErrNone);
    EXPECT_EQ(song.decodeFrom(0s).end, RaKErrDecodingFailed);
}

TEST_F(WmaSong, aBadHeaderIsRefusedWithItsCode) {
    const auto good = readFile(samplePath("wma-2.wma"));
    const std::size_t dataObject = good[16] | good[17] << 8;
    constexpr std::size_t Stream = 134;
    const struct {
        std::size_t at;
        std::uint8_t value;
        RaResult result;
    } cases[] = {
        {19, 4, RaKErrArgument},                 // a header of more than 64 MiB,
        {18, 1, RaKErrNoData},                   // or longer than the file
        {dataObject, 0, RaKErrArgument},         // no data behind it
        {Stream + 78, 0x63, RaKErrNotSupported}, // another codec
        {Stream + 73, 0x80, RaKErrNotSupported}, // encrypted
        {Stream + 80, 0, RaKErrNotSupported},    // no channels
    };
    for (const auto &row : cases) {
        auto bytes = good;
        bytes[row.at] = row.value;
        SongReader song;
        EXPECT_EQ(open(bytes, song), row.result) << row.at;
    }
}
