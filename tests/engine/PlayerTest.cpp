#include "PlayerEvents.h"
#include "Speaker.h"
#include "support/TestAudio.h"

#include <algorithm>
#include <gmock/gmock.h>

using testing::ElementsAre;
using enum RaPlayerEventCode;

namespace {

class Player : public testing::Test {
protected:
    void open(const std::string &name) {
        player->SetDataSource(testAudioPath(name));
        ASSERT_EQ(events.waitFor(PrepareFinished).code, PrepareFinished);
    }
    // From a frame on, at most so many.
    std::vector<std::int16_t> cut(std::int64_t first, std::int64_t count = INT32_MAX) const {
        const std::span<const std::int32_t> samples(song.samples);
        const auto from = static_cast<std::size_t>(first * song.channels);
        const auto length = std::min(static_cast<std::size_t>(count * song.channels), samples.size() - from);
        const auto part = samples.subspan(from, length);
        return {part.begin(), part.end()};
    }

    const std::string music = "music-44100-stereo.wav";
    const WavSound song = readWav(testAudioPath(music));
    Speaker speaker;
    PlayerEvents events;
    Ref<IRaMediaPlayer> player = CreateMediaPlayer(events, speaker.factory());
};

} // namespace

TEST_F(Player, playsASongToItsLastSampleAndTellsSo) {
    open(music);
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Prepared);
    EXPECT_EQ(player->Duration(), 6000);
    EXPECT_EQ(player->Size(), 1058444);
    EXPECT_EQ(player->Play(), RaKErrNone);
    EXPECT_EQ(events.waitFor(PlayCompleted).source, player->SourceNumber());
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
    EXPECT_EQ(speaker.format(), (AudioFormat{44100, 2}));
    EXPECT_TRUE(speaker.heard() == cut(0));
    EXPECT_THAT(events.codes(),
                ElementsAre(PrepareFinished, PlayStarted, DurationChanged, PlayClosed, PlayCompleted));
}
