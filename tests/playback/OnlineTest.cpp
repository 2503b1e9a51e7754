/*
 * Holds the player to what a listener may expect when addresses, servers, networks, disks or files
 * fail. The test speaks for both sides: it tells the engine's events and failures, and answers for
 * the online service by posting its notice. Questions for an address gather in requested, those to
 * the user in questions, where answer settles the newest. Waiting happens on the fixture's clock,
 * so an hour costs nothing. The tests then compare the engine's commands, the told changes and the
 * status, and drop earlier commands before a step whose own ones matter.
 */
#include "PlayerFixture.h"
#include "engine/http/AnswerOnTheWay.h"
#include "engine/http/CRaHttpClient.h"
#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/Bundle.h"
#include "platform/net/HttpRoute.h"
#include "platform/net/Reachability.h"
#include "playback/PlaybackServices.h"
#include "support/TestAudio.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::SizeIs;
using enum PlaybackStatus;
using Event = RaPlayerEventCode;

namespace {

// A player beside an online service that the test speaks for.
class OnlinePlayer : public PlayerFixture {
protected:
    // Begins on WiFi, so that no question about the cellular network comes up unless a test
    // changes the network. Of several questions to the user just the newest callback is kept in
    // answer; a test that needs an older one copies it in time.
    OnlinePlayer() {
        networkIs(NetworkStatus::ReachableViaWiFi);
        playbackServices().requestDownloadUrl = [this](int id) { requested.push_back(id); };
        playbackServices().ask = [this](const auto &question, auto answered) {
            questions.push_back(question.message);
            answer = answered;
        };
    }
    // The hooks refer to this object and the services outlive it, so they must be taken out. The
    // network is put back for the tests that follow.
    ~OnlinePlayer() override {
        playbackServices() = {};
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    // An empty url makes an answer without a song: the service is there but has no address.
    // Otherwise the song is called "online", which is what the tests look for in told, and lasts
    // 03:20, which is 200 seconds.
    void serviceAnswers(int id, const QString &url) {
        UrlListAnswer reply{id};
        if (!url.isEmpty()) {
            OnlineMusicInfoModel info;
            info.song_id = id;
            info.song_name = "online";
            OnlineMusicUrlInfoModel address;
            address.url = url;
            address.type = 1;
            address.duration = "03:20";
            info.audition_list.append(address);
            reply.song = info;
        }
        Notices::OMMessage_GetUrlListBySongId.post(reply);
        settle();
    }
    // Unlike an empty answer this is none at all. statusOnTheWay says what something between
    // player and service has replied in its place, with 0 for plain silence.
    void serviceIsAway(int id, int statusOnTheWay = 0) {
        Notices::OMMessage_GetUrlListBySongId.post(
            {.onlineSongId = id, .isUnanswered = true, .statusOnTheWay = statusOnTheWay});
        settle();
    }
    // Its server is silent. The service names it again, or is silent, too.
    double secondsUntil(const MediaItemPtr &next, const QString &address = {}) {
        // Each turn reports the server as missed, answers a waiting question if an address was
        // given, and lets one second pass. It gives up after an hour, so a result of 3600 means
        // that next never came. The questions in requested are used up on the way, even without an
        // address.
        const Milliseconds begin = RunLoop::now();
        while (player.currentMediaItem() != next && RunLoop::now() - begin < 1h) {
            engine->tell(Event::ServerMissed);
            settle();
            if (!std::exchange(requested, {}).empty() && !address.isEmpty())
                serviceAnswers(player.currentMediaItem()->onlineSongId(), address);
            clock.advance(1s);
            settle();
        }
        return std::chrono::duration<double>(RunLoop::now() - begin).count();
    }
    void hearToItsEnd() {
        prepare();
        engine->ends();
        settle();
    }
    void networkIs(NetworkStatus status) {
        // Called for its effect alone: the shared object has to exist when the change of network
        // is announced.
        GeneralParameter::sharedParameter();
        Reachability::pretend(status);
        settle();
    }
    void arrives(int id) { // a whole song, in the place that the player named
        // QFile::copy doesn't overwrite, so a song can arrive again only after its file is gone;
        // tests remove it first where needed. The assertion leaves just this helper, and the test
        // itself goes on.
        ASSERT_TRUE(QFile::copy(QString::fromStdString(testAudioPath("mp3-128-joint.mp3")),
                                StreamMediaCacheManager::filePath(id)));
    }
    static bool hasArrived(int id) { return QFile::exists(StreamMediaCacheManager::filePath(id)); }

    std::vector<int> requested;
    std::vector<QString> questions;
    std::function<void(bool)> answer;
    // The first can be opened at once, the second needs the service. Many tests rest on this
    // difference, and clear the address of the second again after an answer has given it one.
    const MediaItemPtr song = onlineSong(71, "http://music.example/71.mp3");
    const MediaItemPtr other = onlineSong(72, {});
};

TEST_F(OnlinePlayer, KeepsAWholeSongForTheNextTime) {
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    // A download is first given its place in the cache and then opened by its address. A song from
    // the cache is opened as "71", without a cache command, which is how the checks below tell
    // both apart.
    EXPECT_THAT(commands(), ElementsAre("cache 71", "open 71.mp3"));
    prepare();
    arrives(71);
    engine->tell(Event::CacheCompleted);
    player.playMediaItem(a); // at once, while it is read through
    commands();
    player.playMediaItem(song);
    EXPECT_THAT(commands(), ElementsAre("stop", "open 71"));
    engine->buffered = 0; // it is no download
    EXPECT_EQ(player.currentBufferPercent(), 100);
    player.playMediaItem(a);
    commands();
    player.playMediaItem(song);
    EXPECT_THAT(commands(), ElementsAre("stop", "open 71"));           // any number of times
    ASSERT_TRUE(QFile::remove(StreamMediaCacheManager::filePath(71))); // to have room on the disk
    // The cache has noted the song, but its file is gone. The player must notice that and download
    // it again, not open a path that leads nowhere.
    player.playMediaItem(song);
    EXPECT_THAT(commands(), ElementsAre("stop", "cache 71", "open 71.mp3"));

    // What is shorter than it says may be half of it. If it comes so again, there is no more.
    for (const bool cameBefore : {false, true}) {
        const QString path = StreamMediaCacheManager::filePath(71);
        // In the second round this copy succeeds only if the first half file was removed, as it
        // wouldn't be overwritten. So the assertion also shows that a rejected file doesn't stay
        // behind.
        ASSERT_TRUE(QFile::copy(QString::fromStdString(testAudioPath("mp3-vbr-crc.mp3")), path));
        ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() / 2));
        engine->tell(Event::CacheCompleted);
        settle();
        EXPECT_EQ(player.streamMediaCacheMgr().isInCache(71), cameBefore);
    }
}

TEST_F(OnlinePlayer, ForgetsHalfASong) {
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    prepare();
    arrives(71);
    // Begun anew meanwhile: the file is the new download's.
    player.playMediaItem(song);
    settle();
    // Leaving a song normally discards its unfinished file. Here the same song follows, whose new
    // download has the same path, so discarding it late would take the file away from under the
    // engine.
    EXPECT_TRUE(hasArrived(71));
    prepare();
    // No CacheCompleted was told, so the file counts as unfinished and goes with the change of
    // song.
    player.playMediaItem(a);
    settle();
    EXPECT_FALSE(hasArrived(71));

    // Also where a whole one was, which is damaged by now.
    arrives(71);
    player.streamMediaCacheMgr().add(song);
    settle();
    player.playMediaItem(song);
    settle();
    EXPECT_TRUE(player.isPlayingLocalMusic());
    // Nothing could be decoded from the cached file, so it has to go before the same path serves
    // for the download.
    engine->fails(RaKErrNoFirstFrame);
    settle();
    serviceAnswers(71, "http://music.example/71.mp3");
    EXPECT_FALSE(hasArrived(71)); // else it would go on from there
}

TEST_F(OnlinePlayer, AsksForAnAddress) {
    player.setPlayerList(nullptr, {other, song});
    player.playMediaItem(other);
    EXPECT_THAT(commands(), IsEmpty());
    EXPECT_THAT(requested, ElementsAre(72));
    // Answers are matched by number: one for 71 must not open anything while 72 is awaited. A
    // stored answer for 72 doesn't count either, and the wait goes on until the service itself
    // replies.
    serviceAnswers(71, "http://music.example/other.mp3"); // to an earlier question
    Notices::OMMessage_GetUrlListBySongId.post({.onlineSongId = 72, .isFromCache = true}); // may be old
    EXPECT_THAT(commands(), IsEmpty());
    serviceAnswers(72, "http://music.example/72.mp3");
    EXPECT_THAT(commands(), ElementsAre("cache 72", "open 72.mp3"));
    // No file of this machine, whatever the service says.
    player.playMediaItem(song);
    song->setUrl(QUrl("file:///etc/passwd"));
    player.playMediaItem(song);
    settle();
    // A file address is treated as if there were none, so the service is asked for a proper one.
    EXPECT_EQ(requested.back(), 71);
}

TEST_F(OnlinePlayer, ShowsTheChosenSongWhileItsAddressIsAwaited) {
    playAll();
    other->setTitle("72"); // a link knows no more
    player.playMediaItem(other);
    settle();
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("item 72", "status 4"));
    // While the address is awaited the player counts as playing and loading at once, so the user
    // sees that the choice was taken.
    EXPECT_TRUE(player.isPlaying() && player.isLoading());
    serviceAnswers(72, "http://music.example/72.mp3");
    prepare();
    // The item is told a second time because the answer brought its real name. Without the title
    // set above the change couldn't be seen.
    EXPECT_THAT(told, ElementsAre("item online", "status 2"));

    // Also one that comes by itself.
    other->setUrl({});
    player.setPlayerList(nullptr, {a, other});
    player.playMediaItem(a);
    prepare();
    told.clear();
    engine->ends();
    settle();
    EXPECT_THAT(told, testing::Contains("item online"));

    // Nobody has an address: it stays, and the play button asks again.
    player.preparePlayMediaItem(a, 42);
    player.playMediaItem(other);
    other->setUrl({});
    player.playMediaItem(other);
    clock.advance(10s); // of which nothing is heard
    serviceAnswers(72, {});
    // The list has another song, but the user chose this one. So the player stays on it and fails,
    // rather than going on to something nobody asked for.
    EXPECT_EQ(player.currentMediaItem(), other);
    EXPECT_EQ(player.playbackStatus(), Failed);
    requested.clear();
    player.play();
    EXPECT_THAT(requested, ElementsAre(72));
}

TEST_F(OnlinePlayer, IsQuietWhenTheHeadsetIsPulledOutBeforeTheAddressComes) {
    player.setPlayerList(nullptr, {other});
    player.playMediaItem(other);
    settle();
    // There is nothing in the engine yet that could be paused. The player has to remember the wish
    // and apply it when the song is ready, or it would sound from the loudspeaker.
    AudioSession::sharedInstance().reportRoute({}, RouteChangeReason::OldDeviceUnavailable);
    serviceAnswers(72, "http://music.example/72.mp3");
    prepare();
    EXPECT_EQ(player.playbackStatus(), Paused);
    player.play();
    settle();
    EXPECT_EQ(player.playbackStatus(), Playing);
}

TEST_F(OnlinePlayer, GoesOnceThroughAListWithoutAddresses) {
    const MediaItemPtr third = onlineSong(73, {});
    player.setPlayerList(nullptr, {other, third});
    player.playNext();
    settle();
    serviceAnswers(72, {});
    serviceAnswers(73, {});
    settle();
    // Each song is asked for once. After the empty answer for 73 the player doesn't begin again
    // with 72, which would go round without end.
    EXPECT_THAT(requested, ElementsAre(72, 73));
    EXPECT_EQ(player.playbackStatus(), Idle);
}

TEST_F(OnlinePlayer, APausedSongStaysPausedWhenItsConnectionBreaks) {
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    prepare();
    for (const bool paused : {false, true}) {
        if (paused)
            player.pause();
        settle();
        arrives(71);
        engine->fails(paused ? RaKErrReceiveFailed : RaKErrConnectionClosed, paused ? 90'000 : 60'000);
        settle();
        // The part that has arrived must still be there, since the download goes on from it.
        // Removing it also makes room for arrives() in the second round.
        EXPECT_TRUE(QFile::remove(StreamMediaCacheManager::filePath(71))); // it would go on from there
        engine->takeCommands();
        told.clear();
        serviceAnswers(71, "http://music.example/new.mp3");
        EXPECT_THAT(commands(), IsSupersetOf({"open new.mp3", paused ? "seek 90000" : "seek 60000"}));
        EXPECT_THAT(told, testing::Not(testing::Contains("item online"))); // it is no other song
        prepare();
        EXPECT_EQ(player.playbackStatus(), paused ? Paused : Playing);
    }
}

TEST_F(OnlinePlayer, GoesOnInItsPlaceAfterTheUserWasAsked) {
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    prepare();
    networkIs(NetworkStatus::ReachableViaWWAN);
    engine->fails(RaKErrNetwork, 90'000);
    settle();
    serviceAnswers(71, "http://music.example/newer.mp3");
    answer(true);
    // The place has to survive two waits, that for the new address and that for the user's consent
    // to the cellular network.
    EXPECT_THAT(commands(), IsSupersetOf({"open newer.mp3", "seek 90000"}));
}

TEST_F(OnlinePlayer, PassesOverASongThatFailsTwiceWhileTheServiceAnswers) {
    const MediaItemPtr third = onlineSong(73, "http://music.example/73.mp3");
    struct {
        RaResult error;
        // These failures speak against the song and not against the line. As the service answers
        // each time, a second failure is enough to go on.
        int detail;
    } const cases[] = {{RaKErrNetwork, 403},
                       {RaKErrNetwork, BadAnswer},
                       {RaKErrNetwork, BadContentLength},
                       {RaKErrNoFrameAtEnd, 0},
                       {RaKErrDecodingFailed, 0}};
    player.setPlayerList(nullptr, {song, third});
    for (const auto &[error, detail] : cases) {
        // The song is reached by playNext() and not chosen itself. A chosen one would stay and
        // show its failure; this one may be passed over.
        player.playMediaItem(third);
        player.playNext();
        settle();
        for (int failures = 0; failures < 2; ++failures) {
            EXPECT_EQ(player.currentMediaItem(), song);
            // Clears what the round before has left, as arrives() can't write over it.
            player.streamMediaCacheMgr().removeTempCache(*song);
            arrives(71);
            engine->fails(error, 0, detail);
            settle();
            // What a refused download has left can be continued. Data that couldn't be decoded
            // would fail again, so that file is dropped.
            EXPECT_EQ(hasArrived(71), error == RaKErrNetwork);
            engine->takeCommands();
            serviceAnswers(71, "http://music.example/new.mp3");
        }
        EXPECT_THAT(commands(), IsSupersetOf({"open 73.mp3"}));
    }

    // Nobody listens in a pause: it stays, for as long as it takes.
    player.setPlayerList(nullptr, {song, third, a});
    prepare();
    player.pause();
    settle();
    for (int hour = 0; hour < 3; ++hour) {
        clock.advance(1h);
        engine->takeCommands();
        engine->fails(RaKErrConnectionTimedOut, 30'000);
        // Three failures in a row, each an hour apart, would be enough to pass over a song that is
        // heard. In a pause it is opened again in its place, and the pause itself holds.
        EXPECT_THAT(commands(), IsSupersetOf({"open 73.mp3", "seek 30000"}));
    }
    prepare();
    EXPECT_EQ(player.playbackStatus(), Paused);
}

TEST_F(OnlinePlayer, WaitsForThatSongWhileSomethingElseAnswers) {
    // Some of these errors are the same as in the test before. The difference is that the service
    // gives no answer of its own, so the fault lies with the network and not with the song.
    struct {
        RaResult error;
        int detail;
        int onTheWay; // in place of the service
    } const cases[] = {{RaKErrNetwork, BadAnswer, NetworkWantsLogIn},
                       {RaKErrNetwork, BadContentLength, 0},
                       {RaKErrNoFirstFrame, 0, NetworkWantsLogIn},
                       {RaKErrConnectionTimedOut, NetworkWantsLogIn, 0}};
    player.setPlayerList(nullptr, {song, other});
    for (const auto &[error, detail, onTheWay] : cases) {
        player.playMediaItem(other);
        player.playNext();
        prepare();
        // 60 attempts of 30 seconds are half an hour. Still the song is neither passed over nor
        // failed, as the next one would need the same network.
        for (int attempt = 0; attempt < 60; ++attempt) {
            engine->fails(error, 60'000, detail);
            settle();
            serviceIsAway(71, onTheWay);
            clock.advance(30s);
            settle();
        }
        EXPECT_EQ(player.currentMediaItem(), song);
        EXPECT_EQ(player.playbackStatus(), Opening);
        engine->takeCommands();
        engine->fails(error, 60'000, detail);
        settle();
        // The real answer may come right after a failure, or after one more failure and one more
        // silence. Either way the song goes on at 60 seconds.
        for (const bool isOpenedAnew : {false, true}) {
            if (isOpenedAnew) {
                engine->fails(error, 60'000, detail);
                settle();
                serviceIsAway(71, onTheWay);
            }
            serviceAnswers(71, "http://music.example/71.mp3");
            EXPECT_THAT(commands(), IsSupersetOf({"open 71.mp3", "seek 60000"}));
        }
    }
}

TEST_F(OnlinePlayer, FindsASongThatHasMovedToAnotherServer) {
    // Reports a missed server and hands out the numbers that were asked for because of it. The
    // list is emptied, so each call shows its own questions alone.
    const auto askedWhenServerIsMissed = [&] {
        engine->tell(Event::ServerMissed);
        settle();
        return std::exchange(requested, {});
    };
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    settle();
    engine->takeCommands();
    EXPECT_THAT(askedWhenServerIsMissed(), ElementsAre(71));
    EXPECT_THAT(askedWhenServerIsMissed(), IsEmpty()); // the answer is on its way
    // The path is new but the server is the same, for which the engine is waiting anyway. Opening
    // it anew would gain nothing.
    serviceAnswers(71, "http://music.example/other-path.mp3");
    EXPECT_THAT(commands(), IsEmpty()); // the engine waits for that server already
    EXPECT_THAT(askedWhenServerIsMissed(), IsEmpty());
    clock.advance(10s);
    // Ten seconds after the answer the service may be asked again, but not sooner, however often
    // the engine reports the server as missed.
    EXPECT_THAT(askedWhenServerIsMissed(), ElementsAre(71));
    serviceAnswers(71, "http://second.example/second.mp3");
    EXPECT_THAT(commands(), IsSupersetOf({"open second.mp3"}));
    EXPECT_THAT(askedWhenServerIsMissed(), ElementsAre(71));
    // The song has moved from the first server to the second without being heard. A third server
    // isn't tried in that case.
    serviceAnswers(71, "http://third.example/third.mp3");
    EXPECT_THAT(commands(), IsEmpty()); // else it might go on for ever

    // Once it was heard, it may move again. It goes on in its place.
    prepare();
    engine->position = 60'000;
    EXPECT_THAT(askedWhenServerIsMissed(), ElementsAre(71));
    serviceAnswers(71, "http://third.example/third.mp3");
    EXPECT_THAT(commands(), IsSupersetOf({"open third.mp3", "seek 60000"}));

    // Not when its server is back before the service answers.
    prepare();
    EXPECT_THAT(askedWhenServerIsMissed(), ElementsAre(71));
    // The engine has got data again, which makes the open question pointless. Its late answer must
    // not interrupt a song that plays.
    engine->tell(Event::BufferingDone);
    settle();
    engine->takeCommands();
    serviceAnswers(71, "http://fourth.example/fourth.mp3");
    EXPECT_THAT(commands(), IsEmpty());

    // Nor is another one heard while the engine still has some of it.
    player.setPlayerList(nullptr, {song, a});
    engine->position = 90'000;
    engine->tell(Event::ServerMissed);
    settle();
    for (int minute = 0; minute < 3; ++minute) {
        // The place moves on by a minute for each minute on the clock, so the song is being heard
        // from what was loaded before. The missed server alone is no reason to change to a, though
        // a needs no network.
        engine->position += 60'000;
        clock.advance(1min);
        settle();
        EXPECT_EQ(player.currentMediaItem(), song);
    }
}

TEST_F(OnlinePlayer, WaitsForTheServiceAsLongAsAListenerWould) {
    other->setStartPlayAtTime(42);
    player.setPlayerList(nullptr, {other, song});
    player.playNext();
    settle();
    serviceIsAway(72);
    for (int second = 0; second < 60; ++second) {
        clock.advance(1s);
        serviceIsAway(72);
    }
    // One question when the song was chosen and one for each of the six times ten seconds: 1 + 60
    // / 10 = 7. The silence told each second doesn't cause more.
    EXPECT_THAT(requested, SizeIs(7)); // each ten seconds
    EXPECT_TRUE(player.isPlaying());
    serviceAnswers(72, "http://music.example/72.mp3");
    // The start time of 42 seconds was set before the address was known and has to outlast the
    // wait. The engine takes it in milliseconds.
    EXPECT_THAT(commands(), ElementsAre("cache 72", "open 72.mp3", "seek 42000"));

    // Who waits alone has time for a slow server, too, once the line is back.
    other->setUrl({});
    player.setPlayerList(nullptr, {other});
    player.playMediaItem(other);
    // Four minutes pass without the service. They must not be charged to the server of the song,
    // which is given its own time once the address is known.
    for (int minute = 0; minute < 4; ++minute) {
        settle();
        clock.advance(1min);
        serviceIsAway(72);
    }
    for (int second = 0; second < 40; second += 10) {
        serviceAnswers(72, "http://music.example/72.mp3");
        EXPECT_EQ(player.playbackStatus(), Opening);
        clock.advance(10s);
        settle();
    }
    player.setPlayerList(nullptr, {other, song});

    // Then another song has its turn, unless no other would be better off.
    for (const auto network : {NetworkStatus::NotReachable, NetworkStatus::ReachableViaWiFi}) {
        other->setUrl({});
        networkIs(network);
        player.playMediaItem(song);
        player.playNext();
        settle();
        serviceIsAway(72);
        clock.advance(httpPatience.listener);
        serviceIsAway(72);
        // Both songs need the network. Without any, the next one would be no better off and the
        // player stays; on WiFi the silence may concern this song alone, so the other has its
        // turn.
        EXPECT_EQ(player.currentMediaItem(), network == NetworkStatus::NotReachable ? other : song);
    }
}

TEST_F(OnlinePlayer, NobodyWaitsForASilentServerWhereAnotherSongIsInTheList) {
    const MediaItemPtr third = onlineSong(73, "http://music.example/73.mp3");
    player.setPlayerList(nullptr, {third, song});
    player.playMediaItem(third);
    player.playNext();
    settle();
    // The service names the same silent server again and again, which doesn't prolong the wait.
    // After about 80 seconds the list goes on.
    EXPECT_NEAR(secondsUntil(third, "http://music.example/71.mp3"), 80, 10);
}

TEST_F(OnlinePlayer, NobodyWaitsForTheLineWhereAnotherSongIsOnThisMachine) {
    const MediaItemPtr third = onlineSong(73, "http://music.example/73.mp3");
    // One that comes slowly is heard: the engine itself sees whether that is fast enough.
    player.setPlayerList(nullptr, {song, a});
    player.playMediaItem(a);
    player.playNext();
    settle();
    // Something has arrived, so the line isn't dead. From then on neither time nor missed servers
    // make the player leave the song, even for an hour.
    engine->arrived = 20'000;
    clock.advance(2min);
    EXPECT_THAT(requested, IsEmpty());
    EXPECT_GE(secondsUntil(a, "http://music.example/71.mp3"), 3600);
    player.setPlayerList(nullptr, {other, a});
    // arrived still has the value of the song before. It must not count for this one, which has no
    // address and can't have received anything.
    player.playMediaItem(other); // of which nothing comes
    EXPECT_NEAR(secondsUntil(a), 80, 10);
    engine->arrived = 0;

    const MediaItemPtr heardBefore = onlineSong(74, {}), downloaded = onlineSong(75, {});
    // Two more songs that need no network: one in the cache and one with an offline copy. The hook
    // gives a path for 75 alone, so the other songs can't be taken for offline ones.
    arrives(74);
    player.streamMediaCacheMgr().add(heardBefore);
    playbackServices().offlinePath = [](int id) { return id == 75 ? QString("/offline/75") : QString(); };
    int reasons = 0;
    foundationServices().showToast = [&](const QString &) { ++reasons; };
    // The songs 73 and 72 come right after the first one and need the network as well. Both have
    // to be passed over to reach a.
    player.setPlayerList(nullptr, {song, third, other, a, heardBefore, downloaded});
    for (const bool isChosen : {true, false}) {
        player.playMediaItem(isChosen ? song : downloaded);
        if (!isChosen)
            player.playNext();
        settle();
        EXPECT_NEAR(secondsUntil(a), 80, 5);
        // The total is 1 after both rounds: the chosen song explains why it was left, while the
        // one that came up by itself in the second round is left without a word.
        EXPECT_EQ(reasons, 1); // for the chosen one
    }

    // Nor between those, until the service answers.
    for (const MediaItemPtr &next : {heardBefore, downloaded, a}) {
        serviceIsAway(71);
        hearToItsEnd();
        EXPECT_EQ(player.currentMediaItem(), next);
    }
    requested.clear();
    clock.advance(10s);
    EXPECT_THAT(std::exchange(requested, {}), ElementsAre(71));
    player.pause();
    clock.advance(1h);
    EXPECT_THAT(requested, IsEmpty()); // nobody listens
    player.play();
    // The answer interrupts nothing. The song that plays is heard to its end, and then the one
    // that was held up has its turn.
    serviceAnswers(71, "http://music.example/71.mp3");
    hearToItsEnd();
    EXPECT_EQ(player.currentMediaItem(), song);

    // Nor is another song of the network tried meanwhile.
    player.setPlayerList(nullptr, {song, third});
    player.playMediaItem(song);
    EXPECT_GE(secondsUntil(third), 3600);

    // Nor does a list that is heard once begin anew.
    player.setRepeatMode(RepeatMode::Once);
    player.setPlayerList(nullptr, {a, song});
    player.playMediaItem(song);
    // In this mode a would be the beginning of a second round, since it stands before the song.
    // The player rather waits, though a could be played at once.
    EXPECT_GE(secondsUntil(a), 3600);
}

// The service was there before, and says nothing now.
TEST_F(OnlinePlayer, NobodyWaitsForTheLineWhoGoesOnAtOnce) {
    player.setPlayerList(nullptr, {song, a, b});
    player.playMediaItem(song);
    prepare();
    serviceAnswers(72, {});
    engine->fails(RaKErrConnectionTimedOut, 60'000);
    settle();
    // The clock hasn't moved since the failure, so the player changed at once and not after the 80
    // seconds of the test above.
    EXPECT_EQ(player.currentMediaItem(), a);
    player.playNext();
    // Going on to the next song is a reason to ask for the held-up one again, even though the ten
    // seconds between questions aren't over.
    EXPECT_THAT(requested, ElementsAre(71)); // without delay: songs may be short
    settle();
    EXPECT_EQ(player.currentMediaItem(), b);
    serviceAnswers(71, "http://music.example/71.mp3");
    hearToItsEnd();
    EXPECT_EQ(player.currentMediaItem(), song);

    // Nor for the service, while songs come whose address is known.
    const MediaItemPtr third = onlineSong(73, "http://music.example/73.mp3");
    player.setPlayerList(nullptr, {other, song, third});
    player.playMediaItem(other);
    EXPECT_NEAR(secondsUntil(song), 80, 5);
    engine->arrived = 20'000;
    prepare();
    player.playNext();
    settle();
    // Song 72 still waits for the silent service, so the list goes forward to 73, whose address is
    // known, and not back.
    EXPECT_EQ(player.currentMediaItem(), third);
}

TEST_F(OnlinePlayer, AListIsHeardOnceAndWholeHoweverOftenTheLineHoldsItUp) {
    // One break of the line: the song stops at position, another fills in, the service answers
    // meanwhile, and after the other's end the song is opened again where it stopped. The part
    // that was loaded has to be there throughout. It ends with the song prepared, ready for the
    // next break.
    const auto rideUpTo = [&](std::int64_t position, const MediaItemPtr &another) {
        player.streamMediaCacheMgr().removeTempCache(*song);
        arrives(71);
        engine->position = position;
        secondsUntil(another);       // the line is gone
        EXPECT_TRUE(hasArrived(71)); // it goes on from there
        serviceAnswers(71, "http://music.example/71.mp3");
        hearToItsEnd();
        engine->takeCommands();
        serviceAnswers(71, "http://music.example/new.mp3");
        EXPECT_THAT(commands(),
                    IsSupersetOf<std::string>({"open new.mp3", "seek " + std::to_string(position)}));
        prepare();
    };
    for (const RepeatMode mode : {RepeatMode::Once, RepeatMode::Shuffle}) {
        player.setPlayerList(nullptr, {song, a, other, b, c});
        player.playMediaItem(song);
        player.setRepeatMode(mode);
        prepare();
        rideUpTo(60'000, a);
        rideUpTo(120'000, b);
        rideUpTo(180'000, c);
        if (mode == RepeatMode::Once) {
            engine->position = 190'000;
            // In this mode a, b and c have been heard as fill-ins by now and 72 has no address. As
            // nothing may be heard twice, the player waits.
            EXPECT_GE(secondsUntil(a), 3600); // there is no other left
            serviceAnswers(71, "http://music.example/71.mp3");
        }
        hearToItsEnd();
        EXPECT_EQ(player.currentMediaItem(), other);
        if (mode == RepeatMode::Once) {
            serviceAnswers(72, "http://music.example/72.mp3");
            hearToItsEnd();
            // After 72 the round is complete, as the other three were heard during the breaks.
            // Repeating one of them here would mean that the list didn't remember them.
            EXPECT_EQ(player.playbackStatus(), Idle);
            other->setUrl({});
        }
    }

    // What shuffle has played lately isn't heard then.
    player.setPlayerList(nullptr, {song, a, other, b, c});
    player.playMediaItem(a);
    player.playMediaItem(song);
    settle();
    // Shuffle has just played a, so b fills in although a comes first after the song in the list.
    EXPECT_NEAR(secondsUntil(b), 80, 10);

    // What was heard early is passed over once, if the user doesn't begin anew.
    player.setRepeatMode(RepeatMode::List);
    player.setPlayerList(nullptr, {a, song, b, c});
    for (const bool isBegunAnew : {true, false}) {
        player.playMediaItem(song);
        prepare();
        rideUpTo(60'000, b);
        if (isBegunAnew)
            player.playMediaItem(song);
        // b filled in while the song was held up, so after the song comes c, then a, the song, and
        // b again in its usual place. If the user begins the song anew, b isn't passed over: b, c,
        // a, song, b.
        const QList<MediaItemPtr> round{c, a, song, b};
        for (const MediaItemPtr &next : isBegunAnew ? QList<MediaItemPtr>{b} + round : round) {
            hearToItsEnd();
            EXPECT_EQ(player.currentMediaItem(), next);
        }
    }

    // Also when the user goes on to it, unless it has left the list meanwhile.
    for (const bool isRemoved : {true, false}) {
        player.setPlayerList(nullptr, {a, song, b, c});
        player.playMediaItem(song);
        prepare();
        secondsUntil(b);
        serviceAnswers(71, "http://music.example/71.mp3");
        if (isRemoved)
            player.setPlayerList(nullptr, {a, b, c});
        else
            player.playNext();
        settle();
        // With the song gone from the list there is nothing to return to, and b stays. Otherwise
        // playNext() leads back to the held-up song and not on to c.
        EXPECT_EQ(player.currentMediaItem(), isRemoved ? b : song);
        serviceAnswers(71, "http://music.example/71.mp3");
        hearToItsEnd();
        EXPECT_EQ(player.currentMediaItem(), c);
    }

    // Or the one that is heard meanwhile has left it.
    player.setPlayerList(nullptr, {a, song, b, c});
    player.playMediaItem(song);
    prepare();
    secondsUntil(b);
    // b is no longer in the queue, so the next song can't be found from its place. The held-up one
    // must be remembered apart from it.
    player.setPlayerList(nullptr, {song, c});
    serviceAnswers(71, "http://music.example/71.mp3");
    hearToItsEnd();
    EXPECT_EQ(player.currentMediaItem(), song);
}

// The service is there all the time.
TEST_F(OnlinePlayer, ASongWhoseOwnServerStaysSilentHoldsUpItsListTwiceAtMost) {
    other->setUrl(QUrl("http://second.example/72.mp3"));
    player.setRepeatMode(RepeatMode::Once);
    // Both rounds let the song break off at 60 seconds and come back once. Then it either can't be
    // opened at all, or breaks off at the same place again.
    for (const bool isBegunAnew : {false, true}) { // up to where it fell silent before
        player.setPlayerList(nullptr, {song, other, a});
        player.playMediaItem(a);
        player.playNext();
        prepare();
        engine->position = 60'000;
        engine->fails(RaKErrConnectionTimedOut, 60'000);
        settle();
        EXPECT_EQ(player.currentMediaItem(), a);
        serviceAnswers(71, "http://music.example/71.mp3");
        hearToItsEnd();
        EXPECT_EQ(player.currentMediaItem(), song);
        serviceAnswers(71, "http://music.example/71.mp3");
        if (isBegunAnew) {
            prepare();
            engine->fails(RaKErrConnectionTimedOut, 60'000);
            settle();
            serviceAnswers(71, "http://music.example/71.mp3");
            // Having got no further than before, the song isn't tried a third time, although the
            // service keeps giving its address.
            EXPECT_EQ(player.currentMediaItem(), other);
        } else {
            // The second wait lasts about 40 seconds, half of the usual 80.
            EXPECT_NEAR(secondsUntil(other, "http://music.example/71.mp3"), 40, 5);
        }
        hearToItsEnd();
        // a was heard as a fill-in already, so the list ends after the second song.
        EXPECT_EQ(player.playbackStatus(), Idle);
    }
}

TEST_F(OnlinePlayer, GoesOnAfterASongThatWasHeardToItsEndWhateverItIsSaidToHave) {
    song->setDuration(300); // by the list
    player.setPlayerList(nullptr, {song, b});
    // Hides the helper of the same name in the fixture. This one starts the song from the
    // beginning and lets the engine state a length when it ends, while the song is really heard
    // for 200 seconds.
    const auto hearToItsEnd = [&](std::int64_t statedLength) {
        requested.clear();
        player.playMediaItem(song);
        prepare();
        engine->ends(statedLength);
        settle();
    };
    // The file states 205 seconds and ended at 200, which is close enough. The 300 of the list
    // don't matter, so nobody is asked.
    hearToItsEnd(205'000);
    EXPECT_THAT(requested, IsEmpty());
    EXPECT_EQ(player.currentMediaItem(), b);

    // Only its file can raise a doubt, which costs one more question. Until that is answered it waits, as any
    // song that breaks off.
    hearToItsEnd(300'000);
    serviceIsAway(71, NetworkWantsLogIn);
    EXPECT_NEAR(secondsUntil(b), 80, 10);
    hearToItsEnd(300'000);
    serviceIsAway(71, NetworkWantsLogIn);
    engine->takeCommands();
    serviceAnswers(71, "http://music.example/71.mp3");
    EXPECT_THAT(commands(), IsSupersetOf({"open 71.mp3", "seek 200000"}));
    prepare();
    engine->position = 200'000;
    // It ends at 200 seconds again, after a new address. That settles the doubt: requested still
    // has the one question, and the list goes on.
    engine->ends(300'000);
    settle();
    EXPECT_THAT(requested, ElementsAre(71));
    EXPECT_EQ(player.currentMediaItem(), b);
}

// The service answers, but no server of songs can be reached.
TEST_F(OnlinePlayer, AListWaitsForTheLineToItsSongs) {
    other->setUrl(QUrl("http://music.example/72.mp3"));
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    for (int attempt = 0; attempt < 2; ++attempt) {
        settle();
        engine->fails(RaKErrNetwork, 0, ConnectFailed);
        settle();
        serviceAnswers(71, "http://music.example/71.mp3");
    }
    EXPECT_EQ(player.playbackStatus(), Failed); // and says why, as it was chosen itself

    player.playMediaItem(other);
    player.playNext();
    // Reading the commands uses them up, so each call tells whether a song was opened since the
    // last one.
    const auto isOpened = [&] {
        return std::ranges::any_of(commands(),
                                   [](const auto &command) { return command.starts_with("open"); });
    };
    int tries = 0;
    // No server can be reached, so each song that is opened fails at once. The loop has to end by
    // the player's own pause; without one it would run through the list as fast as it can.
    for (; tries < 20 && isOpened(); ++tries) {
        engine->fails(RaKErrNetwork, 0, ConnectFailed);
        settle();
        serviceAnswers(player.currentMediaItem()->onlineSongId(), "http://music.example/new.mp3");
    }
    EXPECT_LT(tries, 20);
    EXPECT_TRUE(player.isPlaying());
    // The player still counts as playing while it rests, and tries again by itself after ten
    // seconds.
    clock.advance(10s);
    EXPECT_TRUE(isOpened());
}

TEST_F(OnlinePlayer, AsksAtOnceWhenTheNetworkIsAnotherOne) {
    player.playMediaItemWithoutPlayingList(other);
    settle();
    serviceIsAway(72);
    player.pause();
    clock.advance(10s);
    requested.clear();
    clock.advance(4min);
    EXPECT_THAT(requested, IsEmpty()); // nobody listens
    player.play();
    serviceIsAway(72);
    requested.clear();
    networkIs(NetworkStatus::NotReachable);
    serviceIsAway(72);
    networkIs(NetworkStatus::ReachableViaWiFi);
    // One question for each change of the network, though the clock has stood still since the last
    // one. The usual ten seconds don't hold back a question on a new network.
    EXPECT_THAT(requested, ElementsAre(72, 72));

    // A song that was opened during a call, or before, has its time afterwards.
    player.setPlayerList(nullptr, {other, a});
    for (const bool isBefore : {false, true}) {
        const auto open = [&] {
            player.playMediaItem(other);
            settle();
            serviceIsAway(72);
            clock.advance(1min);
        };
        if (isBefore)
            open();
        AudioSession::sharedInstance().reportCall(CallState::Connected);
        if (!isBefore)
            open();
        // Ten minutes are far more than the 80 seconds after which a would take over. They don't
        // count, because nobody can listen during a call.
        clock.advance(10min);
        AudioSession::sharedInstance().reportCall(CallState::Disconnected);
        settle();
        EXPECT_EQ(player.currentMediaItem(), other);
    }

    // One that comes and goes makes nobody wait any longer.
    player.setPlayerList(nullptr, {other, a});
    player.playMediaItem(other);
    for (Milliseconds time{}; time < httpPatience.listener; time += 5s) {
        // The network changes every five seconds, and each change causes a new question. If it
        // also restarted the wait, 80 seconds would never be reached and a never be heard.
        EXPECT_EQ(player.currentMediaItem(), time < 80s ? other : a);
        clock.advance(5s);
        networkIs(time / 5s % 2 == 0 ? NetworkStatus::NotReachable : NetworkStatus::ReachableViaWiFi);
        serviceIsAway(72);
    }
}

TEST_F(OnlinePlayer, WaitsForTheRestOfItsListWhileItIsPaused) {
    int asked = 0;
    // True says that more songs are on their way. They come later, as the same list with more in
    // it.
    playbackServices().fetchMoreSongs = [&] { return ++asked > 0; };
    const auto list = std::make_shared<ListTypeNormal>(5, "chart", 2, 0, ListKind::OnlineMusic);
    player.setPlayerList(list, {a, b});
    player.playMediaItem(b);
    prepare();
    player.playNext();
    settle();
    // b was the last song so far. The player doesn't go back to a but waits for the rest, with b
    // still shown.
    EXPECT_TRUE(player.isLoading());
    player.pause();
    clock.advance(1h);
    settle();
    EXPECT_EQ(player.currentMediaItem(), b);

    player.play();
    // Going on asks a second time, since the first request may have been lost during the hour. The
    // wait begins anew as well: one second before its end the new songs are still in time.
    EXPECT_EQ(asked, 2);
    clock.advance(httpPatience.listener - 1s);
    player.setPlayerList(list, {a, b, c});
    prepare();
    EXPECT_EQ(player.currentMediaItem(), c);
    EXPECT_EQ(player.playbackStatus(), Playing);

    // One song may repeat itself, and who goes back or shuffles has enough of them.
    for (const RepeatMode mode : {RepeatMode::One, RepeatMode::Shuffle, RepeatMode::List}) {
        player.setRepeatMode(mode);
        player.playMediaItem(c);
        prepare();
        engine->takeCommands();
        // Each of these ways has a song to go to without the rest of the list, so it must be
        // opened at once: c itself, a shuffled one, or the one before.
        mode == RepeatMode::List ? player.playPrevious() : engine->ends();
        EXPECT_THAT(commands(), testing::Contains(testing::StartsWith("open")));
    }

    // Nor does anybody wait for ever.
    player.playMediaItem(c);
    prepare();
    player.playNext();
    settle();
    clock.advance(httpPatience.listener);
    settle();
    // The rest never came within the listener's patience, so the list begins again with what it
    // has.
    EXPECT_EQ(player.currentMediaItem(), a);
}

TEST_F(OnlinePlayer, ARefusedSongIsOnItsWayWhileTheServiceIsAsked) {
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    settle();
    engine->fails(RaKErrNetwork);
    settle();
    // The server refused the song, but a new address may still come. To the user it is therefore
    // opening, not failed.
    EXPECT_EQ(player.playbackStatus(), Opening);
    Notices::OMMessage_GetUrlListBySongId.post({.onlineSongId = 71, .isUnanswered = true});
    player.pause();
    settle();
    EXPECT_EQ(player.playbackStatus(), Opening);
    engine->takeCommands();
    player.play(); // and there is no pause now
    // The service gave no answer, so the address already known is tried again as soon as the user
    // presses play.
    EXPECT_THAT(commands(), ElementsAre("cache 71", "open 71.mp3"));
    engine->fails(RaKErrNetwork);
    settle();
    serviceAnswers(71, {});
    EXPECT_EQ(player.playbackStatus(), Failed);
    engine->takeCommands();
    // After an empty answer nothing more can be expected, unlike after silence. So no later
    // attempt is made until the user asks for one.
    clock.advance(1min);
    EXPECT_THAT(commands(), IsEmpty()); // not by itself
}

TEST_F(OnlinePlayer, ASongThatWasWithdrawnIsCalledSo) {
    // Fixes the language, as the message is compared word for word.
    Bundle::setLanguage("zh-Hans");
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    settle();
    engine->fails(RaKErrNetwork, 0, 404);
    settle();
    // The server's 404 alone might mean an old address. Together with a service that has none
    // either, the song counts as withdrawn.
    serviceAnswers(71, {});
    EXPECT_EQ(player.currentMediaItem(), song);
    EXPECT_THAT(toasts, ElementsAre("无法播放《online》：这首歌已下架"));
}

TEST_F(OnlinePlayer, AProxyThatWantsAPasswordIsNotWaitedFor) {
    Bundle::setLanguage("zh-Hans");
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    player.setPlayerList(nullptr, {song, other});
    player.playNext();
    settle();
    // In HTTP 407 means that a proxy wants credentials. The service would be asked through the
    // same proxy, so no question is sent.
    engine->tell(Event::PlayException, static_cast<int>(RaKErrNetwork), 407);
    settle();
    EXPECT_THAT(requested, IsEmpty());
    player.playNext();
    settle();
    // This song has no address, so the proxy shows up in the reply to the question and not in the
    // engine. The outcome has to be the same: failed at once, with the same message.
    Notices::OMMessage_GetUrlListBySongId.post(
        {.onlineSongId = 72, .isUnanswered = true, .statusOnTheWay = ProxyWantsLogIn});
    settle();
    EXPECT_EQ(player.currentMediaItem(), other); // no other song could be had either
    EXPECT_EQ(player.playbackStatus(), Failed);
    EXPECT_THAT(toasts, ElementsAre("无法播放《online》：代理服务器需要密码",
                                    "无法播放《online》：代理服务器需要密码"));
}

TEST_F(OnlinePlayer, TheSongAfterABrokenOneBeginsAtItsBeginning) {
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    prepare();
    engine->fails(RaKErrConnectionClosed, 60'000);
    settle();
    serviceAnswers(71, {});
    engine->takeCommands();
    serviceAnswers(72, "http://music.example/72.mp3");
    // The exact list matters: there is no seek, so the 60 seconds of the broken song aren't
    // carried over to the next.
    EXPECT_THAT(commands(), ElementsAre("cache 72", "open 72.mp3"));
}

TEST_F(OnlinePlayer, ASongThatIsChosenAfterAPausePlays) {
    playAll();
    player.pause();
    player.playMediaItemWithoutPlayingList(song);
    prepare();
    // The pause belonged to the song before and must not cling to the one that the user has just
    // chosen.
    EXPECT_EQ(player.playbackStatus(), Playing);

    // Nobody is asked for a file, either.
    player.playMediaItem(a);
    prepare();
    player.pause();
    player.play();
    settle();
    EXPECT_THAT(requested, IsEmpty());
}

TEST_F(OnlinePlayer, StreamsOrSkipsASongWhoseFileIsDamaged) {
    a->setPersistentID(70);
    playbackServices().offlinePath = [](int) { return QString("/offline/71.mp3"); };
    // Brings the item up by playNext(), so that it isn't a chosen one, and lets its file yield no
    // sound. Commands up to then are dropped, so callers see just the reaction.
    const auto isDamaged = [&](const MediaItemPtr &item) {
        player.setPlayerList(nullptr, {item, b});
        player.playMediaItem(b);
        player.playNext();
        settle();
        engine->takeCommands();
        engine->fails(RaKErrNoFirstFrame);
        settle();
    };
    for (const MediaItemPtr &item : {a, song}) { // a download, and an offline copy
        isDamaged(item);
        serviceAnswers(item->onlineSongId(), "http://music.example/new.mp3");
        EXPECT_THAT(commands(), IsSupersetOf({"open new.mp3"}));
        prepare();
        arrives(item->onlineSongId());
        engine->tell(Event::CacheCompleted);
        settle();
        // The streamed song is kept for 71, whose offline copy is damaged, but not for a, which
        // remains a local file, as is checked after the loop.
        EXPECT_EQ(player.streamMediaCacheMgr().isInCache(item->onlineSongId()), item == song);
        isDamaged(item);
        serviceAnswers(item->onlineSongId(), {});
        EXPECT_THAT(commands(), ElementsAre("open b"));
        prepare();
    }
    EXPECT_TRUE(a->isLocalFile());
    for (const MediaItemPtr &item : {a, song}) { // no service is needed where its address is known
        OnlineMusicUrlInfoModel address;
        address.url = "http://music.example/known.mp3";
        item->setAuditionURLLists({address});
        // The address is known from the list, so the stream is opened without an answer from the
        // service.
        isDamaged(item);
        EXPECT_THAT(commands(), IsSupersetOf({"open known.mp3"}));
        engine->fails(RaKErrNetwork, 0, ConnectFailed);
        settle();
        serviceIsAway(item->onlineSongId());
        EXPECT_THAT(commands(), ElementsAre("open b")); // as it would be without an address
        prepare();
        item->setAuditionURLLists({});
    }
    // Alone it is given up where its address is silent, too.
    OnlineMusicUrlInfoModel address;
    address.url = "http://music.example/known.mp3";
    a->setAuditionURLLists({address});
    player.setPlayerList(nullptr, {a});
    player.playMediaItem(a);
    // The file fails first, then the stream at the known address. With no other song in the list
    // the player has to end in failure and not keep trying.
    for (const RaResult error : {RaKErrNoFirstFrame, RaKErrConnectionTimedOut}) {
        settle();
        engine->fails(error);
    }
    settle();
    EXPECT_EQ(player.playbackStatus(), Failed);
    a->setAuditionURLLists({});

    // No mobile network for what should have cost nothing.
    networkIs(NetworkStatus::ReachableViaWWAN);
    isDamaged(song);
    serviceAnswers(71, "http://music.example/new.mp3");
    // Without asking the user, too: the song came up by itself and should have been played from
    // the disk, so the next one takes over.
    EXPECT_THAT(commands(), ElementsAre("open b"));

    playbackServices() = {}; // without a service the answer comes at once
    isDamaged(a);
    EXPECT_THAT(commands(), ElementsAre("open b"));
    player.setPlayerList(nullptr, {b, other, c});
    prepare();
    told.clear();
    // The song after b has no address and there is no service. It is passed over in silence, and c
    // is the next that is shown.
    engine->ends();
    settle();
    EXPECT_EQ(player.currentMediaItem(), c);
    EXPECT_THAT(std::exchange(told, {}), testing::Not(testing::Contains("item online"))); // it was never seen
    player.playMediaItem(other);
    settle();
    EXPECT_THAT(told, testing::Contains("item online"));
}

TEST_F(OnlinePlayer, ASongWhoseDiskGoesAwayPlaysOnFromTheNetwork) {
    a->setPersistentID(70);
    // A download, and an offline copy, whose loss the library may have noticed at once.
    for (const auto &[item, isCopyKnown] : {std::pair(a, true), {song, true}, {song, false}}) {
        playbackServices().offlinePath = [](int) { return QString("/offline/71.mp3"); };
        player.setPlayerList(nullptr, {item, b});
        player.playMediaItem(item);
        prepare();
        if (!isCopyKnown)
            playbackServices().offlinePath = [](int) { return QString(); };
        engine->fails(RaKErrAccessFailed, 60'000);
        settle();
        // Where the path is still known, the player tries the file once more and fails. Where it
        // isn't, the old address is tried and refused with 403. Both lead to the service, and the
        // 60 seconds must outlast this second failure, which names no place.
        isCopyKnown ? engine->fails(RaKErrAccessFailed) : engine->fails(RaKErrNetwork, 0, 403);
        settle();
        engine->takeCommands();
        serviceAnswers(item->onlineSongId(), "http://music.example/new.mp3");
        EXPECT_THAT(commands(), IsSupersetOf({"open new.mp3", "seek 60000"}));
        prepare();
        EXPECT_EQ(player.playbackStatus(), Playing);
        engine->buffered = 50;
        // Half of it is loaded, so the player must report buffering: the song is a stream now and
        // no longer a file on the disk.
        EXPECT_TRUE(player.isBuffering());
    }
}

TEST_F(OnlinePlayer, StandsStillAfterANoAndAsksAgain) {
    playAll();
    networkIs(NetworkStatus::ReachableViaWWAN);
    player.playMediaItem(song);
    answer(false);
    settle();
    EXPECT_THAT(told, ElementsAre("item online", "status 5"));
    player.play();
    ASSERT_EQ(questions.size(), 2);
    // The next question replaces answer, so this one is kept to be answered too late.
    const auto second = answer;
    player.playMediaItem(song); // an impatient hand, which is asked twice
    answer(true);
    prepare();
    // The no belongs to a question that the newer one has replaced. It must not stop the song that
    // was allowed since.
    second(false);
    settle();
    EXPECT_EQ(player.currentMediaItem(), song);
    EXPECT_EQ(player.playbackStatus(), Playing);
}

TEST_F(OnlinePlayer, TheLastWordOnBufferingIsTheNewest) {
    player.playMediaItemWithoutPlayingList(song);
    prepare();
    bool isBuffering = false;
    const auto begins = Notices::AuditionIsBuffering.observe([&] { isBuffering = true; });
    const auto ends = Notices::AuditionBufferCompleted.observe([&] { isBuffering = false; });
    // All three are told before the event loop runs, so they are handled together. If the notices
    // were merged or reordered, the state would stay at buffering.
    for (const auto event : {Event::BufferingDone, Event::BufferingStarted, Event::BufferingDone})
        engine->tell(event);
    settle();
    EXPECT_FALSE(isBuffering);
}

TEST_F(OnlinePlayer, AnotherQueueMayWaitWhileASongBreaksOff) {
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    prepare();
    engine->tell(Event::ServerMissed);
    settle();
    // The song still plays but is no longer in the queue.
    player.setPlayerList(nullptr, {a});
    serviceAnswers(71, "http://second.example/71.mp3");
    clock.advance(1min);
    engine->fails(RaKErrConnectionClosed, 60'000);
    settle();
    // The new queue was never started by the user, so the failure of the old song doesn't set a
    // going. Later answers for that song change nothing either.
    EXPECT_EQ(player.playbackStatus(), Failed);
    serviceAnswers(71, "http://music.example/new.mp3");
    EXPECT_EQ(player.playbackStatus(), Failed);
    player.play(); // there is no song
    EXPECT_EQ(player.playbackStatus(), Failed);
}

TEST_F(OnlinePlayer, AsksBeforeItUsesTheCellularNetwork) {
    other->setUrl(QUrl("http://music.example/72.mp3"));
    player.setPlayerList(nullptr, {song, other});
    player.playMediaItem(song);
    prepare();
    networkIs(NetworkStatus::ReachableViaWWAN);
    engine->ends();
    settle();
    // The next songs would need the cellular network, and nobody chose them. So they are passed
    // over without a question until none is left.
    EXPECT_EQ(player.playbackStatus(), Idle); // all of the list is passed over
    EXPECT_THAT(questions, IsEmpty());

    player.setPlayerList(nullptr, {song, a});
    player.playMediaItem(song);
    settle();
    ASSERT_EQ(questions.size(), 1);
    EXPECT_FALSE(player.isLoading());
    const auto first = answer;
    player.playMediaItem(other); // which is asked for as well
    // A second song was chosen meanwhile, with a question of its own. The no to the first question
    // mustn't end the wait for the second.
    first(false);
    EXPECT_EQ(player.playbackStatus(), Opening);
    player.playMediaItem(a);
    settle();
    engine->takeCommands();
    // The same for a question whose song was left for a local one: a goes on opening, undisturbed
    // by the answer.
    answer(false);
    player.pause();
    EXPECT_THAT(commands(), IsEmpty()); // another song is on already
    EXPECT_EQ(player.playbackStatus(), Opening);
    player.play();

    // By itself it passes over such songs.
    prepare();
    engine->ends();
    settle();
    EXPECT_EQ(player.currentMediaItem(), a);

    // Unlike the end of a song, this is a wish of the user, so the third question is asked.
    player.playNext(); // the user
    settle();
    engine->takeCommands();
    QStringList hints;
    foundationServices().showToast = [&](const QString &text) { hints.append(text); };
    answer(true);
    EXPECT_THAT(commands(), ElementsAre("cache 71", "open 71.mp3"));
    EXPECT_THAT(hints, IsEmpty());
    player.playMediaItem(song);
    settle();
    // The yes holds from now on: there is no fourth question, just a hint that the cellular
    // network is in use. It comes with each start until it is switched off or WiFi is back.
    EXPECT_EQ(questions.size(), 3);
    EXPECT_THAT(hints, SizeIs(1));
    AuMusicPlayer::NetChangeHint.set(false); // the user wants to hear nothing of it
    player.playMediaItem(song);
    settle();
    EXPECT_THAT(hints, SizeIs(1));
    AuMusicPlayer::NetChangeHint.set(true);
    networkIs(NetworkStatus::ReachableViaWiFi);
    player.playMediaItem(song);
    settle();
    EXPECT_THAT(hints, SizeIs(1));
    // The hook writes to hints, which ends with this test, so it must be taken out here.
    foundationServices() = {};
}

TEST_F(OnlinePlayer, AsksNobodyBeforePlayIsPressed) {
    networkIs(NetworkStatus::ReachableViaWWAN);
    player.setPlayerList(nullptr, {song, other});
    // What must hold before play is pressed: the song and its 42 seconds are shown, but the engine
    // has no command and the user no question, even if the address has come.
    const auto waits = [&](const MediaItemPtr &last) {
        EXPECT_THAT(commands(), IsEmpty());
        EXPECT_THAT(questions, IsEmpty());
        EXPECT_EQ(player.playbackStatus(), Prepared);
        EXPECT_EQ(player.currentMediaItem(), last);
        EXPECT_EQ(player.currentTime(), 42);
    };
    player.preparePlayMediaItem(other, 42);
    serviceAnswers(72, "http://music.example/72.mp3");
    waits(other);
    player.preparePlayMediaItem(song, 42);
    waits(song);

    // A no is valid for that one press, so the second press asks again. Just the yes opens the
    // song, and in the prepared place.
    for (const bool yes : {false, true}) {
        player.play();
        ASSERT_EQ(std::exchange(questions, {}).size(), 1);
        answer(yes);
        settle();
    }
    EXPECT_THAT(commands(), ElementsAre("cache 71", "open 71.mp3", "seek 42000"));
    prepare();
    EXPECT_EQ(player.playbackStatus(), Playing);
    for (int presses = 0; presses < 2; ++presses) {
        player.play();
        settle();
    }
    // "play" comes from the song being ready. The two presses then act as a switch: the first
    // pauses, the second resumes, and neither opens the song again.
    EXPECT_THAT(commands(), ElementsAre("play", "pause", "resume")); // it is open already
}

TEST_F(OnlinePlayer, NobodyWaitsForAServiceThatMayNotBeAsked) {
    networkIs(NetworkStatus::ReachableViaWWAN);
    RaNetworkSwitcher::shared().setOnlyWifiMode(true);
    player.setPlayerList(nullptr, {other});
    player.playMediaItem(other);
    settle();
    serviceIsAway(72);
    // Under this setting the cellular network is closed to the service as well. Waiting would be
    // in vain, so the player fails at once.
    EXPECT_EQ(player.playbackStatus(), Failed);
}

TEST_F(OnlinePlayer, SeeksWithinWhatHasArrived) {
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    prepare();
    EXPECT_FALSE(player.isBuffering()); // all of it is there
    engine->buffered = 50;
    EXPECT_TRUE(player.isBuffering());
    // Half of 200 seconds has arrived, so 99 lies within and 100 is just outside.
    EXPECT_TRUE(player.seek(99));
    EXPECT_FALSE(player.seek(100));
    player.setRepeatMode(RepeatMode::Once);
    engine->buffered = 0;
    engine->ends();
    settle();
    EXPECT_FALSE(player.isBuffering());
    // The song has ended and nothing is loaded, so the limit no longer applies: the next start
    // begins a new download, which can begin at that place.
    EXPECT_TRUE(player.seek(100)); // it is loaded anew
}

TEST_F(OnlinePlayer, ASongThatOutgrowsTheLengthItWasSaidToHaveHasItsOwn) {
    song->setDuration(17);
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    prepare(55'000);
    engine->buffered = 100;
    for (const int second : {10, 17, 30}) {
        engine->position = second * 1000;
        clock.advance(20s);
        // At 10 seconds the 17 of the list still hold. At 17 the song has reached its stated end
        // and goes on, so the 55 seconds of the engine take over, and 40 becomes a place that can
        // be sought.
        EXPECT_EQ(player.duration(), second < 17 ? 17 : 55);
        EXPECT_EQ(player.seek(40), second >= 17);
    }
}

TEST_F(OnlinePlayer, KeepsTheSongsHeardLast) {
    auto &cache = player.streamMediaCacheMgr();
    QList<MediaItemPtr> songs;
    arrives(8); // in part, and goes first
    // This file was never added to the cache, so it counts as unfinished. In units of 2^20 bytes,
    // four songs of 98 and these 21 make 413, which fits; the fifth song brings it to 511, and
    // this file goes first.
    QFile::resize(StreamMediaCacheManager::filePath(8), 21 << 20);
    for (int id = 1; id <= 6; ++id) {
        songs.append(onlineSong(id, {}));
        arrives(id);
        QFile::resize(StreamMediaCacheManager::filePath(id), 98 << 20);
        // Hearing the oldest song again makes it one of the newest. So 2 and 3 have to go for the
        // sixth one, and 1 stays.
        if (id == 6)
            cache.hearFromCache(*songs[0]);
        cache.add(songs.last());
        settle();
        EXPECT_EQ(hasArrived(8), id < 5); // while there is room
    }
    QList<int> left;
    for (const MediaItemPtr &item : songs)
        if (!cache.hearFromCache(*item).isEmpty())
            left.append(item->onlineSongId());
    EXPECT_EQ(left, QList<int>({1, 4, 5, 6}));
    EXPECT_EQ(cache.totalCacheFileSize(), qint64(4 * 98) << 20);

    arrives(7);
    StreamMediaCacheManager next; // at the next start
    // A second manager on the same folder still knows the added songs, while 7, which arrived
    // without being added, is cleared away when it starts.
    EXPECT_FALSE(next.hearFromCache(*songs[0]).isEmpty());
    EXPECT_FALSE(hasArrived(7)); // it may have been written in part
    arrives(9);
    next.add(onlineSong(9, {}));
    next.clean(); // while it is read through
    settle();
    // Adding reads the file first and finishes later. If clean() comes in between, the song must
    // not slip into the cache afterwards.
    EXPECT_FALSE(next.isInCache(9));
    EXPECT_EQ(next.totalCacheFileSize(), 0);
}

TEST_F(OnlinePlayer, ASongThatWasHeardJoinsTheDownloadsIfTheUserWants) {
    const QString downloads = library::downloadDirectory();
    int complaints = 0;
    foundationServices().showToast = [&](const QString &) { ++complaints; };
    // Hears a song twice, once freshly loaded and once from the cache, and returns how many files
    // the download folder has then. One file per song shows that the second time adds no copy.
    const auto countAfterHearing = [&](int id) {
        const auto heard = onlineSong(id, {});
        arrives(id);
        player.streamMediaCacheMgr().add(heard);
        settle();
        player.streamMediaCacheMgr().hearFromCache(*heard); // and once more
        settle();
        return QDir(downloads).entryList(QDir::Files).size();
    };
    EXPECT_EQ(countAfterHearing(71), 0);
    RaSetting::currentSettings().setIsListenAndSave(true);
    EXPECT_EQ(countAfterHearing(72), 1);
    EXPECT_FALSE(ListManager::sharedListManager().mediaItemsWithPersistentId(72).isEmpty());
    playbackServices().offlinePath = [](int) { return QString("/offline/73"); };
    // Song 73 has an offline copy already, so the count stays at 1.
    EXPECT_EQ(countAfterHearing(73), 1);
    playbackServices().offlinePath = [](int) { return QString(); };
    EXPECT_EQ(complaints, 0);
    // A plain file now stands where the folder was, so nothing can be saved there. Each of the two
    // hearings fails and tells the user.
    ASSERT_TRUE(QDir(downloads).removeRecursively() && QFile("/dev/null").copy(downloads));
    countAfterHearing(74);
    EXPECT_EQ(complaints, 2);
}

TEST_F(OnlinePlayer, GoesOnOnAFullDiskWhileOlderSongsCanGiveWay) {
    auto &cache = player.streamMediaCacheMgr();
    // The numbers of the three small songs that are still in the cache, in ascending order.
    const auto left = [&] {
        std::vector ids{1, 2, 3};
        std::erase_if(ids, [&](int id) { return !cache.isInCache(id); });
        return ids;
    };
    for (const int id : {1, 2, 3}) {
        arrives(id);
        QFile::resize(StreamMediaCacheManager::filePath(id), 30 << 20);
        cache.add(onlineSong(id, {}));
        settle();
    }
    player.setPlayerList(nullptr, {song});
    player.playMediaItem(song);
    // The first refusal removes 1 and 2, the oldest, and keeps 3; the second removes 3 as well.
    // After each the song is opened again, as there is more room than before.
    for (const auto &expected : {std::vector{3}, std::vector<int>()}) {
        prepare();
        commands();
        engine->fails(RaKErrCacheRefused);
        settle();
        EXPECT_EQ(left(), expected);
        EXPECT_THAT(commands(), testing::Contains("open 71.mp3"));
    }
    prepare();
    // Nothing is left that could give way, so another attempt would meet the same full disk. The
    // song fails here instead of being opened over and over.
    engine->fails(RaKErrCacheRefused);
    settle();
    EXPECT_EQ(player.playbackStatus(), PlaybackStatus::Failed);
}

} // namespace
