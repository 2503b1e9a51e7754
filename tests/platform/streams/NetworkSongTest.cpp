/*
 * Plays songs from a local server that stalls, breaks off, redirects or dies, and compares what
 * the speaker heard and what the cache holds with the same file played from disk. A test registers
 * an answer for a path, sets the limits in httpPatience, opens the address and then follows the
 * player's events. An answer with holdAfter keeps its remaining bytes back until server.release(),
 * which puts the moment of buffering under the test's control. httpPatience, the connection
 * factory and the cache path outlive a single player, so the fixture puts them back after each
 * test.
 */
#include "engine/core/EngineSettings.h"
#include "engine/http/CRaHttpClient.h"
#include "platform/net/Reachability.h"
#include "platform/streams/ServerConnection.h"
#include "support/LocalServer.h"
#include "support/PlayerEvents.h"
#include "support/Speaker.h"
#include "support/TemporaryFile.h"
#include "support/TestAudio.h"

#include <QNetworkProxy>
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;
using enum RaPlayerEventCode;

namespace {

std::string songBytes(const std::string &name) {
    const auto bytes = readFile(testAudioPath(name));
    return {bytes.begin(), bytes.end()};
}

class NetworkSong : public testing::Test {
protected:
    NetworkSong() {
        engine::Connections.set(createServerConnection);
        httpPatience = {.retry = 300ms};
        player->SetCacheFilePath(cache.path());
    }
    // The order matters: held answers are let go first, then the player ends, and the global
    // settings it works with are reset after that.
    ~NetworkSong() override {
        server.release();
        player = nullptr;
        httpPatience = {};
        engine::Connections.set({});
        CacheFilePath.set({});
    }

    // Clears the cache so that the song is fetched from its start. The cache file itself may be
    // the address, as when a test plays back what was kept, and then it has to stay.
    void open(const std::string &address) {
        if (address != cache.path())
            std::filesystem::remove(cache.path());
        goOn(address);
    }
    // Forgets the earlier sound before the new source is set, so that heard() holds this song
    // alone. Events of earlier sources may still be queued; the loop passes over them by their
    // number. The assertion ends the loop once something has failed, and it leaves this method
    // only, so the caller still runs on.
    void goOn(const std::string &address) { // from what is in the cache
        speaker.forget();
        player->SetDataSource(address, ++sources);
        while (events.waitFor(PrepareFinished).source != player->SourceNumber())
            ASSERT_FALSE(HasFailure());
        player->Play();
    }
    // Plays to the end and returns the samples. The cache is left as the song filled it, so
    // cached() can be checked afterwards.
    std::vector<std::int16_t> soundOf(const std::string &address) {
        open(address);
        events.waitFor(PlayCompleted);
        return speaker.heard();
    }
    // Does not call Play(): the failure has to come from opening the source. The cache is removed
    // first, lest bytes of an earlier song serve for this one.
    RaPlayerEvent failureOf(const std::string &address) {
        std::filesystem::remove(cache.path());
        player->SetDataSource(address, ++sources);
        return events.waitFor(PlayException);
    }
    std::string cached() const {
        const auto bytes = readFile(cache.path());
        return {bytes.begin(), bytes.end()};
    }

    const std::string name = "mp3-320-48000.mp3";
    const std::string song = songBytes(name);
    const TemporaryFile cache{"1234", {}};
    LocalServer server;
    std::uint32_t sources = 0;
    Speaker speaker;
    PlayerEvents events;
    // Declared last because it is built from events and speaker, which must exist before it and
    // outlast it.
    Ref<IRaMediaPlayer> player = CreateMediaPlayer(events, speaker.factory());
};

} // namespace

TEST_F(NetworkSong, soundsWhileItIsFetchedAndIsKept) {
    for (const auto &kind : {name, std::string("aac-lc-128.aac"), std::string("m4a-lc-160.m4a")}) {
        SCOPED_TRACE(kind);
        const auto expected = soundOf(testAudioPath(kind));
        const auto bytes = songBytes(kind);
        server.answer("/" + kind, {.body = bytes, .holdAfter = 70'000});
        open(server.url("/" + kind + "?key=a.b"));
        if (kind == name) {
            events.waitFor(BufferingStarted);
            // The speaker gets 88.2 samples per millisecond, so 20,000 are about 227 ms, heard
            // while the rest of the file is still held back.
            EXPECT_GT(speaker.heard().size(), 20'000U);
            EXPECT_EQ(player->Size(), std::ssize(bytes));
            EXPECT_LE(player->BufferedSize(), 70'000);
            server.release();
            events.waitFor(BufferingDone);
        }
        events.waitFor(PlayCompleted);
        // The download's events and the player's come in any order.
        const auto isKept = [&](const RaPlayerEvent &event) {
            return event.code == CacheCompleted && event.text == server.url("/" + kind + "?key=a.b");
        };
        // Looks through the events that have already come before it waits, since the wait for
        // PlayCompleted may have passed over this one.
        EXPECT_TRUE(std::ranges::any_of(events.all(), isKept) || isKept(events.waitFor(CacheCompleted)));
        EXPECT_TRUE(speaker.heard() == expected);
        EXPECT_TRUE(cached() == bytes);
        // Plays the cache file as a local song, which shows that it is complete and usable without
        // the server.
        EXPECT_TRUE(soundOf(cache.path()) == expected);
    }
    // One request for each kind: playing the test file or the cache asks the server for nothing.
    EXPECT_EQ(server.requests().size(), 3U);
}

TEST_F(NetworkSong, isWaitedForWhereItIsSoughtAhead) {
    const auto whole = soundOf(testAudioPath(name));
    server.answer("/song", {.body = song, .holdAfter = 70'000});
    // Holds the speaker at about 113 ms of sound, so that playback cannot run far ahead before the
    // seek.
    speaker.limit = 10'000;
    open(server.url("/song"));
    // This position lies beyond the 70,000 bytes sent so far, so the player has to buffer there
    // and still report 2500 as its position.
    player->SetPosition(2500);
    speaker.forget();
    speaker.limit = SIZE_MAX;
    EXPECT_EQ(events.waitFor(BufferingStarted).first, 2);
    EXPECT_EQ(player->GetPosition(), 2500);
    server.release();
    events.waitFor(PlayCompleted);
    const auto heard = speaker.heard();
    // 441 / 5 is 88.2 samples per millisecond, 44,100 Hz in two channels, so the first 220,500
    // samples are left out.
    const auto expected = std::span(whole).subspan(2500 * 441 / 5);
    ASSERT_GE(heard.size(), expected.size());
    EXPECT_LE(heard.size(), expected.size() + 1024); // the block that fades out
    // Compared from the end backwards, because the surplus samples, if there are some, stand at
    // the front.
    EXPECT_TRUE(std::equal(expected.rbegin(), expected.rend(), heard.rbegin()));
}

TEST_F(NetworkSong, soundsAtOnceWhereItIsSoughtBackWhileMoreOfItIsMissing) {
    const std::string kind = "mp3-128-joint.mp3";
    const auto whole = soundOf(testAudioPath(kind));
    server.answer("/song", {.body = songBytes(kind), .holdAfter = 70'000});
    open(server.url("/song"));
    events.waitFor(BufferingStarted);
    // The player is waiting for bytes and silent here, so what is heard from now on comes from
    // after the seek.
    speaker.forget();
    player->SetPosition(500);
    // Comes without a release(): the bytes at 500 ms are there already. The next BufferingStarted
    // marks the point where they are used up again.
    events.waitFor(BufferingDone);
    events.waitFor(BufferingStarted);
    const auto heard = speaker.heard();
    // Skips 44,100 samples and takes as many as were heard, so the sound must begin exactly at the
    // sought place.
    const auto expected = std::span(whole).subspan(500 * 441 / 5, heard.size());
    EXPECT_GT(heard.size(), 100'000U);
    EXPECT_TRUE(std::ranges::equal(heard, expected));
    server.release();
    events.waitFor(PlayCompleted);
}

TEST_F(NetworkSong, survivesWhatServersDo) {
    const auto expected = soundOf(testAudioPath(name));
    // The stalling answer below is not released in its round; this limit is what makes the player
    // give up on it and ask again.
    httpPatience.nextBytes = 300ms;
    // Gives the first answer to the first request and the second to those that follow. The counter
    // is shared because a handler may be copied, and the copies have to count together.
    const auto once = [&](LocalServer::Answer first, LocalServer::Answer then) {
        return [=, count = std::make_shared<std::atomic<int>>(0)](const LocalServer::Request &) {
            return (*count)++ == 0 ? first : then;
        };
    };
    const LocalServer::Answer whole{.body = song};
    const LocalServer::Answer noRanges{.body = song, .ranges = false};
    const LocalServer::Answer closesEarly{.body = song, .ranges = false, .cutAfter = 60'000};
    const LocalServer::Answer stalls{.body = song, .holdAfter = 50'000};
    const LocalServer::Answer logIn{.body = "<html>Log in</html>", .ranges = false};
    const struct {
        const char *what;
        LocalServer::Handler handler;
    } servers[] = {
        {"lower-case headers",
         once({.body = song, .lowerCase = true, .cutAfter = 5}, {.body = song, .lowerCase = true})},
        {"closes early", once(closesEarly, whole)},
        {"closes early, and knows no ranges", once(closesEarly, noRanges)},
        {"stalls", once(stalls, whole)},
        {"the network wants a log-in meanwhile",
         [=, count = std::make_shared<std::atomic<int>>(0)](const LocalServer::Request &) {
             const int number = (*count)++;
             // Request 0 breaks off, 1 and 2 get the log-in page, and from 3 on the song is
             // served. The page must neither end the song nor get into the cache.
             return number == 0 ? closesEarly : number < 3 ? logIn : whole;
         }},
        {"sends on",
         [&](const auto &) {
             return LocalServer::Answer{.status = 302, .headers = {{"location", "/elsewhere"}}};
         }},
        {"gives a little at a time",
         [&](const LocalServer::Request &request) {
             // 17,000 is a little more than the 16,384 bytes of overlap expected in the next test,
             // so an answer to a range still brings something new.
             return LocalServer::Answer{.body = song,
                                        .cutAfter = request.headers.contains("range") ? 17'000 : 50'000};
         }},
    };
    server.answer("/elsewhere", whole);
    for (const auto &[what, handler] : servers) {
        SCOPED_TRACE(what);
        server.answer("/song", handler);
        // The path is the same in each round, but open() has removed the cache, so a round cannot
        // profit from the one before.
        EXPECT_TRUE(soundOf(server.url("/song")) == expected);
        EXPECT_TRUE(cached() == song);
    }
}

TEST_F(NetworkSong, goesOnAtOnceFromWhatHasComeTheLastTimeUnlessItIsAnother) {
    const std::size_t left = 100'000, overlap = 16'384;
    // With an hour between tries, a second request has to follow at once or the song would not
    // complete in time.
    httpPatience.retry = 1h;
    // The same song needs one request. Another song, or one of 50,000 bytes that ends before the
    // range begins, needs a second for the whole. A server without ranges sends the whole in its
    // first answer.
    const struct {
        std::string served;
        bool ranges;
        std::size_t requests;
    } cases[] = {
        {song, true, 1},
        {songBytes("mp3-128-joint.mp3"), true, 2},
        {song.substr(0, left / 2), true, 2},
        {song, false, 1},
    };
    for (const auto &[served, ranges, count] : cases) {
        // The stream is a temporary and closes at the end of the statement, so the bytes are in
        // the file before the player opens it.
        std::ofstream(cache.path(), std::ios::binary) << song.substr(0, left);
        const auto before = server.requests().size();
        // The count of requests so far makes the path, and with it the ETag, new in each case.
        const std::string path = "/song" + std::to_string(before);
        server.answer(path, {.body = served, .headers = {{"ETag", '"' + path + '"'}}, .ranges = ranges});
        goOn(server.url(path));
        events.waitFor(PlayCompleted);
        EXPECT_TRUE(cached() == served);
        const auto requests = server.requests();
        // 100,000 - 16,384 gives "bytes=83616-": the end of the cache is fetched again, so that it
        // can be compared with what is served.
        EXPECT_EQ(requests[before].headers.at("range"), "bytes=" + std::to_string(left - overlap) + "-");
        EXPECT_FALSE(requests[before].headers.contains("if-range")); // the song before had another name
        EXPECT_EQ(requests.size(), before + count);
    }
}

TEST_F(NetworkSong, survivesAServerThatDiesAndReturns) {
    server.answer("/song", {.body = song, .holdAfter = 100'000});
    open(server.url("/song"));
    events.waitFor(BufferingStarted);
    server.stop();
    std::this_thread::sleep_for(20ms);
    // Released only after the stop. Earlier, the living server could have sent the rest, and the
    // download would have finished without a break.
    server.release();
    server.start();
    events.waitFor(CacheCompleted);
    EXPECT_TRUE(cached() == song);
    events.waitFor(PlayCompleted);
}

TEST_F(NetworkSong, saysThatItsServerIsMissedOnceNothingIsHeard) {
    // Set directly and not through open(), which would wait for a PrepareFinished that cannot come
    // from a server that refuses.
    player->SetDataSource(LocalServer::refusingUrl(), ++sources);
    events.waitFor(ServerMissed);
    // ServerMissed is a notice and no failure: the player is still trying.
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Opening);

    httpPatience.retry = 1ms;
    std::atomic<bool> isBack = false;
    // The first request gets 100,000 bytes. Those with a range get 503 once something has been
    // heard, until isBack is set, which happens on the test's thread and is therefore atomic.
    server.answer("/song", [&](const LocalServer::Request &request) -> LocalServer::Answer {
        if (isBack)
            return {.body = song};
        if (!request.headers.contains("range"))
            return {.body = song, .cutAfter = 100'000};
        while (speaker.heard().empty()) // a song that only begins is silent, too
            std::this_thread::sleep_for(1ms);
        return {.status = 503};
    });
    speaker.limit = 10'000;
    open(server.url("/song"));
    // The opening request and four more. By then several have failed, yet the held speaker has not
    // used up its sound.
    server.waitForRequests(5);
    const auto codes = events.codesOf(player->SourceNumber());
    EXPECT_EQ(std::ranges::count(codes, ServerMissed), 0); // there is sound left
    // Lets the remaining sound run out, after which the missing server is to be reported.
    speaker.limit = SIZE_MAX;
    events.waitFor(ServerMissed);
    isBack = true;
    events.waitFor(PlayCompleted);
    EXPECT_TRUE(cached() == song);
}

TEST_F(NetworkSong, outlastsALongBreakWithoutAWord) {
    httpPatience.retry = 1ms;
    constexpr int Failures = 12;
    std::atomic<int> requests = 0;
    // Requests 0 to 5 and 7 to 12 fail, even ones with status 0 and odd ones with 503. Number 6
    // brings 100,000 bytes, and number 13 serves the song.
    server.answer("/song", [&](const LocalServer::Request &) -> LocalServer::Answer {
        const int number = requests++;
        if (number == Failures / 2)
            return {.body = song, .cutAfter = 100'000};
        return number <= Failures ? LocalServer::Answer{.status = number % 2 == 0 ? 0 : 503}
                                  : LocalServer::Answer{.body = song};
    });
    EXPECT_TRUE(soundOf(server.url("/song")) == soundOf(testAudioPath(name)));
    for (const RaPlayerEvent &event : events.all())
        EXPECT_NE(event.code, PlayException);
    // Twelve failures, the answer that was cut and the last one make 14.
    EXPECT_EQ(server.requests().size(), Failures + 2U);
}

TEST_F(NetworkSong, isAskedForAnewOnceTheNetworkIsAnotherOne) {
    // Neither time limit can expire within the test, so the change of network alone can bring
    // about a new request.
    httpPatience.answer = httpPatience.nextBytes = 1h;
    NetworkStatus network = NetworkStatus::ReachableViaWiFi;
    // One answer leaves the player waiting for the header, the other for further bytes of the
    // body.
    for (const LocalServer::Answer &answer :
         {LocalServer::Answer{.silent = true}, LocalServer::Answer{.body = song, .holdAfter = 1000}}) {
        const auto before = server.requests().size();
        server.answer("/song", answer);
        player->SetDataSource(server.url("/song"), ++sources);
        ASSERT_TRUE(server.waitForRequests(before + 1));
        // Replaced only once the first request is in, so that this one is stuck and the next gets
        // the song.
        server.answer("/song", {.body = song});
        // Switches to the other kind in each round, since repeating the same status would be no
        // change.
        network = network == NetworkStatus::ReachableViaWiFi ? NetworkStatus::ReachableViaWWAN
                                                             : NetworkStatus::ReachableViaWiFi;
        Reachability::pretend(network);
        events.waitFor(PrepareFinished);
    }
}

TEST_F(NetworkSong, isHeardAsFarAsItGoesBeforeItIsGivenUp) {
    httpPatience.retry = 1ms;
    // 403 must end the download by itself, as the listener would wait an hour. The other two go on
    // being tried until the 300 ms are over. 16,384 bytes are just the overlap, so that answer
    // brings nothing new.
    const struct {
        const char *what;
        LocalServer::Answer later;
        std::chrono::milliseconds listener;
        int detail;
    } cases[] = {
        {"its address is no longer valid", {.status = 403}, 1h, 403},
        {"it breaks at the same place each time", {.body = song, .cutAfter = 16'384}, 300ms, 0},
        {"the server stays away", {.status = 0}, 300ms, ReceiveFailed},
    };
    for (const auto &[what, later, listener, detail] : cases) {
        SCOPED_TRACE(what);
        httpPatience.listener = listener;
        // later is copied because the server keeps the handler beyond this round of the loop.
        server.answer("/song", [&, later = later](const LocalServer::Request &request) {
            return request.headers.contains("range") ? later
                                                     : LocalServer::Answer{.body = song, .cutAfter = 100'000};
        });
        open(server.url("/song"));
        EXPECT_EQ(events.waitFor(PlayException).second, detail);
        // About two seconds of sound: the failure is reported after what had arrived was played,
        // not when the connection broke.
        EXPECT_GT(speaker.heard().size(), 180'000U); // all of the 100 000 bytes
        EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
    }
}

TEST_F(NetworkSong, isNeverMadeOfTwoVersions) {
    // As long as the first one, and the same up to where that broke off, but for one byte.
    constexpr std::size_t Cut = 110'000;
    // Where the byte differs decides what can reveal it. Without ranges the whole file comes
    // again, so byte 1000 is seen. With ranges the overlap covers bytes 93,616 to 110,000, so the
    // difference is put at 109,000. Byte 1000 lies outside that, and there the tag has to tell.
    const struct {
        const char *what;
        std::size_t difference;
        bool ranges;
        bool tag;
    } cases[] = {
        {"a server without ranges", 1000, false, false},
        {"a server without names for versions", Cut - 1000, true, false},
        {"a server that names its versions", 1000, true, true},
    };
    for (const auto &[what, difference, ranges, tag] : cases) {
        SCOPED_TRACE(what);
        auto other = song;
        // Flips one bit, which changes the content and keeps the length, so the size gives no
        // hint.
        other[difference] ^= 1;
        const LocalServer::Answer first{
            .body = song, .headers = {{tag ? "ETag" : "Server", "\"1\""}}, .cutAfter = Cut};
        server.answer("/song", [&, tag = tag, ranges = ranges](const LocalServer::Request &request) {
            const bool asksForFirst = request.headers.contains("if-range");
            // If-Range needs a version to name, so it must accompany a range exactly when the
            // first answer had an ETag.
            EXPECT_EQ(asksForFirst, tag && request.headers.contains("range"));
            // A request that names the old version gets the whole new file in place of a part, as
            // HTTP prescribes when the tag no longer matches.
            return request.headers.contains("range")
                       ? LocalServer::Answer{.body = other, .ranges = ranges && !asksForFirst}
                       : first;
        });
        open(server.url("/song"));
        EXPECT_EQ(events.waitFor(PlayException).first, static_cast<std::int64_t>(RaKErrReceiveFailed));
        // The cache must not end up as either version in full, though the second was on offer.
        EXPECT_FALSE(cached() == song || cached() == other);
        player->Stop();
    }
}

TEST_F(NetworkSong, failsWithItsReason) {
    httpPatience.retry = 10ms;
    // Leads back to itself, so the redirects have to be given up at some point; the 301 is then
    // the detail.
    server.answer("/loop", {.status = 301, .headers = {{"Location", "/loop"}}});
    server.answer("/log-in", {.body = "\r\n<!DOCTYPE html>"});
    server.answer("/message", {.body = "{\"code\":0}"});
    server.answer("/endless", {.body = song, .length = false});
    server.answer("/mute", {.silent = true});
    server.answer("/dead", {.status = 0});
    server.answer("/busy", {.status = 503});
    server.answer("/crowded", {.status = 429});
    // No byte of the body arrives here, while /begun brings 5000; the first reports ReceiveFailed
    // and the second 0.
    server.answer("/short", {.body = song, .cutAfter = 0});
    server.answer("/begun", {.body = song, .cutAfter = 5000});
    server.answer("/dripping", {.body = song, .drips = 10ms});
    server.answer("/flac", {.body = songBytes("flac-5.flac")});
    // Results with RaKErrConnectionTimedOut belong to troubles that may pass and are tried again
    // until the listener's patience ends. The others are final at the first sight of them.
    const struct {
        std::string url;
        RaResult result;
        int detail;
    } failures[] = {
        {server.url("/missing"), RaKErrNetwork, 404},
        {server.url("/loop"), RaKErrNetwork, 301},
        {server.url("/log-in"), RaKErrNetwork, BadAnswer},
        {server.url("/message"), RaKErrNetwork, BadAnswer},
        {server.url("/endless"), RaKErrNetwork, BadContentLength},
        {server.url("/mute"), RaKErrConnectionTimedOut, AnswerTimedOut},
        {server.url("/dead"), RaKErrConnectionTimedOut, ReceiveFailed},
        {server.url("/busy"), RaKErrConnectionTimedOut, 503},
        {server.url("/crowded"), RaKErrConnectionTimedOut, 429},
        {server.url("/short"), RaKErrConnectionTimedOut, ReceiveFailed},
        {server.url("/begun"), RaKErrConnectionTimedOut, 0},
        {server.url("/dripping"), RaKErrConnectionTimedOut, 0},
        {server.url("/flac"), RaKErrNetworkFormat, 0},
        {LocalServer::refusingUrl(), RaKErrConnectionTimedOut, ConnectFailed + ECONNREFUSED},
        {"http://no host/", RaKErrNetwork, HostNotNumeric},
    };
    for (const auto &[url, result, detail] : failures) {
        // Nobody is impatient with a server that does answer, however busy the machine.
        httpPatience.answer = detail == AnswerTimedOut ? 300ms : 60s;
        // 500 ms end the cases that are retried. A final error gets 60 s, so that it must show by
        // itself and not through this limit.
        httpPatience.listener = result == RaKErrConnectionTimedOut ? 500ms : 60s;
        const auto event = failureOf(url);
        EXPECT_EQ(event.first, static_cast<std::int64_t>(result)) << url;
        EXPECT_EQ(event.second, detail) << url;
        EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Closed);
    }
}

TEST_F(NetworkSong, staysPausedWhateverTheServerDoes) {
    server.answer("/song", {.body = song, .holdAfter = 100'000});
    player->SetDataSource(server.url("/song"), ++sources);
    events.waitFor(PrepareFinished);
    player->Play();
    player->Pause();
    events.waitFor(PlayPaused);
    // Called after PlayPaused, so that a few samples of fading out are all that may still follow.
    speaker.forget();
    server.stop();
    server.release();
    server.start();
    // The download survives the restart and completes although nothing is being played.
    events.waitFor(CacheCompleted);
    EXPECT_EQ(player->GetPlayStatus(), RaPlayStatus::Paused);
    EXPECT_LE(speaker.heard().size(), Speaker::Fade);
    player->Resume();
    events.waitFor(PlayCompleted);
}

TEST_F(NetworkSong, comesThroughAProxyThatAsksTheServer) {
    // Here the server plays the proxy. A proxy is asked with the full address, so the answer is
    // registered under that, port included.
    server.answer("http://somewhere.example:80/song", {.body = song});
    QNetworkProxy::setApplicationProxy(QNetworkProxy(QNetworkProxy::HttpProxy, "127.0.0.1",
                                                     static_cast<quint16>(server.port()), "anna", "key"));
    (void)soundOf("http://somewhere.example/song");
    // The setting holds for the whole application and has to go before the next test. A failed
    // wait inside soundOf() does not return from here, so this line is still reached.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
    EXPECT_TRUE(cached() == song);
    const auto requests = server.requests();
    ASSERT_EQ(requests.size(), 1U);
    // The song is asked for with a plain GET, not through a CONNECT tunnel.
    EXPECT_EQ(requests[0].method, "GET");
    // Names the server the song comes from, not the proxy that was connected to.
    EXPECT_EQ(requests[0].headers.at("host"), "somewhere.example:80");
    EXPECT_EQ(requests[0].headers.at("proxy-authorization"), "Basic YW5uYTprZXk=");
}

TEST_F(NetworkSong, isStoppedAndReplacedAtAnyMoment) {
    server.answer("/song", {.body = song});
    server.answer("/mute", {.silent = true});
    server.answer("/stuck", {.body = song, .holdAfter = 9'000});
    server.answer("/half", {.body = song, .holdAfter = 90'000});
    const std::string songs[] = {server.url("/song"), server.url("/mute"),       server.url("/stuck"),
                                 server.url("/half"), "http://nowhere.invalid/", testAudioPath(name)};
    // A call that waited for the network would hang here for an hour, so stopping and replacing
    // must break off whatever is under way. The assignment also puts retry back to its default.
    httpPatience = {.answer = 1h, .nextBytes = 1h}; // nobody has to wait for a server
    // A fixed seed repeats the same choices in each run; only the timing between threads varies.
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        player->SetDataSource(songs[random() % std::size(songs)], ++sources);
        // Up to 5 ms, so the next calls meet the source at different stages of opening, fetching
        // or playing.
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 5000));
        if (random() % 2 == 0)
            player->Play();
        if (random() % 3 == 0)
            player->SetPosition(static_cast<std::int64_t>(random() % 4000));
        if (random() % 2 == 0)
            player->Stop();
    }
    player->Stop();
    (void)soundOf(server.url("/song"));
    // After 300 interrupted sources the player must still fetch one whole song, with no bytes of
    // the others in its cache.
    EXPECT_TRUE(cached() == song);
}
