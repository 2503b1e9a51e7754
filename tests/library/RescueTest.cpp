#include "LibraryFixture.h"
#include "library/database/Database.h"
#include "library/database/Schema.h"
#include "platform/core/RunLoop.h"
#include "support/FullDisk.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

constexpr qsizetype Page = 4096;

// Where the disk has lost a part of a file.
std::atomic<ino_t> damagedFile = 0;
std::atomic<off_t> lostPart = 0;
std::atomic<off_t> lostBytes = Page;

bool isLost(int file, size_t count, off64_t from) {
    struct stat status = {};
    return damagedFile != 0 && fstat(file, &status) == 0 && status.st_ino == damagedFile &&
           from < lostPart + lostBytes && lostPart < from + static_cast<off_t>(count);
}

ssize_t readUnlessLost(int file, void *bytes, size_t count, off64_t from) {
    if (isLost(file, count, from)) {
        errno = EIO;
        return -1;
    }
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
    if (isLost(file, count, from))
        damagedFile = 0;
    return syscall(SYS_pwrite64, file, bytes, count, from);
}

namespace {

// A library of all that a user can lose: songs of files, some of them missing, and of the online service, in
// the favourites and in two lists.
class Rescue : public LibraryFixture {
protected:
    struct Lists {
        QStringList favorites, mine, yours;
        qint64 missing = 0; // memberships of songs without their files
        qint64 chosen = 0;  // effects and pictures
        bool operator==(const Lists &) const = default;
    };

    Rescue() {
        constexpr int Count = 300;
        QList<MediaItemPtr> songs;
        QStringList missing;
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
        EXPECT_TRUE(
            manager.addMediaItem(songs.first(Count / 2), manager.addMediaList(QString::fromUtf8("夜"))));
        const auto all = manager.listDataOfAllSongs(*permanent(PermanentList::AllSong))->mediaCollection();
        for (const auto &song : all)
            EXPECT_TRUE(manager.bindSong(song->songId(), "Bass of " + song->title()));
        EXPECT_TRUE(manager.noDisplayPictureWithMediaItems(all));
        EXPECT_TRUE(manager.ensureDBExecutable());
        manager.closeIdleConnections();
        // What follows stands in the log alone, as after a sudden end.
        EXPECT_TRUE(manager.addMediaItem(songs.first(Count / 2), manager.addMediaList("Mine")));
        for (int from = 0; from < Count; from += 50)
            EXPECT_TRUE(manager.addMediaItem(songs.mid(from, 50), permanent(PermanentList::Favorite)));
        EXPECT_TRUE(manager.removeSongsOfMissingFiles(missing, {}));
        contents = read(path);
        log = read(path + "-wal");
        before = lists();
    }
    ~Rescue() override { damagedFile = 0; }

    // Each song in each list, whether its file is missing or not.
    QSet<QString> memberships() {
        manager.closeIdleConnections();
        const library::Database database(path);
        library::Statement rows(database, "SELECT DISTINCT listid || '/' || title FROM"
                                          " (SELECT songid, listid FROM songinlist UNION ALL"
                                          " SELECT songid, listid FROM shelved_songinlist)"
                                          " JOIN (SELECT id, title FROM songinfo UNION ALL"
                                          " SELECT id, title FROM shelved_songinfo) AS song"
                                          " ON song.id = songid JOIN listname ON listname.id = listid");
        QSet<QString> all;
        while (rows.step())
            all.insert(rows.text(0));
        return all;
    }

    // It is a single file afterwards.
    Lists lists() {
        const auto of = [this](const char *name) {
            const auto list = manager.userdefinedListByListName(QString::fromUtf8(name));
            return list ? titlesIn(*list) : QStringList();
        };
        const ListPtr favorites = permanent(PermanentList::Favorite);
        Lists now{favorites ? titlesIn(*favorites) : QStringList(), of("Mine"), of("夜")};
        manager.closeIdleConnections();
        if (QFile::exists(path)) {
            const library::Database database(path);
            now.chosen =
                database
                    .integer("SELECT (SELECT count(*) FROM song_eq WHERE eq_value LIKE 'Bass of Song%')"
                             " + (SELECT count(*) FROM songpic WHERE display = 0)"
                             " + (SELECT count(*) FROM shelved_songpic WHERE display = 0)")
                    .value_or(0);
            now.missing = database
                              .integer("SELECT count(*) FROM shelved_songinlist JOIN shelved_file"
                                       " ON shelved_file.id = songid JOIN shelved_songinfo AS song"
                                       " ON song.id = songid WHERE title LIKE 'Song %'")
                              .value_or(0);
        }
        return now;
    }

    static QByteArray read(const QString &name) {
        QFile file(name);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }
    static ino_t write(const QString &name, const QByteArray &bytes) {
        QFile file(name);
        struct stat status = {};
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() &&
                    fstat(file.handle(), &status) == 0);
        return status.st_ino;
    }

    enum class Damage { Overwritten, Unreadable, UnreadableLog };
    void damage(qsizetype at, Damage kind) {
        damagedFile = 0;
        EXPECT_TRUE(RunLoop::settle());
        manager.closeIdleConnections(); // to the file before
        for (const auto &left : QDir(folder).entryList({"ratb*"}, QDir::Files))
            if (!left.endsWith(".schema"))
                QFile::remove(folder + u'/' + left);
        QByteArray damaged = contents;
        if (kind == Damage::Overwritten)
            std::fill_n(damaged.begin() + at, Page, 'x');
        const ino_t file = write(path, damaged);
        const ino_t itsLog = write(path + "-wal", log);
        lostPart = at;
        if (kind != Damage::Overwritten)
            damagedFile = kind == Damage::Unreadable ? file : itsLog;
    }
    QStringList setAside() const { return QDir(folder).entryList({"ratb.damaged-*"}, QDir::Files); }

    const QString folder = home.path() + "/Library/ORVAN";
    const QString path = folder + "/ratb";
    QByteArray contents;
    QByteArray log; // with the newest changes
    Lists before;
};

TEST_F(Rescue, KeepsEveryListWhicheverPageIsLost) {
    ASSERT_EQ(before.favorites.size(), 266);
    ASSERT_GT(before.missing, 34);
    ASSERT_EQ(before.chosen, 480);
    ASSERT_GT(log.size(), 20 * Page);
    const QSet<QString> all = memberships();
    ASSERT_EQ(all.size(), 600);
    constexpr struct {
        Damage kind;
        qsizetype step;
    } Kinds[] = {{Damage::Overwritten, 5 * Page}, {Damage::Unreadable, Page}, {Damage::UnreadableLog, Page}};
    for (const auto &[kind, step] : Kinds)
        for (qsizetype at = 0; at < (kind == Damage::UnreadableLog ? log : contents).size(); at += step) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(kind) << ' ' << at / Page + 1);
            damage(at, kind);
            EXPECT_TRUE(manager.ensureDBExecutable());
            create("/Library/ORVAN/ratb.suspect"); // as who meets the damage later
            EXPECT_TRUE(manager.ensureDBExecutable());
            if (kind == Damage::UnreadableLog)
                EXPECT_EQ(all - memberships(), QSet<QString>()); // missing files may have lost a change
            else
                EXPECT_TRUE(lists() == before);
        }
}

TEST_F(Rescue, TakesNothingFromALogOfNoise) {
    log = QByteArray(log.size(), '\xff');
    damage(0, Damage::UnreadableLog); // so that nothing tells that it is none
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_EQ(allTitles().size(), 240); // as the file alone has them
}

TEST_F(Rescue, KnowsWhereTheTablesOfTheNewestFileBegin) {
    {
        library::Database other(path); // whose count of changes says nothing
        const auto change = other.integer("PRAGMA schema_version");
        other.execute("VACUUM");
        other.execute("PRAGMA schema_version = " + QByteArray::number(*change));
    }
    EXPECT_TRUE(manager.ensureDBExecutable());
    manager.closeIdleConnections();
    contents = read(path);
    log.clear();
    damage(0, Damage::Overwritten);
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_TRUE(lists() == before);
}

TEST_F(Rescue, KnowsWhereTheSongsAndListsOfOlderVersionsBegin) {
    QList<qsizetype> places;
    {
        const library::Database whole(path);
        library::Statement page(whole, "SELECT pgoffset FROM dbstat WHERE name = 'sqlite_schema'");
        while (page.step())
            places.append(page.int64(0));
    }
    ASSERT_GT(places.size(), 3);
    contents = read(path);
    log.clear();
    for (const qsizetype at : std::as_const(places)) {
        SCOPED_TRACE(at / Page + 1);
        damage(at, Damage::Overwritten);
        QFile::remove(path + ".schema"); // which they didn't make
        EXPECT_TRUE(manager.ensureDBExecutable());
        const Lists now = lists();
        EXPECT_EQ(now.favorites, before.favorites);
        EXPECT_EQ(now.mine, before.mine);
        EXPECT_EQ(now.yours, before.yours);
    }
}

TEST_F(Rescue, TakesNoOtherPagesForThoseThatAFileLacks) {
    const QByteArray whole = read(path);
    log.clear();
    for (qsizetype pages = 2; pages < 60; pages += 3) {
        SCOPED_TRACE(pages);
        contents = whole.first(pages * Page);
        damage(0, Damage::Overwritten);
        EXPECT_TRUE(manager.ensureDBExecutable());
        manager.closeIdleConnections();
        EXPECT_FALSE(library::Database(path).exists(
            "SELECT 1 FROM songinlist WHERE listid NOT IN (SELECT id FROM listname)"));
    }
}

TEST_F(Rescue, WaitsForRoomWhileNobodyTouchesTheDamagedFile) {
    damage(0, Damage::Unreadable);
    {
        const FullDisk disk;
        EXPECT_FALSE(manager.ensureDBExecutable());
        EXPECT_FALSE(manager.ensureDBExecutable());
        EXPECT_FALSE(manager.addMediaList("More"));
    }
    EXPECT_FALSE(manager.addMediaList("More"));
    EXPECT_TRUE(setAside().isEmpty());
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_TRUE(lists() == before);
    EXPECT_TRUE(manager.addMediaList("More"));
}

TEST_F(Rescue, GoesOnWhereItWasInterrupted) {
    // The damaged file has left its place already, but not yet its log.
    QFile::rename(path, path + ".rescued");
    create("/Library/ORVAN/ratb-wal");
    EXPECT_TRUE(manager.ensureDBExecutable());
    EXPECT_TRUE(lists() == before);
    EXPECT_THAT(setAside(), testing::ElementsAre(
                                testing::Truly([](const QString &name) { return name.endsWith("-wal"); })));
}

// A step that writes what it can't read stops there, and so the file stays at its old version.
TEST_F(Rescue, BringsADamagedFileOfAnOlderVersionToTheNewest) {
    constexpr int Older = 13; // the next step moves songs to another folder
    constexpr int Count = 500;
    QFile::remove(path);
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
        old.execute("INSERT INTO songinlist(songid, listid) SELECT songinfo.id, listname.id"
                    " FROM songinfo, listname WHERE listname.id > 0");
        const auto page = old.integer("SELECT pageno FROM dbstat WHERE name = 'songinfo'"
                                      " AND pagetype = 'leaf' LIMIT 1 OFFSET 3");
        QFile file(path);
        ASSERT_TRUE(page && file.open(QIODevice::ReadWrite) && file.seek((*page - 1) * Page));
        file.write(QByteArray(Page, 'x'));
    }
    EXPECT_TRUE(manager.ensureDBExecutable());
    const Lists now = lists();
    EXPECT_EQ(now.favorites.size(), Count);
    EXPECT_EQ(now.mine.size(), Count);
    EXPECT_EQ(library::Database(path).integer("SELECT count(*) FROM songinfo WHERE folderid = 2100000"),
              Count);
}

} // namespace
