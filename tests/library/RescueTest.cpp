/*
 * Damages the library's database file in many ways and checks that the library mends itself and
 * keeps what can still be had. Either bytes of the file are overwritten, or reads are made to
 * fail: pread(), pread64() and pwrite64() are replaced for the whole program and consult shared
 * variables that say what the disk has lost. A test typically lays a file, spoils it, calls use()
 * so that the library notices and recovers, and compares the lists with those from before. What a
 * recovery can draw on depends on the copy beside the database, and whether a change renews that
 * copy depends on its age.
 */
#include "SynchronizedLibrary.h"
#include "library/database/Database.h"
#include "library/database/Schema.h"
#include "library/lists/ListNotification.h"
#include "support/FullDisk.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// Damage is done in whole database pages, so this has to match the page size of the file; 4096 is
// SQLite's default.
constexpr qsizetype Page = 4096;

// Atomic, since the replaced calls run on whatever thread reads a file. While it is set, their
// reads fail for whichever file is asked for.
std::atomic<bool> isDiskAway = false;
// Where it has lost a part of a file.
std::atomic<ino_t> damagedFile = 0;
// Offset of the first lost byte. The loss is one Page long and counts only while damagedFile is
// not 0.
std::atomic<off_t> lostPart = 0;

// The file is known by its inode, so the damage follows it through a rename and doesn't stick to
// the name. The last condition asks whether two half-open ranges meet. With lostPart 8192, a read
// of 4096 bytes from 4096 ends just before it and succeeds, one from 8192 fails, and one from
// 12288 succeeds again.
bool isLost(int file, size_t count, off64_t from) {
    struct stat status = {};
    return isDiskAway || (damagedFile != 0 && fstat(file, &status) == 0 && status.st_ino == damagedFile &&
                          from < lostPart + Page && lostPart < from + static_cast<off_t>(count));
}

ssize_t readUnlessLost(int file, void *bytes, size_t count, off64_t from) {
    if (isLost(file, count, from)) {
        errno = EIO;
        return -1;
    }
    // The system is called directly, for pread64() would lead back into this function.
    return syscall(SYS_pread64, file, bytes, count, from);
}

} // namespace

// In place of the system's, for SQLite too.
extern "C" ssize_t pread64(int file, void *bytes, size_t count, off64_t from) {
    return readUnlessLost(file, bytes, count, from);
}
extern "C" ssize_t pread(int file, void *bytes, size_t count, off_t from) {
    return readUnlessLost(file, bytes, count, from);
}
// What is written anew, the disk puts where it can be read.
extern "C" ssize_t pwrite64(int file, const void *bytes, size_t count, off64_t from) {
    // The write goes through in either case, even while isDiskAway is set; only reads fail. Once a
    // write has touched the lost part, the whole file counts as readable again.
    if (isLost(file, count, from))
        damagedFile = 0;
    return syscall(SYS_pwrite64, file, bytes, count, from);
}

namespace {

using namespace std::chrono_literals;

class DamagedLibrary : public SynchronizedLibrary {
protected:
    // The variables outlive the fixture, so a test that stops halfway would spoil the next one.
    // This body also runs before the base class is torn down, which can then read its files again.
    ~DamagedLibrary() override {
        damagedFile = 0;
        isDiskAway = false;
    }

    static QByteArray read(const QString &name) {
        QFile file(name);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }
    // An existing file is emptied and filled in place, which keeps its inode. The inode is
    // returned so that a test can set damagedFile to it or see later whether the file was
    // replaced.
    static ino_t write(const QString &name, const QByteArray &bytes) {
        QFile file(name);
        struct stat status = {};
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() &&
                    fstat(file.handle(), &status) == 0);
        return status.st_ino;
    }

    void addList(const QString &name, int count) {
        QList<MediaItemPtr> songs;
        for (int number = 0; number < count; ++number)
            songs.append(file(QStringLiteral("/Documents/%1.mp3").arg(number), QString::number(number)));
        EXPECT_TRUE(manager.addNewMediaItems(songs) &&
                    manager.addMediaItem(songs, manager.addMediaList(name)));
    }

    // A page of the table, counted among those with rows.
    void damagePage(int number, const char *table) {
        // When the last connection closes, SQLite merges its log into the database file. The page
        // overwritten below is then the one that will be read, with no newer version of it in the
        // log.
        manager.closeIdleConnections();
        const library::Database database(path);
        // dbstat gives the byte offset of a page in the file. Number 0 is the first leaf, and the
        // assertion fails when the table has fewer leaves than asked for.
        library::Statement page(database, "SELECT pgoffset FROM dbstat WHERE name = ? AND pagetype = 'leaf'"
                                          " ORDER BY pageno LIMIT 1 OFFSET ?");
        ASSERT_TRUE(page.bind(QString(table), number).step());
        write(path, read(path).replace(page.int64(0), Page, QByteArray(Page, 'x')));
    }

    void merge() {
        // Ten seconds on the test's clock are enough for work put off after a change, such as the
        // copy, to fall due. settle() then lets it run.
        clock.advance(10s);
        EXPECT_TRUE(RunLoop::settle());
    }

    // The next change brings a new copy soon after it then.
    void letTheCopyAge(std::chrono::hours by = std::chrono::hours(2)) {
        // A copy still on its way would replace the file and its time, so it has to be finished
        // first.
        EXPECT_TRUE(RunLoop::settle());
        QFile file(path + ".copy");
        EXPECT_TRUE(file.open(QIODevice::ReadWrite) &&
                    file.setFileTime(QDateTime::currentDateTime().addSecs(-std::chrono::seconds(by).count()),
                                     QFileDevice::FileModificationTime));
    }
    // The copy made here holds the changes so far. "Another" must be a new name, so this can't be
    // called twice on one library, nor after use(), which adds the same list.
    void changeAndCopy() {
        merge();
        letTheCopyAge();
        EXPECT_TRUE(manager.addMediaList("Another"));
        merge();
    }

    // The program is used, until all is well.
    void use() {
        // The results of these two calls are ignored, since both may fail on a damaged library.
        // They give it the occasion to notice; the wait at the end decides.
        manager.ensureDBExecutable();
        manager.addMediaList("Another"); // a change, after which it is copied
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_TRUE(comesTrue([this] { return !manager.isBeingRescued() && manager.isDBExecutable(); }));
    }
    QStringList files() const { return QDir(folder).entryList({"ratb*"}, QDir::Files, QDir::Name); }

    // Has to be declared before path, which is made from it.
    const QString folder = home.path() + "/Library/ORVAN";
    const QString path = folder + "/ratb";
};

// A library of all that a user can lose: songs of files, some of them missing, and of the online service, in
// the favourites and in a list. The newest list has come after its copy.
class Rescue : public DamagedLibrary {
protected:
    static constexpr int Count = 300;

    // What must survive a rescue, in a form that can be compared as a whole. In the two lists of
    // titles the order counts, too.
    struct Lists {
        QStringList favorites, mine;
        qint64 missing = 0; // memberships of songs without their files
        qint64 chosen = 0;  // effects and pictures
        bool operator==(const Lists &) const = default;
        friend void PrintTo(const Lists &lists, std::ostream *to) {
            *to << lists.favorites.size() << " hearts, " << lists.mine.size() << " in a list, "
                << lists.missing << " missing, " << lists.chosen << " chosen";
        }
    };

    Rescue() {
        QList<MediaItemPtr> songs;
        QStringList missing;
        // Of the 300 songs, the 60 whose number is divisible by 5 are online. Of the other 240,
        // the 34 divisible by 7 get no file and are noted as missing.
        for (int number = 0; number < Count; ++number) {
            const QString name = QStringLiteral("Song %1").arg(number);
            const QString place = QStringLiteral("/Documents/%1/%2.mp3").arg(number / 20).arg(number);
            const bool isOnline = number % 5 == 0;
            songs.append(isOnline ? online(number + 1, name)
                                  : file(place, name, "Anna", QStringLiteral("Album %1").arg(number / 10)));
            if (!isOnline && number % 7 == 0)
                missing.append(place);
            else if (!isOnline)
                create(place);
        }
        EXPECT_TRUE(manager.addNewMediaItems(songs));
        EXPECT_TRUE(manager.addMediaItem(songs.first(Count / 2), manager.addMediaList("Mine")));
        EXPECT_TRUE(manager.addMediaItem(songs, permanent(PermanentList::Favorite)));
        const auto all = manager.listDataOfAllSongs(*permanent(PermanentList::AllSong))->mediaCollection();
        for (const auto &song : all)
            EXPECT_TRUE(manager.bindSong(song->songId(), "Bass of " + song->title()));
        EXPECT_TRUE(manager.noDisplayPictureWithMediaItems(all));
        // With an aged copy, the removal below brings a new one, which then has the missing songs
        // in their shelved tables already.
        letTheCopyAge();
        EXPECT_TRUE(manager.removeSongsOfMissingFiles(missing, {}));
        clock.advance(10s);
        EXPECT_TRUE(RunLoop::settle());
        manager.closeIdleConnections();
        copy = read(path + ".copy");
        before = lists();
        // What follows stands in the log alone, as after a sudden end.
        EXPECT_TRUE(manager.addMediaItem(songs.first(Count / 2), manager.addMediaList(Newest)));
        // The connections stay open while both files are read, since closing the last one would
        // merge the log into the database.
        contents = read(path);
        log = read(path + "-wal");
    }

    Lists lists() {
        const auto mine = manager.userdefinedListByListName("Mine");
        Lists now{titlesIn(*permanent(PermanentList::Favorite)), mine ? titlesIn(*mine) : QStringList()};
        manager.closeIdleConnections();
        const library::Database database(path);
        now.chosen = database
                         .integer("SELECT (SELECT count(*) FROM song_eq WHERE eq_value LIKE 'Bass of Song%')"
                                  " + (SELECT count(*) FROM songpic WHERE display = 0)"
                                  " + (SELECT count(*) FROM shelved_songpic WHERE display = 0)")
                         .value_or(0);
        // The newest list is left out, because it came after the copy and may be lost. Without
        // ifnull, a library lacking that list would compare with NULL, and no row would count.
        now.missing = database
                          .integer("SELECT count(*) FROM shelved_songinlist JOIN shelved_file"
                                   " ON shelved_file.id = songid JOIN shelved_songinfo AS song"
                                   " ON song.id = songid WHERE title LIKE 'Song %' AND listid <> "
                                   "(SELECT ifnull(max(id), 0) FROM listname WHERE list = 'Newest')")
                          .value_or(0);
        return now;
    }

    // The library as it was, with that file.
    ino_t lay(const QByteArray &damaged) {
        damagedFile = 0;
        manager.closeIdleConnections(); // to the file before
        for (const auto &left : QDir(folder).entryList({"ratb*"}, QDir::Files))
            QFile::remove(folder + u'/' + left);
        write(path + ".copy", copy);
        // Writing the copy has just made it young. Aged again, it lets the next change bring a new
        // one.
        letTheCopyAge();
        write(path + "-wal", log);
        return write(path, damaged);
    }

    // The statement in lists() spells this name out, so the two have to change together.
    const QString Newest = QStringLiteral("Newest");
    QByteArray contents;
    QByteArray log; // with the newest list
    QByteArray copy;
    Lists before;
};

TEST_F(Rescue, KeepsAllThatTheCopyHasWhateverIsLost) {
    // That is 300 songs less the 34 whose files are missing.
    ASSERT_EQ(before.favorites.size(), 266);
    // The favourites alone account for 34, so a higher number means that Mine has kept its missing
    // songs as well.
    ASSERT_GT(before.missing, 34);
    // The 240 songs of files have one effect and one hidden picture each.
    ASSERT_EQ(before.chosen, 480);
    const QByteArray noise(Page, 'x');
    const QByteArray nothing(Page, '\0');
    // Every eleventh page is spoiled in turn, in three ways: with noise, with zeros, and with a
    // page from the middle of the same file, whose content is genuine but in the wrong place.
    for (qsizetype at = 0; at < contents.size(); at += 11 * Page)
        for (const QByteArray &instead : {noise, nothing, contents.sliced(contents.size() / 2, Page)}) {
            SCOPED_TRACE(testing::Message() << at / Page + 1 << ' ' << static_cast<int>(instead[0]));
            lay(QByteArray(contents).replace(at, Page, instead));
            use();
            EXPECT_EQ(lists(), before);
        }
    const QByteArray half = contents.sliced(contents.size() / 2);
    // In turn: an empty file, nothing but zeros, the first seven pages, and a file whose first
    // half is zeros.
    for (const QByteArray &left : {QByteArray(), QByteArray(contents.size(), '\0'), contents.first(7 * Page),
                                   QByteArray(contents.size() - half.size(), '\0') + half}) {
        SCOPED_TRACE(left.size());
        lay(left);
        use();
        EXPECT_EQ(lists(), before);
    }
}

TEST_F(Rescue, KeepsWhatHasComeSinceTheCopy) {
    lay(contents);
    damagePage(0, "artist");
    use();
    EXPECT_EQ(lists(), before);
    const auto newest = manager.userdefinedListByListName(Newest);
    ASSERT_TRUE(newest);
    // The copy doesn't have this list, so it can't come from there: a rescue has to read the
    // damaged file as well.
    EXPECT_EQ(newest->itemCount, Count / 2);
    EXPECT_TRUE(files().contains("ratb.damaged"));
}

TEST_F(Rescue, ReplacesNothingWhenTheDiskWasOnlyAway) {
    constexpr int UntilARescue = 5;
    // The disk stays away for no time, for 3 seconds, which is less than UntilARescue, and for 20,
    // which is four times as long.
    for (const int seconds : {0, 3, 4 * UntilARescue}) {
        SCOPED_TRACE(seconds);
        const ino_t file = lay(contents);
        isDiskAway = true;
        manager.ensureDBExecutable();
        EXPECT_TRUE(RunLoop::settle());
        for (int second = 0; second < seconds; ++second) {
            clock.advance(1s);
            EXPECT_TRUE(RunLoop::settle());
        }
        EXPECT_FALSE(manager.addMediaList("Another"));
        isDiskAway = false;
        use();
        EXPECT_EQ(lists(), before);
        EXPECT_TRUE(manager.listExist(Newest));
        EXPECT_FALSE(files().contains("ratb.damaged"));
        struct stat status = {};
        EXPECT_EQ(stat(QFile::encodeName(path).constData(), &status), 0);
        // The same inode shows that the file is still the one laid at the start and no new one has
        // taken its place.
        EXPECT_EQ(status.st_ino, file);
    }
}

TEST_F(Rescue, WaitsForRoomWhileNobodyTouchesTheDamagedFile) {
    lostPart = 0;
    // lay() sets damagedFile to 0, so it can be set only from the result. The lost part at offset
    // 0 takes in the SQLite header, which is needed to open the file at all.
    damagedFile = lay(contents);
    {
        const FullDisk disk;
        EXPECT_FALSE(manager.ensureDBExecutable());
        EXPECT_FALSE(comesTrue([this] { return !manager.isDBExecutable(); }) && manager.addMediaList("More"));
    }
    // The room is back, but until the library has been rescued it takes no change.
    EXPECT_FALSE(manager.addMediaList("More"));
    EXPECT_FALSE(files().contains("ratb.damaged"));
    use();
    EXPECT_EQ(lists(), before);
    EXPECT_TRUE(manager.addMediaList("More"));
}

TEST_F(Rescue, GoesOnWhereAnOlderVersionWasInterrupted) {
    // It had made a new library, and the damaged one had left its place already, but not yet its log.
    lay(contents);
    manager.closeIdleConnections();
    QFile::remove(path + ".copy");
    QFile::remove(path);
    // The copy serves as the finished new library. With the database and .copy removed, the lists
    // have to come back from here.
    write(path + ".rescued", copy);
    use();
    EXPECT_EQ(lists(), before);
    EXPECT_FALSE(files().contains("ratb.rescued"));
}

TEST_F(Rescue, CopiesTheLibraryOnceAnHour) {
    const auto isIn = [this](const char *suffix, const QString &list) {
        // The clock moves on first, so that a copy that is due has been written before it is
        // looked into.
        clock.advance(10s);
        EXPECT_TRUE(RunLoop::settle());
        return library::Database(path + suffix, library::Database::Access::ReadOnly)
            .exists("SELECT 1 FROM listname WHERE list = ?", list);
    };
    const auto isInCopy = std::bind_front(isIn, ".copy");
    lay(contents);
    // A copy of this very moment is too young to be renewed, so the change below doesn't reach it
    // yet.
    letTheCopyAge(0h);
    EXPECT_TRUE(manager.addMediaList("Soon"));
    EXPECT_FALSE(isInCopy("Soon"));
    letTheCopyAge();
    {
        // There is room for half a copy. The attempt has to fail without harm to the old copy,
        // which isInCopy() can still open and which lacks Soon.
        const FullDisk disk(QFileInfo(path + ".copy").size() / 2);
        manager.addMediaList("Later");
        EXPECT_FALSE(isInCopy("Soon"));
    }
    EXPECT_TRUE(manager.addMediaList("At last"));
    EXPECT_TRUE(isInCopy("Soon"));

    // What the user takes out, it loses, too.
    letTheCopyAge();
    EXPECT_TRUE(manager.deleteMediaList(manager.userdefinedListByListName("Soon")));
    EXPECT_TRUE(manager.clearMediaList(permanent(PermanentList::Favorite)));
    EXPECT_FALSE(isInCopy("Soon"));

    // But an older file that comes from elsewhere takes nothing away.
    manager.closeIdleConnections();
    // These contents lack "At last", which the copy has. The next change renews the copy, but the
    // one with more in it is kept as .newer.
    write(path, contents);
    letTheCopyAge();
    EXPECT_TRUE(manager.addMediaList("Newer"));
    EXPECT_TRUE(isInCopy("Newer"));
    EXPECT_TRUE(isIn(".newer", "At last"));
}

TEST_F(Rescue, WaitsForTheDiskToWhichALinkLeads) {
    lay(contents);
    manager.ensureDBExecutable();
    // The database file is moved alone below, so the newest list must leave the log for the file
    // first.
    manager.closeIdleConnections();
    const QString disk = home.path("disk"), away = home.path("away");
    QDir().mkdir(disk);
    ASSERT_TRUE(QFile::rename(path, disk + "/ratb") && QFile::link(disk + "/ratb", path));
    // The disk goes away once together with its folder and once leaving an empty folder in its
    // place, as a mount point does.
    for (const bool leavesItsFolder : {false, true}) {
        ASSERT_TRUE(QDir().rename(disk, away));
        if (leavesItsFolder)
            QDir().mkdir(disk);
        EXPECT_FALSE(manager.ensureDBExecutable());
        for (int second = 0; second < 10; ++second) {
            EXPECT_FALSE(manager.addMediaList("Another"));
            clock.advance(1s);
            EXPECT_TRUE(RunLoop::settle());
        }
        QDir().rmdir(disk); // unless there is something in it
        // Had the library put a file into the empty folder, rmdir would have left the folder there
        // and this renaming would fail.
        ASSERT_TRUE(QDir().rename(away, disk));
        use();
        EXPECT_EQ(lists(), before);
        EXPECT_TRUE(manager.listExist(Newest));
        EXPECT_TRUE(QFileInfo(path).isSymLink());
        // The copy is made beside the real file, not just beside the link.
        EXPECT_TRUE(QFile::exists(disk + "/ratb.copy"));
    }
}

TEST_F(DamagedLibrary, IsSetAsideThoughNothingOfItCanBeRead) {
    const auto noise = QByteArray("no database ").repeated(1000);
    QDir().mkpath(folder);
    write(path, noise);
    use();
    EXPECT_TRUE(manager.addMediaList("Mine"));
    EXPECT_EQ(read(path + ".damaged"), noise);
}

TEST_F(DamagedLibrary, IsReadOnBothSidesOfADamageBeforeItsFirstCopy) {
    constexpr int Count = 1000;
    addList("Mine", Count);
    damagePage(20, "songinfo");
    // The songs have the ids 1 to Count, so this frees the largest one. The last check wants a new
    // song to get a higher id and not this one again.
    library::Database(path).run("DELETE FROM songinfo WHERE id = ?", Count);
    QFile::remove(path + ".copy");
    use();
    EXPECT_GT(allTitles().size(), Count - 50);
    EXPECT_EQ(manager.takeRescuedSongs(), allTitles().size());
    EXPECT_EQ(manager.userdefinedListByListName("Mine")->itemCount, allTitles().size());
    // What hung on a song that had left the library never comes to a new one.
    EXPECT_GT(manager.addNewMediaItem(file("/Documents/new.mp3", "New")), Count);
}

TEST_F(DamagedLibrary, IsMadeAnewWhenItCantBeCopiedForAPageThatNothingUses) {
    ASSERT_TRUE(manager.addMediaList("Mine"));
    letTheCopyAge();
    manager.closeIdleConnections();
    // Dropping the table leaves some 25 unused pages (99999 / 4096) in the file. Reading songs
    // doesn't touch them, but copying the whole file does, and so meets the lost last page.
    library::Database(path).execute("CREATE TABLE gone AS SELECT zeroblob(99999); DROP TABLE gone");
    const QByteArray contents = read(path);
    lostPart = contents.size() - Page;
    damagedFile = write(path, contents);
    use();
    EXPECT_TRUE(manager.listExist("Mine"));
    EXPECT_TRUE(manager.addMediaList("At last"));
    clock.advance(10s);
    EXPECT_TRUE(RunLoop::settle());
    // letTheCopyAge() had set the time two hours back, so a copy younger than a minute has to be a
    // new one.
    EXPECT_LT(QFileInfo(path + ".copy").lastModified().secsTo(QDateTime::currentDateTime()), 60);
}

TEST_F(DamagedLibrary, IsMendedAtOnceWhateverScreenMeetsTheDamage) {
    constexpr int Count = 1000;
    addList("Mine", Count);
    changeAndCopy();
    // An index and three tables take their turns. A round damages the library that the round
    // before has mended.
    for (const char *part : {"idx_songinfo_title", "artist", "listname", "songinlist"}) {
        SCOPED_TRACE(part);
        damagePage(0, part);
        bool isTold = false;
        const auto observation = Notices::LibraryRescued.observe([&] { isTold = true; });
        // ensureDBExecutable() isn't called here: reading the lists has to be enough to come upon
        // the damage and start the rescue.
        for (const auto &list : manager.mediaLists() + manager.customLists())
            for (const OrderBy order : {OrderBy::Title, OrderBy::TimeInserted})
                titlesIn(*list, GroupBy::None, order);
        EXPECT_TRUE(comesTrue([&] { return isTold; }));
        EXPECT_EQ(allTitles().size(), Count);
        const auto mine = manager.userdefinedListByListName("Mine");
        ASSERT_TRUE(mine);
        EXPECT_EQ(titlesIn(*mine).size(), Count);
    }
}

TEST_F(DamagedLibrary, FindsSongsByTheirSoundWhoseFoldersAreLost) {
    constexpr int Count = 300;
    for (int number = 0; number < Count; ++number) {
        const QString name = QString::number(number);
        // The long folder names spread the table over several pages, so that there is a third leaf
        // to damage.
        writeSong(at(QString("A folder for the song with the number %1/%1.mp3").arg(name)),
                  {name, "Anna", "First", name});
    }
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    merge();
    damagePage(2, "folder");
    // With no copy, the lost folders can't be looked up. start() meets the files again, and each
    // has to get its old record back, or the favourites would fall short of Count.
    QFile::remove(path + ".copy");
    use();
    start();
    EXPECT_EQ(paths().size(), Count);
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)).size(), Count);
}

TEST_F(DamagedLibrary, IsMendedWhileTheProgramRuns) {
    constexpr int Count = 300;
    for (int number = 0; number < Count; ++number)
        writeSong(at(QString::number(number) + ".mp3"), {QString::number(number), "Anna"});
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    changeAndCopy();
    damagePage(2, "songinfo");
    bool isTold = false;
    const auto observation = Notices::LibraryRescued.observe([&] { isTold = true; });

    // The program's shared manager has to notice the damage here, not the one that the fixture
    // holds.
    auto &library = ListManager::sharedListManager();
    EXPECT_TRUE(library.ensureDBExecutable()); // no start reads all of it
    start();
    EXPECT_TRUE(comesTrue([&] {
        const auto hearts = library.permanentListByPermanentListType(PermanentList::Favorite);
        return isTold && hearts && hearts->itemCount == Count;
    }));
}

// A step that writes what it can't read stops there, and so the file stays at its old version.
TEST_F(DamagedLibrary, OfAnOlderVersionIsBroughtToTheNewest) {
    constexpr int Older = 13; // the next step moves songs to another folder
    constexpr int Count = 500;
    QDir().mkpath(folder);
    {
        library::Database old(path);
        old.execute("PRAGMA synchronous = OFF");
        library::upgradeSchema(old, Older);
        old.execute("INSERT INTO folder(folder, appid) VALUES('/Documents', 1);"
                    "INSERT INTO listname(list) VALUES('Mine')");
        old.run(
            "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < ?)"
            "INSERT INTO songinfo(title, artist_id, album_id, url, duration, spelling, genre_id, type,"
            " mimetype, identifier, folderid) SELECT 'Song ' || n, 0, 0, n || '.mp3', 1, 'S Song ' || n ||"
            " ' Song ' || n, 0, 1, '', '', (SELECT id FROM folder WHERE folder = '/Documents') FROM number",
            Count);
        // Puts the songs into the lists with an id above 0, the favourites among them, whose count
        // is checked after the rescue.
        old.execute("INSERT INTO songinlist(songid, listid) SELECT songinfo.id, listname.id"
                    " FROM songinfo, listname WHERE listname.id > 0");
        const auto page = old.integer("SELECT pgoffset FROM dbstat WHERE name = 'songinfo'"
                                      " AND pagetype = 'leaf' LIMIT 1 OFFSET 3");
        ASSERT_TRUE(page);
        write(path, read(path).replace(*page, Page, QByteArray(Page, 'x')));
    }
    use();
    // An upper bound for the rows lost with one page: more than 440 of the 500 songs have to
    // survive.
    constexpr int OnOnePage = 60;
    EXPECT_GT(permanent(PermanentList::Favorite)->itemCount, Count - OnOnePage);
    manager.closeIdleConnections();
    // No song may be left in another folder. A step that had stopped at the damaged page would
    // show here.
    EXPECT_EQ(library::Database(path).integer("SELECT count(*) FROM songinfo WHERE folderid <> 2100000"), 0);
}

// That one told who stands for whom in another table.
TEST_F(DamagedLibrary, OfAnOlderVersionLeavesNobodyWhatWasOnLoan) {
    const QString away = home.path() + "/away.mp3";
    // Two files with the same title, artist and album. When the first goes, the second takes over
    // its heart and plays until the first comes back.
    for (const QString name : {"1.mp3", "2.mp3"})
        writeSong(at(name), {"Song", "Anna", "First", name, 1});
    start();
    // Both lists must hold exactly one song, that of the named file. A heart left with both songs
    // gives false.
    const auto has = [this](const QString &name) { // the heart and the plays
        const ListTypeNormal played(ListKind::RecentPlay, 0, 0, 0);
        for (const ListTypeNormal &list : {*permanent(PermanentList::Favorite), played}) {
            const auto songs = manager.listDataOfMediaList(list)->mediaCollection();
            if (songs.size() != 1 || songs.first()->contentOfURL() != "/Documents/" + name)
                return false;
        }
        return true;
    };
    const auto song = manager.mediaItemsWithFilePath("/Documents/1.mp3");
    EXPECT_TRUE(manager.addMediaItem({song}, permanent(PermanentList::Favorite)) &&
                manager.updateMediaItem(song));
    for (const bool isDamaged : {false, true}) {
        ASSERT_TRUE(QFile::rename(at("1.mp3"), away));
        EXPECT_TRUE(comesTrue([&] { return has("2.mp3"); }));
        end();
        manager.closeIdleConnections();
        // Turns the tables back into their older form. The rows go into former first, since the
        // view they are read through is dropped. The second round relies on use() having made loan
        // a view again. The checkpoint brings everything into the database file, which is read
        // below without its log.
        library::Database(path).execute(
            "CREATE TABLE former AS SELECT id, song FROM loan; DROP VIEW loan; DROP TABLE heir;"
            "CREATE TABLE loan(id integer PRIMARY KEY, song integer NOT NULL);"
            "CREATE TABLE last_loan(id integer PRIMARY KEY, song integer NOT NULL);"
            "INSERT INTO loan SELECT * FROM former; INSERT INTO last_loan SELECT * FROM former;"
            "DROP TABLE former; PRAGMA wal_checkpoint(TRUNCATE)");
        // In this round the older file becomes the copy and the database is mere noise, so the
        // loans have to come through a rescue from a copy of the older form.
        if (isDamaged) {
            write(path + ".copy", read(path));
            write(path, QByteArray("no database ").repeated(1000));
        }
        use();
        start();
        EXPECT_TRUE(has("2.mp3")) << isDamaged;
        ASSERT_TRUE(QFile::rename(away, at("1.mp3")));
        EXPECT_TRUE(becomes({"1.mp3", "2.mp3"}));
        EXPECT_TRUE(comesTrue([&] { return has("1.mp3"); })) << isDamaged;
    }
}

} // namespace
