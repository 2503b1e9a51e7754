#include "account/RaUser.h"
#include "account/RaUserAPI.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/DownloadQueue.h"
#include "library-screens/LibraryFixture.h"
#include "library-screens/menus/ListChanges.h"
#include "library-screens/songs/NFavoriteSongsController.h"
#include "library-screens/tabs/FavoriteSongsController.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "platform/ui/controls/UISwitch.h"
#include "playback/queue/LastPlaybackLocation.h"
#include "playback/queue/PlaceKeeper.h"
#include "screen-framework/SharedScreens.h"
#include "stand-in/AccountPaths.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Favorites = LibraryFixture;

TEST_F(Favorites, AHeartIsSetAtOnceAndTakenAwayFromTheSongThatWasNamed) {
    addFourSongs();
    launch();
    push(sharedScreens().favoriteSongs());
    hand.save("favorites-empty");
    back();
    tapHeart("Morning");
    tapHeart("Zebra");
    EXPECT_TRUE(row("Zebra")->collected());
    // A tap on the heart must not count as a tap on the row, which would start the song.
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Idle);

    relaunch();
    push(sharedScreens().favoriteSongs());
    // The hearts have survived the restart, and the one set last comes first.
    EXPECT_THAT(shownSongs(), ElementsAre("Zebra", "Morning"));
    hand.save("favorites");
    tapHeart("Zebra");
    // Zebra's removal still waits for its confirmation when this song enters at the top and pushes
    // Zebra from the first row to the second. The confirmation must take away the song that was
    // named, not the one now in that row.
    SongsCollector::shared().collectSongWithMediaItem(
        library().mediaItemsWithFilePath("/Documents/yueliang.mp3"));
    settle();
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河", "Zebra", "Morning"));
    tap("确定");
    EXPECT_THAT(shownSongs(), ElementsAre("月亮河", "Morning"));

    back();
    EXPECT_TRUE(row("月亮河")->collected());
    EXPECT_FALSE(row("Zebra")->collected());
    // A change made without touching the row has to reach its heart too.
    SongsCollector::shared().uncollectSongWithMediaItem(
        library().mediaItemsWithFilePath("/Documents/morning.mp3"));
    settle();
    EXPECT_FALSE(row("Morning")->collected());
}

TEST_F(Favorites, TheCollectedListsAndTheKeptPostsShareAScreen) {
    launch();
    // Stands in for a real screen and shows just a text, by which the test can tell that it was
    // opened.
    const auto page = [](const QString &text) {
        auto screen = make<NBaseFrameController>();
        screen->view()->add<UILabel>({20, 200, 200, 20})->setText(text);
        return screen;
    };
    sharedScreens().collectedLists = [&] { return page("lists"); };
    sharedScreens().timeline = [&](const Timeline &posts) {
        // Putting the requested content type on the page makes it visible to the test.
        return page(QString::number(posts.exposedContentType));
    };
    push(sharedScreens().favoriteLists());
    EXPECT_TRUE(hand.sees("lists"));
    hand.save("favorite-lists");
    tap("收藏的动态");
    EXPECT_TRUE(hand.sees("3"));
}

// Anna is logged in, and has three favourites at the service.
class OnlineFavorites : public LibraryFixture {
protected:
    // The order matters: the favourites must be at the service before the login, and the local
    // songs on disk before the launch. The list is opened last, and the body ends only when its
    // three songs are shown and no request is left, so each test starts from the same state.
    OnlineFavorites() {
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        for (const auto &song : songs)
            atService().append(song.id);
        addFourSongs();
        launch();
        RaUserDicLogin anna;
        anna.setParam_user_name("anna@example.org");
        anna.setParam_password("secret-anna");
        RaUserAPI::create(UserAPI::Login)->runAPIWithParam(anna, {});
        // The login was given an empty callback, so its success shows only in the current user.
        EXPECT_TRUE(eventually([] { return RaUser::currentActiveUser().isLoggedIn() && isQuiet(); }));

        // Supplies a plain switch in place of the header. Its changes are passed on through
        // switched, which is how the screen learns of them.
        sharedScreens().autoDownloadHeader = [](double width, bool on, const Deferred<bool> &switched) {
            auto header = make<UIView>({0, 0, width, 44});
            const auto toggle = header->add<UISwitch>({10, 6, 50, 30});
            toggle->setOn(on);
            toggle->addTarget(
                header, [switched](UIControl &sender) { switched(static_cast<UISwitch &>(sender).on()); },
                ControlEvent::ValueChanged);
            return header;
        };
        push(make<FavoriteSongsController>());
        EXPECT_TRUE(eventually([&] { return shownSongs().size() == 3 && isQuiet(); }));
        settle();
    }
    // Requests are cancelled while the service still exists, since members go only after this
    // body. A test may have pretended another network, so Wi-Fi is put back.
    ~OnlineFavorites() override {
        HttpQueue::shared().cancelAll();
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    }

    static bool isQuiet() { return HttpQueue::shared().requests().isEmpty(); }
    // A reference into the service's own state: the constructor fills the list through it, and the
    // tests see later changes.
    QList<int> &atService() {
        return service.state<stand_in::Accounts>().users[stand_in::Accounts::Anna].favourites;
    }

    StandInService service;
    const QList<stand_in::Song> songs = stand_in::songs().first(3);
};

TEST_F(OnlineFavorites, TheServiceHearsOfSongsThatAreRemovedTogether) {
    tap("编辑");
    tap(songs[0].title);
    tap(songs[2].title);
    tap("删除");
    // The screen follows at once, before the service has heard of the removal.
    EXPECT_THAT(shownSongs(), ElementsAre(songs[1].title));
    SongsCollector::shared().submit();
    ASSERT_TRUE(eventually(isQuiet));
    EXPECT_THAT(atService(), ElementsAre(songs[1].id));
}

TEST_F(OnlineFavorites, ManyChangeInOneGo) {
    QList<MediaItemPtr> more;
    // Skips the three that are favourites already; 3 + 40 makes the 43 expected below.
    for (const auto &song : stand_in::songs().mid(songs.size(), 40)) {
        OnlineMusicInfoModel model;
        model.parseFromData(stand_in::songEntry(song, {{"GET", "/"}, service.url()}));
        more.append(std::make_shared<MediaItem>(model, false));
    }
    int changes = 0;
    const Observation watching = Notices::KNotificationListNotify.observe([&](const LibraryChange &change) {
        // Counts notices, not songs: one that has either bit set, or both, adds 1.
        changes += (change.mayBeChange & (KListMayBeChangeSongsAdded | KListMayBeChangeSongsRemoved)) != 0;
    });
    ListChanges::addSongs(more, *SongsCollector::currentFavList());
    EXPECT_TRUE(eventually([] { return SongsCollector::currentFavList()->itemCount == 43; }));
    SongsCollector::shared().submit();
    EXPECT_TRUE(eventually([&] { return isQuiet() && atService().size() == 43; }));
    // Forty songs must arrive as a single change, since each notice may make screens reload.
    // Removing all 43 adds just one more.
    EXPECT_EQ(changes, 1);

    tap("编辑");
    tap("全选");
    tap("删除");
    EXPECT_TRUE(eventually([] { return SongsCollector::currentFavList()->itemCount == 0; }));
    SongsCollector::shared().submit();
    EXPECT_TRUE(eventually([&] { return isQuiet() && atService().isEmpty(); }));
    EXPECT_EQ(changes, 2);
}

// The screens of local music leave out the streamed songs of the same lists and artists.
TEST_F(OnlineFavorites, TheQueueReturnsAsItWasStartedFromEachScreen) {
    const PlaceKeeper keeper(player());
    // The local song gets the singer of a streamed favourite, so that the artist's page would show
    // both if it did not leave streamed songs out.
    const QString artist = songs[0].singer.name;
    addFile("own.mp3", {"Own", artist, "Album"});
    ASSERT_TRUE(eventually([] { return library().localSongsCount() == 5; }));
    SongsCollector::shared().collectSongWithMediaItem(library().mediaItemsWithFilePath("/Documents/own.mp3"));
    listWith("Mine", {library().mediaItemsWithFilePath("/Documents/own.mp3")});
    settle();

    // Each entry gives the taps that lead to the list, the length of the queue expected from
    // there, and the row to tap. The folder shows file names, hence "own.mp3". All favourites are
    // 3 streamed and 1 local, which makes 4.
    const struct {
        bool isFavorites;
        QStringList way;
        int count;
        const char *row = "Own";
    } screens[] = {
        {false, {"歌曲"}, 5},
        {false, {"歌手", artist}, 1},
        {false, {"专辑", "Album"}, 1},
        {false, {"歌单", "Mine"}, 1},
        {false, {"文件夹", "导入的歌曲"}, 3, "own.mp3"},
        {true, {}, 4},
        {true, {"本地收藏"}, 1},
    };
    for (const auto &[isFavorites, way, count, row] : screens) {
        SCOPED_TRACE(way.join(" > ").toStdString());
        show(isFavorites ? ScreenPtr(make<FavoriteSongsController>()) : make<LocalMusicController>());
        for (const QString &step : way)
            tap(step);
        hand.tap(row);
        ASSERT_TRUE(plays("Own"));
        const QStringList started = queue();
        EXPECT_EQ(started.size(), count);
        player().stop();

        // Drops the location held in memory, so the list has to be rebuilt from what was stored.
        LastPlaybackLocation::releasesharedInstance();
        const auto last = lastPlayedList();
        ASSERT_TRUE(last.song);
        EXPECT_EQ(titlesOf(last.songs), started);
        EXPECT_EQ(last.song->title(), "Own");
    }
}

TEST_F(OnlineFavorites, TheMarksOfARowAreThoseOfItsSong) {
    // Each replaced screen notes its name and song here, so the final check covers which one was
    // opened, for which song and in what order.
    QStringList asked;
    auto &screens = sharedScreens();
    screens.downloadQualityMenu = [&](const DownloadChoice &choice) {
        asked << "download " + choice.song.song_name;
    };
    screens.watchMusicVideo = [&](const OnlineMusicInfoModel &song) { asked << "video " + song.song_name; };
    screens.onlineSongMenu = [&](const OnlineMusicInfoModel &song) { asked << "menu " + song.song_name; };
    // A local favourite joins the streamed ones, so the rows are of both kinds.
    SongsCollector::shared().collectSongWithMediaItem(ListUtily::allSongCollection().first());
    settle();
    hand.save("favorites-online");

    // Relies on one of the three songs having a video.
    const auto title = std::ranges::find_if(songs, &stand_in::Song::hasVideo)->title;
    const auto online = hand.find<OnlineSongContentView_iPad>(title);
    tapMark(*online, online->downloadButtonFrame());
    tapMark(*online, online->mvFrame());
    longPress(title);
    EXPECT_THAT(asked, ElementsAre("download " + title, "video " + title, "menu " + title));
    EXPECT_EQ(player().playbackStatus(), PlaybackStatus::Idle);
}

TEST_F(OnlineFavorites, OfflineCopiesWaitForWiFiAndThenJoinTheLocalOnes) {
    // On the mobile network the switch may be turned on, but it only brings up the message, and no
    // download is queued.
    Reachability::pretend(NetworkStatus::ReachableViaWWAN);
    settle();
    hand.tap(*hand.find<UISwitch>());
    settle();
    EXPECT_TRUE(hand.sees("已开启Wi-Fi下自动离线"));
    EXPECT_THAT(DownloadQueue::shared().getAllDownloadRequestInfo(), IsEmpty());

    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    back();
    // Opened anew, the screen shows the switch still on, and now under Wi-Fi the downloads go
    // ahead.
    push(make<FavoriteSongsController>());
    EXPECT_TRUE(hand.find<UISwitch>()->on());
    tap("本地收藏");
    // The local favourites were empty of these songs before; they fill up as the copies are
    // finished.
    EXPECT_TRUE(eventually([&] { return shownSongs().size() == 3; }));
}

} // namespace
