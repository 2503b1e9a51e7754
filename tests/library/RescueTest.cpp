#include "LibraryFixture.h"
#include "library/database/Database.h"
#include "library/database/Schema.h"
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

// Where the disk has lost a page of a file.
std::atomic<ino_t> damagedFile = 0;
std::atomic<off_t> lostPage = 0;

} // namespace

// In place of the system's, for SQLite too.
extern "C" ssize_t pread64(int file, void *bytes, size_t count, off64_t from) {
    struct stat status = {};
    if (damagedFile != 0 && fstat(file, &status) == 0 && status.st_ino == damagedFile &&
        from < lostPage + Page && lostPage < from + static_cast<off_t>(count)) {
        errno = EIO;
        return -1;
    }
    return syscall(SYS_pread64, file, bytes, count, from);
}

namespace {

// A library of all that a user can lose: songs of files, some of them missing, and of the online service, in
// the favourites and in two lists.
class Rescue : public LibraryFixture {
protected:
    struct Lists {
        QStringList favorites, mine, yours;
        qint64 missing = 0; // memberships of songs without their files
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
        EXPECT_TRUE(manager.addMediaItem(songs, permanent(PermanentList::Favorite)));
        for (const char *name : {"Mine", "夜"})
            EXPECT_TRUE(
                manager.addMediaItem(songs.first(Count / 2), manager.addMediaList(QString::fromUtf8(name))));
        EXPECT_TRUE(manager.removeSongsOfMissingFiles(missing, {}));
        EXPECT_TRUE(manager.ensureDBExecutable());
        before = lists();
        QFile whole(path);
        EXPECT_TRUE(whole.open(QIODevice::ReadOnly));
        contents = whole.readAll();
    }
    ~Rescue() override { damagedFile = 0; }

    // It is a single file afterwards.
    Lists lists() {
        const auto of = [this](const char *name) {
            const auto list = manager.userdefinedListByListName(QString::fromUtf8(name));
            return list ? titlesIn(*list) : QStringList();
        };
        Lists now{titlesIn(*permanent(PermanentList::Favorite)), of("Mine"), of("夜")};
        manager.closeIdleConnections();
        if (QFile::exists(path))
            now.missing = library::Database(path)
                              .integer("SELECT count(*) FROM shelved_songinlist JOIN shelved_file"
                                       " ON shelved_file.id = songid JOIN shelved_songinfo AS song"
                                       " ON song.id = songid WHERE title LIKE 'Song %'")
                              .value_or(0);
        return now;
    }

    // As after a start that has met the damage.
    void damage(qsizetype at, bool isOverwritten) {
        damagedFile = 0;
        for (const auto &left : QDir(folder).entryList({"ratb*"}, QDir::Files))
            if (!left.endsWith(".schema"))
                QFile::remove(folder + u'/' + left);
        QByteArray damaged = contents;
        if (isOverwritten)
            std::fill_n(damaged.begin() + at, Page, 'x');
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(damaged) == damaged.size());
        struct stat status = {};
        ASSERT_EQ(fstat(file.handle(), &status), 0);
        if (!isOverwritten) {
            lostPage = at;
            damagedFile = status.st_ino;
        }
        create("/Library/ORVAN/ratb.suspect");
    }
    QStringList setAside() const { return QDir(folder).entryList({"ratb.damaged-*"}, QDir::Files); }

    const QString folder = home.path() + "/Library/ORVAN";
    const QString path = folder + "/ratb";
    QByteArray contents;
    Lists before;
};

TEST_F(Rescue, KeepsEveryListWhicheverPageIsLost) {
    ASSERT_EQ(before.favorites.size(), 266);
    ASSERT_GT(before.missing, 34);
    for (qsizetype at = 0; at < contents.size(); at += Page) {
        SCOPED_TRACE(at / Page + 1);
        damage(at, at / Page % 2 == 0);
        EXPECT_TRUE(manager.ensureDBExecutable());
        EXPECT_TRUE(lists() == before);
        EXPECT_EQ(setAside().size(), 1);
    }
}

TEST_F(Rescue, WaitsForRoomWhileNobodyTouchesTheDamagedFile) {
    damage(20 * Page, true);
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
    damage(0, false);
    damagedFile = 0;
    QFile::remove(path);
    QFile::remove(path + ".suspect");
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
