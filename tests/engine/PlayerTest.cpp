/*
 * Runs the whole player against a speaker that records its samples and a listener that records its
 * events, and compares the sound with the test songs. open() prepares a song, waitFor() follows
 * its progress, and heard() is held against cut() of the same file. The speaker's limit holds
 * playback up, so that a command can arrive in the middle of a song, and SIZE_MAX lets it run out.
 * Waits have to follow the order of the events, since waitFor() only moves forward, and forget()
 * separates one recording from the next.
 */
#include "SongReader.h"
#include "support/AllocationWatch.h"
#include "support/PlayerEvents.h"
#include "support/Speaker.h"
#include "support/TemporaryFile.h"
#include "support/TestAudio.h"

#include <algorithm>
#include <filesystem>
#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;
using enum RaPlayerEventCode;

namespace {

class Player : public testing::Test {
protected:
    // Runs while the player and the speaker still exist, as members go after this body.
    ~Player() override { EXPECT_EQ(AllocationWatch::allocations(), 0); }

    void open(const std::string &name) {
        player->SetDataSource(testAudioPath(name), ++sources);
        // Passes over events of earlier sources. After a timeout the empty event wouldn't match
        // either, so the failure has to end the loop.
        while (events.waitFor(PrepareFinished).source != player->SourceNumber())
            ASSERT_FALSE(HasFailure());
    }
    // From a frame on, at most so many.
    std::vector<std::int16_t> cut(std::int64_t first, std::int64_t count = INT32_MAX) const {
        // Frames become samples by the number of channels, and a count beyond the end is cut down.
        // first must not lie behind the end, or the subtraction would wrap.
        const std::span<const std::int32_t> samples(song.samples);
        const auto from = static_cast<std::size_t>(first * song.channels);
        const auto length = std::min(static_cast<std::size_t>(count * song.channels), samples.size() - from);
        const auto part = samples.subspan(from, length);
        return {part.begin(), part.end()};
    }

    // Up to so many samples of older sound may have faded out before it.
    void expectHeard(const std::vector<std::int16_t> &expected, std::size_t faded) const {
        const auto heard = speaker.heard();
        // Must stop the test here, as the comparison below reads as many samples from the end of
        // heard as are expected.
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_LE(heard.size(), expected.size() + faded);
        EXPECT_TRUE(std::equal(expected.rbegin(), expected.rend(), heard.rbegin()));
    }

    const std::string music = "music-44100-stereo.wav";
    // Atomic because several threads draw numbers from it in the last test.
    std::atomic<std::uint32_t> sources = 0;
    const WavSound song = readWav(testAudioPath(music));
    Speaker speaker;
    PlayerEvents events;
    // Declared last and so destroyed first, while the events and the speaker it uses are still
    // there.
    Ref<IRaMediaPlayer> player = CreateMediaPlayer(events, speaker.factory());
};

} // namespace

TEST_F(Player, playsASongToItsLastSampleAndTellsSo) {
    open(music);
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Prepared);
    EXPECT_EQ(player->Duration(), 6000);
    // Six seconds of 44100 frames with 4 bytes each, and 44 bytes of header.
    EXPECT_EQ(player->Size(), 1058444);
    EXPECT_EQ(player->Play(), RaKErrNone);
    EXPECT_EQ(events.waitFor(PlayCompleted).source, player->SourceNumber());
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
    EXPECT_EQ(speaker.format(), (AudioFormat{44100, 2}));
    EXPECT_TRUE(speaker.heard() == cut(0));
    // Every event of this song, in order. Closing comes before completion, which is why the status
    // above is Closed already.
    EXPECT_THAT(events.codesOf(player->SourceNumber()),
                ElementsAre(PrepareFinished, PlayStarted, DurationChanged, PlayClosed, PlayCompleted));
}

TEST_F(Player, seeksToTheExactSample) {
    // While it is opened, before it plays, paused and playing. No old sound comes after it but for the block
    // that fades it out.
    const auto expectFrom = [&](std::int64_t milliseconds, std::size_t faded) {
        player->Resume();
        events.waitFor(PlayCompleted);
        // There are 44.1 frames in a millisecond. Multiplying first keeps the fraction until the
        // end: 1234 ms is frame 54419.
        expectHeard(cut(milliseconds * 441 / 10), faded);
        speaker.forget();
    };
    player->SetDataSource(testAudioPath(music), ++sources);
    // Not prepared yet, but the position is kept and reported at once.
    player->SetPosition(3210);
    EXPECT_EQ(player->GetPosition(), 3210);
    events.waitFor(PrepareFinished);
    player->Play();
    expectFrom(3210, 0);

    open(music);
    player->SetPosition(10);
    EXPECT_EQ(player->GetPosition(), 10);
    player->Play();
    expectFrom(10, 0);

    // Less than the song's 529,200 samples, so the pause finds it unfinished.
    speaker.limit = 100'000;
    open(music);
    player->Play();
    player->Pause();
    events.waitFor(PlayPaused);
    speaker.forget();
    // The last of several positions counts, and each is reported before anything plays.
    for (const int position : {0, 4999, 1234}) {
        player->SetPosition(position);
        EXPECT_EQ(player->GetPosition(), position);
    }
    speaker.limit = SIZE_MAX;
    expectFrom(1234, Speaker::Fade);

    speaker.limit = 10'000;
    open(music);
    player->Play();
    // Only a full speaker proves that the song is really playing.
    while (speaker.heard().size() < speaker.limit)
        std::this_thread::yield();
    // Nothing more is taken during the two jumps, so what comes afterwards can only be the fade
    // and the sound from 4000 ms.
    speaker.limit = 0;
    speaker.forget();
    player->SetPosition(2500);
    player->SetPosition(4000);
    speaker.limit = SIZE_MAX;
    expectFrom(4000, Speaker::Fade);
}

TEST_F(Player, takesAJumpToTheLastSecondAsTheEnd) {
    speaker.limit = 0;
    open(music);
    player->Play();
    // Exactly one second before the end of the 6000 ms counts as the end already, so no more than
    // the fade is heard.
    player->SetPosition(5000);
    speaker.limit = SIZE_MAX;
    events.waitFor(PlayCompleted);
    EXPECT_LE(speaker.heard().size(), Speaker::Fade);
}

TEST_F(Player, playsAPartAlone) {
    // Two tracks of one file meet without a gap, wherever the range is set.
    player->SetDataSource(testAudioPath(music), ++sources);
    player->SetPlayRange(1000, 2001);
    events.waitFor(PrepareFinished);
    EXPECT_EQ(player->Duration(), 1001);
    // Positions count from the start of the range, not of the file.
    EXPECT_EQ(player->GetPosition(), 0);
    player->Play();
    events.waitFor(PlayCompleted);

    open(music);
    player->SetPlayRange(2001, 3500);
    player->Play();
    events.waitFor(PlayCompleted);
    // Both parts are in one recording: 110250 frames are the 2.5 s from 1000 to 3500 ms. A gap or
    // a repeated frame at 2001 ms would break the match.
    EXPECT_TRUE(speaker.heard() == cut(44100, 110250));
    speaker.forget();

    open(music);
    // Whole seconds leave out the file's last part, which belongs to the last track.
    speaker.forget();
    // About 5.9 s. The range asked for ends at 5000 ms, and the 40000 frames behind it are less
    // than a second.
    constexpr std::int64_t Frames = 5 * 44100 + 40000;
    const TemporaryFile album("album.wav", {});
    writeWav(album.path(), cut(0, Frames), 44100);
    player->SetDataSource(album.path(), ++sources);
    player->SetPlayRange(4000, 5000);
    events.waitFor(PrepareFinished);
    EXPECT_EQ(player->Duration(), 1000);
    player->Play();
    events.waitFor(PlayCompleted);
    // 84100 frames are heard, though the duration says 1000 ms.
    EXPECT_TRUE(speaker.heard() == cut(4 * 44100, Frames - 4 * 44100));
    speaker.forget();

    for (const bool isRangeFirst : {true, false}) {
        speaker.forget();
        open(music);
        if (!isRangeFirst)
            player->SetPosition(500);
        player->SetPlayRange(2000, 3000);
        if (isRangeFirst)
            player->SetPosition(500);
        EXPECT_EQ(player->GetPosition(), 500);
        player->Play();
        events.waitFor(PlayCompleted);
        // 500 ms into a range from 2000 ms is frame 110250, and 500 ms remain. The order of the
        // two calls makes no difference.
        EXPECT_TRUE(speaker.heard() == cut(110250, 22050));
    }
}

TEST_F(Player, playsAPartBehindTheEstimatedEnd) {
    // By its first frames this album would end before that part.
    std::vector<std::uint8_t> bytes;
    // The later songs need fewer bytes for a second, so a length reckoned from the first frames is
    // too short.
    for (const auto *part : {"mp3-128-joint.mp3", "mp3-64-mono.mp3"}) {
        const auto frames = readFile(testAudioPath(part));
        for (int i = 0; i < 5; ++i)
            bytes.insert(bytes.end(), frames.begin(), frames.end());
    }
    const TemporaryFile album("album.mp3", bytes);
    SongReader reader;
    ASSERT_EQ(reader.open(album.path()), RaKErrNone);
    auto expected = reader.decodeFrom(std::chrono::seconds(50), 2 * 44100 * 2).samples;
    // Two seconds of stereo, cut or filled up to the exact number.
    expected.resize(2 * 44100 * 2);

    player->SetDataSource(album.path(), ++sources);
    player->SetPlayRange(50'000, 52'000);
    events.waitFor(PrepareFinished);
    player->Play();
    events.waitFor(PlayCompleted);
    EXPECT_TRUE(speaker.heard() == expected);
}

TEST_F(Player, isAtFullVolumeAfterTheSameShortTimeAtAnyRate) {
    for (const auto *name : {"music-44100-stereo.wav", "music-44100-mono.wav", "music-22050-stereo.wav"}) {
        SCOPED_TRACE(name);
        speaker.forget();
        open(name);
        player->Play();
        events.waitFor(PlayCompleted);
        // Samples of two channels become seconds: 0.16 s is 14112 samples at 44100 Hz and 7056 at
        // 22050 Hz.
        EXPECT_NEAR(double(speaker.softSamples) / 2 / speaker.format().sampleRate, 0.16, 0.03);
    }
}

TEST_F(Player, losesNothingInAPause) {
    open(music);
    speaker.limit = 50'000;
    player->Play();
    for (int pause = 1; pause <= 3; ++pause) {
        player->Pause();
        events.waitFor(PlayPaused);
        EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Paused);
        // Raised while paused, so each round halts the song at another place. In the end the
        // pieces must join without a missing or doubled sample.
        speaker.limit += 50'000;
        player->Resume();
        events.waitFor(PlayStarted);
    }
    speaker.limit = SIZE_MAX;
    events.waitFor(PlayCompleted);
    EXPECT_TRUE(speaker.heard() == cut(0));
}

TEST_F(Player, beginsPausedWhenAskedBefore) {
    player->SetDataSource(testAudioPath(music), ++sources);
    player->Pause();
    events.waitFor(PrepareFinished);
    // The earlier Pause() wins: Play() is accepted, but nothing sounds before Resume().
    player->Play();
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Paused);
    EXPECT_TRUE(speaker.heard().empty());
    player->Resume();
    events.waitFor(PlayCompleted);
    EXPECT_TRUE(speaker.heard() == cut(0));

    // The next song doesn't inherit it.
    player->SetDataSource(testAudioPath(music), ++sources);
    player->Pause();
    // Keeps the song from finishing before its status is read.
    speaker.limit = 0;
    open(music);
    player->Play();
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Playing);
}

TEST_F(Player, playsAFileToItsEndThatIsStillBeingCopied) {
    for (const std::string name : {"music-44100-stereo.wav", "flac-5.flac", "mp3-128-joint.mp3"}) {
        SCOPED_TRACE(name);
        speaker.forget();
        open(name);
        player->Play();
        events.waitFor(PlayCompleted);
        // The complete file, played by the same player, is the measure for the growing one.
        const auto whole = speaker.heard();
        speaker.forget();

        const auto bytes = readFile(testAudioPath(name));
        const auto third = bytes.size() / 3;
        const TemporaryFile copy(name, std::span(bytes).first(third));
        std::ofstream writer(copy.path(), std::ios::binary | std::ios::app);
        player->SetDataSource(copy.path(), ++sources);
        events.waitFor(PrepareFinished);
        player->Play();
        // If the size doesn't divide by three, a last round writes the one or two bytes left over.
        for (std::size_t end = third; end < bytes.size(); end += third) {
            const auto hasHeardAll = [&] {
                // Waits for 80% of the sound that the bytes so far should give, so the player is
                // near the end of the copy when more arrives. With 529,200 samples in all, the
                // first third asks for more than 141,120.
                return speaker.heard().size() > whole.size() * end / bytes.size() * 8 / 10;
            };
            while (!hasHeardAll())
                std::this_thread::yield();
            writer.write(reinterpret_cast<const char *>(&bytes[end]),
                         static_cast<std::streamsize>(std::min(third, bytes.size() - end)));
            // Without it the bytes could stay in the stream's buffer, and the next wait might
            // never end.
            writer.flush();
        }
        writer.close();
        events.waitFor(PlayCompleted);
        EXPECT_TRUE(speaker.heard() == whole);
    }
}

TEST_F(Player, refusesWhatItCantDo) {
    const auto failure = [&](const std::string &address) {
        player->SetDataSource(address, ++sources);
        // The first value of a PlayException is the error code.
        return static_cast<RaResult>(events.waitFor(PlayException).first);
    };
    EXPECT_EQ(player->Play(), RaKErrNotReady);
    EXPECT_EQ(failure(""), RaKErrBadName);
    EXPECT_EQ(failure("/nowhere/song.wav"), RaKErrAccessFailed);
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
    EXPECT_EQ(player->Play(), RaKErrNotReady);
    // With nothing open these two have no effect to check; they just have to return.
    player->SetPosition(1000);
    player->Stop();

    open(music);
    speaker.limit = 0;
    player->Play();
    // The song is still playing, held up by the limit, so a second Play() is refused.
    EXPECT_EQ(player->Play(), RaKErrAccessFailed);
    player->Stop();
    EXPECT_EQ(events.waitFor(PlayStopped).code, PlayStopped);
}

TEST_F(Player, tellsThatThereIsNoSound) {
    speaker.broken = true;
    open(music);
    player->Play();
    // Play() itself doesn't show the failure; it arrives as an event.
    EXPECT_EQ(static_cast<RaResult>(events.waitFor(PlayException).first), RaKErrResumeFailed);
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
}

TEST_F(Player, marksEventsWithTheirSong) {
    speaker.limit = 0;
    open(music);
    player->Play();
    // Returns when the song is prepared, so the events can be read without waiting. The 7 is apart
    // from the fixture's own numbers.
    player->SetDataSourceSync(testAudioPath("music-44100-mono.wav"), 7);
    const auto all = events.all();
    ASSERT_EQ(all.size(), 5U);
    EXPECT_EQ(all[3].code, PlayClosed);
    // Closing the old song is caused by the new one but still carries the old number.
    EXPECT_EQ(all[3].source, 1U);
    EXPECT_EQ(all[4].code, PrepareFinished);
    EXPECT_EQ(all[4].source, 7U);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // it takes minutes there
TEST_F(Player, playsEveryKindOfFileFromAnyPlace) {
    constexpr std::int64_t Places[] = {0, 1, 1900};
    for (const auto &file : std::filesystem::directory_iterator(testAudioPath(""))) {
        const std::string name = file.path().filename();
        SCOPED_TRACE(name);
        SongReader reader;
        if (const RaResult result = reader.open(file.path()); result != RaKErrNone) {
            player->SetDataSource(file.path(), ++sources);
            // What the reader can't open, the player must refuse with the same error.
            EXPECT_EQ(static_cast<RaResult>(events.waitFor(PlayException).first), result);
            continue;
        }
        for (const std::int64_t place : Places) {
            SCOPED_TRACE(place);
            const auto expected = reader.decodeFrom(std::chrono::milliseconds(place));
            speaker.forget();
            open(name);
            player->SetPosition(place);
            player->Play();
            events.waitFor(PlayCompleted);
            const auto heard = speaker.heard();
            // The speaker gets two channels even for a mono song, so the expected samples are
            // brought to that form.
            const auto samples = Speaker::stereo(expected.samples, expected.channels);
            EXPECT_EQ(speaker.format(), (AudioFormat{expected.sampleRate, 2}));
            EXPECT_EQ(heard.size(), samples.size());
            EXPECT_TRUE(heard == samples);
        }
    }
}
#endif

TEST_F(Player, takesCommandsInAnyOrderFromAnyThread) {
    const std::string songs[] = {testAudioPath(music), testAudioPath("music-44100-mono.wav"),
                                 testAudioPath("hard-44100-stereo.wav"), "/nowhere"};
    std::vector<std::thread> users;
    for (unsigned user = 0; user < 4; ++user) {
        users.emplace_back([&, user] {
            // Seeded with the thread's number, so each thread repeats its own commands in every
            // run; only how they interleave differs.
            std::mt19937 random(user);
            std::vector<std::int16_t> wave(2048);
            std::vector<std::int16_t> spectrum(512);
            for (int i = 0; i < 400; ++i) {
                const int number = static_cast<int>(random() % 6000);
                switch (random() % 12) {
                case 0:
                    player->SetDataSource(songs[random() % std::size(songs)], ++sources);
                    break;
                case 1:
                    player->SetDataSourceSync(songs[random() % std::size(songs)], ++sources);
                    break;
                case 2:
                    player->Stop();
                    break;
                case 3:
                    player->Pause();
                    break;
                case 4:
                    player->Resume();
                    break;
                case 5:
                    player->SetPosition(number);
                    break;
                case 6:
                    // Half of a number is never above it, so the range isn't reversed, but 0 makes
                    // it empty.
                    player->SetPlayRange(number / 2, number);
                    break;
                case 7:
                    player->SetVolume(static_cast<float>(number) / 6000);
                    player->SetBalanceChannel(0);
                    break;
                case 8:
                    (void)player->GetCurFreqAndWave(spectrum, wave, 1024);
                    EXPECT_GE(player->GetPosition(), 0);
                    EXPECT_GE(player->Duration(), 0);
                    EXPECT_GE(player->Size(), 0);
                    break;
                // Three of the twelve numbers end here, which makes Play() the most frequent
                // command.
                default:
                    player->Play();
                }
            }
        });
    }
    for (std::thread &user : users)
        user.join();

    // Whatever came before, it still plays.
    player->Stop();
    // Goes through the events left by the threads up to the one of this source.
    open(music);
    speaker.forget();
    player->Play();
    events.waitFor(PlayCompleted);
    // Older sound may still have been fading when the recording was cleared, hence the allowance.
    expectHeard(cut(0), Speaker::Fade);
    EXPECT_THAT(events.codesOf(player->SourceNumber()),
                ElementsAre(PrepareFinished, PlayStarted, DurationChanged, PlayClosed, PlayCompleted));
}
