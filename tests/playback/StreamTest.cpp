/*
 * Plays songs from a local server through the whole player and judges them by the sound file that
 * comes out. The server's answers are scripted: a whole song, half of one, errors, or a connection
 * cut in the middle. Each test points the sound output to a file in a temporary home, plays until
 * the player is idle, and compares lengths or bytes. Settings shared by the whole program, such as
 * httpPatience and playbackServices(), are put back at the end of the test or round that changes
 * them.
 */
#include "engine/http/CRaHttpClient.h"
#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

// Every song from here has the persistent id 71, so a test that needs several songs at once has to
// give them ids of its own.
MediaItemPtr songAt(const std::string &url) {
    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(1, LocationType::Online, "song", {}, {});
    song->setUrl(QUrl(QString::fromStdString(url)));
    song->setPersistentID(71);
    return song;
}

// From a server to the sound, and from the disk the next time.
TEST(Stream, IsKeptWholeAndPlaysWithoutTheServer) {
    const TemporaryHome home;
    // Set before the player is made, so that its sound goes to this file.
    qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8());
    const auto original = readFile(testAudioPath("mp3-128-joint.mp3"));
    LocalServer server;
    server.answer("/71.mp3", {.body = {original.begin(), original.end()}});

    const auto song = songAt(server.url("/71.mp3"));
    AuMusicPlayer player(
        [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); });
    player.setPlayerList(nullptr, {song});
    // With Once the list of one song ends in Idle, which is what the wait below looks for. A
    // repeating mode would never get there.
    player.setRepeatMode(RepeatMode::Once);
    const auto playsToItsEnd = [&] {
        player.playMediaItem(song);
        return RunLoop::runUntil([&] { return player.playbackStatus() == PlaybackStatus::Idle; });
    };

    ASSERT_TRUE(playsToItsEnd());
    // The player can be idle before the stream is put away, so the loop is emptied before the
    // cache is asked.
    EXPECT_TRUE(RunLoop::settle());
    const QString kept = player.streamMediaCacheMgr().hearFromCache(*song);
    ASSERT_FALSE(kept.isEmpty());
    EXPECT_EQ(readFile(kept.toStdString()), original);

    // From here on the sound can only come from the kept file.
    server.stop();
    int failures = 0;
    // The observation has to stay in a variable for as long as failures are to be counted.
    const auto observation = Notices::PlayItemFailed.observe([&] { ++failures; });
    EXPECT_TRUE(playsToItsEnd());
    EXPECT_TRUE(player.isPlayingLocalMusic());
    EXPECT_EQ(failures, 0);
}

// A cache on the way may have kept half of it. Or the file states too long a song, and nothing more comes.
TEST(Stream, ASongThatEndsTooEarlyIsAskedForOnceMore) {
    // Four bytes for each of 44100 frames make 176400 bytes a second. A whole song is then 1058400
    // bytes, and the tolerance of 0.2 seconds is 35280, far more than the header of the sound
    // file.
    constexpr double Seconds = 6.0, BytesInASecond = 44100 * 4;
    for (const auto &[name, comesWholeLater] :
         {std::pair("mp3-128-joint.mp3", true), {"mp3-vbr-crc.mp3", true}, {"mp3-vbr-crc.mp3", false}}) {
        SCOPED_TRACE(name);
        const TemporaryHome home;
        qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8());
        const auto file = readFile(testAudioPath(name));
        const std::string whole(file.begin(), file.end());
        LocalServer server;
        // Only a request with a cache-control header can get the whole song, so the player has to
        // ask past the caches the second time. In the third case even that brings half.
        server.answer("/71", [&, comesWholeLater = comesWholeLater](const LocalServer::Request &request) {
            const bool isWhole = comesWholeLater && request.headers.contains("cache-control");
            return LocalServer::Answer{.body = isWhole ? whole : whole.substr(0, whole.size() / 2)};
        });
        const auto song = songAt(server.url("/71"));
        // The stated length is what shows that half a song has ended too early.
        song->setDuration(static_cast<int>(Seconds));
        int asked = 0;
        // Stands in for the service that hands out addresses. It gives the same address again, and
        // by postSoon, so the answer comes after the request has returned.
        playbackServices().requestDownloadUrl = [&](int id) {
            ++asked;
            OnlineMusicUrlInfoModel address;
            address.url = song->url().toString();
            address.type = 1;
            address.duration = "00:06";
            UrlListAnswer answer{id};
            answer.song.emplace().song_id = id;
            answer.song->audition_list.append(address);
            Notices::OMMessage_GetUrlListBySongId.postSoon(answer);
        };
        {
            // The player lives in a block of its own, so that it and its output are gone before
            // the sound file is read.
            AuMusicPlayer player([](IRaMediaPlayerObserver &observer) {
                return CreateMediaPlayer(observer, CreateSoundOutput);
            });
            player.setPlayerList(nullptr, {song});
            player.setRepeatMode(RepeatMode::Once);
            player.playMediaItem(song);
            EXPECT_TRUE(RunLoop::runUntil([&] { return player.playbackStatus() == PlaybackStatus::Idle; }));
        }
        // One new address and no more, also when the second copy is just as short. Otherwise a
        // broken song would be asked for without end.
        EXPECT_EQ(asked, 1);
        const auto sound = static_cast<double>(readFile(home.path("sound.wav").toStdString()).size());
        EXPECT_NEAR(sound / BytesInASecond, comesWholeLater ? Seconds : Seconds / 2, 0.2);
        // The handler refers to locals of this round and must not outlive them.
        playbackServices() = {};
    }
}

// The server is overloaded before each song, breaks off in the middle, and stays away for a while.
TEST(Stream, AQueueIsHeardOnceAndInOrderWhateverItsServerDoes) {
    const TemporaryHome home;
    // Each song needs many attempts, and with the usual pause between them the test would take far
    // too long.
    httpPatience.retry = std::chrono::milliseconds(1);
    LocalServer server;
    QList<MediaItemPtr> songs, files;
    std::map<std::string, int> requests;
    for (const std::string name :
         {"mp3-128-joint.mp3", "aac-lc-128.aac", "mp3-vbr-crc.mp3", "m4a-lc-160.m4a"}) {
        const auto bytes = readFile(testAudioPath(name));
        server.answer("/" + name,
                      [&requests, name, body = std::string(bytes.begin(), bytes.end())](
                          const LocalServer::Request &) -> LocalServer::Answer {
                          // Counted for each file by itself: requests 0 to 2 get a 503, request 3
                          // breaks off after six tenths of the body, 4 to 10 get status 0, and
                          // from 11 on the whole body comes. A body of 100000 bytes is cut after
                          // 60000.
                          const int number = requests[name]++;
                          if (number < 3)
                              return {.status = 503};
                          if (number == 3)
                              return {.body = body, .cutAfter = body.size() * 6 / 10};
                          return number < 11 ? LocalServer::Answer{.status = 0}
                                             : LocalServer::Answer{.body = body};
                      });
        // Taken before the song is appended, so the ids run from 71 to 74.
        const int id = 71 + static_cast<int>(songs.size());
        songs.append(std::make_shared<MediaItem>());
        songs.last()->setItemWithId(id, LocationType::Online, QString::fromStdString(name), {}, {});
        songs.last()->setUrl(QUrl(QString::fromStdString(server.url("/" + name))));
        songs.last()->setPersistentID(id);
        files.append(std::make_shared<MediaItem>());
        // The same recording from the disk, with the negative id, so that no file shares an id
        // with its online twin.
        files.last()->setItemWithId(-id, LocationType::AbsolutePath, QString::fromStdString(name), {}, {});
        files.last()->setFilePath(QString::fromStdString(testAudioPath(name)));
    }
    const auto soundOf = [&](const QList<MediaItemPtr> &queue, const QString &name) {
        qputenv("ORVAN_AUDIO", "wav:" + home.path(name).toUtf8());
        {
            AuMusicPlayer player([](IRaMediaPlayerObserver &observer) {
                return CreateMediaPlayer(observer, CreateSoundOutput);
            });
            player.setPlayerList(nullptr, queue);
            player.setRepeatMode(RepeatMode::Once);
            player.playMediaItem(queue.first());
            EXPECT_TRUE(RunLoop::runUntil([&] { return player.playbackStatus() == PlaybackStatus::Idle; }));
        }
        return readFile(home.path(name).toStdString());
    };
    // Equal bytes mean that nothing was lost, repeated or heard out of turn at any break. A plain
    // comparison also keeps a failure from printing both sounds.
    EXPECT_TRUE(soundOf(songs, "online.wav") == soundOf(files, "files.wav"));
    httpPatience = {};
}

} // namespace
