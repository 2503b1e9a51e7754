#include "SynchronizedLibrary.h"
#include "library/database/Connections.h"
#include "library/database/Schema.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "support/FullDisk.h"

#include <QDir>
#include <cstring>
#include <fcntl.h>
#include <future>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using library::Database;

namespace {
std::atomic<int> syncsByMain = 0;
std::atomic<int> syncsByOthers = 0;
std::mutex sleepingDisk; // whoever has it holds up the others that look for songs
std::atomic<int> looksByOthers = 0;
} // namespace

// In place of the system's, for SQLite too.
extern "C" int fdatasync(int file) {
    ++(RunLoop::isMain() ? syncsByMain : syncsByOthers);
    return static_cast<int>(syscall(SYS_fdatasync, file));
}
extern "C" int lstat(const char *path, struct stat *status) noexcept {
    if (!RunLoop::isMain() && std::strstr(path, "/Documents/")) {
        ++looksByOthers;
        const std::lock_guard turn(sleepingDisk);
    }
    return fstatat(AT_FDCWD, path, status, AT_SYMLINK_NOFOLLOW);
}

namespace {

class SongDatabase : public LibraryFixture {
protected:
    SongDatabase() { QDir().mkpath(folder); }

    QStringList files() const { return QDir(folder).entryList(QDir::Files, QDir::Name); }

    const QString folder = home.path() + "/Library/ORVAN";
    const QString path = folder + "/ratb";
};

struct Entry {
    int id;
    const char *name;
};

TEST_F(SongDatabase, BeginsWithTheSystemsOwnLists) {
    constexpr Entry Expected[] = {
        {-100, "AllSong"},     {-90, "AllArtist"},           {-80, "AllAlbum"},          {1, "Favorite"},
        {1999999, "WebMusic"}, {2100000, "DocumentsFolder"}, {-664, "UserCreatedFolder"}};
    ASSERT_TRUE(manager.ensureDBExecutable());
    const auto lists = manager.mediaLists();
    ASSERT_EQ(lists.size(), static_cast<qsizetype>(std::size(Expected)));
    for (qsizetype i = 0; i < lists.size(); ++i) {
        EXPECT_EQ(lists[i]->listid, Expected[i].id);
        EXPECT_EQ(listKindName(lists[i]->kind), QStringLiteral("ListType") + Expected[i].name);
        EXPECT_EQ(lists[i]->itemCount, 0);
    }
    EXPECT_EQ(manager.dicAppIdentifier().firstKey(),
              Bundle::information().value("CFBundleIdentifier").toString());
}

// Rows as a file of each version has them: a song of a folder in a list and among the favourites.
void fill(Database &database, int version) {
    const bool pathsInFolders = version >= 7;
    database.execute("INSERT INTO artist(artist, spelling) VALUES('Anna', 'A Anna Anna');"
                     "INSERT INTO genre(genre, spelling) VALUES('Pop', 'P Pop Pop');"
                     "INSERT INTO folder(folder) VALUES('/Documents/Old');"
                     "INSERT INTO listname(list) VALUES('Mine');");
    const auto artist = database.integer("SELECT max(id) FROM artist").value();
    const auto folder = database.integer("SELECT id FROM folder WHERE folder = '/Documents/Old'").value();
    if (version >= 11)
        database.execute("UPDATE folder SET appid = 1 WHERE folder = '/Documents/Old'");
    database.run("INSERT INTO album(album, spelling, artist_id) VALUES('First', 'F First First', ?)", artist);
    database.run(
        "INSERT INTO songinfo(title, artist_id, album_id, url, duration, spelling, genre_id, type,"
        " mimetype, identifier, folderid) VALUES('Song', ?, ?, ?, 1, 'S Song Song', ?, 1, 'mp3', 'x', ?)",
        artist, database.integer("SELECT max(id) FROM album").value(),
        QString::fromLatin1(pathsInFolders ? "a.mp3" : "/Documents/Old/a.mp3"),
        database.integer("SELECT max(id) FROM genre").value(), folder);
    database.execute("INSERT INTO songinlist(songid, listid) SELECT songinfo.id, listname.id"
                     " FROM songinfo, listname WHERE listname.id > 0");
}

TEST_F(SongDatabase, KeepsItsRowsThroughEveryOlderVersion) {
    for (int version = 1; version <= library::NewestSchemaVersion; ++version) {
        SCOPED_TRACE(version);
        Home::setPath(home.path() + QString::number(version));
        const auto file = Home::library() + "/ORVAN/ratb";
        QDir().mkpath(Home::library() + "/ORVAN");
        {
            Database database(file);
            database.execute("PRAGMA synchronous = OFF");
            library::upgradeSchema(database, version);
            ASSERT_EQ(database.integer("PRAGMA user_version"), version);
            fill(database, version);
        }
        ASSERT_TRUE(manager.ensureDBExecutable());
        const auto mine = manager.userdefinedListByListName("Mine");
        ASSERT_TRUE(mine);
        EXPECT_EQ(mine->itemCount, 1);
        EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("Song"));
        const auto song = manager.mediaItemsWithFilePath("/Documents/Old/a.mp3");
        ASSERT_TRUE(song);
        EXPECT_EQ(song->artist(), "Anna");
        EXPECT_EQ(song->album(), "First");
        EXPECT_EQ(ListDbOperator(file).integer("PRAGMA user_version"), library::NewestSchemaVersion);
        QDir(Home::path()).removeRecursively();
    }
}

TEST_F(SongDatabase, GathersTheFoldersThatGotFixedIdsLater) {
    {
        Database database(path);
        library::upgradeSchema(database, 11);
        database.execute(
            "INSERT INTO folder(folder, appid) VALUES('/Documents', 1), ('/Documents/Download', 1);"
            "INSERT INTO songinfo(title, artist_id, album_id, url, duration, spelling, genre_id,"
            " type, mimetype, identifier, folderid)"
            " SELECT folder, 0, 0, 'a.mp3', 0, '', 0, 1, '', '', id FROM folder WHERE id > 0");
    }
    ListDbOperator database(path);
    EXPECT_EQ(database.integer("SELECT folderid FROM songinfo WHERE title = '/Documents'"), 2100000);
    EXPECT_EQ(database.integer("SELECT folderid FROM songinfo WHERE title = '/Documents/Download'"), 1999999);
    EXPECT_EQ(database.integer("SELECT count(*) FROM folder WHERE id > 0"), 3);
}

TEST_F(SongDatabase, MayGetNewColumnsWhileSongsWaitForTheirFiles) {
    const auto song = file("/Documents/a.mp3", "Song");
    create("/Documents/other.mp3");
    ASSERT_TRUE(manager.addMediaItem({song}, permanent(PermanentList::Favorite)));
    ASSERT_TRUE(manager.removeSongsOfMissingFiles({"/Documents/a.mp3"}, std::nullopt));
    ASSERT_TRUE(allTitles().isEmpty());
    manager.closeIdleConnections();

    Database(path).execute("ALTER TABLE songinfo ADD COLUMN mood integer NOT NULL DEFAULT 3");
    create("/Documents/a.mp3");
    EXPECT_TRUE(manager.takeBackSongsOfFiles(
        {{"/Documents/a.mp3", {song->size(), databaseTime(song->timeModified())}}}));
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("Song"));
    EXPECT_EQ(ListDbOperator(path).integer("SELECT mood FROM songinfo"), 3);
}

TEST_F(SongDatabase, OfANewerVersionIsUsedAsItIs) {
    static int announced = 0; // once in a process
    const auto observation = Notices::NotificationDatabaseVersionTooHigh.observe([] { ++announced; });
    constexpr int Newer = library::NewestSchemaVersion + 1;
    ListDbOperator(path).execute("PRAGMA user_version = " + QByteArray::number(Newer));
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_EQ(ListDbOperator(path).integer("PRAGMA user_version"), Newer);
    EXPECT_EQ(announced, 1);
}

TEST_F(SongDatabase, IsOnTheDiskSoonButNobodyWaitsForThat) {
    const auto favorites = permanent(PermanentList::Favorite);
    const auto song = online(1, "Heart");
    ASSERT_TRUE(manager.addMediaItem({song}, favorites)); // the first one begins the log
    syncsByMain = syncsByOthers = 0;
    for (int change = 0; change < 20; ++change)
        ASSERT_TRUE(change % 2 == 0 ? manager.removeMediaItems({song}, favorites)
                                    : manager.addMediaItem({song}, favorites));
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(syncsByMain, 0);
    EXPECT_GT(syncsByOthers, 0);
}

TEST_F(SongDatabase, IsSetAsideOnlyWhenItIsDamaged) {
    const auto noise = QByteArray("no database ").repeated(1000);
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(noise) == noise.size());
    }
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_TRUE(manager.addMediaList("Mine"));
    const auto kept = files().filter("ratb.damaged-");
    ASSERT_EQ(kept.size(), 1);
    QFile file(folder + u'/' + kept.first());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), noise);
}

constexpr int AllPages = -1;

void damagePage(int number, const char *table, const QString &path) {
    ListDbOperator database(path);
    library::Statement pages(database, "SELECT pageno FROM dbstat WHERE name = ? AND pagetype = 'leaf'"
                                       " ORDER BY pageno LIMIT iif(?2 < 0, -1, 1) OFFSET max(?2, 0)");
    QFile whole(path);
    ASSERT_TRUE(whole.open(QIODevice::ReadWrite) && pages.bind(QString(table), number).step());
    do {
        ASSERT_TRUE(whole.seek((pages.int64(0) - 1) * 4096));
        whole.write(QByteArray(4096, 'x'));
    } while (pages.step());
}

class DamagedDatabase : public SongDatabase {
protected:
    static constexpr int Count = 1000;

    DamagedDatabase() {
        ListManager before;
        QList<MediaItemPtr> songs;
        for (int number = 0; number < Count; ++number)
            songs.append(file(QStringLiteral("/Documents/%1.mp3").arg(number), QString::number(number)));
        EXPECT_TRUE(before.addNewMediaItems(songs));
        const auto mine = before.addMediaList("Mine");
        EXPECT_TRUE(before.addMediaItem(songs, mine));
        ListDbOperator database(path);
        database.run("DELETE FROM songinfo WHERE id = ?", Count);
    }
};

TEST_F(DamagedDatabase, IsReadOnBothSidesOfTheDamage) {
    ListDbOperator(path).execute("ALTER TABLE song_sound DROP COLUMN node"); // as an older version has it
    damagePage(20, "songinfo", path);
    ASSERT_TRUE(manager.ensureDBExecutable());
    EXPECT_TRUE(allTitles().isEmpty());

    ASSERT_TRUE(manager.ensureDBExecutable());
    EXPECT_GT(allTitles().size(), Count - 50);
    EXPECT_EQ(manager.userdefinedListByListName("Mine")->itemCount, allTitles().size());
    EXPECT_EQ(files().filter("damaged").size(), 1);
    EXPECT_TRUE(files().filter("suspect").isEmpty());
    // What hung on a song that had left the library never comes to a new one.
    EXPECT_GT(manager.addNewMediaItem(file("/Documents/new.mp3", "New")), Count);
}

TEST_F(DamagedDatabase, IsMendedAtOnceWhateverScreenMeetsTheDamage) {
    ASSERT_TRUE(manager.ensureDBExecutable());
    for (const char *part : {"idx_songinfo_title", "artist", "listname", "songinlist"}) {
        SCOPED_TRACE(part);
        manager.closeIdleConnections();
        damagePage(0, part, path);
        bool isTold = false;
        const auto observation = Notices::LibraryRescued.observe([&] { isTold = true; });
        for (const auto &list : manager.mediaLists() + manager.customLists())
            for (const OrderBy order : {OrderBy::Title, OrderBy::TimeInserted})
                titlesIn(*list, GroupBy::None, order);
        ASSERT_TRUE(RunLoop::settle());
        EXPECT_TRUE(isTold);
        EXPECT_EQ(allTitles().size(), Count - 1);
        const auto mine = manager.userdefinedListByListName("Mine");
        ASSERT_TRUE(mine);
        EXPECT_EQ(titlesIn(*mine).size(), Count - 1);
    }
}

TEST_F(DamagedDatabase, IsReadUpToWhereItWasCutShort) {
    ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() / 100 * 97 / 4096 * 4096));
    ASSERT_TRUE(manager.ensureDBExecutable());
    EXPECT_GT(allTitles().size(), Count / 2);
    EXPECT_EQ(manager.takeRescuedSongs(), allTitles().size());
    EXPECT_GT(manager.userdefinedListByListName("Mine")->itemCount, Count / 4);
}

TEST_F(SynchronizedLibrary, FindsSongsByTheirSoundWhoseRowsOrFoldersWereDamaged) {
    constexpr int Count = 300;
    for (int number = 0; number < Count; ++number) {
        const QString name = QString::number(number);
        writeSong(at(QString("A folder for the song with the number %1/%1.mp3").arg(name)),
                  {name, "Anna", "First", name});
    }
    const auto hearts = [this] { return titlesIn(*permanent(PermanentList::Favorite)).size(); };
    const QString path = home.path() + "/Library/ORVAN/ratb";
    struct Lost {
        const char *table;
        QByteArrayList indexes;
    };
    for (const auto &[table, indexes] : {Lost{"songinfo", {}},
                                         {"folder", {}},
                                         {"songinfo", {"idx_songinfo_file", "idx_songinfo_url_track"}}}) {
        SCOPED_TRACE(testing::Message() << table << ' ' << indexes.size());
        start();
        ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
        end();
        for (ListManager *library : {&manager, &ListManager::sharedListManager()})
            library->closeIdleConnections();
        damagePage(2, table, path);
        for (const QByteArray &index : indexes)
            damagePage(AllPages, index, path);
        for (int starts = 0; starts < 2; ++starts) { // one meets the damage, the next one mends it
            EXPECT_TRUE(manager.ensureDBExecutable());
            hearts();
        }
        EXPECT_TRUE(manager.takeRescuedSongs());
        start();
        EXPECT_EQ(paths().size(), Count);
        EXPECT_EQ(hearts(), Count);
        EXPECT_FALSE(allTitles().contains(QString()));
    }
}

TEST_F(SynchronizedLibrary, IsMendedWhileTheProgramRuns) {
    constexpr int Count = 300;
    for (int number = 0; number < Count; ++number)
        writeSong(at(QString::number(number) + ".mp3"), {QString::number(number), "Anna"});
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    auto &library = ListManager::sharedListManager();
    for (ListManager *each : {&manager, &library})
        each->closeIdleConnections();
    damagePage(2, "songinfo", home.path() + "/Library/ORVAN/ratb");
    bool isTold = false;
    const auto observation = Notices::LibraryRescued.observe([&] { isTold = true; });

    EXPECT_TRUE(library.ensureDBExecutable()); // no start reads all of it
    start();
    EXPECT_TRUE(comesTrue([&] {
        const auto hearts = library.permanentListByPermanentListType(PermanentList::Favorite);
        return isTold && hearts && hearts->itemCount == Count;
    }));
}

TEST_F(SongDatabase, StaysWhenItCannotBeUpgraded) {
    {
        Database database(path);
        library::upgradeSchema(database, 17);
        database.execute("INSERT INTO listname(list) VALUES('Mine');"
                         "ALTER TABLE listname ADD COLUMN user_id integer"); // what a later step adds
    }
    EXPECT_FALSE(manager.ensureDBExecutable());
    EXPECT_TRUE(manager.mediaLists().isEmpty());
    EXPECT_EQ(permanent(PermanentList::AllSong)->kind, ListKind::AllSong); // of which screens are made
    Database database(path);
    EXPECT_EQ(database.integer("PRAGMA user_version"), 18);
    EXPECT_TRUE(database.exists("SELECT 1 FROM listname WHERE list = 'Mine'"));
    EXPECT_TRUE(files().filter("damaged").isEmpty());
}

TEST_F(SongDatabase, IsShownOnAFullDisk) {
    ASSERT_TRUE(ListManager().addMediaList("Mine"));

    {
        const FullDisk disk;
        EXPECT_TRUE(manager.listExist("Mine"));
        EXPECT_EQ(manager.mediaLists().size(), 8);
        EXPECT_FALSE(manager.addMediaList("More"));
    }
    EXPECT_TRUE(manager.addMediaList("More"));
}

TEST_F(SongDatabase, TakesEachChangeHoweverLongTheOneBeforeItLasts) {
    library::Connections database("ratb");
    std::promise<void> begun;
    auto next = std::async(std::launch::async, [&] {
        begun.get_future().wait();
        return database.change([](ListDbOperator &) { return true; });
    });
    constexpr auto LongerThanSqliteWaits = std::chrono::milliseconds(2200);
    EXPECT_TRUE(database.change([&](ListDbOperator &) {
        begun.set_value();
        return next.wait_for(LongerThanSqliteWaits) == std::future_status::timeout;
    }));
    EXPECT_TRUE(next.get());
}

TEST_F(SongDatabase, TakesChangesWhileAnotherWaitsForASleepingDisk) {
    ASSERT_TRUE(manager.addNewMediaItem(file("/Documents/a.mp3", "a")));
    looksByOthers = 0;
    std::unique_lock asleep(sleepingDisk);
    auto missing = std::async(
        std::launch::async, [this] { return manager.removeSongsOfMissingFiles({"/Documents/a.mp3"}, {}); });
    ASSERT_TRUE(RunLoop::runUntil([] { return looksByOthers > 0; }));
    EXPECT_TRUE(manager.addMediaList("Mine"));
    asleep.unlock();
    EXPECT_TRUE(missing.get());
    EXPECT_TRUE(allTitles().isEmpty());
}

TEST_F(SongDatabase, IsReadWhileALongChangeIsWritten) {
    ASSERT_TRUE(manager.addNewMediaItem(file("/Documents/a.mp3", "a")));
    ListDbOperator writer(path);
    library::Transaction change(writer);
    writer.execute("PRAGMA cache_size = 5; DELETE FROM songinfo;"
                   "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 2000)"
                   "INSERT INTO listname(list) SELECT 'List ' || n FROM number");
    EXPECT_EQ(allTitles().size(), 1);
    EXPECT_TRUE(manager.customLists().isEmpty());
    change.commit();
    EXPECT_TRUE(allTitles().isEmpty());
    EXPECT_EQ(manager.customLists().size(), 2000);
}

} // namespace
