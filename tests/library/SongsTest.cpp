/*
 * Checks a library manager that keeps songs as rows in a database: which row an added song gets,
 * what the row keeps when its file changes, and what goes when files, caches or lists are removed.
 * A test builds items in memory, puts real files under the home directory only where their
 * existence matters, hands the items to the manager and reads the result back through lists,
 * titles or row ids. Row ids are the thread through most checks: the same id after a second add
 * means that lists, effects and pictures still hang on the song.
 */
#include "LibraryFixture.h"
#include "library/lists/ListNotification.h"
#include "platform/core/RunLoop.h"

#include <future>
#include <sys/mount.h>

namespace {

const QString Path = "/Documents/a.mp3";

class Songs : public LibraryFixture {
protected:
    // Uses EXPECT and not ASSERT, since a fatal assertion can't stand in a function that returns a
    // value. The id is kept by callers to show that a later add has found the same row.
    int favorite(const MediaItemPtr &song) {
        const int id = manager.addNewMediaItem(song, nullptr, permanent(PermanentList::Favorite));
        EXPECT_GT(id, 0);
        return id;
    }
    QStringList favorites() const { return titlesIn(*permanent(PermanentList::Favorite)); }
};

TEST_F(Songs, KeepTheirListsWhenTheirFileChanges) {
    const auto song = file(Path, "Old");
    const int id = favorite(song);

    song->setTitle("New");
    EXPECT_TRUE(manager.addNewMediaItems({song})); // its time says that it hasn't changed
    EXPECT_EQ(favorites(), QStringList("Old"));

    // One second more is enough for the row to be rewritten. The list entry hangs on the id, which
    // stays, so the list shows the new title without being touched.
    song->setTimeModified(song->timeModified().addSecs(1));
    song->setTrack(7);
    EXPECT_EQ(manager.addNewMediaItem(song), id);
    EXPECT_EQ(favorites(), QStringList("New"));
}

TEST_F(Songs, KeepTheirListsWhenTheyAreDownloadedAndDeleted) {
    const int id = favorite(online(77, "Song"));
    const auto download = file(create("/Documents/Download/77_Song.mp3"), "Song");
    // The id 77 is what joins the file to the streamed song: adding the file answers with the row
    // that the online song got, heart included.
    download->setPersistentID(77);
    EXPECT_EQ(manager.addNewMediaItem(download), id);
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 1);
    EXPECT_EQ(manager.addNewMediaItem(online(77, "Song")), id); // leaves the file alone
    EXPECT_TRUE(manager.updateAuditionURL("http://x/y", 77));
    EXPECT_EQ(manager.filePathOfMediaItemPersistentId(77), download->contentOfURL());

    // Deleting the file turns the row back into a streamed song instead of removing it. It stays
    // in the favorites but is no longer among allTitles(), which therefore doesn't count streamed
    // songs.
    ASSERT_TRUE(manager.deleteSongFileByMediaItemOrPath(QList{manager.mediaItemWithSongId(id)}));
    EXPECT_FALSE(exists(download->contentOfURL()));
    EXPECT_EQ(favorites(), QStringList("Song"));
    EXPECT_TRUE(manager.mediaItemWithSongId(id)->isMusicFromNetwork());
    EXPECT_TRUE(allTitles().isEmpty());
    // In the first test an equal time meant that nothing was to be done. Here it must not, because
    // the row has become a streamed one in between.
    EXPECT_EQ(manager.addNewMediaItem(download), id); // downloaded again, with the same time
    EXPECT_FALSE(manager.mediaItemWithSongId(id)->isMusicFromNetwork());
}

TEST_F(Songs, ShareTheirFileUntilTheLastOneGoes) {
    QList<MediaItemPtr> tracks;
    for (const int number : {1, 2, 3}) {
        const auto track = file(create(Path), QString::number(number));
        track->setTrack(number);
        // The tracks begin at 0, 100 and 200 of one file. These positions keep them three rows,
        // although path and persistent id are the same for all of them.
        track->setBeginPos(100 * (number - 1));
        track->setPersistentID(5);
        tracks.append(track);
    }
    ASSERT_TRUE(manager.addNewMediaItems(tracks));
    EXPECT_EQ(manager.amountOfMediaItemWithTheSamePath(Path), 3);
    // Two of three tracks go, and the file has to stay for the third. Only the next deletion, by
    // path, takes the last row and the file with it; a path without a song doesn't make that call
    // fail.
    ASSERT_TRUE(manager.deleteSongFileByMediaItemOrPath(QList{tracks[0], tracks[1]}));
    EXPECT_EQ(allTitles(), QStringList("3"));
    EXPECT_TRUE(exists(Path));
    ASSERT_TRUE(manager.deleteSongFileByMediaItemOrPath(QStringList{Path, "/Documents/none"}));
    EXPECT_FALSE(exists(Path));
}

TEST_F(Songs, KeepTheirPlacesWhenTheirFileCannotGo) {
    const auto song = file(create(Path), "Song");
    favorite(song);
    const QByteArray path = QFile::encodeName(home.path() + Path);
    // A file bound onto itself is a mount point, which Linux refuses to unlink. That makes the
    // deletion fail even for root, whom file permissions wouldn't stop. Mounting needs privileges,
    // hence the skip.
    if (mount(path.constData(), path.constData(), nullptr, MS_BIND, nullptr) != 0)
        GTEST_SKIP() << "Nothing may be mounted here";
    EXPECT_FALSE(manager.deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{song}));
    // Has to come before the second deletion, which is to succeed. The check above is no ASSERT,
    // so the mount is undone even if it fails.
    umount(path.constData());
    EXPECT_EQ(favorites(), QStringList("Song"));
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{song}));
    EXPECT_TRUE(favorites().isEmpty());
    EXPECT_FALSE(exists(Path));
}

TEST_F(Songs, AreNeverTakenForMissingWhileTheyAreDeleted) {
    QList<MediaItemPtr> songs, copies;
    QStringList files;
    for (int number = 0; number < 300; ++number) {
        const QString name = QString::number(number);
        songs.append(file(create("/Documents/" + name + ".mp3"), name));
        // Same titles in another folder: should a deleted song be taken for a missing one, its
        // copy would inherit the heart, and the last check would see it.
        copies.append(file(create("/Documents/Copies/" + name + ".mp3"), name));
        files.append(songs.last()->contentOfURL());
    }
    ASSERT_TRUE(manager.addNewMediaItems(songs + copies) &&
                manager.addMediaItem(songs, permanent(PermanentList::Favorite)));
    // The policy matters: a deferred task would never report ready, and the loop below would not
    // end. The lambda refers to songs, which must stay unchanged until get() returns.
    auto deletion =
        std::async(std::launch::async, [&] { return manager.deleteSongFileByMediaItemOrPath(songs); });
    // Reports the files as missing again and again while the other thread deletes them, to hit the
    // moment when a file is gone and its row is not.
    while (deletion.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        manager.removeSongsOfMissingFiles(files);
    EXPECT_TRUE(deletion.get());
    manager.findStandIns();
    EXPECT_EQ(allTitles().size(), copies.size());
    EXPECT_TRUE(favorites().isEmpty()) << "copies stand for them";
}

TEST_F(Songs, NeverTakeFilesOutsideTheHomeWithThem) {
    QTemporaryDir elsewhere;
    QFile outside(elsewhere.filePath("a.mp3"));
    ASSERT_TRUE(outside.open(QIODevice::WriteOnly));
    // With the home in /tmp/x and the other directory in /tmp/y this gives
    // /Documents/../../y/a.mp3: it begins like a path of the home, and ends outside.
    const auto leadingOut = "/Documents/../" + QDir(home.path()).relativeFilePath(outside.fileName());
    const auto song = file(leadingOut, "x");
    ASSERT_TRUE(manager.addNewMediaItem(song));
    // Proves that the path really leads to the outer file; otherwise its survival would say
    // nothing.
    ASSERT_TRUE(exists(leadingOut));
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath(QList<MediaItemPtr>{song}));
    EXPECT_TRUE(outside.exists());
    EXPECT_TRUE(allTitles().isEmpty());
}

TEST_F(Songs, LeaveTheLibraryOnlyWhenTheirFileIsReallyGone) {
    ASSERT_TRUE(manager.addNewMediaItems({file(create(Path), "there"), file("/Documents/b.mp3", "gone")}));
    // Both paths are reported, but b.mp3 was never created while the other file exists. The
    // manager looks for itself and drops just the first kind.
    ASSERT_TRUE(manager.removeSongsOfMissingFiles({Path, "/Documents/b.mp3"}));
    EXPECT_EQ(allTitles(), QStringList("there"));

    // Now the file is gone together with its whole folder. The call refuses and the row stays:
    // without the folder, a missing file proves nothing about the song.
    ASSERT_TRUE(QDir(Home::documents()).removeRecursively());
    EXPECT_FALSE(manager.removeSongsOfMissingFiles({Path}));
    EXPECT_EQ(allTitles().size(), 1);
}

TEST_F(Songs, AreSynchronizedByWhereTheyComeFrom) {
    // The address serves as path and as title, so that the titles left over tell which kind of
    // song a call has removed.
    const auto of = [](LocationType type, int id, const char *address) {
        const auto song = file(QString::fromLatin1(address), QString::fromLatin1(address));
        song->setLocationType(type);
        song->setPersistentID(id);
        if (type == LocationType::MediaLibrary)
            song->setUrl(QUrl(QString::fromLatin1(address)));
        return song;
    };
    const auto device = of(LocationType::MediaLibrary, 1, "ipod://1");
    const auto absolute = of(LocationType::AbsolutePath, 0, "/mnt/b.mp3");
    const auto own = of(LocationType::HomeRelative, 0, "/Documents/c.mp3");
    const auto cached = of(LocationType::CachedRelative, 1, "/Library/ORVAN/User/WebCache/1");
    ASSERT_TRUE(manager.addNewMediaItems({device, absolute, own, cached}));
    ASSERT_EQ(allTitles().size(), 4); // the device's id 1 is not the online song 1

    using Synchronize = ListManager::Synchronize;
    EXPECT_FALSE(manager.synchronizeSongs({}, {}, Synchronize::Nothing, false));
    // Empty lists mean that nothing of the chosen kind is there any more. Step by step 4 songs
    // become 3, then 2; the other kinds must not be touched.
    ASSERT_TRUE(manager.synchronizeSongs({}, {}, Synchronize::MediaLibrary, false));
    EXPECT_FALSE(allTitles().contains(device->title()));
    ASSERT_TRUE(manager.synchronizeSongs({}, {}, Synchronize::AbsoluteFolders, false));
    EXPECT_EQ(allTitles(), QStringList({own->title(), cached->title()}));

    const APPIdentifierItem identity = manager.dicAppIdentifier().first();
    // Passing own keeps it, and the folder gets a list. The next call passes no song, so own goes,
    // while the cached song lies outside all these scopes and survives.
    ASSERT_TRUE(manager.synchronizeSongs({own}, {"/Documents/New"}, identity, false));
    EXPECT_EQ(allTitles().size(), 2);
    EXPECT_EQ(permanent(PermanentList::UserCreatedFolder)->itemCount, 1);
    ASSERT_TRUE(manager.synchronizeSongs({}, {"/Documents"}, identity, false));
    EXPECT_EQ(allTitles(), QStringList(cached->title()));
}

TEST_F(Songs, StayInTheirListsWhenTheCacheIsCleared) {
    const auto cache = QStringLiteral("/Library/ORVAN/User/WebCache/");
    for (const int id : {1, 2, 3}) {
        const auto song = file(create(cache + QString::number(id)), QString::number(id));
        song->setLocationType(LocationType::CachedRelative);
        song->setPersistentID(id);
        ASSERT_TRUE(
            manager.addNewMediaItem(song, nullptr, id == 1 ? permanent(PermanentList::Favorite) : nullptr));
    }
    const auto offline = manager.addOnlineList({}, 12, 3);
    ASSERT_TRUE(offline && manager.addOnlineMediaItems({1, 2}, *offline));
    // The numbers 12 and 3 identify the list: asked again with another name, the manager returns
    // the existing one, whose empty name was stored as Unknown.
    EXPECT_EQ(manager.addOnlineList("Other", 12, 3)->listName, "Unknown");
    // Clears the cached files of songs 1 and 2 only, as 3 isn't in this list. Song 1 keeps its
    // heart without a file.
    ASSERT_TRUE(manager.removeOnlineMediaItemsInList(*offline));
    EXPECT_FALSE(exists(cache + u'1') || exists(cache + u'2'));
    EXPECT_TRUE(exists(cache + u'3'));
    EXPECT_EQ(allTitles(), QStringList("3"));
    EXPECT_EQ(favorites(), QStringList("1"));
    EXPECT_TRUE(manager.clearUserCache());
    EXPECT_TRUE(allTitles().isEmpty());
}

TEST_F(Songs, KeepWhatHangsOnThem) {
    const auto first = file(Path, "First");
    const auto second = file("/Documents/b.mp3", "Second");
    for (const auto &song : {first, second})
        song->setSongId(manager.addNewMediaItem(song));
    const QList<MediaItemPtr> both = {first, second};

    // Infos and songs are paired by position. The apostrophe would end a string in a carelessly
    // built statement; an empty list of infos for two songs is refused.
    ASSERT_TRUE(manager.setPictureInfo({{"a'", "1"}, {"b", {}}}, both));
    EXPECT_EQ(manager.pictureInfoWithMediaItem(*first)["artist"], "a'");
    EXPECT_EQ(manager.pictureInfoWithMediaItem(*second)["artist"], "b");
    EXPECT_FALSE(manager.setPictureInfo({}, both));
    // Replaces the whole info: the map compared below has no artist left.
    ASSERT_TRUE(manager.displayEmbedPictureWithMediaItems(both));
    EXPECT_EQ(manager.pictureInfoWithMediaItem(*first), QVariantMap({{"display", 1}, {"displayEmbed", 1}}));

    // The second binding replaces the first, so with the one for -99 there are two in all. A
    // negative key means an online song, here 99, which needs no row; its title is then null.
    for (const char *effect : {"{'eq':1}", "{'eq':2}"})
        ASSERT_TRUE(manager.bindSong(first->songId(), QString::fromLatin1(effect)));
    ASSERT_TRUE(manager.bindSong(-99, "x"));
    const auto effects = manager.allBindedData();
    ASSERT_EQ(effects.size(), 2);
    EXPECT_EQ(effects[0].songId, -99);
    EXPECT_FALSE(effects[0].title);
    EXPECT_EQ(effects[1].effectData, "{'eq':2}");
    EXPECT_EQ(effects[1].title, "First");
    EXPECT_EQ(manager.mediaItemWithAudioEffectSongId(-99)->onlineSongId(), 99);
    EXPECT_TRUE(manager.unbindSongEffect(-99));
    EXPECT_TRUE(manager.effectDataForSong(-99).isNull());

    ASSERT_TRUE(manager.addArtist("Anna", "A'"));
    EXPECT_EQ(manager.artistByAlias("A'"), "Anna");
    EXPECT_EQ(manager.identifierByArtist("Anna"), QStringList({first->identifier(), second->identifier()}));
}

TEST_F(Songs, CarryWhatTheOnlineServiceOffers) {
    OnlineMusicUrlInfoModel info;
    // The quote and the percent sign have to survive both quoting and formatting on their way into
    // the database.
    info.url = "http://music.example/it's 100%";
    const int id = favorite(online(77, "Song"));
    const auto song = [&] { return manager.mediaItemWithSongId(id); };
    EXPECT_FALSE(song()->hasMV());
    // Without a single address the update is refused. In the next call the downloads stay empty
    // while two videos are given, which shows that the lists aren't mixed up.
    EXPECT_FALSE(manager.updateAuditionURL({}, {}, {}, {}, 320, 5, 77));
    ASSERT_TRUE(manager.updateAuditionURL(info.url, {info}, {}, {info, info}, 320, 5, 77));
    EXPECT_EQ(song()->url(), QUrl(info.url));
    EXPECT_EQ(song()->auditionURLLists().value(0).url, info.url);
    EXPECT_EQ(song()->MVURLLists().size(), 2);
    EXPECT_TRUE(song()->hasMV() && song()->downloadingURLLists().isEmpty());
    EXPECT_EQ(song()->realBitrate(), 320);
    EXPECT_EQ(song()->rating(), 5);
    ASSERT_TRUE(manager.updateDownloadURLs({info}, 77));
    EXPECT_EQ(song()->downloadingURLLists().size(), 1);
}

TEST_F(Songs, GetNoRowForACopyThatWasReplacedAfterItWasRead) {
    const auto replaced = file("/Library/77.mp3", "Song");
    const auto download = file(create("/Documents/Download/77_Song.flac"), "Song");
    replaced->setPersistentID(77);
    download->setPersistentID(77);
    ASSERT_TRUE(manager.addNewMediaItem(download));
    ASSERT_TRUE(manager.addNewMediaItem(replaced));
    // The older copy is written last, but the row of 77 already points to the download. It must
    // neither win the row back nor get one of its own.
    ASSERT_TRUE(manager.replaceSongsOfFiles({replaced}, {})); // as a pass writes it
    const auto rows = manager.mediaItemsWithPersistentId(77);
    ASSERT_EQ(rows.size(), 1);
    EXPECT_EQ(rows.first()->contentOfURL(), download->contentOfURL());
}

TEST_F(Songs, AnnounceEachChangeOnceUnlessMuted) {
    QList<LibraryChange> announced;
    const auto observation =
        Notices::KNotificationListNotify.observe([&](const auto &change) { announced.append(change); });
    const auto song = file(Path, "Song");
    ASSERT_TRUE(manager.addNewMediaItem(song));
    RunLoop::runPending();
    EXPECT_TRUE(announced.isEmpty());

    manager.setNeedNotify(true);
    const auto list = manager.addMediaList("Mine");
    // A name that is taken gives no list and no notice. So three notices come in all: one for the
    // created list, and two for adding the songs.
    EXPECT_FALSE(manager.addMediaList("Mine"));
    ASSERT_TRUE(manager.addMediaItem({song, online(5, "New")}, list));
    EXPECT_TRUE(announced.isEmpty()); // it comes once the main thread is idle
    RunLoop::runPending();
    ASSERT_EQ(announced.size(), 3);
    EXPECT_EQ(announced[0].subtype, ListChangeSubtype::Created);
    EXPECT_EQ(announced[1].mayBeChange, KListMayBeChangeLists | KListMayBeChangeSongsAdded);
    EXPECT_EQ(announced[1].relateObject.value<ListPtr>(), list);
    EXPECT_EQ(announced[2].mayBeChange, unsigned(KListMayBeChangeSongs));
}

} // namespace
