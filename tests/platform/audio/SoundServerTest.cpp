/*
 * Plays a song through the media player and the program's own sound output into a private sound
 * server, then checks what that server's speaker recorded and what AudioSession reports about
 * volume, route, calls and interruptions. The usual path is to start the recording, create a
 * player with CreateSoundOutput, wait in RunLoop::runUntil for a position or an event, and compare
 * the recorded samples with the song. The tests share one server, so speakers, streams and volumes
 * that one of them leaves behind are met by the next. Absences are staged either by ending or
 * hanging the server, or by holding the lock of its connection.
 */
#include "SoundServer.h"
#include "engine/control/IRaMediaPlayer.h"
#include "platform/audio/AudioSession.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "support/TestAudio.h"

#include <algorithm>
#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

// The server is made once for the suite, as the program's connection leads to it from then on. A
// test therefore has to cope with the state that earlier ones left there.
class Sound : public testing::Test {
protected:
    static void SetUpTestSuite() { server = new SoundServer; }
    static void TearDownTestSuite() { delete server; }
    // Also runs after a failed ASSERT has left a test early, between hang(true) and hang(false); a
    // server that stayed hung would make the tests behind it fail, too.
    void TearDown() override { server->hang(false); }

    // Set before the first test and deleted after the last one, so lambdas in the tests can use it
    // without capturing anything.
    static inline SoundServer *server;
};

// Keeps the latest event and forgets those before it. The code is atomic, so it may be written on
// another thread than the one that waits for it. In the tests it is declared before the player and
// so outlives it.
struct Listener final : IRaMediaPlayerObserver {
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override { last = event.code; }
    std::atomic<RaPlayerEventCode> last{};
};

// After the first sound. The server has short holes of its own on a busy machine.
std::chrono::milliseconds longestSilence(const std::vector<std::int16_t> &heard) {
    // Counts samples that are exactly zero, over both channels. For 5, 0, 0, 7, 0 the run grows to
    // 2, falls back to 0 at the 7, and the answer is made from 2.
    int silence = 0, longest = 0;
    // Starting at the first sample that isn't zero leaves out the wait before the player begins.
    // Silence at the end does count. If nothing was heard at all, the loop doesn't run and the
    // answer is 0 ms.
    for (auto sample = std::ranges::find_if(heard, [](int s) { return s != 0; }); sample != heard.end();
         ++sample)
        longest = std::max(longest, silence = *sample == 0 ? silence + 1 : 0);
    // One second is 2 * 44100 samples, so a run of 44100 zeros gives 500 ms. The multiplication is
    // done in the wide type of milliseconds and can't overflow an int.
    return longest * 1000ms / (2 * 44100);
}

} // namespace

TEST_F(Sound, PlaysSongsUnchanged) {
    server->record();
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    // The jump comes before Play, so what is recorded begins at 3 s, and the comparison below
    // starts from there.
    player->SetPosition(3000);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return listener.last == RaPlayerEventCode::PlayCompleted; }));

    // A busy machine may drop some of it; what comes is as it was.
    const WavSound song = readWav(testAudioPath("music-44100-stereo.wav"));
    const std::vector<std::int16_t> heard = server->recorded();
    constexpr std::ptrdiff_t Piece = 2000;
    // About 227 ms of stereo sound that aren't compared, because the volume may still be rising
    // there and the samples would differ from the file.
    constexpr std::ptrdiff_t SoftStart = 20000;
    int found = 0;
    auto from = heard.begin();
    // A second has 88200 samples, so the first piece starts at 3 * 88200 + 20000 = 284600. Offset
    // and step are even, which lets each piece begin with the left channel.
    for (auto at = song.samples.begin() + 3 * 88200 + SoftStart; song.samples.end() - at >= Piece;
         at += 20000) {
        // All 2000 samples, some 23 ms, have to match exactly and in one run. The search goes on
        // from the last place found, so the pieces must also come in the order of the song; one
        // that is missing leaves the starting point where it was.
        const auto place = std::search(from, heard.end(), at, at + Piece);
        found += place != heard.end();
        from = place != heard.end() ? place : from;
    }
    // The last of the 13 pieces starts at 284600 + 12 * 20000 = 524600.
    EXPECT_GE(found, 6); // of 13
}

TEST_F(Sound, LastsWhileTheProgramGetsNoTime) {
    server->record();
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 2500; }));
    {
        // The block ends before the next wait, since the output needs the connection again to hand
        // over more sound. One second is less than the 1.5 s that lie ahead, so the speaker should
        // not run out.
        const std::lock_guard guard(*server->connection); // nothing can be handed over
        std::this_thread::sleep_for(1s);
    }
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 4500; }));

    EXPECT_LT(longestSilence(server->recorded()), 500ms);
}

TEST_F(Sound, GoesOnWhereItWasWhenTheProgramGetsNoTimeForLonger) {
    server->record();
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 1000; }));
    {
        const std::lock_guard guard(*server->connection);
        std::this_thread::sleep_for(1900ms); // 0.4 more than what lies ahead
    }
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 4500; }));

    // Each piece that was heard is looked for shortly behind the one before. The server has short holes of
    // its own.
    const auto heard = server->recorded();
    const auto song = readWav(testAudioPath("music-44100-stereo.wav")).samples;
    constexpr std::ptrdiff_t Piece = 500;
    auto place = song.begin();
    // The first piece may lie anywhere, so the whole song is searched for it. After that the reach
    // shrinks to 88200 / 5 = 17640 samples, or 200 ms behind the last place.
    std::ptrdiff_t reach = std::ssize(song);
    for (auto at = heard.begin(); heard.end() - at >= Piece; at += Piece) {
        // The smaller of the two keeps the end of the search inside the song when the place comes
        // near its end.
        const auto end = place + std::min(reach, song.end() - place);
        // A piece that falls into a hole or across its edge isn't found and is passed over. Had
        // the player skipped what wasn't heard, the next pieces would lie beyond the 200 ms,
        // nothing more would be found, and the place would stand still.
        if (const auto found = std::search(place, end, at, at + Piece); found != end) {
            place = found;
            reach = 88'200 / 5;
        }
    }
    // Four seconds of song, 352800 samples, must be reached this way, while the player itself was
    // waited for until 4.5 s.
    EXPECT_GT(place - song.begin(), 4 * 88'200);
}

TEST_F(Sound, ComesBackWhenTheProgramHasStoodStillForLong) {
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 500; }));
    {
        const std::lock_guard guard(*server->connection);
        // Far longer than the sound that lies ahead, so the speaker certainly runs out.
        std::this_thread::sleep_for(4s);
    }
    // The recording begins after the standstill, so the hole itself isn't measured, just what
    // follows once sound comes again.
    server->record();
    const auto position = player->GetPosition();
    // Counted from the position after the standstill, because how far the player got meanwhile
    // isn't fixed.
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > position + 2500; }));
    EXPECT_LT(longestSilence(server->recorded()), 500ms);
}

TEST_F(Sound, GoesOnWhenTheServerEndsItsStream) {
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 200; }));
    // Exactly one stream must be playing: this player's. One left behind by an earlier test would
    // make it two.
    ASSERT_EQ(server->killStreams(), 1);
    // Leaves a short rest of the song, so that its completion is soon reached.
    player->SetPosition(4500);
    EXPECT_TRUE(RunLoop::runUntil([&] { return listener.last == RaPlayerEventCode::PlayCompleted; }));
}

// As a ring does: it is opened at its own rate while the output's first stream is still being made.
TEST_F(Sound, AShortLivedOutputLeavesNoStreamBehind) {
    // Each output is a temporary that is destroyed at the end of the statement, right after open()
    // and without a start(). Its stream may still be in the making then, so the check below waits
    // for the list to become empty instead of looking once.
    for (int ring = 0; ring < 3; ++ring)
        ASSERT_EQ(CreateSoundOutput()->open(
                      {.sampleRate = 22050, .channels = 1}, [](auto) { return 0U; }),
                  RaKErrNone);
    EXPECT_TRUE(RunLoop::runUntil([&] { return server->streams().empty(); }));
}

// Its absence and its hanging look the same from here: it takes nothing.
TEST_F(Sound, RunsOnUnheardUntilTheServerTakesIt) {
    bool isSaid = false;
    const auto observing = AudioSession::sharedInstance().observeUnheardSound([&] { isSaid = true; });
    // Pairs each way of going with its way back, so the same steps run for both.
    const struct {
        std::function<void()> leave;
        std::function<void()> comeBack;
    } absences[] = {{[] { server->end(); }, [] { server->start(); }},
                    {[] { server->hang(true); }, [] { server->hang(false); }}};
    for (const auto &[leave, comeBack] : absences) {
        // Cleared for each absence; otherwise the notice of the first would pass for that of the
        // second.
        isSaid = false;
        leave();
        Listener listener;
        const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
        player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
        player->Play();
        // The position has to move on although the server takes no sound.
        ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 500; }));
        EXPECT_TRUE(RunLoop::runUntil([&] { return isSaid; }));
        comeBack();
        // Comes after the return, as a server that is away or hangs couldn't begin a recording.
        server->record();
        // Goes to a fixed place with enough song behind it, however far the player ran unheard. A
        // sample above 1000 then shows that it is music and not silence that arrives.
        player->SetPosition(1000);
        EXPECT_TRUE(RunLoop::runUntil([&] {
            return std::ranges::any_of(server->recorded(), [](int sample) { return sample > 1000; });
        }));
    }
}

TEST_F(Sound, KnowsTheVolumeAndWhereTheSoundGoes) {
    server->record(); // a server may drop the volume that an idle device is given
    AudioSession &session = AudioSession::sharedInstance();
    std::vector<float> volumes;
    std::vector<RouteChangeReason> reasons;
    const auto volumeChanges = session.observeVolume([&](float volume) { volumes.push_back(volume); });
    const auto routeChanges = session.observeRoute([&](auto reason) { reasons.push_back(reason); });
    EXPECT_EQ(session.currentRoute().kind, OutputKind::BuiltInSpeaker);

    // Sets 31 volumes from 40/40 down to 10/40. The last is 0.25, which a float holds exactly, so
    // it can be compared with EXPECT_EQ.
    for (int step = 40; step >= 10; --step) { // as a finger drags it
        session.setOutputVolume(static_cast<float>(step) / 40);
        // Lets the loop turn a few times between two steps: the condition becomes true at its
        // fourth check.
        RunLoop::runUntil([turns = 0]() mutable { return ++turns > 3; });
    }
    EXPECT_EQ(session.outputVolume(), 0.25F);

    const auto headphones = server->plugIn("ears", "device.form_factor=headphone");
    ASSERT_TRUE(RunLoop::runUntil([&] { return reasons.size() == 1; }));
    EXPECT_TRUE(session.currentRoute().name.contains("Headphone"));
    EXPECT_EQ(session.currentRoute().kind, OutputKind::Headphones);
    // Waited for separately, as the new device's volume may become known later than the route.
    EXPECT_TRUE(RunLoop::runUntil([&] { return session.outputVolume() == 1; }));
    // Checked before the headphones go, because the way back to 0.25 may add another entry.
    EXPECT_THAT(volumes, testing::ElementsAre(1.0F)); // theirs; our own changes aren't told

    server->unplug(headphones);
    ASSERT_TRUE(RunLoop::runUntil([&] { return reasons.size() == 2; }));
    EXPECT_EQ(session.currentRoute().kind, OutputKind::BuiltInSpeaker);
    EXPECT_TRUE(RunLoop::runUntil([&] { return session.outputVolume() == 0.25F; }));
    EXPECT_THAT(reasons, testing::ElementsAre(RouteChangeReason::NewDeviceAvailable,
                                              RouteChangeReason::OldDeviceUnavailable));
}

TEST_F(Sound, KnowsOfACall) {
    std::vector<CallState> calls;
    const auto watching =
        AudioSession::sharedInstance().observeCalls([&](CallState state) { calls.push_back(state); });
    server->beginCall();
    // Waiting for the first state before ending the call keeps the two from following each other
    // so closely that one is missed.
    ASSERT_TRUE(RunLoop::runUntil([&] { return calls.size() == 1; }));
    server->endCall();
    ASSERT_TRUE(RunLoop::runUntil([&] { return calls.size() == 2; }));
    EXPECT_THAT(calls, testing::ElementsAre(CallState::Connected, CallState::Disconnected));
}

// They play on their own, unless the player has said within half a second that nobody shall hear it.
TEST_F(Sound, OfPulledOutHeadphonesIsHeldForAMoment) {
    const auto headphones = server->plugIn("ears", "device.form_factor=headphone");
    // The headphones must be the current route before the music starts, or pulling them out would
    // not concern it.
    ASSERT_TRUE(RunLoop::runUntil(
        [] { return AudioSession::sharedInstance().currentRoute().kind == OutputKind::Headphones; }));
    Listener listener;
    const auto player = CreateMediaPlayer(listener, CreateSoundOutput);
    player->SetDataSourceSync(testAudioPath("music-44100-stereo.wav"), 1);
    player->Play();
    ASSERT_TRUE(RunLoop::runUntil([&] { return player->GetPosition() > 500; }));
    // Started before the headphones go, so that the whole pause is in the recording.
    server->record();
    server->unplug(headphones);
    std::vector<std::int16_t> heard;
    const auto isLoud = [](int sample) { return sample > 1000; };
    // Takes a fresh copy at each check. 20'000 loud samples are enough to know that the music is
    // back and the pause is over.
    ASSERT_TRUE(RunLoop::runUntil([&] {
        heard = server->recorded();
        return std::ranges::count_if(heard, isLoud) > 20'000;
    }));
    // longestSilence() begins to count at the first sample that isn't zero. With a 1 in front,
    // 44100 leading zeros count as 500 ms; without it they would be left out.
    heard.insert(heard.begin(), 1); // its first sound
    EXPECT_GT(longestSilence(heard), 400ms);
}

// Its devices come one after another.
TEST_F(Sound, HoldsTheMusicUntilARestartedServerHasItsDeviceAgain) {
    AudioSession &session = AudioSession::sharedInstance();
    std::vector<bool> holds;
    std::vector<RouteChangeReason> reasons;
    const auto interruptions = session.observeInterruptions(
        [&](AudioInterruption interruption) { holds.push_back(interruption.begins); });
    server->plugIn("ears", "device.form_factor=headphone");
    ASSERT_TRUE(RunLoop::runUntil([&] { return session.currentRoute().kind == OutputKind::Headphones; }));
    // Observed from here on, so that the change to the headphones just made isn't among the
    // reasons.
    const auto routeChanges = session.observeRoute([&](auto reason) { reasons.push_back(reason); });

    session.setOutputVolume(0.5F); // its answer may never come
    server->end();
    server->start();
    // The restarted server comes without the headphones, which is what begins the hold. Plugging
    // them in again ends it, and as the route is then the same as before, no reason may have been
    // told.
    ASSERT_TRUE(RunLoop::runUntil([&] { return holds.size() == 1; }));
    server->plugIn("ears", "device.form_factor=headphone");
    ASSERT_TRUE(RunLoop::runUntil([&] { return holds.size() == 2; }));
    EXPECT_THAT(holds, testing::ElementsAre(true, false));
    EXPECT_THAT(reasons, testing::IsEmpty());
    EXPECT_TRUE(RunLoop::runUntil([&] { return session.outputVolume() == 1; })); // the new device's

    // This time nothing is plugged in, so the hold has to end by itself with the loss of the
    // device being told.
    server->end();
    server->start();
    ASSERT_TRUE(RunLoop::runUntil([&] { return !reasons.empty(); }));
    EXPECT_THAT(reasons, testing::ElementsAre(RouteChangeReason::OldDeviceUnavailable));
}
