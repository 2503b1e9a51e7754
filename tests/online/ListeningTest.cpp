#include "OnlineFixture.h"
#include "engine/http/CRaHttpClient.h"
#include "foundation/FoundationServices.h"
#include "online/OnlineMusicManager.h"
#include "online/OnlinePlayList.h"
#include "platform/core/Bundle.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "stand-in/Catalogue.h"

#include <QScopedValueRollback>

namespace {

// The real player and engine, with a file in place of the speaker.
class Listening : public OnlineFixture {
protected:
    // The base class is built first, so home has its path by now.
    Listening() { qputenv("ORVAN_AUDIO", "wav:" + home.path("sound.wav").toUtf8()); }

    static AuMusicPlayer &player() { return AuMusicPlayer::sharedMusicPlayer(); }
    // Carries nothing but the id; title and address have to be fetched before the song can play.
    static MediaItemPtr byId(int id) {
        return std::make_shared<MediaItem>(OnlineMusicInfoModel::withSongId(id), false);
    }

    // Adds up the files that match, so the growth is still seen if the sound goes on in another
    // one.
    qint64 soundBytes() const {
        qint64 bytes = 0;
        for (const QFileInfo &file : QDir(home.path("")).entryInfoList({"sound*.wav"}))
            bytes += file.size();
        return bytes;
    }
    bool playsToItsEnd(const MediaItemPtr &song) const {
        // Two bytes for each of 44100 samples a second make 264600 bytes.
        constexpr qint64 ThreeSeconds = 3 * 44100 * 2; // of mono; every song is longer
        const qint64 before = soundBytes();
        // With any repeating the player might start again instead of falling idle.
        player().setRepeatMode(RepeatMode::Once);
        player().playMediaItem(song);
        return RunLoop::runUntil([&] {
            // Idle is not enough, since the player may be idle before it starts. Only the added
            // sound proves that the song was heard.
            return player().playbackStatus() == PlaybackStatus::Idle && soundBytes() > before + ThreeSeconds;
        });
    }

    // Sends the catalogue's entry through the same parser as a real reply, so the song has its
    // title and the addresses of its files.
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
    // With the server gone, the sound can only come from the disk.
    service.server().stop();
    // The old sound would count as there before, and a file begun anew might not outgrow it by
    // three seconds.
    QFile::remove(home.path("sound.wav"));
    const MediaItemPtr again = byId(1002);
    player().setPlayerList(nullptr, {again});
    EXPECT_TRUE(playsToItsEnd(again));
    EXPECT_TRUE(player().isPlayingLocalMusic());
}

TEST_F(Listening, APageInPlaceOfASongIsCalledWhatItIs) {
    // The toast is compared word for word, so the language must be fixed.
    Bundle::setLanguage("zh-Hans");
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    service.setTrouble(Trouble::ErrorPage, "/files/");
    const MediaItemPtr song = byId(1002);
    player().setPlayerList(nullptr, {song});
    player().playMediaItem(song);
    EXPECT_TRUE(RunLoop::runUntil([&] { return !toasts.isEmpty(); }));
    EXPECT_THAT(toasts, testing::ElementsAre("无法播放《晚班渡轮》：服务器返回的不是歌曲"));
    // The page that came instead must not be kept as a song, or it would be played from the disk
    // the next time.
    EXPECT_FALSE(player().streamMediaCacheMgr().isInCache(1002));
}

TEST_F(Listening, EveryLossyQualityIsStreamed) {
    // The first entry of the table is left out. The type serves as an index into the songs as
    // well, so different types are tried with different songs.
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
    // The song has addresses but gets a page instead of sound, which brings the player to Failed.
    service.setTrouble(Trouble::ErrorPage, "/files/");
    player().setPlayerList(nullptr, {song});
    player().playMediaItem(song);
    ASSERT_TRUE(RunLoop::runUntil([] { return player().playbackStatus() == PlaybackStatus::Failed; }));
    RunLoop::settle();

    int answers = 0;
    const auto watching = Notices::OMMessage_GetUrlListBySongId.observe([&] { ++answers; });
    // Both requests, with and without the cache, are made by somebody else and fail. The player
    // hears the same notice and must not take it for an answer to itself.
    service.setTrouble(Trouble::Failing, "/v2/songs/download");
    for (const bool readCache : {true, false})
        OnlineMusicManager::getInstance().requestDownloadUrl(1001, readCache);
    ASSERT_TRUE(RunLoop::runUntil([&] { return answers == 2; }));
    // Gives the player time to react wrongly before its status is looked at.
    RunLoop::settle();
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Failed);
}

TEST_F(Listening, AnOnlineListComesBackAfterARestart) {
    OnlineListInfoModel charts;
    charts.parseFromData(QVariantMap{{"id", 291}, {"title", "热歌榜"}, {"type", 7}}, 0);
    const QList songs{catalogued(1001), catalogued(1002)};
    auto &location = LastPlaybackLocation::sharedLastPlaybackLocation();

    QDir().mkpath(LastPlaybackLocation::onlinePlayListPath()); // no file can be written there
    OnlinePlayList::shared().play(songs, charts);
    ASSERT_TRUE(RunLoop::settle());
    // The list could not be saved, so it is not named as the last one either. Otherwise a restart
    // would look for a list that does not exist.
    EXPECT_TRUE(location.listTitle.isEmpty());
    // Clears the path, so that the second attempt can write its file there.
    QDir().rmdir(LastPlaybackLocation::onlinePlayListPath());

    player().setPlayerList(nullptr, {});
    OnlinePlayList::shared().play(songs, charts);
    ASSERT_TRUE(RunLoop::settle());
    location.setSong(MediaItem(songs[1], true));
    location.saveToSettingFile();
    restart();
    QFile::remove(home.path("sound.wav"));
    const auto last = lastPlayedList();
    ASSERT_TRUE(last.song);
    EXPECT_EQ(
        std::tuple(last.list->listid, last.list->onlinemusicType, last.list->listName, last.songs.size()),
        std::tuple(291, 7, "热歌榜", 2));
    EXPECT_EQ(last.song->title(), "晚班渡轮");
    player().setPlayerList(last.list, last.songs);
    EXPECT_TRUE(playsToItsEnd(last.song));
    // The files' addresses were saved with the list, so they need not be asked for again.
    EXPECT_THAT(service.calls("/v2/songs/download"), testing::IsEmpty());
}

TEST_F(Listening, AnOnlineListIsHeardWholeThoughOnlyItsFirstPageWasShown) {
    const auto &all = stand_in::listWithId(stand_in::AllSongsId)->songs;
    constexpr int Page = 50;
    // Waits until the player's list has grown to just this length.
    const auto comesTo = [](qsizetype count) {
        return RunLoop::runUntil([=] { return player().playCollection().itemCount() == count; });
    };
    const auto isAsked = [this] {
        return std::ranges::any_of(service.calls("/orvan"),
                                   [](const stand_in::Call &call) { return call.path == "/orvan"; });
    };
    QList<OnlineMusicInfoModel> shown;
    for (const stand_in::Song &song : all.mid(0, Page))
        shown.append(catalogued(song.id));
    OnlineListInfoModel chart;
    chart.parseFromData(QVariantMap{{"id", stand_in::AllSongsId}, {"title", "热歌榜"}}, 0);
    player().setRepeatMode(RepeatMode::One); // the songs are short
    OnlinePlayList::shared().play(shown, chart, 0, 2);
    ASSERT_TRUE(RunLoop::settle());
    EXPECT_FALSE(isAsked()); // its end is far
    LastPlaybackLocation::sharedLastPlaybackLocation().setSong(*player().currentMediaItem());
    LastPlaybackLocation::sharedLastPlaybackLocation().saveToSettingFile();

    // It goes on after a restart, and once the service is back.
    restart();
    service.setTrouble(Trouble::Failing, "/orvan");
    auto last = lastPlayedList();
    ASSERT_TRUE(last.song);
    player().setPlayerList(last.list, last.songs);
    // The third song from the end of the page is near enough to its end for the next page to be
    // asked for. That request fails.
    player().playMediaItem(last.songs.at(Page - 3));
    ASSERT_TRUE(RunLoop::runUntil(isAsked));
    service.setTrouble(Trouble::None, "/orvan");
    // Once the service is well, starting the last song is enough to have the page asked for again.
    player().playMediaItem(last.songs.last());
    // Each turn waits for a page and plays its last song to bring on the next. With 120 songs it
    // waits for 100 and leaves the final 20 to the check after the loop.
    for (qsizetype count = 2 * Page; count < all.size(); count += Page) {
        ASSERT_TRUE(comesTo(count));
        player().playMediaItem(player().playCollection().items().last());
    }
    ASSERT_TRUE(comesTo(all.size()));
    // Equal length could hide a page that came twice or in the wrong place, so the ids are
    // compared one by one.
    for (qsizetype index = 0; index < all.size(); ++index)
        EXPECT_EQ(player().playCollection().mediaItemAtIndex(index)->onlineSongId(), all[index].id);
}

TEST_F(Listening, TheEndOfAPageIsNotThatOfItsList) {
    const auto &all = stand_in::listWithId(stand_in::AllSongsId)->songs;
    OnlineListInfoModel chart;
    chart.parseFromData(QVariantMap{{"id", stand_in::AllSongsId}, {"title", "热歌榜"}}, 0);
    // The last two songs of a page of 50. The one that must follow, all[50], is the first of the
    // next page and not in the player's list yet.
    const QList firstPage{catalogued(all[48].id), catalogued(all[49].id)};
    bool hasPlayed = false; // a song may be over before a busy machine looks again
    const auto observation = Notices::PlayItemStarted.observe([&] { hasPlayed = true; });
    const auto comesToSong = [](int id) {
        return RunLoop::runUntil([=] { return player().currentMediaItem()->onlineSongId() == id; });
    };
    for (const auto mode : {RepeatMode::List, RepeatMode::Once}) {
        // Slow, so that the next page is still on its way when the player needs it.
        service.setTrouble(Trouble::Slow, "/orvan");
        player().setPlayerList(nullptr, {});
        player().setRepeatMode(mode);
        hasPlayed = false;
        OnlinePlayList::shared().play(firstPage, chart, 1, 2);
        ASSERT_TRUE(RunLoop::runUntil([&] { return hasPlayed; }));
        if (mode == RepeatMode::List)
            player().playNext(); // else it ends by itself
        ASSERT_TRUE(RunLoop::runUntil([] { return player().playbackStatus() == PlaybackStatus::Opening; }));
        // It waits on the last song and counts as playing. Going back to the first of the two
        // would take the end of the page for that of the list.
        EXPECT_EQ(player().currentMediaItem()->onlineSongId(), all[49].id);
        EXPECT_TRUE(player().isPlaying());
        service.setTrouble(Trouble::None, "/orvan");
        EXPECT_TRUE(comesToSong(all[50].id));
    }

    // Nobody waits for ever.
    service.setTrouble(Trouble::Failing, "/orvan");
    // Shortens the wait to a tenth of a second. The old value comes back when the test is left,
    // also by a failed assertion.
    const QScopedValueRollback patience(httpPatience.listener, Milliseconds(100));
    player().setPlayerList(nullptr, {});
    OnlinePlayList::shared().play(firstPage, chart, 1, 2);
    player().playNext();
    // The wait is over without a page, and the player turns back to the first song it has.
    EXPECT_TRUE(comesToSong(all[48].id));

    // Without a network nobody waits at all: what is on the disk goes on.
    httpPatience.listener = std::chrono::minutes(1);
    // With a minute of patience, a quick return to the first song cannot be mistaken for a wait
    // that ran out.
    OnlinePlayList::shared().play(firstPage, chart, 1, 2);
    networkIs(NetworkStatus::NotReachable);
    player().playNext();
    EXPECT_TRUE(comesToSong(all[48].id));

    // A service in the local network is there all the same.
    Reachability::pretend(NetworkStatus::NotReachable, true);
    service.setTrouble(Trouble::None, "/orvan");
    OnlinePlayList::shared().play(firstPage, chart, 1, 2);
    player().playNext();
    EXPECT_TRUE(comesToSong(all[50].id));
}

} // namespace
