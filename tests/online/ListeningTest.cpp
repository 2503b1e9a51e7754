#include "OnlineFixture.h"
#include "foundation/FoundationServices.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlinePlayList.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "stand-in/Catalogue.h"

namespace {

// The real player and engine, with a file in place of the speaker.
class Listening : public OnlineFixture {
protected:
    Listening() { qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8()); }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    static MediaItemPtr byId(int id) {
        return std::make_shared<MediaItem>(OnlineMusicInfoModel::withSongId(id), false);
    }

    qint64 soundBytes() const {
        qint64 bytes = 0;
        for (const QFileInfo &file : QDir(home.path("")).entryInfoList({"sound*.wav"}))
            bytes += file.size();
        return bytes;
    }
    bool playsToItsEnd(const MediaItemPtr &song) const {
        constexpr qint64 ThreeSeconds = 3 * 44100 * 2; // of mono; every song is longer
        const qint64 before = soundBytes();
        player().setRepeatMode(RepeatMode::Once);
        player().playMediaItem(song);
        return RunLoop::runUntil([&] {
            return player().playbackStatus() == PlaybackStatus::Idle && soundBytes() > before + ThreeSeconds;
        });
    }

    OnlineMusicInfoModel catalogued(int id) const {
        OnlineMusicInfoModel song;
        song.parseFromData(stand_in::songEntry(*stand_in::songWithId(id), {{"GET", "/"}, service.url()}));
        return song;
    }
};

TEST_F(Listening, ASongPlaysFromItsIdAloneAndFromTheDiskTheNextTime) {
    const MediaItemPtr song = byId(1002);
    player().setPlayerList(nullptr, {song});
    ASSERT_TRUE(playsToItsEnd(song));
    EXPECT_EQ(song->title(), "晚班渡轮");
    EXPECT_EQ(service.calls("/files/").first().path, "/files/1002/4.mp3");

    restart();
    service.server().stop();
    QFile::remove(home.path("sound.wav"));
    const MediaItemPtr again = byId(1002);
    player().setPlayerList(nullptr, {again});
    EXPECT_TRUE(playsToItsEnd(again));
    EXPECT_TRUE(player().isPlayingLocalMusic());
}

TEST_F(Listening, APageInPlaceOfASongIsCalledWhatItIs) {
    Bundle::setLanguage("zh-Hans");
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    service.setTrouble(Trouble::ErrorPage, "/files/");
    const MediaItemPtr song = byId(1002);
    player().setPlayerList(nullptr, {song});
    player().playMediaItem(song);
    EXPECT_TRUE(RunLoop::runUntil([&] { return !toasts.isEmpty(); }));
    EXPECT_THAT(toasts, testing::ElementsAre("无法播放《晚班渡轮》：服务器返回的不是歌曲"));
    EXPECT_FALSE(player().streamMediaCacheMgr().isInCache(1002));
}

TEST_F(Listening, EveryLossyQualityIsStreamed) {
    for (const stand_in::Quality &quality : stand_in::qualities().mid(1)) {
        const stand_in::Song &entry = stand_in::songs()[quality.type];
        const MediaItemPtr song = byId(entry.id);
        song->setUrl(QUrl(service.url(stand_in::songPath(entry, quality.type))));
        player().setPlayerList(nullptr, {song});
        EXPECT_TRUE(playsToItsEnd(song)) << quality.sound;
    }
}

TEST_F(Listening, AnswersToOthersLeaveThePlayerAlone) {
    const MediaItemPtr song = std::make_shared<MediaItem>(catalogued(1001), true);
    song->setUrl(QUrl(service.url("/files/1001/0.flac"))); // no stream can be made of it
    player().setPlayerList(nullptr, {song});
    player().playMediaItem(song);
    ASSERT_TRUE(RunLoop::runUntil([] { return player().playbackStatus() == PlaybackStatus::Failed; }));
    RunLoop::settle();

    int answers = 0;
    const auto watching = Notices::OMMessage_GetUrlListBySongId.observe([&] { ++answers; });
    service.setTrouble(Trouble::Failing, "/v2/songs/download");
    for (const bool readCache : {true, false})
        OnlineMusicManager::getInstance().requestDownloadUrl(1001, readCache);
    ASSERT_TRUE(RunLoop::runUntil([&] { return answers == 2; }));
    RunLoop::settle();
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Failed);
}

TEST_F(Listening, AnOnlineListComesBackAfterARestart) {
    OnlineListInfoModel charts;
    charts.parseFromData(QVariantMap{{"id", 291}, {"title", "热歌榜"}, {"type", 7}}, 0);
    const QList songs{catalogued(1001), catalogued(1002)};
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();

    QDir().mkpath(LastPlaybackLocation::onlinePlayListPath()); // no file can be written there
    OnlinePlayList::save(songs, charts);
    ASSERT_TRUE(RunLoop::settle());
    EXPECT_TRUE(location.listCategory.isEmpty());
    QDir().rmdir(LastPlaybackLocation::onlinePlayListPath());

    OnlinePlayList::save(songs, charts);
    ASSERT_TRUE(RunLoop::settle());
    location.setSong(MediaItem(songs[1], true));
    location.saveToSettingFile();
    restart();
    const auto last = lastPlayed();
    ASSERT_TRUE(last);
    EXPECT_EQ(
        std::tuple(last->list->listid, last->list->onlinemusicType, last->list->listName, last->songs.size()),
        std::tuple(291, 7, "热歌榜", 2));
    EXPECT_EQ(last->song->title(), "晚班渡轮");
    player().setPlayerList(last->list, last->songs);
    EXPECT_TRUE(playsToItsEnd(last->song));
    EXPECT_THAT(service.calls("/v2/songs/download"), testing::IsEmpty());
}

} // namespace
