#include "lyrics/LyricManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "lyrics/LyricServices.h"
#include "lyrics/LyricUtils.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/ManualClock.h"
#include "platform/net/Reachability.h"
#include "stand-in/StandInService.h"
#include "support/SongWithCover.h"
#include "support/TemporaryHome.h"

#include <gmock/gmock.h>

namespace {

using enum LyricAction;
using testing::ElementsAre;

// Member order matters here. The temporary home comes before the song and the paths made inside
// it, and the observation comes last, so it is destroyed before the two members its callback
// writes to.
class LocalLyrics : public testing::Test {
protected:
    // Reachability is shared by the whole process. It is set on the way in and again on the way
    // out, so that a test pretending another network does not change the next one.
    LocalLyrics() { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }
    ~LocalLyrics() override { Reachability::pretend(NetworkStatus::ReachableViaWiFi); }

    static LyricManager &manager() { return LyricManager::sharedLyricManager(); }

    // What has been posted since the last call, once there is so much.
    std::vector<LyricAction> posted(std::size_t count) {
        // The count is a minimum. Settling afterwards lets surplus notices arrive too, so an
        // ElementsAre on the result also fails when a request posts more than it should.
        EXPECT_TRUE(RunLoop::runUntil([&] { return actions.size() >= count; }));
        RunLoop::settle();
        return std::exchange(actions, {});
    }
    // Needs a last notice that carries lyric data, since the pointer is not checked. For a lyric
    // without lines value(0) yields an empty item, and so an empty text.
    QString firstLine() const { return last.unformattedData->items().value(0).text; }

    const TemporaryHome home;
    const MediaItemPtr song = songWithCover({"Half a Map", "The Tidewater Foxes"});
    const QString beside = Home::documents() + "/Half a Map.lrc";
    std::vector<LyricAction> actions;
    LyricNotify last{};
    const Observation observation =
        Notices::NotificationLyricNotify.observe([this](const LyricNotify &notice) {
            actions.push_back(notice.action);
            last = notice;
        });
};

TEST_F(LocalLyrics, AreLookedForInOrder) {
    song->setTitle("Rain: 1/2");
    song->setArtist("Blue/Red");
    // The expected order: names taken from the media file come first, .trc before .lrc, then title
    // and artist in the documents folder, then the same in the lyric directory. Characters unfit
    // for file names become underscores, so "Rain: 1/2" is looked for as "Rain_ 1_2"; for the
    // slash in the artist a space is accepted as well.
    const QStringList files{Home::documents() + "/Half a Map.trc",
                            beside,
                            Home::documents() + "/Rain_ 1_2 - Blue_Red.trc",
                            Home::documents() + "/Blue_Red - Rain_ 1_2.lrc",
                            Home::documents() + "/Blue Red - Rain_ 1_2.lrc",
                            LyricUtils::lyricDirectory() + "Blue_Red - Rain_ 1_2.trc",
                            LyricUtils::lyricDirectory() + "Rain_ 1_2 - Blue_Red.lrc"};
    for (const auto &file : files)
        writeFile(file, "");
    EXPECT_EQ(LyricUtils::localLyricFiles(*song), files);

    // This item has no media file, and a documents file named after the title alone is not taken
    // for its lyric.
    MediaItem streamed;
    streamed.setTitle("Rain");
    writeFile(Home::documents() + "/Rain.lrc", "");
    EXPECT_EQ(LyricUtils::localLyricFilePath(streamed), "");
    // Titles made of dots and slashes must not lead out of the lyric directory. The long ones take
    // 360 and 240 bytes in UTF-8, more than the 255 that common file systems allow for a name, so
    // the name has to be shortened, and the lookup must shorten it in the same way to find the
    // file again.
    for (const auto &title : {QString("Rain"), QString(".."), QString("../../x"), QString(120, u'雨')})
        for (const auto &artist : {QString(), QString(80, u'蓝')}) {
            streamed.setTitle(title);
            streamed.setArtist(artist);
            const auto path = LyricUtils::downloadedLyricFilePath(streamed, false);
            writeFile(path, "");
            EXPECT_EQ(QFileInfo(path).path() + u'/', LyricUtils::lyricDirectory());
            EXPECT_EQ(LyricUtils::localLyricFilePath(streamed), path);
        }
}

TEST_F(LocalLyrics, MayBeNamedInOtherLettersThanTheirSong) {
    // The path comes back in the spelling of the file on disk, not in that of the song.
    writeFile(Home::documents() + "/HALF A MAP.LRC", "");
    EXPECT_EQ(LyricUtils::localLyricFilePath(*song), Home::documents() + "/HALF A MAP.LRC");
}

TEST_F(LocalLyrics, EachLoadEndsInOneNoticeAndAsksNobodyWithoutAService) {
    // A null song is answered like a song without a lyric: with one Clear.
    manager().loadLyric(nullptr);
    manager().loadLyric(song);
    EXPECT_THAT(posted(2), ElementsAre(Clear, Clear));

    writeFile(beside, "[00:01]mine");
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Ready));
    EXPECT_EQ(last.mediaItem, song);
    // The song counts its duration in seconds, the lyric data in milliseconds.
    EXPECT_EQ(last.unformattedData->songDuration(), song->duration() * 1000);

    // The length is given because the bytes contain a zero, at which the constructor would
    // otherwise stop. Content that is no text counts as no lyric, although the file is there.
    writeFile(beside, QByteArray("GIF89a\0\1", 8));
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Clear));
}

TEST_F(LocalLyrics, FollowTheFileThatIsPutBesideTheSongOnShow) {
    ManualClock clock;
    // The result is dropped: the call is made so that the shared instance exists, and the loop
    // settles before the first load.
    SongsSynchronizationManager::sharedSynchronizedManager();
    RunLoop::settle();
    // Makes no load call of its own, so the Ready it waits for can only come from the change of
    // the file. The clock is pushed on by 100 ms in each round, as waiting alone would not move
    // it.
    const auto shownAfter = [&](const QByteArray &text) {
        writeFile(beside, text);
        EXPECT_TRUE(RunLoop::runUntil([&] {
            clock.advance(std::chrono::milliseconds(100));
            return !actions.empty();
        }));
        EXPECT_THAT(posted(1), ElementsAre(Ready));
        return firstLine();
    };
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Clear));
    EXPECT_EQ(shownAfter("[00:01]mine"), "mine");
    // No loop turn lies between this write and the one inside shownAfter, so both together have to
    // end in the single Ready accepted there.
    writeFile(beside, "[offset:500]\n[00:01]mine"); // as the player itself does
    EXPECT_EQ(shownAfter("[00:01]yours"), "yours");
}

TEST_F(LocalLyrics, TheWishForNoneOutlivesARestart) {
    writeFile(beside, "[00:01]mine");
    manager().hideLyric(song);
    TemporaryHome::restart();
    manager().loadLyric(song);
    // One Clear comes from hiding and one from the load after the restart, although the file still
    // lies beside the song.
    EXPECT_THAT(posted(2), ElementsAre(Clear, Clear));

    const auto cache = LyricUtils::lyricCacheFilePath(song->identifier());
    // The wish is kept in the song's cache file. Once that cannot be read the wish is gone, and
    // the file beside the song is shown again.
    writeFile(cache, "damaged");
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Ready));

    const LyricCloudItem item{"a", "b", 7, true};
    ASSERT_TRUE(KeyedArchive::write(cache, QVariantList{item.archiveFields()}));
    EXPECT_THAT(LyricUtils::itemsfromCloudCache(song->identifier())->items, ElementsAre(item));
    EXPECT_GT(LyricUtils::totalCacheSize(), 0U);
    // Clearing empties the cache but must leave the user's own file alone.
    LyricUtils::clearCaches();
    EXPECT_EQ(LyricUtils::totalCacheSize(), 0U);
    EXPECT_TRUE(QFile::exists(beside));
}

class OnlineLyrics : public LocalLyrics {
protected:
    // Returns the rows of the last search; downloadLyric takes an index into this list. The notice
    // is collected here, so callers start again with an empty record.
    QList<LyricCloudItem> search() {
        manager().searchLyricWithFileName("half a map & more?", song);
        EXPECT_THAT(posted(1), ElementsAre(SearchResults));
        return last.xmlLyric;
    }

    StandInService service;
};

TEST_F(OnlineLyrics, AMissingOneIsFetchedOnceIfTheSettingsAllow) {
    changeSetting("AutoDownloadLyric", "Off");
    EXPECT_FALSE(LyricUtils::autoDownloadLyric());
    changeSetting("AutoDownloadLyric", "WiFi");
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    RunLoop::settle();
    // The setting asks for WiFi and the network is WWAN, so the load ends with Clear and no search
    // follows.
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Clear));

    // The network is still WWAN: without a value for the setting the fetch goes ahead there too.
    changeSetting("AutoDownloadLyric", {});
    manager().loadLyric(song);
    // Joins the load under way. Both together give one Clear, one Ready and, as checked at the
    // end, one search.
    manager().loadLyric(song); // for another screen
    EXPECT_THAT(posted(2), ElementsAre(Clear, Ready));
    EXPECT_TRUE(last.unformattedData->trc());
    EXPECT_EQ(firstLine(), "The kettle hums a quarter tone flat");
    const auto cache = LyricUtils::itemsfromCloudCache(song->identifier());
    EXPECT_EQ(cache->items.size(), 2);
    EXPECT_EQ(cache->index, 0);

    // Served from what the first fetch stored: Ready comes at once, with no Clear before it and no
    // further search.
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Ready));
    EXPECT_EQ(service.calls("/search").size(), 1);
}

TEST_F(OnlineLyrics, AFileThatTurnsUpDuringAnAutomaticSearchStays) {
    manager().loadLyric(song);
    // posted() would settle and so let the search finish before the file is written. The Clear
    // also stays in the record, which is why two notices are awaited below.
    EXPECT_TRUE(RunLoop::runUntil([this] { return actions.size() == 1; })); // there was none
    writeFile(beside, "[00:01]mine");
    posted(2);
    EXPECT_EQ(LyricUtils::localLyricFilePath(*song), beside);
}

TEST_F(OnlineLyrics, TheChosenOneTakesOverUntilTheUsersFileIsChosen) {
    int updateChecks = 0;
    lyricServices().checkClientUpdate = [&] { ++updateChecks; };
    writeFile(beside, "[00:01]mine");
    const auto results = search();
    // The text must reach the service unchanged, although & and ? have a meaning of their own in a
    // query.
    EXPECT_EQ(service.calls("/search")[0].query["filename"], "half a map & more?");
    EXPECT_EQ(updateChecks, 1);
    // Row 0 is a .trc lyric and row 1 is not, which tells the two downloads apart. Each must win
    // over the file beside the song, in its own notice as well as in a later load.
    for (const int row : {0, 1}) {
        manager().downloadLyric(row, results, song);
        EXPECT_THAT(posted(1), ElementsAre(Ready));
        manager().loadLyric(song);
        EXPECT_THAT(posted(1), ElementsAre(Ready));
        EXPECT_EQ(last.unformattedData->trc(), row == 0);
        EXPECT_NE(firstLine(), "mine");
    }
    // The second download has replaced the first instead of being added to it.
    EXPECT_EQ(LyricUtils::downloadedLyricFiles(*song).size(), 1);
    const auto comesBack = [&] {
        EXPECT_THAT(posted(1), ElementsAre(Ready));
        EXPECT_EQ(firstLine(), "mine");
        manager().loadLyric(song);
        EXPECT_THAT(posted(1), ElementsAre(Ready));
        EXPECT_EQ(firstLine(), "mine");
    };
    // No wait follows, so the single Ready that comesBack() accepts must be that of the user's
    // file; the abandoned download reports nothing.
    manager().downloadLyric(0, results, song); // and is given up
    manager().showOwnLyric(song);
    comesBack();

    // One that has turned up since the choice is another choice.
    manager().downloadLyric(0, results, song);
    EXPECT_THAT(posted(1), ElementsAre(Ready));
    QFile::remove(beside);
    writeFile(Home::documents() + "/Half a Map.trc", "[00:01]<5>mine");
    manager().loadLyric(song);
    comesBack();
}

// Its new names may have found one by themselves before.
TEST_F(OnlineLyrics, TheChosenOneFollowsTheSongToItsNewNames) {
    const auto corrected = std::make_shared<MediaItem>(*song);
    corrected->setArtist("Tidewater Foxes");
    // Waits for a final Ready instead of a fixed count, because a load that has to search first
    // posts a Clear before it. True means the .trc lyric of row 0, false the plain one of row 1.
    const auto isFoundOne = [&] {
        manager().loadLyric(corrected);
        EXPECT_TRUE(RunLoop::runUntil([&] { return !actions.empty() && actions.back() == Ready; }));
        actions.clear();
        return last.unformattedData->trc();
    };
    EXPECT_TRUE(isFoundOne());
    manager().downloadLyric(1, search(), song);
    posted(1);
    // With true, the lyric that the new names have already found stays; with false, the chosen one
    // takes its place.
    LyricUtils::keepLyric(*song, *corrected, true);
    EXPECT_TRUE(isFoundOne());
    LyricUtils::keepLyric(*song, *corrected, false);
    EXPECT_FALSE(isFoundOne());
    LyricUtils::keepLyric(*corrected, *song, false);
    EXPECT_EQ(LyricUtils::downloadedLyricFiles(*song).size(), 1);
}

TEST_F(OnlineLyrics, AFailedDownloadChangesNothing) {
    writeFile(beside, "[00:01]mine");
    const auto results = search();
    // A failure leaves the user's file as the only lyric and writes nothing to the cache, so no
    // choice is remembered that has no file.
    const auto fails = [&] {
        manager().downloadLyric(0, results, song);
        EXPECT_THAT(posted(1), ElementsAre(DownloadFailed));
        EXPECT_THAT(LyricUtils::localLyricFiles(*song), ElementsAre(beside));
        EXPECT_EQ(LyricUtils::totalCacheSize(), 0U);
    };
    for (const auto trouble : {Trouble::Failing, Trouble::Cut, Trouble::ErrorPage, Trouble::HangingUp}) {
        service.setTrouble(trouble);
        fails();
    }
    service.setTrouble(Trouble::None);
    // Each line is well formed and 12 bytes long, so the answer comes to 3.6 million bytes; it is
    // turned down for its size, not for its content.
    service.serve("/down", stand_in::bytes(QByteArray("[00:01]<1>a\n").repeated(300'000)));
    fails();
    Reachability::pretend(NetworkStatus::NotReachable);
    fails();
}

TEST_F(OnlineLyrics, AHiddenOneReturnsFromItsFileWhenTheServiceIsAway) {
    const auto results = search();
    manager().downloadLyric(0, results, song);
    posted(1);
    manager().hideLyric(song);
    posted(1);
    service.setTrouble(Trouble::Failing);
    manager().downloadLyric(1, results, song);
    // The failed request has still lifted the wish for none: the lyric downloaded earlier is shown
    // again, and later loads find it too.
    EXPECT_THAT(posted(2), ElementsAre(DownloadFailed, Ready));
    manager().loadLyric(song);
    EXPECT_THAT(posted(1), ElementsAre(Ready));
}

TEST_F(OnlineLyrics, ASearchTellsNothingFromFailure) {
    manager().searchLyricWithFileName("unheard of", song);
    EXPECT_THAT(posted(1), ElementsAre(NothingFound));
    // The outer element is never closed. The complete entry inside it is not offered, since an
    // answer that breaks off counts as nothing found; only a failing service gives SearchFailed.
    service.serve("/search", stand_in::bytes("<result><lrc lrcID='1' title='cut short'/>"));
    manager().searchLyric({}, {}, song);
    EXPECT_THAT(posted(1), ElementsAre(NothingFound));
    service.setTrouble(Trouble::Failing);
    manager().searchLyric({}, {}, song);
    EXPECT_THAT(posted(1), ElementsAre(SearchFailed));
}

TEST_F(OnlineLyrics, TheFormerSongNoLongerCountsOnceTheNextOneIsLoaded) {
    const auto former = songWithCover({"Small Hours", "Anna"});
    manager().loadLyric(former);
    manager().loadLyric(song);
    // Both loads were made before the loop could turn. The former song posts nothing, and the
    // single search shows that it was never asked about.
    EXPECT_THAT(posted(2), ElementsAre(Clear, Ready));
    EXPECT_EQ(last.mediaItem, song);
    EXPECT_EQ(service.calls("/search").size(), 1);
}

TEST_F(OnlineLyrics, OnlyTheNewestRequestReports) {
    // The inner search runs to its end first and supplies the rows. The download is then overtaken
    // by the next search, so it neither reports nor leaves a file.
    manager().downloadLyric(0, search(), song);
    search();
    EXPECT_EQ(LyricUtils::localLyricFilePath(*song), "");
}

} // namespace
