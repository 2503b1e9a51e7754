/*
 * Checks the song database on a real SQLite file in a temporary home: its upgrade from older
 * versions, when changes reach the disk, and what may go on while others read, write or wait.
 * fdatasync and lstat are defined here, so that calls by SQLite and the library are counted in the
 * atomics below and can be held up. Tests that prepare an old file do so with a plain Database and
 * close it first, since opening through the manager or a ListDbOperator upgrades it. Tests about
 * time advance a ManualClock and then settle the run loop, so that due work is done before they
 * look.
 */
#include "LibraryFixture.h"
#include "library/database/Connections.h"
#include "library/database/Schema.h"
#include "platform/core/Bundle.h"
#include "platform/core/ManualClock.h"
#include "platform/core/RunLoop.h"
#include "support/FullDisk.h"

#include <QDir>
#include <cstring>
#include <fcntl.h>
#include <future>
#include <semaphore>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using library::Database;

namespace {
// Counted by thread, so that a test can demand syncs from the others and none from the main
// thread. Atomic, since several threads may sync at once.
std::atomic<int> syncsByMain = 0;
std::atomic<int> syncsByOthers = 0;
std::atomic<bool> isDiskSlow = false;
std::counting_semaphore slowSyncs(0); // that may end
std::mutex sleepingDisk;              // whoever has it holds up the others that look for songs
std::atomic<int> looksByOthers = 0;
} // namespace

// In place of the system's, for SQLite too.
extern "C" int fdatasync(int file) {
    ++(RunLoop::isMain() ? syncsByMain : syncsByOthers);
    // The sync is counted before it waits, so a test can tell that one has begun and is stuck.
    // Each permit lets one of them go on.
    if (isDiskSlow)
        slowSyncs.acquire();
    // The bare system call, since fdatasync by name would only lead back here.
    return static_cast<int>(syscall(SYS_fdatasync, file));
}
extern "C" int lstat(const char *path, struct stat *status) noexcept {
    // Leaves the main thread out: it is the one that holds sleepingDisk in the test, and locking a
    // std::mutex twice on one thread is undefined.
    if (!RunLoop::isMain() && std::strstr(path, "/Documents/")) {
        ++looksByOthers;
        const std::lock_guard turn(sleepingDisk);
    }
    return fstatat(AT_FDCWD, path, status, AT_SYMLINK_NOFOLLOW);
}

namespace {

class SongDatabase : public LibraryFixture {
protected:
    // Some tests open the file before a manager has been used, and SQLite creates a missing file
    // but not its folder.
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
    // In the order in which the manager gives them, which isn't that of the ids: -664 comes last.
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
    // From version 7 on the url is just the file name and the folder row gives the rest. So
    // version 6 gets "/Documents/Old/a.mp3" and version 7 "a.mp3".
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
    // Joins the one song with each list of a positive id, so that Favorite, whose id is 1, and
    // Mine both get it. Lists with negative ids get no rows.
    database.execute("INSERT INTO songinlist(songid, listid) SELECT songinfo.id, listname.id"
                     " FROM songinfo, listname WHERE listname.id > 0");
}

TEST_F(SongDatabase, KeepsItsRowsThroughEveryOlderVersion) {
    for (int version = 1; version <= library::newestSchemaVersion(); ++version) {
        SCOPED_TRACE(version);
        // A new home for each version, beside the fixture's own: next to "x" come "x1", "x2" and
        // so on. None lies inside the temporary home, so each is removed at the end of its round.
        Home::setPath(home.path() + QString::number(version));
        const auto file = Home::library() + "/ORVAN/ratb";
        QDir().mkpath(Home::library() + "/ORVAN");
        {
            // The block closes this connection before the manager opens the file and upgrades it.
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
        // Asked for by the whole path, whichever way the older version has stored it.
        const auto song = manager.mediaItemsWithFilePath("/Documents/Old/a.mp3");
        ASSERT_TRUE(song);
        EXPECT_EQ(song->artist(), "Anna");
        EXPECT_EQ(song->album(), "First");
        EXPECT_EQ(ListDbOperator(file).integer("PRAGMA user_version"), library::newestSchemaVersion());
        // Otherwise the manager might keep connections to a file that is removed next.
        manager.closeIdleConnections();
        QDir(Home::path()).removeRecursively();
    }
}

// At version 11 both folders have ordinary ids. Opening the file upgrades it, and that must move
// their songs over to the fixed ids.
TEST_F(SongDatabase, GathersTheFoldersThatGotFixedIdsLater) {
    {
        Database database(path);
        library::upgradeSchema(database, 11);
        // Each song gets the path of its folder as title, by which it is found again once the
        // folder ids have changed.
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
    // The fixture's file() only describes a song, so nothing is at this path until create() below.
    // The song leaves the library but must keep its place among the favourites for its return.
    ASSERT_TRUE(manager.removeSongsOfMissingFiles({"/Documents/a.mp3"}, std::nullopt));
    ASSERT_TRUE(allTitles().isEmpty());
    manager.closeIdleConnections();

    Database(path).execute("ALTER TABLE songinfo ADD COLUMN mood integer NOT NULL DEFAULT 3");
    create("/Documents/a.mp3");
    // The song comes back for a file of the same path, size and time. Its row was set aside before
    // the column existed, so mood takes the default, 3.
    EXPECT_TRUE(manager.takeBackSongsOfFiles(
        {{"/Documents/a.mp3", {song->size(), databaseTime(song->timeModified())}}}));
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("Song"));
    EXPECT_EQ(ListDbOperator(path).integer("SELECT mood FROM songinfo"), 3);
}

// As one of an older version lacks what has been added since.
TEST_F(SongDatabase, GetsWhateverTheShelfLacks) {
    // Indexes that SQLite makes by itself for UNIQUE or PRIMARY KEY have no sql and can't be
    // dropped, so they are left out.
    const auto indexes = [&] {
        QStringList names;
        const Database database(path);
        for (library::Statement rows(database,
                                     "SELECT name FROM sqlite_schema WHERE type = 'index'"
                                     " AND sql IS NOT NULL AND tbl_name LIKE 'shelved%' ORDER BY name");
             rows.step();)
            names.append(rows.text(0));
        return names;
    };
    ASSERT_TRUE(manager.ensureDBExecutable());
    manager.closeIdleConnections();
    const QStringList all = indexes();
    EXPECT_GT(all.size(), 3);
    for (const QString &index : all) {
        // Dropping an index leaves user_version as it is. So opening must look at what is really
        // there and can't go by the version alone.
        Database(path).execute("DROP INDEX " + index.toLatin1());
        EXPECT_NE(indexes(), all);
        const ListDbOperator opened(path);
        EXPECT_EQ(indexes(), all);
    }
}

TEST_F(SongDatabase, OfANewerVersionIsUsedAsItIs) {
    // Static, so that it is still 1 when the test is repeated in the same process. A local count
    // would begin at 0 and get no further notice.
    static int announced = 0; // once in a process
    const auto observation = Notices::NotificationDatabaseVersionTooHigh.observe([] { ++announced; });
    const int newer = library::newestSchemaVersion() + 1;
    // This opening creates the file at the newest version and then raises the number. Later ones
    // must neither refuse the file nor write their own number over it.
    ListDbOperator(path).execute("PRAGMA user_version = " + QByteArray::number(newer));
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_EQ(ListDbOperator(path).integer("PRAGMA user_version"), newer);
    EXPECT_EQ(announced, 1);
}

TEST_F(SongDatabase, IsOnTheDiskSoonButNobodyWaitsForThat) {
    ManualClock clock;
    ASSERT_TRUE(manager.ensureDBExecutable() && RunLoop::settle());
    const auto favorites = permanent(PermanentList::Favorite);
    const auto song = online(1, "Heart");
    const auto isInFile = [&] { // without its log
        return Database(path, Database::Access::ReadOnly).exists("SELECT 1 FROM songinlist");
    };
    for (int merge = 0; merge < 2; ++merge) {
        syncsByMain = syncsByOthers = 0;
        // Adding and removing take turns, and 21 is odd, so the last change is like the first:
        // round 0 ends with the song in the list, round 1 without it.
        for (int change = 0; change < 21; ++change)
            ASSERT_TRUE(change % 2 == merge ? manager.addMediaItem({song}, favorites)
                                            : manager.removeMediaItems({song}, favorites));
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_GT(syncsByOthers, 0);
        // The log has been synced by now, but the file itself still has the state from before the
        // round: no song in round 0, the song in round 1. Ten seconds later the log is merged and
        // both answers turn around.
        EXPECT_EQ(isInFile(), merge == 1);
        clock.advance(std::chrono::seconds(10));
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_EQ(isInFile(), merge == 0);
        EXPECT_EQ(syncsByMain, 0);
    }
}

TEST_F(SongDatabase, HoldsUpNobodyWhileASlowDiskTakesItsLog) {
    ManualClock clock;
    ASSERT_TRUE(manager.ensureDBExecutable() && RunLoop::settle());
    ASSERT_TRUE(manager.addMediaList("First") && RunLoop::settle());
    syncsByOthers = 0;
    isDiskSlow = true;
    clock.advance(std::chrono::seconds(10));
    bool isHeldUp = false;
    for (int sync = 1; sync < 12 && !isHeldUp; ++sync) { // with a change during each
        // Waits until that many syncs have begun. The newest is then stuck for want of a permit
        // while the change below is tried.
        EXPECT_TRUE(RunLoop::runUntil([&] { return syncsByOthers >= sync; }));
        auto change =
            std::async(std::launch::async, [&] { return manager.addMediaList(QString::number(sync)); });
        // After 20 seconds the change counts as held up. Permits must be given before the round
        // ends even then, because a future from std::async waits for its thread when destroyed and
        // would hang here.
        isHeldUp = change.wait_for(std::chrono::seconds(20)) == std::future_status::timeout;
        slowSyncs.release(isHeldUp ? 100 : 1);
    }
    EXPECT_FALSE(isHeldUp);
    // First the flag, so that no further sync waits, then permits for those that already do.
    isDiskSlow = false;
    slowSyncs.release(100);
}

TEST_F(SongDatabase, TakesItsLogInUnnoticed) {
    ManualClock clock;
    library::Connections database("ratb");
    const auto change = [&](const char *list) {
        return database.change([&](ListDbOperator &writer) {
            writer.run("INSERT INTO listname(list) VALUES(?)", QString(list));
            return true;
        });
    };
    // Tells whether the log is empty after that many more seconds. A missing log counts as empty,
    // as QFileInfo gives 0 for its size.
    const auto merge = [&](int seconds) {
        clock.advance(std::chrono::seconds(seconds));
        EXPECT_TRUE(RunLoop::settle());
        return QFileInfo(path + "-wal").size() == 0;
    };
    ASSERT_TRUE(change("One"));
    // A change must give a new version, while merging the log must not, since the content stays
    // the same.
    const quint64 version = database.version();
    // Who reads isn't disturbed, and holds up nobody.
    EXPECT_TRUE(database.use([&](ListDbOperator &reader) {
        // After its first step the statement keeps its snapshot, and SQLite can't start the log
        // afresh while it is being read. So the merge leaves the log filled, yet a change gets
        // through and the reader reaches its next row.
        library::Statement lists(reader, "SELECT list FROM listname");
        EXPECT_TRUE(lists.step());
        EXPECT_FALSE(merge(10));
        EXPECT_TRUE(change("Two"));
        return lists.step();
    }));
    EXPECT_NE(database.version(), version);
    const quint64 newer = database.version();
    // With the reader gone, one more second is enough for the merge to succeed.
    EXPECT_TRUE(merge(1));
    EXPECT_EQ(database.version(), newer);
    EXPECT_TRUE(change("Three"));
    EXPECT_NE(database.version(), newer);
}

TEST_F(SongDatabase, StaysWhenItCannotBeUpgraded) {
    {
        Database database(path);
        library::upgradeSchema(database, 17);
        // With the column already there, the step that adds it fails. The step from 17 to 18 is
        // done before that and stays, which is why the version is 18 below.
        database.execute("INSERT INTO listname(list) VALUES('Mine');"
                         "ALTER TABLE listname ADD COLUMN user_id integer"); // what a later step adds
    }
    EXPECT_FALSE(manager.ensureDBExecutable());
    // Nothing is shown from a file that isn't fully upgraded, but it keeps its rows and isn't set
    // aside as damaged.
    EXPECT_TRUE(manager.mediaLists().isEmpty());
    EXPECT_EQ(permanent(PermanentList::AllSong)->kind, ListKind::AllSong); // of which screens are made
    Database database(path);
    EXPECT_EQ(database.integer("PRAGMA user_version"), 18);
    EXPECT_TRUE(database.exists("SELECT 1 FROM listname WHERE list = 'Mine'"));
    EXPECT_TRUE(files().filter("damaged").isEmpty());
}

TEST_F(SongDatabase, IsShownOnAFullDisk) {
    // A manager of its own creates the file and is gone again, so the shared one has its first
    // look at it while the disk is full.
    ASSERT_TRUE(ListManager().addMediaList("Mine"));

    {
        const FullDisk disk;
        EXPECT_TRUE(manager.listExist("Mine"));
        // The seven lists of the system and Mine.
        EXPECT_EQ(manager.mediaLists().size(), 8);
        EXPECT_FALSE(manager.addMediaList("More"));
    }
    EXPECT_TRUE(manager.addMediaList("More"));
}

TEST_F(SongDatabase, TakesEachChangeHoweverLongTheOneBeforeItLasts) {
    library::Connections database("ratb");
    std::promise<void> begun;
    // Waits until the first change is under way, so that it is sure to come second.
    auto next = std::async(std::launch::async, [&] {
        begun.get_future().wait();
        return database.change([](ListDbOperator &) { return true; });
    });
    constexpr auto LongerThanSqliteWaits = std::chrono::milliseconds(2200);
    EXPECT_TRUE(database.change([&](ListDbOperator &) {
        begun.set_value();
        // Still inside the first change: the second must be waiting after 2.2 seconds. That it
        // succeeds below shows that it waits its turn instead of failing when SQLite's own wait
        // runs out.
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
    // From here the other thread is stuck in lstat. If the removal held the write lock while it
    // looks for files, adding the list would have to wait for the disk as well.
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
    // With a cache of only 5 pages SQLite must write changed pages out before the commit. Readers
    // must still see the old state, one song and no lists, until the commit shows them none and
    // 2000.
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
