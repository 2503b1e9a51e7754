/*
 * Drives AuMusicPlayer with an engine that obeys the test, and compares commands, notices and
 * status with what a user expects. A test hands over a list and starts a song; prepare() has the
 * engine report it as open, and ends(), fails() or tell() bring later news. News and presses take
 * effect as the run loop turns, so settle() or commands() comes before a check of their result,
 * unless the immediate answer is what matters. commands() also empties the record.
 * playbackServices() is shared, so the tests that set hooks there clear them at their end.
 */
#include "PlayerFixture.h"
#include "engine/core/EngineSettings.h"
#include "foundation/network/GeneralParameter.h"
#include "playback/queue/SplashSound.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using enum PlaybackStatus;
using Event = RaPlayerEventCode;

namespace {

class Player : public PlayerFixture {};

// play() is a toggle: it pauses a song that plays and resumes a paused one. The notices show this
// as 2, 3, 2, then 6 when the song ends. Opening brings no notice of its own, so it can be seen
// only by asking playbackStatus().
TEST_F(Player, TellsTheScreensHowASongGoes) {
    player.setPlayerList(nullptr, {a, b});
    player.playMediaItem(a);
    EXPECT_THAT(commands(), ElementsAre("open a"));
    EXPECT_EQ(player.playbackStatus(), Opening);
    prepare();
    EXPECT_EQ(player.currentMediaItem(), a);
    player.play(); // the button of a song that plays
    settle();
    player.play();
    EXPECT_THAT(commands(), ElementsAre("play", "pause", "resume"));
    engine->ends();
    EXPECT_THAT(commands(), ElementsAre("open b"));
    EXPECT_THAT(told, ElementsAre("item a", "status 2", "status 3", "status 2", "status 6", "item b"));
}

// What follows the first song when the songs end one after the other, and what the user's "next" does then.
// After the last one of all nothing follows.
struct RepeatCase {
    RepeatMode mode;
    // One title for the current song after each end. An entry without text means that nothing was
    // opened, so there is nothing to prepare either.
    std::vector<std::string> ends;
    std::string next;

    // GoogleTest finds this by the type of its argument and names a failing case with it, instead
    // of printing the bytes of the struct.
    friend void PrintTo(const RepeatCase &repeat, std::ostream *out) { *out << "mode " << int(repeat.mode); }
};
class Repeating : public PlayerFixture, public testing::WithParamInterface<RepeatCase> {};

TEST_P(Repeating, GoesOnAsTheUserChose) {
    playAll(GetParam().mode);
    for (const std::string &title : GetParam().ends) {
        engine->ends();
        settle();
        if (title.empty()) {
            EXPECT_EQ(player.playbackStatus(), Idle);
            continue;
        }
        prepare();
        EXPECT_EQ(player.currentMediaItem()->title().toStdString(), title);
    }
    player.playNext();
    prepare();
    EXPECT_EQ(player.currentMediaItem()->title().toStdString(), GetParam().next);
}

INSTANTIATE_TEST_SUITE_P(, Repeating,
                         testing::Values(RepeatCase{RepeatMode::List, {"b", "c", "a"}, "b"},
                                         RepeatCase{RepeatMode::One, {"a", "a"}, "b"},
                                         RepeatCase{RepeatMode::Once, {"b", "c", ""}, "a"}));

// At the end of a list played once the song stays current but stands at 0. A seek opens it again
// and waits in Prepared for play(); after an end without a seek, play() begins the list at a.
TEST_F(Player, KeepsTheLastSongOfAListInHand) {
    playAll(RepeatMode::Once);
    player.playMediaItem(c);
    prepare();
    // Puts the engine at the song's end, so that a currentTime() of 0 can't simply be the engine's
    // own answer.
    engine->position = 200'000;
    engine->ends();
    settle();
    EXPECT_EQ(player.playbackStatus(), Idle);
    EXPECT_EQ(player.currentMediaItem(), c);
    EXPECT_EQ(player.currentTime(), 0);
    EXPECT_EQ(player.duration(), 200);

    engine->takeCommands();
    EXPECT_FALSE(player.seek(200));
    EXPECT_TRUE(player.seek(60));
    prepare();
    EXPECT_EQ(player.playbackStatus(), Prepared);
    EXPECT_EQ(player.currentTime(), 60);
    player.play();
    EXPECT_THAT(commands(), ElementsAre("open c", "seek 60000", "play"));
    engine->ends();
    settle();
    player.play();
    EXPECT_THAT(commands(), ElementsAre("open a"));
}

// OtherItemPlays compares with the song before: a begins twice but is told once. stop() and two
// requests for a missing default song add a single null item between them, the dash.
TEST_F(Player, TellsOnlyOfOtherSongsWhenOneBeginsAgain) {
    std::string others;
    const auto other = Notices::OtherItemPlays.observe(
        [&](const MediaItemPtr &item) { others += item ? item->title().toStdString() : "-"; });
    playAll(RepeatMode::One);
    engine->ends();
    prepare();
    player.playNext();
    prepare();
    player.stop();
    player.playDefaultSong(); // there is none
    player.playDefaultSong();
    settle();
    EXPECT_EQ(others, "ab-");
}

TEST_F(Player, EveryPressOfNextCounts) {
    playAll();
    engine->ends(); // and the user is impatient
    // The end of a is still on its way and adds no step of its own: two presses lead from a to c,
    // where a third step would lead round to a.
    player.playNext();
    player.playNext();
    settle();
    EXPECT_EQ(player.currentMediaItem(), c);

    // A song that the user chose stays, whatever has just ended.
    prepare();
    engine->ends();
    RunLoop::onMain({Unowned, [&] { player.playMediaItem(b); }});
    settle();
    EXPECT_EQ(player.currentMediaItem(), b);

    player.playNext();
    // Carries out the waiting press as well, from b past c to a, at once. The settle() below shows
    // that the waiting press isn't carried out a second time.
    player.playsynchronouslyNext();
    EXPECT_EQ(player.currentMediaItem(), a);
    settle();
    EXPECT_EQ(player.currentMediaItem(), a);

    // A press just behind the song's end leads to the same one.
    prepare();
    engine->ends();
    // End and press together make one step, from a to b; counted separately they would lead to c.
    RunLoop::onMain({Unowned, [&] { player.playNext(); }});
    settle();
    EXPECT_EQ(player.currentMediaItem(), b);
}

// A pause belongs to the player, not to the song it was pressed on. It outlasts the end of a, the
// failure of b and the opening of c, until play() lifts it.
TEST_F(Player, IsPausedWhateverBecomesOfTheSong) {
    playAll();
    engine->ends();
    player.pause(); // meant for the song that has just ended
    settle();
    engine->fails(RaKErrAccessFailed);
    prepare();
    EXPECT_EQ(player.currentMediaItem(), c);
    EXPECT_EQ(player.playbackStatus(), Paused);
    player.play();
    settle();
    EXPECT_EQ(player.playbackStatus(), Playing);
}

// News carries the number of its source and is dropped when that isn't the current one. The stale
// end comes twice, while b is being opened and while it plays.
TEST_F(Player, NewsOfAnEarlierSongChangeNothing) {
    playAll();
    const auto earlier = engine->SourceNumber();
    player.playMediaItem(b);
    engine->tell(Event::PlayCompleted, 0, 0, earlier); // it was on its way
    // 241 seconds differ from the 200 that b claims, so a length taken over on stale news would
    // show.
    prepare(241'000);
    engine->takeCommands();
    engine->tell(Event::PlayCompleted, 0, 0, earlier);
    engine->tell(Event::DurationChanged, 0, 0, earlier);
    engine->tell(Event::PlayException, std::int64_t(RaKErrAccessFailed), 0, earlier);
    EXPECT_THAT(commands(), IsEmpty());
    EXPECT_EQ(player.currentMediaItem(), b);
    EXPECT_EQ(player.playbackStatus(), Playing);
    EXPECT_EQ(b->duration(), 200);
    engine->tell(Event::DurationChanged);
    settle();
    EXPECT_EQ(b->duration(), 241);
}

// Opening and seeking must not turn into playing by themselves, not even when the network changes.
// A pause before the first start doesn't use up the next press: play() still starts the song.
TEST_F(Player, WaitsWithASongThatWasOnlyPrepared) {
    player.setPlayerList(nullptr, {a, b});
    player.preparePlayMediaItem(a, 30);
    prepare();
    Notices::NetChanged.post();
    EXPECT_THAT(commands(), ElementsAre("open a", "seek 30000"));
    EXPECT_EQ(player.playbackStatus(), Prepared);
    // Also one that was paused before it began, or while it was opened.
    for (const bool whileOpened : {false, true}) {
        if (whileOpened)
            player.preparePlayMediaItem(b, 30);
        player.pause();
        if (whileOpened)
            prepare();
        settle();
        player.play();
        settle();
        EXPECT_EQ(engine->GetPlayStatus(), RaPlayStatus::Playing);
        EXPECT_EQ(player.playbackStatus(), Playing);
    }
}

// The flags hold what each hook was last told. Mode Once and the last song make the end a real
// stop; in mode List another song would follow.
TEST_F(Player, TurnsTheLyricOutsideOffWhenItStops) {
    bool isOnLockedScreen = false;
    bool isInControlCenter = false;
    playbackServices().showLockedScreenLyric = [&](bool isShown) { isOnLockedScreen = isShown; };
    playbackServices().showControlCenterLyric = [&](bool isShown) { isInControlCenter = isShown; };
    for (const bool endsByItself : {false, true}) {
        playAll(RepeatMode::Once);
        player.playMediaItem(c);
        prepare();
        engine->tell(Event::DurationChanged);
        settle();
        EXPECT_TRUE(isOnLockedScreen && isInControlCenter);
        endsByItself ? engine->ends() : player.stop();
        settle();
        EXPECT_FALSE(isOnLockedScreen || isInControlCenter);
    }
    // The hooks hold references to this test's variables and must not be called after it returns.
    playbackServices() = {};
}

// However the splash sound finishes, the player asks once for the recent list and leaves its
// repeat mode aside, which in One or List would play the sound again. The hook calls stop(), so
// the player must bear being called from within it.
TEST_F(Player, GoesOnWithTheLastListAfterTheSoundOfTheSplash) {
    int returns = 0;
    playbackServices().gotoSongsListPlayedRecently = [&] {
        ++returns;
        player.stop(); // as there is none
    };
    const std::function<void()> ends[] = {[&] { engine->ends(); }, [&] { engine->fails(RaKErrNotSupported); },
                                          [&] { player.pause(); }, [&] { player.playNext(); }};
    const MediaItemPtr sound = song(SplashSoundId, "splash");
    const auto begin = [&] {
        player.setPlayerList(nullptr, {sound});
        player.playMediaItem(sound);
        settle();
        Notices::NetChanged.post();
        prepare();
        EXPECT_EQ(returns, 0);
    };
    for (const RepeatMode mode : {RepeatMode::One, RepeatMode::Once, RepeatMode::Shuffle, RepeatMode::List}) {
        player.setRepeatMode(mode);
        for (const auto &end : ends) {
            begin();
            end();
            settle();
            EXPECT_EQ(std::exchange(returns, 0), 1);
            EXPECT_FALSE(player.isPlaying());
        }
    }
    begin();
    // Another song replaces the sound before it is over. The return to the list isn't lost, but
    // waits for the end of that song.
    player.playMediaItemWithoutPlayingList(a); // from a link
    prepare();
    EXPECT_EQ(returns, 0);
    engine->ends();
    settle();
    EXPECT_EQ(returns, 1);
    playbackServices() = {};
}

TEST_F(Player, IsQuietWithoutSongs) {
    playAll();
    player.stop();
    player.playNext();
    settle();
    EXPECT_FALSE(player.isPlaying());
    EXPECT_FALSE(player.seek(200));
}

// Places are cut to whole seconds: 199.9 becomes 199 and reaches the engine as 199000. A song
// without a length takes the engine's and may still start at 30. For b, 300 lies beyond its 200
// seconds, so it opens at its beginning.
TEST_F(Player, SeeksWithinWhatIsThere) {
    playAll();
    EXPECT_TRUE(player.seek(199.9));
    EXPECT_FALSE(player.seek(200));
    EXPECT_THAT(commands(), ElementsAre("seek 199000"));
    a->setDuration(0); // its file doesn't say
    EXPECT_EQ(player.duration(), 200);
    player.preparePlayMediaItem(a, 30);
    EXPECT_THAT(commands(), testing::Contains("seek 30000"));
    player.preparePlayMediaItem(b, 300); // its file was longer before
    EXPECT_THAT(commands(), ElementsAre("stop", "open b"));
}

// Holds what must be true once the failure is dealt with. A status of Opening also tells the test
// to expect one more try of the same song first.
struct FailureCase {
    RaResult error;
    std::vector<std::string> commands;
    PlaybackStatus status;

    friend void PrintTo(const FailureCase &failure, std::ostream *out) { *out << int(failure.error); }
};
class Failing : public PlayerFixture, public testing::WithParamInterface<FailureCase> {};

// The song breaks off at 70 seconds. Where the error may concern it alone, it is opened once more
// at that place, and a second failure leads to b. Otherwise the player stays in Failed and asks
// nothing of the engine.
TEST_P(Failing, SkipsWhatTheNextSongMayNotHave) {
    playAll();
    engine->fails(GetParam().error, 70'000);
    settle();
    if (GetParam().status == Opening) { // its disk may only have hesitated
        EXPECT_THAT(commands(), ElementsAre("open a", "seek 70000"));
        engine->fails(GetParam().error);
    }
    EXPECT_EQ(commands(), GetParam().commands);
    EXPECT_EQ(player.playbackStatus(), GetParam().status);
}

INSTANTIATE_TEST_SUITE_P(, Failing,
                         testing::Values(FailureCase{RaKErrAccessFailed, {"open b"}, Opening},
                                         FailureCase{RaKErrConnectionClosed, {"open b"}, Opening},
                                         FailureCase{RaKErrDecodingFailed, {"open b"}, Opening},
                                         FailureCase{RaKErrCacheRefused, {}, Failed}));

TEST_F(Player, GoesOnByItselfPastASongThatItCannotPlay) {
    playAll();
    engine->ends();
    settle();
    engine->fails(RaKErrNotSupported);
    settle();
    EXPECT_EQ(player.currentMediaItem(), c);
    engine->fails(RaKErrResumeFailed); // the next song wouldn't sound either
    settle();
    EXPECT_EQ(player.currentMediaItem(), c);
    EXPECT_EQ(player.playbackStatus(), Failed);

    // One that has broken off is gone back to at its beginning, once another was heard.
    player.playMediaItem(a);
    prepare();
    engine->fails(RaKErrDecodingFailed, 70'000);
    settle();
    // The first failure led to another try of a; this one gives it up for b. After b has played,
    // the 70 seconds are forgotten, and going back opens a without a seek.
    engine->fails(RaKErrDecodingFailed);
    prepare();
    engine->position = 30'000;
    EXPECT_EQ(player.currentMediaItem(), b);
    engine->takeCommands();
    player.playPrevious();
    EXPECT_THAT(commands(), ElementsAre("stop", "open a"));
}

// One failure is enough to leave a, as it had not begun again; a song that breaks off in the
// middle gets a second try.
TEST_F(Player, GoesOnWhenTheSongThatItRepeatsHasGone) {
    playAll(RepeatMode::One);
    engine->ends();
    settle();
    engine->fails(RaKErrAccessFailed);
    prepare();
    EXPECT_EQ(player.currentMediaItem(), b);
}

TEST_F(Player, SaysWhatComesByItself) {
    QStringList said;
    playbackServices().whenAppInBackgroundShowPlayingMusic = [&](const QString &text) { said.append(text); };
    playAll();
    engine->ends();
    prepare();
    player.playNext();
    prepare();
    player.setRepeatMode(RepeatMode::One);
    engine->ends();
    settle();
    ASSERT_EQ(said.size(), 1);
    EXPECT_TRUE(said[0].endsWith("《b - Anna》"));
    playbackServices() = {};
}

TEST_F(Player, TellsOfEverySongThatStartsHoweverShort) {
    playAll();
    QStringList started;
    const auto starts =
        Notices::PlayItemStarted.observe([&](const MediaItemPtr &item) { started.append(item->title()); });
    // No settle() separates the start from the end, yet a must be told as started, once. The
    // figure given with the end is twice the known length and doesn't keep b from following.
    engine->tell(Event::PlayStarted);
    engine->ends(400'000); // of which the file has lost the rest
    settle();
    EXPECT_THAT(told, ElementsAre("status 6", "item b"));
    EXPECT_THAT(started, ElementsAre("a"));
}

// Skipping broken songs in a list that wraps would never stop, so failures in a row are limited.
// After a has ended the tries go to b, c, a and b, and the player is Idle only after the fourth.
TEST_F(Player, StopsAtTheFourthFailureInARow) {
    playAll();
    engine->ends();
    for (int i = 0; i < 4; ++i) {
        settle();
        EXPECT_NE(player.playbackStatus(), Idle);
        engine->fails(RaKErrAccessFailed);
        settle();
    }
    EXPECT_EQ(player.playbackStatus(), Idle);
    EXPECT_EQ(told.back(), "status 0");
}

// ResumeFailed leads to no other song. The player keeps the place, and play() opens a there. It
// belongs to that song alone: b fails without a place, so its next try has no seek.
TEST_F(Player, TriesAgainWhereItStopped) {
    playAll();
    engine->fails(RaKErrResumeFailed, 70'000);
    settle();
    EXPECT_EQ(player.currentTime(), 70);
    player.play();
    EXPECT_THAT(commands(), ElementsAre("open a", "seek 70000"));
    EXPECT_EQ(player.currentTime(), 70); // which the engine doesn't know before it is open

    // The next song's failure knows nothing of it.
    player.playNext();
    settle();
    engine->fails(RaKErrResumeFailed);
    settle();
    engine->takeCommands();
    player.play();
    EXPECT_THAT(commands(), ElementsAre("open b"));
}

// Broken songs are passed over in the direction of the press: previous goes from a to c, b and a,
// next to b, c and a. Since a plays at the end of the first round, the second starts from there
// too.
TEST_F(Player, GoesOnInTheDirectionOfThePress) {
    playAll(RepeatMode::One);
    for (const auto &[press, titles] :
         {std::pair(&AuMusicPlayer::playPrevious, "cba"), std::pair(&AuMusicPlayer::playNext, "bca")}) {
        (player.*press)();
        for (const char title : std::string_view(titles)) {
            settle();
            EXPECT_EQ(player.currentMediaItem()->title(), QChar(title));
            if (title != 'a')
                engine->fails(RaKErrNotSupported);
        }
        prepare();
        EXPECT_EQ(player.playbackStatus(), Playing);
    }
}

// isPlaying() tells at once what has been asked for, before the engine follows, so presses within
// one pass add up. An odd number turns the state round: rounds of 1 to 5 presses end paused,
// paused, playing, playing, paused.
TEST_F(Player, EveryPressOfPlayCounts) {
    playAll();
    for (int presses = 1; presses <= 5; ++presses) {
        const bool played = player.isPlaying();
        for (int i = 0; i < presses; ++i)
            player.play();
        EXPECT_EQ(player.isPlaying(), played == (presses % 2 == 0));
        settle();
        EXPECT_EQ(player.playbackStatus(), player.isPlaying() ? Playing : Paused);
    }

    // Also behind a song's end, while the next one is on its way.
    player.playMediaItem(a);
    prepare();
    engine->ends();
    // Runs just far enough for the end to be heard, before b is opened; settle() would go past
    // that moment. The press then counts as a pause for b.
    RunLoop::runPending();
    ASSERT_EQ(player.playbackStatus(), Completed);
    player.play();
    prepare();
    EXPECT_EQ(player.currentMediaItem(), b);
    EXPECT_EQ(player.playbackStatus(), Paused);
}

// A press while the song is opening means play, not pause. The start at 30 seconds goes with that
// one request: once b has replaced it, a begins without a seek.
TEST_F(Player, PlaysASongThatWasStillBeingPreparedAtTheFirstPress) {
    player.setPlayerList(nullptr, {a, b});
    player.preparePlayMediaItem(a, 30);
    EXPECT_FALSE(player.isPlaying());
    player.play();
    EXPECT_TRUE(player.isPlaying());
    prepare();
    EXPECT_EQ(player.playbackStatus(), Playing);
    EXPECT_THAT(commands(), ElementsAre("open a", "seek 30000", "play"));

    // The place was meant for that start, whatever has become of it.
    player.preparePlayMediaItem(a, 30);
    player.playMediaItem(b);
    settle();
    engine->takeCommands();
    player.playMediaItem(a);
    prepare();
    EXPECT_THAT(commands(), ElementsAre("stop", "open a", "play"));
}

// Only what the session has paused itself is resumed by it. During an interruption a press of play
// still counts, during a call it doesn't.
TEST_F(Player, MakesWayForInterruptionsAndCalls) {
    auto &session = AudioSession::sharedInstance();
    playAll();
    session.reportInterruption({.begins = true});
    EXPECT_THAT(commands(), ElementsAre("pause"));
    session.reportInterruption({.begins = false});
    EXPECT_THAT(commands(), ElementsAre("resume"));
    session.reportInterruption({.begins = true});
    player.play(); // the user knows better
    EXPECT_THAT(commands(), ElementsAre("pause", "resume"));

    session.reportCall(CallState::Connected);
    settle();
    player.play(); // not during a call
    EXPECT_THAT(commands(), ElementsAre("pause"));
    session.reportCall(CallState::Disconnected);
    EXPECT_THAT(commands(), ElementsAre("resume"));

    // What the user paused stays so.
    player.pause();
    settle();
    session.reportInterruption({.begins = true});
    session.reportInterruption({.begins = false});
    session.reportCall(CallState::Connected);
    session.reportCall(CallState::Disconnected);
    EXPECT_THAT(commands(), ElementsAre("pause"));
}

// The next song is prepared during the interruption but held in Paused. A pause() given meanwhile
// is the later word, so the end of the interruption starts nothing.
TEST_F(Player, WhatOpensDuringAnInterruptionWaitsForItsEndAndTheLastWordHolds) {
    auto &session = AudioSession::sharedInstance();
    for (const bool isPaused : {false, true}) {
        playAll();
        session.reportInterruption({.begins = true});
        player.playNext();
        prepare();
        EXPECT_EQ(player.currentMediaItem(), b);
        EXPECT_EQ(player.playbackStatus(), Paused);
        if (isPaused)
            player.pause(); // as the sleep timer does
        session.reportInterruption({.begins = false});
        settle();
        EXPECT_EQ(player.playbackStatus(), isPaused ? Paused : Playing);
    }
}

// Losing the headset makes the interruption's pause a lasting one: its end no longer resumes, and
// it takes a press of play. OutputRouteLost is read without settle(), as it has to be set at once.
TEST_F(Player, IsQuietWhenTheHeadsetIsPulledOut) {
    auto &session = AudioSession::sharedInstance();
    playAll();
    session.reportInterruption({.begins = true});
    session.reportRoute({}, RouteChangeReason::OldDeviceUnavailable);
    EXPECT_TRUE(OutputRouteLost); // the engine falls silent at once
    session.reportInterruption({.begins = false});
    EXPECT_THAT(commands(), ElementsAre("pause"));
    player.play();
    settle();
    session.reportRoute({}, RouteChangeReason::NewDeviceAvailable);
    EXPECT_THAT(commands(), ElementsAre("resume"));
    EXPECT_FALSE(OutputRouteLost);

    // Also between two songs.
    engine->ends();
    settle();
    session.reportRoute({}, RouteChangeReason::OldDeviceUnavailable);
    prepare();
    EXPECT_EQ(engine->GetPlayStatus(), RaPlayStatus::Paused);
}

// The limit lies at 100 seconds. After 99 a plain resume is enough; after 100 the player first
// seeks to 5000, where the engine already stands, and then resumes.
TEST_F(Player, OpensTheSourceAnewAfterALongPause) {
    playAll();
    engine->position = 5000;
    for (const auto &[pause, expected] :
         {std::pair(99s, std::vector<std::string>{"pause", "resume"}),
          std::pair(100s, std::vector<std::string>{"pause", "seek 5000", "resume"})}) {
        player.pause();
        settle();
        clock.advance(pause);
        player.play();
        EXPECT_EQ(commands(), expected);
    }
}

} // namespace
