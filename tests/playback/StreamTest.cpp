#include "platform/audio/SoundOutput.h"
#include "platform/core/RunLoop.h"
#include "playback/player/AuMusicPlayer.h"
#include "support/LocalServer.h"
#include "support/TemporaryHome.h"
#include "support/TestAudio.h"

#include <gtest/gtest.h>

namespace {

// From a server to the sound, and from the disk the next time.
TEST(Stream, IsKeptWholeAndPlaysWithoutTheServer) {
    const TemporaryHome home;
    qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8());
    const auto original = readFile(testAudioPath("mp3-128-joint.mp3"));
    LocalServer server;
    server.answer("/71.mp3", {.body = {original.begin(), original.end()}});

    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(1, LocationType::Online, "song", {}, {});
    song->setUrl(QUrl(QString::fromStdString(server.url("/71.mp3"))));
    song->setPersistentID(71);
    AuMusicPlayer player(
        [](IRaMediaPlayerObserver &observer) { return CreateMediaPlayer(observer, CreateSoundOutput); });
    player.setPlayerList(nullptr, {song});
    player.setRepeatMode(RepeatMode::Once);
    const auto playsToItsEnd = [&] {
        player.playMediaItem(song);
        return RunLoop::runUntil([&] { return player.playbackStatus() == PlaybackStatus::Idle; });
    };

    ASSERT_TRUE(playsToItsEnd());
    const QString kept = player.streamMediaCacheMgr().cacheFilePath(*song);
    ASSERT_FALSE(kept.isEmpty());
    EXPECT_EQ(readFile(kept.toStdString()), original);

    server.stop();
    int failures = 0;
    const auto observation = Notices::PlayItemFailed.observe([&] { ++failures; });
    EXPECT_TRUE(playsToItsEnd());
    EXPECT_TRUE(player.isPlayingLocalMusic());
    EXPECT_EQ(failures, 0);
}

} // namespace
