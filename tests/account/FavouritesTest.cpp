#include "AccountFixture.h"
#include "account/favourites/FavouritesSync.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "foundation/FoundationServices.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/StorageRoots.h"
#include "library/database/Database.h"
#include "library/records/ConcreteMediaItem.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/PropertyList.h"
#include "stand-in/Catalogue.h"
#include "support/FullDisk.h"
#include "support/TaggedSong.h"

#include <random>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Adds makers of songs and lists, and readers that reduce what the device holds to plain ids for
// comparing.
class Favourites : public AccountFixture {
protected:
    static ListCollector &lists() { return ListCollector::defaultCollector(); }

    MediaItemPtr online(int id) const {
        OnlineMusicInfoModel song;
        song.parseFromData(stand_in::songEntry(*stand_in::songWithId(id), {{"GET", "/"}, service.url()}));
        return std::make_shared<MediaItem>(song, false);
    }
    static OnlineMusicInfoModel songWithId(int id) {
        OnlineMusicInfoModel song;
        song.song_id = id;
        song.song_name = QString::number(id);
        return song;
    }
    // A song of the user's own, without an online id. The library gives out the song id, which has
    // to be put into the item, since hearts of such songs are looked up by it.
    static MediaItemPtr local(const QString &name) {
        const QString path = Home::documents() + '/' + name + ".mp3";
        writeSong(path, {name});
        const MediaItemPtr song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {});
        song->setSongId(ListManager::sharedListManager().addNewMediaItem(song));
        return song;
    }
    static OnlineListInfoModel list(int id, int type = OnlineListType::SongList) {
        OnlineListInfoModel made;
        made.list_id = id;
        made.type = type;
        return made;
    }
    // A set, because the tests that use it don't care about the order; shown() is for those that
    // do.
    static QSet<int> onlineFavourites() {
        const auto ids =
            ListManager::sharedListManager().persistentIDInList(*SongsCollector::currentFavList());
        return {ids.begin(), ids.end()};
    }
    static QList<int> shown() { // as their screen sorts them
        QList<int> ids;
        for (const auto &song :
             ListManager::sharedListManager()
                 .listDataOfMediaList(*SongsCollector::favList(), GroupBy::None, OrderBy::TimeInserted)
                 ->mediaCollection())
            ids.append(song->onlineSongId());
        return ids;
    }
    // Drops the type of the lists, so lists of different types with the same number would count as
    // one.
    static QSet<int> collectedLists() {
        QSet<int> ids;
        for (const ListId &id : lists().collectedListIds())
            ids.insert(id.id);
        return ids;
    }

    // Moves the clock in a single jump and then waits for the requests this has set off.
    void wait(Milliseconds time) {
        clock.advance(time);
        settle();
    }

    // Another device of Anna's has changed these.
    void changeElsewhere(const QList<int> &songIds, const QList<ListId> &listIds) {
        // Both are replaced as a whole, so an empty list means that the other device has taken
        // everything off.
        anna().favourites = songIds;
        anna().lists = ListId::toList(listIds);
    }
};

// Hearts work without a user or a service and survive a restart. As nobody is logged in, nothing
// may be sent, not even after the relaunch has brought a service.
TEST_F(Favourites, OfNobodyAreThereAtOnceAndAfterARestartAndNothingIsSent) {
    crash();
    launch(false);
    const MediaItemPtr own = local("Own");
    songs().collectSongWithMediaItem(own);
    songs().collectSongWithMediaItem(online(1001));
    songs().collectSongWithMediaItem(online(1002));
    songs().uncollectSongWithMediaItem(online(1002));
    // Unlike a heart, a collected list needs a user: the count of lists is still 0 below.
    lists().collectSongsCollection(list(301));
    EXPECT_TRUE(songs().isIncludeMediaItem(*own) && own->isFavorite());
    wait(20s);
    relaunch();
    wait(20s);
    // The own song and 1001. 1002 was taken off again before the restart.
    EXPECT_EQ(songs().itemCount(), 2);
    EXPECT_TRUE(songs().isIncludeMediaItem(*own) && songs().isIncludeOnlineSongID(1001));
    EXPECT_EQ(lists().itemCount(), 0);
    EXPECT_THAT(service.calls(), IsEmpty());
}

TEST_F(Favourites, OfTheDeviceGoToAnAccountOnlyWhenItsUserSaysSo) {
    songs().collectSongWithMediaItem(local("Own"));
    songs().collectSongWithMediaItem(online(1001));
    logIn();
    // Ben's question will replace the reply to Anna's, so hers is kept to be given too late.
    const auto annasAnswer = answer;
    RaUser::logoutCurrentUser();
    logIn("ben");
    // Anna has gone by now. Her yes mustn't hand the songs of the device to Ben, who says no
    // himself.
    annasAnswer(true);
    answer(false);
    wait(20s);
    EXPECT_EQ(songs().itemCount(), 0);

    logIn();
    // The late yes didn't count for Anna either, so she has been asked again and can still agree.
    answer(true);
    wait(11s);
    EXPECT_EQ(songs().itemCount(), 2);
    // Both songs are in her favourites on the device, but only 1001 has an online id under which
    // it can be sent.
    EXPECT_THAT(anna().favourites, ElementsAre(1001));
    EXPECT_THAT(accounts().users[Accounts::Ben].favourites, IsEmpty());
    EXPECT_THAT(ListManager::sharedListManager().customLists(), IsEmpty());
}

TEST_F(Favourites, StandInTheOrderOfTheirHeartsWhereverTheyWereGiven) {
    // The hearts are a minute apart, so the latest first gives 1002, 1001, 1003. Anna's own
    // favourites come before these in the order of the service, and 1007, hearted last, goes to
    // the top.
    for (const int id : {1003, 1001, 1002}) {
        songs().collectSongWithMediaItem(online(id));
        clock.advance(1min);
    }
    anna().favourites = {1006, 1005, 1004};
    logIn();
    answer(true);
    awaitMerge();
    songs().collectSongWithMediaItem(online(1007));
    EXPECT_THAT(shown(), ElementsAre(1007, 1006, 1005, 1004, 1002, 1001, 1003));
}

TEST_F(Favourites, ThatCantBeStoredAreNotSentEither) {
    logIn();
    songs().collectSongWithMediaItem(online(1001));
    wait(11s);
    QStringList toasts;
    foundationServices().showToast = [&](const QString &text) { toasts.append(text); };
    {
        // The disk is full only within this block. Both changes have to fail as a whole: if one
        // were noted for sending, it would reach the service after the eleven seconds below
        // although the device doesn't show it.
        const FullDisk disk;
        EXPECT_FALSE(songs().collectSongWithMediaItem(online(1002)));
        EXPECT_FALSE(songs().uncollectSongWithMediaItem(online(1001)));
    }
    wait(11s);
    // One message for each of the two changes that failed.
    EXPECT_EQ(toasts.size(), 2);
    EXPECT_THAT(onlineFavourites(), ElementsAre(1001));
    EXPECT_THAT(anna().favourites, ElementsAre(1001));
}

TEST_F(Favourites, AreThereOnceADamagedLibraryHasBeenRescued) {
    logIn();
    songs().collectSongWithMediaItem(online(1001));
    wait(11s);
    // The program has to be gone before its database file is copied and damaged.
    crash();
    const QString path = dataFolderPath() + "/ratb";
    // An earlier copy may lack the heart, so it makes way for one taken now.
    QFile::remove(path + ".copy");
    library::Database(path).copyTo(path + ".copy"); // as an hour later
    QFile library(path);
    // Overwrites the start of the library in place. The rest of the file and the copy beside it
    // stay as they are.
    ASSERT_TRUE(library.open(QIODevice::ReadWrite) && library.write(QByteArray(4096, 'x')) > 0);
    library.close();
    {
        const FullDisk disk; // so that it has to wait
        launch();
        EXPECT_FALSE(songs().isIncludeOnlineSongID(1001));
    }
    // The disk has room again, but the rescue is tried anew only as time goes by, so the clock is
    // moved on in each turn.
    EXPECT_TRUE(RunLoop::runUntil([&] {
        wait(1s);
        return !ListManager::sharedListManager().isBeingRescued();
    }));
    EXPECT_TRUE(songs().isIncludeOnlineSongID(1001));
    // The rescued library has to take new hearts as well, not just show the old ones.
    EXPECT_TRUE(songs().collectSongWithMediaItem(online(1002)));
    EXPECT_THAT(onlineFavourites(), UnorderedElementsAre(1001, 1002));
}

// What the device collected while nobody was logged in is offered to each user one time. The
// answer has to be remembered over a restart, or songs that a user has since dropped elsewhere
// would return.
TEST_F(Favourites, OfTheDeviceAreOfferedOnceToEachUser) {
    songs().collectSongWithMediaItem(online(1001));
    songs().collectSongWithMediaItem(online(1002));
    logIn();
    answer(true);
    wait(11s);
    EXPECT_THAT(anna().favourites, UnorderedElementsAre(1001, 1002));
    RaUser::logoutCurrentUser();

    // Another device drops 1001. If the two songs were offered again, a yes would bring it back.
    changeElsewhere({1002}, {});
    relaunch();
    questions.clear();
    logIn();
    awaitMerge();
    EXPECT_THAT(questions, IsEmpty());
    RaUser::logoutCurrentUser();
    clock.advance(1s);
    // A new heart raises the question again, but only for what is new: 1003 is added, and 1001
    // stays away.
    songs().collectSongWithMediaItem(online(1003));
    logIn();
    answer(true);
    wait(11s);
    EXPECT_THAT(anna().favourites, UnorderedElementsAre(1002, 1003));
    EXPECT_THAT(onlineFavourites(), UnorderedElementsAre(1002, 1003));

    RaUser::logoutCurrentUser();
    logIn("ben");
    answer(true);
    // Ben hasn't been asked before, so he is offered all three.
    EXPECT_THAT(onlineFavourites(), UnorderedElementsAre(1001, 1002, 1003));
}

TEST_F(Favourites, HaveOneHeartForAllFilesOfAnOnlineSong) {
    // Makes a file that belongs to the online song 1001. Two of them are two songs in the library
    // with one online id.
    const auto fileOf1001 = [](const QString &name) {
        const QString path = Home::documents() + '/' + name + ".mp3";
        writeSong(path, {name});
        const MediaItemPtr song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {}, 1001);
        song->setSongId(ListManager::sharedListManager().addNewMediaItem(song));
        return song;
    };
    const MediaItemPtr one = fileOf1001("One"), copy = fileOf1001("Copy");
    // With the same song id the two would share a heart anyway, and the test would show nothing.
    ASSERT_NE(one->songId(), copy->songId());
    // Without a user the hearts are those of the device, and after the log-in they are Anna's. The
    // rule has to hold for both.
    for (const bool isLoggedIn : {false, true}) {
        if (isLoggedIn)
            logIn();
        songs().collectSongWithMediaItem(one);
        EXPECT_TRUE(songs().isIncludeMediaItem(*copy));
        songs().collectSongWithMediaItem(copy);
        // Hearting the second file adds no second favourite, and taking the heart from either file
        // takes it from both.
        EXPECT_EQ(songs().itemCount(), 1);
        songs().uncollectSongWithMediaItem(copy);
        EXPECT_FALSE(songs().isIncludeMediaItem(*one));
        EXPECT_EQ(songs().itemCount(), 0);
    }
}

// The first change starts the eleven seconds, and later ones join it without putting it off. After
// 3 and 7 seconds nothing has been sent, and one second later everything goes in one request.
TEST_F(Favourites, AreSentTogetherAfterElevenSeconds) {
    logIn();
    songs().collectSongWithMediaItem(online(1005));
    lists().collectSongsCollection(list(301));
    wait(3s);
    for (const int id : {1009, 1002, 1007})
        songs().collectSongWithMediaItem(online(id));
    // 1007 is given and taken within the same period, so it may appear neither among the created
    // nor among the destroyed.
    songs().uncollectSongWithID(1007);
    lists().collectSongsCollection(list(302));
    wait(7s);
    EXPECT_THAT(anna().favourites, IsEmpty());
    wait(1s);
    ASSERT_EQ(service.calls("/favorites/create/").size(), 1);
    // The latest heart comes first: 1002, then 1009, then 1005, which was the first of all.
    EXPECT_TRUE(service.calls("/favorites/create/")[0].path.endsWith("/1002_1009_1005"));
    EXPECT_THAT(service.calls("/favorites/destroy/"), IsEmpty());
    EXPECT_EQ(ListId::fromList(anna().lists), lists().collectedListIds());
    relaunch();
    // Had the confirmation not been written down, the restart would find the same changes waiting
    // to be sent again.
    EXPECT_THAT(songs().periodicCollectedSongIds(), IsEmpty());
    EXPECT_THAT(lists().periodicCollectedIds(), IsEmpty());
}

TEST_F(Favourites, AreAllSentHoweverManyThereAreAndWhicheverTheServiceRefuses) {
    QList<int> ids;
    for (int id = 10000001; id <= 10001200; ++id) {
        songs().collectSongWithMediaItem(std::make_shared<MediaItem>(songWithId(id), false));
        // Put in front, so that ids has the latest heart first, as the service is expected to hold
        // them.
        ids.prepend(id);
    }
    // The first, the last and two neighbours among them. Refusing these must not keep the other
    // 1196 from arriving.
    accounts().lostSongs = {10000001, 10000150, 10000151, 10001200};
    logIn();
    answer(true);
    wait(11s);
    for (const int id : accounts().lostSongs)
        ids.removeAll(id);
    EXPECT_EQ(anna().favourites, ids);
    // What was refused stays noted for sending, and the device still shows all 1200 hearts.
    EXPECT_THAT(songs().periodicCollectedSongIds(),
                UnorderedElementsAre(10000001, 10000150, 10000151, 10001200));
    EXPECT_EQ(songs().itemCount(), 1200);

    // Those aren't asked for again and again, and hold no other up.
    const auto asked = service.calls("/favorites/create/").size();
    songs().collectSongWithMediaItem(online(1001));
    wait(11s); // no longer while a request is on its way, or it times out
    wait(30min);
    EXPECT_EQ(anna().favourites.first(), 1001);
    // The new heart costs a single request, although half an hour has passed and four songs are
    // still waiting.
    EXPECT_EQ(service.calls("/favorites/create/").size(), asked + 1);
    accounts().lostSongs.clear();
    relaunch();
    wait(30s);
    // After the restart the four are tried again and accepted: 1200 and the song 1001.
    EXPECT_EQ(anna().favourites.size(), 1201);
}

TEST_F(Favourites, AreSentBeforeTheSessionOrTheProgramEnds) {
    auto &sync = FavouritesSync::shared();
    logIn();
    songs().collectSongWithMediaItem(online(1001));
    lists().collectSongsCollection(list(301));
    // Sends at once instead of after eleven seconds, and returns when the changes have arrived.
    sync.sendLastChangesAndWait();
    EXPECT_THAT(anna().favourites, ElementsAre(1001));
    EXPECT_EQ(ListId::fromList(anna().lists), lists().collectedListIds());

    // What changes while others are on their way goes along.
    service.setTrouble(Trouble::Slow);
    songs().collectSongWithMediaItem(online(1002));
    clock.advance(11s);
    // The first call was the one for 1001 above, so the one that is now held up is the second.
    ASSERT_TRUE(awaitCall("/favorites/create/", 2));
    songs().uncollectSongWithMediaItem(online(1001));
    int told = 0;
    sync.sendLastChanges({Unowned, [&] { ++told; }});
    service.setTrouble(Trouble::None);
    settle();
    // The callback may come only after both the request under way and the later change are done,
    // and then just once.
    EXPECT_EQ(told, 1);
    EXPECT_THAT(anna().favourites, ElementsAre(1002));

    // Without an answer nobody waits for long, and nothing is lost.
    service.setTrouble(Trouble::Slow);
    songs().uncollectSongWithMediaItem(online(1002));
    sync.sendLastChanges({Unowned, [&] { ++told; }});
    // The clock is moved without settle(), which would wait for the very reply that is held up.
    // The callback comes after two seconds: not at 1900 milliseconds, but with the 100 that
    // follow.
    clock.advance(1900ms);
    EXPECT_EQ(told, 1);
    clock.advance(100ms);
    EXPECT_EQ(told, 2);
    service.setTrouble(Trouble::None);
    relaunch();
    // The removal of 1002 was never confirmed, so it has to be sent again after the restart.
    wait(30s);
    EXPECT_THAT(anna().favourites, IsEmpty());
}

TEST_F(Favourites, OfOtherDevicesArriveWhileTheProgramRuns) {
    SongsSynchronizationManager::sharedSynchronizedManager();
    logIn();
    changeElsewhere({1001}, {{0, 301}});
    // Nobody asks for it here: within five minutes the program looks by itself.
    wait(5min);
    awaitMerge();
    EXPECT_THAT(onlineFavourites(), ElementsAre(1001));
    EXPECT_THAT(collectedLists(), ElementsAre(301));

    Reachability::pretend(NetworkStatus::NotReachable);
    wait(20min);
    changeElsewhere({1002}, {{0, 302}});
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    // The clock stands still from here on, so it is the return of the network that sets off the
    // comparison, not the passing of time.
    awaitMerge();
    EXPECT_THAT(onlineFavourites(), ElementsAre(1002));
    EXPECT_THAT(collectedLists(), ElementsAre(302));
}

// While the file of one's own song is away, a download of the same song shows its heart. The service doesn't
// know that one, and has no say in it.
TEST_F(Favourites, ForSongsOfOnesOwnStayThoughADownloadStandsForThem) {
    const QString download = Home::documents() + "/Download/1234567_Song.mp3";
    const QString own = Home::documents() + "/Song.mp3", away = home.path("Song.mp3");
    // The two files share their first three tags and differ in the last, so one can stand for the
    // other without being its copy.
    writeSong(download, {"Song", "Anna", "First", "one encoding"});
    writeSong(own, {"Song", "Anna", "First", "another"});
    const auto isHearted = [](const QString &file) {
        const auto song =
            ListManager::sharedListManager().mediaItemsWithFilePath(filePathRelateToApplicationHome(file));
        // A file the library doesn't know counts as one without a heart.
        return song && songs().isIncludeSongID(song->songId());
    };
    const auto follow = [&](const QString &from, const QString &to) {
        return QFile::rename(from, to) && RunLoop::runUntil([&] {
                   clock.advance(1s);
                   // Away from the library's folders the song can't be looked up any more. The
                   // sign that the library has caught up is then the heart on the download.
                   return isHearted(to) || (to == away && isHearted(download));
               });
    };
    logIn();
    awaitMerge();
    songs().collectSongWithMediaItem(
        ListManager::sharedListManager().mediaItemsWithFilePath("/Documents/Song.mp3"));
    ASSERT_TRUE(isHearted(own) && follow(own, away));
    // The service knows nothing of this heart. A comparison with it mustn't take the heart from
    // the download that shows it.
    pull();
    merge();
    EXPECT_TRUE(isHearted(download));
    EXPECT_TRUE(follow(away, own));
    // Once the own file is back the heart returns to it, and the download was only standing in.
    EXPECT_FALSE(isHearted(download));
    EXPECT_THAT(anna().favourites, IsEmpty());
}

// A song of the catalogue was downloaded. Its file goes and comes.
class FavouriteDownloads : public Favourites {
protected:
    // The log-in is complete before the file is entered as the download of 1001, so each test
    // begins with an account that has been compared and has no favourites.
    FavouriteDownloads() {
        writeSong(download, {"Song", "Anna", "First", "one sound"});
        logIn();
        awaitMerge();
        downloaded(download, 1001);
    }
    static ListManager &library() { return ListManager::sharedListManager(); }
    static MediaItemPtr songAt(const QString &file) {
        return library().mediaItemsWithFilePath(filePathRelateToApplicationHome(file));
    }
    // The library hears of it by another change: nobody watches the downloads.
    bool moves(const QString &from, const QString &to) {
        if (!QFile::rename(from, to))
            return false;
        // Writes a new number each time, so that there is a change in the documents folder for the
        // library to notice.
        writeFile(Home::documents() + "/notes.txt", QByteArray::number(++changes));
        const bool isDone = RunLoop::runUntil([&] {
            clock.advance(1s);
            // The old place has to be empty in the library too. The new one is looked up only if
            // it lies where the library looks, which away doesn't.
            return !songAt(from) && (to == away || songAt(to));
        });
        for (int second = 0; second < 5; ++second) // until all folders are quiet
            wait(1s);
        return isDone;
    }
    void isHeartedElsewhere(bool isHearted) {
        // Replaces Anna's favourites at the service and then fetches and merges them, so the heart
        // reaches the device only by way of the service.
        changeElsewhere(isHearted ? QList{1001} : QList<int>(), {});
        pull();
        merge();
    }
    static QList<MediaItemPtr> favourites() {
        return library().listDataOfMediaList(*SongsCollector::favList())->mediaCollection();
    }

    const QString download = Home::documents() + "/Download/1001_Song.mp3", away = home.path("Song.mp3");
    int changes = 0;
};

TEST_F(FavouriteDownloads, LeaveTheHeartOfACopyAlone) {
    const QString own = Home::documents() + "/Song.mp3";
    ASSERT_TRUE(QFile::copy(download, own));
    ASSERT_TRUE(RunLoop::runUntil([&] {
        clock.advance(1s);
        return songAt(own) != nullptr;
    }));
    // The first is the heart of the copy, the second that of the download. The second is also
    // false while the download has no file.
    const auto hearted = [&] {
        return std::pair(songs().isIncludeSongID(songAt(own)->songId()),
                         songAt(download) && songs().isIncludeSongID(songAt(download)->songId()));
    };
    const ListPtr list = library().addMediaList("Mine");
    ASSERT_TRUE(library().addMediaItem({songAt(download)}, list));
    songs().collectSongWithMediaItem(songAt(own));

    // It stands for the download, but its heart is its own.
    ASSERT_TRUE(moves(download, away));
    // The copy takes over the online id, which must not turn its own heart into one that the
    // service decides on.
    EXPECT_EQ(songAt(own)->onlineSongId(), 1001);
    // The service holds no favourite. A heart that was given to the copy itself has to outlive
    // this.
    isHeartedElsewhere(false);
    EXPECT_EQ(hearted(), std::pair(true, false));
    ASSERT_TRUE(moves(away, download));
    EXPECT_EQ(hearted(), std::pair(true, false));

    // Hearts of the service are the download's, whoever shows them.
    songs().uncollectSongWithMediaItem(songAt(own));
    for (const bool isHearted : {true, false}) {
        ASSERT_TRUE(moves(download, away));
        isHeartedElsewhere(isHearted);
        // While the download is away the copy shows what the service says, and once the file is
        // back the heart, or its absence, goes over to the download alone.
        EXPECT_EQ(hearted(), std::pair(isHearted, false));
        EXPECT_EQ(onlineFavourites(), isHearted ? QSet{1001} : QSet<int>());
        ASSERT_TRUE(moves(away, download));
        EXPECT_EQ(hearted(), std::pair(false, isHearted));
    }
    wait(20s);
    // The last word of the service was that there is no heart. None of the moves may have been
    // taken for a change by the user and sent.
    EXPECT_THAT(anna().favourites, IsEmpty());
}

TEST_F(FavouriteDownloads, AreOneSongWithTheirFileAndWithout) {
    // The file gets its old song id back after each return. The picture and the heart depend on
    // that, so a new id would lose them.
    const int id = songAt(download)->songId();
    ASSERT_TRUE(library().updateMediaItem(songAt(download)));
    ASSERT_TRUE(library().setPictureInfo({{"Anna", "her picture"}}, {songAt(download)}));
    // Hearted while the file is away, and no more.
    for (const bool isHearted : {true, false, true}) {
        ASSERT_TRUE(moves(download, away));
        isHeartedElsewhere(isHearted);
        // The boolean counts as 0 or 1 here: one favourite if hearted, otherwise none.
        EXPECT_EQ(favourites().size(), isHearted);
        ASSERT_TRUE(moves(away, download));
        // A record that stood for the song while its file was away has to be joined with the old
        // one, not left beside it.
        EXPECT_EQ(library().mediaItemsWithPersistentId(1001).size(), 1);
        EXPECT_EQ(songAt(download)->songId(), id);
        EXPECT_EQ(songs().isIncludeSongID(id), isHearted);
        EXPECT_EQ(library().pictureInfoWithMediaItem(*songAt(download)).value("picid"), "her picture");
        EXPECT_EQ(library().listDataOfMediaList({ListKind::RecentPlay, 0, 0, 0})->mediaCollection().size(),
                  1);
    }
}

// A merge needs the details of the songs, which are fetched in several requests. If one of these
// fails the merge is incomplete and has to be taken up later, while songs the catalogue doesn't
// have are no reason to try again.
TEST_F(Favourites, ThatCouldNotAllBeFetchedAreCompletedLater) {
    for (int id = 5000; id < 5150; ++id) // the catalogue lacks these
        anna().favourites.append(id);
    anna().favourites.prepend(1001);
    // Atomic, because the test changes it while the service's handler may be reading it.
    std::atomic<bool> isFailing = true; // in the second of two requests
    service.serve("/v2/songs/download", [&](stand_in::Call &call) {
        // The request without 1001 succeeds with an empty list, since its songs are unknown. The
        // one with 1001 fails until the test says otherwise.
        if (!call.text("song_id").split(',').contains("1001"))
            return stand_in::success(QVariantList());
        if (isFailing)
            return stand_in::Answer{.status = 503};
        return stand_in::success(QVariantList{stand_in::songEntry(*stand_in::songWithId(1001), call)});
    });
    logIn();
    awaitMerge();
    EXPECT_THAT(onlineFavourites(), IsEmpty());
    isFailing = false;
    // A minute is enough for the program to try again by itself.
    clock.advance(1min);
    awaitMerge();
    EXPECT_THAT(onlineFavourites(), ElementsAre(1001));

    // What the catalogue lacks isn't asked for again and again.
    const auto asked = service.calls("/v2/songs/download").size();
    wait(30min);
    awaitMerge();
    // The 150 unknown songs are still favourites at the service, but half an hour brings no
    // further request for them.
    EXPECT_EQ(service.calls("/v2/songs/download").size(), asked);
}

// A list that is missing at the service is dropped at the next comparison, but its offline copy is
// removed only when a later one finds it missing still. A service that is wrong for a moment thus
// costs no files.
TEST_F(Favourites, ListsThatAnotherDeviceDropsTakeTheirOfflineCopyAlong) {
    logIn();
    const QString file = offlineCopiesDirectory() + "/1001_x.mp3";
    writeSong(file, {"Offline"});
    downloaded(file, 1001);
    for (const int id : {301, 302}) {
        lists().collectSongsCollection(list(id));
        lists().turnOnAutoDownload(list(id));
    }
    // 1001 belongs to list 301 only, so nothing else keeps its copy once that list is dropped.
    OfflineStorage::sharedStorage().startAutoDownload({online(1001), online(1002)}, list(301));
    OfflineStorage::sharedStorage().startAutoDownload({online(1003)}, list(302));
    wait(11s);
    const auto isCopied = [&] { return lists().hasTurnedOnAutoDownload(list(301)) && QFile::exists(file); };
    changeElsewhere({}, {{0, 302}});
    wait(5min);
    changeElsewhere({}, {{0, 301}, {0, 302}}); // the service has only been wrong
    // The list is back before a second comparison has missed it, so the copy and the setting stay,
    // and the count begins afresh with the next change.
    wait(5min);
    EXPECT_TRUE(isCopied());
    changeElsewhere({}, {{0, 302}});
    wait(5min);
    // Five minutes after the second loss the list is no longer collected, but its copy is still
    // there. It takes five more for the setting and the file to go.
    EXPECT_FALSE(lists().hasCollectSongsCollection(list(301)));
    EXPECT_TRUE(isCopied());
    wait(5min);
    EXPECT_FALSE(lists().hasTurnedOnAutoDownload(list(301)));
    EXPECT_TRUE(lists().hasTurnedOnAutoDownload(list(302)));
    EXPECT_FALSE(QFile::exists(file));
    EXPECT_EQ(OfflineStorage::sharedStorage().stateOfOnlineSongId(1001), OfflineState::None);
}

TEST_F(Favourites, GoOnGoingOfflineAfterTheServiceHasEndedTheSession) {
    const auto stateOf = [](int id) { return OfflineStorage::sharedStorage().stateOfOnlineSongId(id); };
    // The files can't be fetched, so the song stays on its way offline and its state can be
    // watched.
    service.setTrouble(Trouble::Failing, "/files/");
    logIn();
    songs().collectSongWithMediaItem(online(1001));
    lists().turnOnAutoDownload(SongsCollector::asOnlineList());
    songs().startAutoDownload();
    EXPECT_NE(stateOf(1001), OfflineState::None);
    accounts().tokens.clear();
    // Sending the heart is what meets the missing token and ends the session.
    wait(11s);
    ASSERT_FALSE(user().isLoggedIn());
    // Without the session nothing is left under way, but the wish to have the favourites offline
    // is kept and takes effect when the same user logs in again.
    EXPECT_EQ(stateOf(1001), OfflineState::None);

    relaunch();
    logIn();
    awaitMerge();
    EXPECT_NE(stateOf(1001), OfflineState::None);
}

TEST_F(Favourites, OfTheServiceComeInItsOrderWhateverItLeavesOut) {
    QStringList overlay;
    accountServices().showActivity = [&](const QString &text) { overlay.append(text); };
    accountServices().hideActivity = [&] { overlay.append("gone"); };
    // Of three batches, the second has no song that the catalogue knows.
    anna().favourites = {1003, 1001};
    for (int unknown = 5000; unknown < 5220; ++unknown)
        anna().favourites.append(unknown);
    anna().favourites.append(1002);
    // 2 known songs, 220 unknown ones and 1 known at the end make 223.
    const QList<int> before = anna().favourites;
    logIn();
    // Counted right after the log-in from the ids alone, before their songs have been described.
    EXPECT_EQ(songs().itemCount(), 223);
    awaitMerge();
    wait(20s);
    EXPECT_EQ(service.calls("/v2/songs/download").size(), 3);
    // Three batches, but one notice that appears and goes once.
    EXPECT_THAT(overlay, ElementsAre("同步中...", "gone"));
    EXPECT_THAT(shown(), ElementsAre(1003, 1001, 1002));
    // Only three songs can be shown. The other 220 mustn't be taken for removed ones and deleted
    // at the service.
    EXPECT_EQ(anna().favourites, before);
}

TEST_F(Favourites, AreNotLostToEmptyOrFailedReplies) {
    logIn();
    const MediaItemPtr own = local("Own");
    songs().collectSongWithMediaItem(own);
    songs().collectSongWithMediaItem(online(1001));
    lists().collectSongsCollection(list(301));
    wait(11s);
    pull();
    merge();
    const QVariantList nulls{QVariant(), QVariant()};
    // One id can be read and the other can't. If the reply counted with the one that can, 1001
    // would look as if it had been taken off.
    const QVariantList oneOfTwo{QVariant(), 1002};
    for (const auto &reply : {stand_in::refusal(0), stand_in::success({}), stand_in::success("none"),
                              stand_in::success(QVariantList{QVariantMap{{"song_ids", nulls}}}),
                              stand_in::success(QVariantList{QVariantMap{{"song_ids", oneOfTwo}}}),
                              stand_in::bytes(""), stand_in::notFound()}) {
        // The same reply is given for songs and for lists. Whatever its shape, it mustn't be read
        // as a user without favourites.
        service.serve("/favorites/song_ids/by_user/", reply);
        service.serve("/songlists/", reply);
        // With a restart each time, the hearts have to come from what is stored and not from
        // memory.
        relaunch();
        settle();
        merge();
        EXPECT_TRUE(songs().isIncludeMediaItem(*own) && songs().isIncludeOnlineSongID(1001)) << reply.body;
        EXPECT_EQ(lists().itemCount(), 1) << reply.body;
    }
    service.setTrouble(Trouble::Hostile);
    for (int round = 0; round < 10; ++round) {
        pull();
        merge();
        RaUser::updateCurrentUserInfo();
        lists().listsCollectionToIndex(1, {});
    }
    settle();
    // After ten rounds of hostile replies two things have to hold: the heart that only the device
    // knows is still there, and the service was never told to remove 1001.
    EXPECT_TRUE(songs().isIncludeMediaItem(*own));
    EXPECT_THAT(anna().favourites, ElementsAre(1001));
}

TEST_F(Favourites, ThatChangeWhileAnAnswerIsOnItsWayStayAsTheUserLeftThem) {
    anna().favourites = {1001, 1002};
    logIn();
    // A merge that waits for its songs...
    service.setTrouble(Trouble::Slow, "/v2/");
    songs().updateNewIds();
    ASSERT_TRUE(awaitCall("/v2/"));
    // The merge began while 1001 was still a favourite and waits for its details. When they come,
    // they mustn't bring the heart back.
    songs().uncollectSongWithID(1001);
    service.setTrouble(Trouble::None, "/v2/");
    merge();
    EXPECT_THAT(onlineFavourites(), UnorderedElementsAre(1002));

    // ... a pull that is overtaken by a change ...
    service.setTrouble(Trouble::Stalling, "/favorites/song_ids/");
    clock.advance(200ms);
    user().requestUserFavorite();
    // The first call came with the log-in, and the second is the one that is held.
    ASSERT_TRUE(awaitCall("/favorites/song_ids/", 2));
    songs().collectSongWithMediaItem(online(1003));
    // Entering the background sends the changes at once, so 1003 is confirmed while the older pull
    // is still unanswered.
    Notices::DidEnterBackground.post();
    ASSERT_TRUE(RunLoop::runUntil([] {
        return songs().periodicCollectedSongIds().isEmpty() && songs().periodicUncollectedSongIds().isEmpty();
    }));
    // Only now does the held reply go out. It was asked for before 1003 was sent, and must not
    // take that heart away.
    service.server().release();
    settle();
    merge();
    EXPECT_THAT(onlineFavourites(), UnorderedElementsAre(1002, 1003));

    // ... and a change that is taken back after it has arrived, though its answer has not.
    accounts().losesAnswers = true;
    songs().collectSongWithMediaItem(online(1004));
    // The service stores 1004, but the device never hears of it and still has it as unsent.
    wait(11s);
    accounts().losesAnswers = false;
    // Merely forgetting the unsent heart would leave 1004 at the service for good, so its removal
    // has to be sent as well.
    songs().uncollectSongWithID(1004);
    wait(30s);
    EXPECT_THAT(anna().favourites, ElementsAre(1003, 1002));
}

// The requests arrive and are carried out, but their replies are cut, so the device keeps sending
// what the service already has. Once another device has removed these, the repeated sending
// mustn't bring them back.
TEST_F(Favourites, AreSettledWithTheServiceThoughItsAnswersBreakOff) {
    const auto setTrouble = [&](Trouble trouble) {
        for (const char *path : {"/favorites/create/", "/songlists/create/"})
            service.setTrouble(trouble, path);
    };
    logIn();
    for (const bool isRestarted : {false, true}) {
        setTrouble(Trouble::Cut);
        songs().collectSongWithMediaItem(online(1001));
        lists().collectSongsCollection(list(301));
        wait(11s);
        EXPECT_THAT(anna().favourites, ElementsAre(1001));
        EXPECT_EQ(anna().lists.size(), 1);
        // The second round checks the same with a restart between, where the unconfirmed changes
        // have to be read from the disk.
        if (isRestarted)
            relaunch();
        // The next attempt falls into this time and is cut as well.
        wait(30s);
        setTrouble(Trouble::None);

        // Everything is taken off elsewhere. As the service had the song and the list before,
        // their absence is news, and the device has to follow it.
        changeElsewhere({}, {});
        wait(5min);
        merge();
        EXPECT_THAT(onlineFavourites(), IsEmpty());
        EXPECT_THAT(collectedLists(), IsEmpty());
        EXPECT_THAT(anna().favourites, IsEmpty());
        EXPECT_THAT(anna().lists, IsEmpty());
    }
}

TEST_F(Favourites, ThatWereTakenOffStaySoThoughTheirRequestArrivesAfterARestart) {
    logIn();
    service.setTrouble(Trouble::Stalling, "/favorites/create/");
    songs().collectSongWithMediaItem(online(1001));
    clock.advance(11s);
    ASSERT_TRUE(awaitCall("/favorites/create/"));
    // The request to create is still at the service, undecided, and the removal is noted when the
    // program is killed.
    songs().uncollectSongWithMediaItem(online(1001));
    relaunch();
    anna().favourites.clear();
    // At this moment the service shows no heart, which looks as if nothing were left to remove.
    // The removal has to stay noted nevertheless, since the old request may still take effect.
    pull();
    anna().favourites = {1001}; // now it has come
    wait(5s);
    merge();
    // The heart that turns up late isn't taken for one from another device.
    EXPECT_THAT(onlineFavourites(), IsEmpty());
    wait(30s);
    merge();
    EXPECT_THAT(onlineFavourites(), IsEmpty());
    // The removal has reached the service as well, and not merely been hidden on the device.
    EXPECT_THAT(anna().favourites, IsEmpty());
}

TEST_F(Favourites, AreSentSoonAfterTheServiceIsBackHoweverManyCameMeanwhile) {
    logIn();
    for (int id = 1001; id <= 1006; ++id) {
        // Odd ids meet one kind of failure and even ones another, so neither of them may stop the
        // sending for good.
        service.setTrouble(id % 2 == 0 ? Trouble::HangingUp : Trouble::LogIn);
        songs().collectSongWithMediaItem(online(id));
        // Gives the lists 301 to 306.
        lists().collectSongsCollection(list(id - 700));
        wait(5min);
    }
    service.setTrouble(Trouble::None);
    // After half an hour of failures the wait before the next attempt has to be short enough that
    // thirty seconds bring everything over.
    wait(30s);
    EXPECT_EQ(anna().favourites.size(), 6);
    EXPECT_EQ(anna().lists.size(), 6);
}

TEST_F(Favourites, ThatAreNotSentYetWaitForTheirOwnUser) {
    logIn();
    songs().collectSongWithMediaItem(online(1001));
    lists().collectSongsCollection(list(301));
    lists().turnOnAutoDownload(list(301));
    accounts().tokens.clear();
    // The attempt to send meets the missing token, which ends the session with both changes
    // unsent.
    wait(11s);
    ASSERT_FALSE(user().isLoggedIn());
    // They are out of sight without their user, but not thrown away, as the end of the test shows.
    EXPECT_EQ(songs().itemCount() + lists().itemCount(), 0);

    logIn("ben");
    songs().collectSongWithMediaItem(online(1002));
    // Time enough for anything waiting to be sent. Only Ben's own song may go to his account.
    wait(20s);
    EXPECT_THAT(onlineFavourites(), ElementsAre(1002));
    EXPECT_FALSE(lists().hasTurnedOnAutoDownload(list(301)));
    EXPECT_THAT(accounts().users[Accounts::Ben].favourites, ElementsAre(1002));
    EXPECT_THAT(accounts().users[Accounts::Ben].lists, IsEmpty());

    relaunch();
    logIn();
    // Anna's changes have waited through Ben's session and a restart, and are sent now under her
    // name.
    wait(30s);
    EXPECT_THAT(anna().favourites, ElementsAre(1001));
    EXPECT_EQ(anna().lists.size(), 1);
    EXPECT_TRUE(lists().hasTurnedOnAutoDownload(list(301)));
}

TEST_F(Favourites, WaitWithTheirSessionForTheServiceThatTheyWereGivenAt) {
    logIn();
    const MediaItemPtr own = local("Own");
    songs().collectSongWithMediaItem(own);
    songs().collectSongWithMediaItem(online(1001));
    wait(11s);

    StandInService other;
    // One changed address out of the three is enough to make it another service. The session
    // mustn't be used there, so that its token isn't sent to a stranger.
    for (const char *address : {"all.host", "userdata.host", "effects.host"}) {
        crash();
        // Sets the addresses back to the first service, so that only the one under test differs.
        // The launch then goes without use(), which would undo that change.
        service.use();
        ServiceConfiguration::setValue(address, other.url());
        launch(false);
        RaUser::updateCurrentUserInfo();
        settle();
        EXPECT_FALSE(user().isLoggedIn());
        EXPECT_THAT(other.calls(), IsEmpty()) << address;
    }
    const auto restartAtOther = [&] {
        crash();
        other.use();
        launch(false);
        settle();
    };
    restartAtOther();
    // The same user number at another service is somebody else, with favourites of their own.
    other.state<Accounts>().users[Accounts::Anna].favourites = {1005};
    logIn();
    merge();
    EXPECT_THAT(onlineFavourites(), ElementsAre(1005));
    EXPECT_FALSE(songs().isIncludeMediaItem(*own));

    // Relaunching goes back to the first service, where the session and the favourites, the own
    // song included, have waited untouched.
    relaunch();
    EXPECT_TRUE(user().isLoggedIn());
    merge();
    EXPECT_THAT(onlineFavourites(), ElementsAre(1001));
    EXPECT_TRUE(songs().isIncludeMediaItem(*own));
    restartAtOther();
    // The session at the other service was kept in the same way, so both exist side by side.
    EXPECT_TRUE(user().isLoggedIn());
    EXPECT_THAT(onlineFavourites(), ElementsAre(1005));
}

// Older versions didn't write down whose they were.
TEST_F(Favourites, OfAnOlderVersionBelongToTheServiceThatKnowsTheirUser) {
    logIn();
    const MediaItemPtr own = local("Own");
    songs().collectSongWithMediaItem(own);
    // The program mustn't be running while its file is changed, or it could write its own state
    // over it.
    crash();
    const QString info = dataFolderPath() + "/User/info.plist";
    QVariantMap older = PropertyList::readDictionary(info);
    // Taking this entry out makes the file look like one from an older version. The check makes
    // sure that there was something to take out.
    ASSERT_EQ(older.remove("services"), 1);
    ASSERT_TRUE(PropertyList::write(info, older));

    const auto startAt = [this, own](const QString &address) {
        crash();
        service.use();
        ServiceConfiguration::setValue("all.host", address);
        launch(false);
        RaUser::updateCurrentUserInfo();
        settle();
        // True if both the session and the heart are there at the given address.
        return user().isLoggedIn() && songs().isIncludeMediaItem(*own);
    };
    // Nobody answers there, so nothing shows whose the favourites are, and they are shown without
    // being bound to that address.
    EXPECT_TRUE(startAt("http://localhost:1")); // a slip of the pen
    EXPECT_TRUE(startAt(service.url()));
    // At the real service the user has been recognised, which binds the favourites to it. The same
    // wrong address that did no harm before now shows nothing.
    EXPECT_FALSE(startAt("http://localhost:1"));
    EXPECT_TRUE(startAt(service.url()));
}

TEST_F(Favourites, GetFreshAddresses) {
    const MediaItemPtr stale = online(1001);
    // An outdated address and no addresses for downloading, as in a song that was stored long ago.
    stale->setUrl(QUrl("http://old/"));
    stale->setDownloadingURLLists({});
    SongsSynchronizationManager::sharedSynchronizedManager();
    songs().collectSongWithMediaItem(stale);
    settle();
    bool isTold = false;
    const Observation change = Notices::KNotificationListNotify.observe([&] { isTold = true; });
    songs().updateURLsWithOnlineSongIds({1001});
    // The fresh addresses have to be in the library and not just in the item that was passed in,
    // so the song is read from there again.
    settle();
    EXPECT_TRUE(isTold);
    const auto stored = ListManager::sharedListManager().mediaItemsWithPersistentId(1001).at(0);
    EXPECT_EQ(stored->url(), online(1001)->url());
    EXPECT_EQ(stored->downloadingURLLists().size(), online(1001)->downloadingURLLists().size());
}

TEST_F(Favourites, ListsAreDescribedOnceAndThenWithoutTheService) {
    // The middle one has type 2 and is a singer, who is described by name.
    anna().lists = ListId::toList({{0, 301}, {2, 101}, {0, 302}});
    logIn();
    const auto describe = [](int count) {
        QStringList told;
        // The flag tells whether as many lists were found as had been asked for. The tests below
        // see it as "all" or "some", followed by the titles.
        lists().listsCollectionToIndex(count, {Unowned, [&](bool success, const QList<OnlineListPtr> &found) {
                                                   told.append(success ? "all" : "some");
                                                   for (const auto &one : found)
                                                       told.append(one->title);
                                               }});
        settle();
        return told;
    };
    const QString first = stand_in::listWithId(301)->title, singer = stand_in::singers()[0].name;
    // Only two are asked for, so the third list, 302, remains undescribed.
    EXPECT_THAT(describe(2), ElementsAre("all", first, singer));
    OnlineListInfoModel collected = list(303);
    // The title is given along with the collected list, so it can be shown later without being
    // fetched.
    collected.title = "Collected";
    lists().collectSongsCollection(collected);
    relaunch();
    service.setTrouble(Trouble::Failing, "/orvan.php");
    EXPECT_THAT(describe(3), ElementsAre("all", "Collected", first, singer));
    // 302 was never fetched and can't be now. It is left out, and what is known is still told.
    EXPECT_THAT(describe(9), ElementsAre("some", "Collected", first, singer));
}

TEST_F(Favourites, AListThatIsMadeOfflineGoesOnAfterARestartAndALogIn) {
    logIn();
    // The songs of the list can't be fetched at first, and files are slow to arrive. So the
    // restart comes before any copying, and later the copies stay in the queue to be counted.
    service.setTrouble(Trouble::Failing, "/orvan");
    service.setTrouble(Trouble::Slow, "/files/");
    lists().collectSongsCollection(list(301));
    lists().turnOnAutoDownload(list(301));
    const auto copies = [] {
        return DownloadQueue::sharedDownloadQueue()
            .getDownloadRequestInfo(DownloadPriority::Automatic)
            .size();
    };
    const auto awaitAll = [&] {
        return RunLoop::runUntil([&] {
            clock.advance(50ms); // a request's time mustn't run out while a busy machine still answers
            // The list has twelve songs, and each of them has to be waiting for its copy.
            return copies() == 12;
        });
    };
    relaunch();
    service.setTrouble(Trouble::None, "/orvan");
    EXPECT_TRUE(awaitAll());
    RaUser::logoutCurrentUser();
    // Logging out clears the copies from the queue, and the next log-in has to enter them anew
    // from the stored setting.
    EXPECT_EQ(copies(), 0);
    logIn();
    EXPECT_TRUE(awaitAll());
}

// Where both homes change one song before they have heard of each other, either may win; so each has its own
// songs and lists for a round, and they swap them after they have agreed.
TEST_F(Favourites, OfTwoHomesEndEqualWhateverFailsBetween) {
    const QString homes[] = {Home::path(), home.path("second")};
    const auto moveTo = [&](unsigned which) {
        // The program has to end before the path changes, or what is left of it could write into
        // the other home.
        crash();
        Home::setPath(homes[which]);
        launch();
    };
    const auto setWeather = [&](unsigned weather) {
        const Trouble troubles[] = {Trouble::Failing, Trouble::Cut, Trouble::ErrorPage, Trouble::Refusing};
        // Below 4 the service itself fails in one of four ways, at 4 there is no network, and from
        // 5 on all is well. Drawn from 0 to 8, that makes four fine outcomes in nine.
        service.setTrouble(weather < 4 ? troubles[weather] : Trouble::None);
        Reachability::pretend(weather == 4 ? NetworkStatus::NotReachable : NetworkStatus::ReachableViaWiFi);
    };
    constexpr unsigned Fine = 9;
    for (const unsigned which : {0, 1}) {
        moveTo(which);
        logIn();
        // Each home gets a song of its own that is never sent. It accounts for the one more in the
        // count at the end.
        songs().collectSongWithMediaItem(local("Own"));
    }

    std::mt19937 chance(GTEST_FLAG_GET(random_seed)); // --gtest_random_seed tries other orders
    QSet<int> wantedSongs, wantedLists;
    // The loop above ended in the second home, and this has to agree with it.
    unsigned here = 1;
    for (unsigned round = 0; round < 3; ++round) {
        for (int step = 0; step < 70; ++step) {
            // Gives 0, 2 or 4 for one home and 1, 3 or 5 for the other, and the next round swaps
            // them. In round 0 the first home changes songs 1001, 1003 and 1005, the second 1002,
            // 1004 and 1006.
            const int own = static_cast<int>(chance() % 3 * 2 + (here + round) % 2);
            switch (chance() % 9) {
            case 0:
            case 1:
            case 2:
                // The device has to show the user's last word at once, whatever has become of the
                // requests. The wanted sets are changed only together with the device.
                ASSERT_EQ(songs().isIncludeOnlineSongID(1001 + own), wantedSongs.contains(1001 + own));
                if (wantedSongs.remove(1001 + own)) {
                    songs().uncollectSongWithMediaItem(online(1001 + own));
                } else {
                    wantedSongs.insert(1001 + own);
                    songs().collectSongWithMediaItem(online(1001 + own));
                }
                break;
            case 3:
            case 4:
                ASSERT_EQ(lists().hasCollectSongsCollection(list(301 + own)),
                          wantedLists.contains(301 + own));
                if (wantedLists.remove(301 + own)) {
                    lists().uncollectSongsCollection(list(301 + own));
                } else {
                    wantedLists.insert(301 + own);
                    lists().collectSongsCollection(list(301 + own));
                }
                break;
            case 5: { // and is killed before the answers are read
                // Deals with older requests first, so that those counted below are the ones that
                // submit() sends.
                settle();
                const auto asked = service.server().requests().size();
                const auto unanswered =
                    HttpQueue::shared().requests().size(); // the service may know them already
                songs().submit();
                lists().submit();
                // Waiting for this many new arrivals before the kill leaves the service knowing of
                // changes that the device still has as unsent.
                const auto sent = HttpQueue::shared().requests().size() - unanswered;
                // A connection that is cut now and then takes others along: those never arrive.
                std::ignore = service.server().waitForRequests(asked + sent);
                moveTo(here = chance() % 2);
                break;
            }
            case 6:
                setWeather(chance() % Fine);
                break;
            case 7:
                wait(11s);
                break;
            default:
                pull();
                merge();
            }
        }
        setWeather(Fine);
        // The first visits send what each home has left, and the first home can learn of the
        // second's changes only on a later visit. Hence two visits each.
        for (const unsigned which : {0, 1, 0, 1}) {
            moveTo(here = which);
            wait(30s);
            pull();
            merge();
        }
        for (const unsigned which : {0, 1}) {
            // Nothing is fetched here. Each home has to show the agreed state from its own disk.
            moveTo(which);
            EXPECT_EQ(onlineFavourites(), wantedSongs);
            EXPECT_EQ(collectedLists(), wantedLists);
            EXPECT_EQ(songs().itemCount(), wantedSongs.size() + 1);
        }
        EXPECT_EQ(QSet<int>(anna().favourites.begin(), anna().favourites.end()), wantedSongs);
    }
}

} // namespace
