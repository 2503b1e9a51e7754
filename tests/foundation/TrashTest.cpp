/*
 * Checks that discardUserFile moves a file into the right trash together with a note from which it
 * can be restored. The fixture points XDG_DATA_HOME at a temporary folder, so the home trash lies
 * in there; write makes a file, entries lists a place, and putBack restores everything from the
 * notes. A second fixture mounts a disk in the same folder to test the trash at the top of that
 * disk, and the cases in which it must not be used.
 */
#include "foundation/files/Trash.h"
#include "support/Disk.h"
#include "support/FullDisk.h"
#include "support/TaggedSong.h"

#include <QDirIterator>
#include <QUrl>
#include <gtest/gtest.h>
#include <sys/fsuid.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class Trash : public testing::Test {
protected:
    // former_ has already read the old value, since members are initialised before this body.
    Trash() { qputenv("XDG_DATA_HOME", QFile::encodeName(folder.filePath("home"))); }
    ~Trash() override { qputenv("XDG_DATA_HOME", former_); }

    // The file contains its own name, so its size later hints at which file it is.
    QString write(const QString &name) const {
        const QString path = folder.filePath(name);
        writeFile(path, name.toUtf8());
        return path;
    }
    QStringList entries(const QString &place) const {
        return QDir(folder.filePath(place)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }
    // As a desktop does with all that is in that trash: by the notes alone.
    void putBack(const QString &trash, const QString &top = {}) const {
        for (const QString &name : entries(trash + "/info")) {
            QFile note(folder.filePath(trash + "/info/" + name));
            // A failed ASSERT leaves only this helper; the calling test goes on.
            ASSERT_TRUE(note.open(QIODevice::ReadOnly));
            const auto lines = note.readAll().split('\n');
            ASSERT_EQ(lines.value(0), "[Trash Info]");
            ASSERT_TRUE(lines.value(1).startsWith("Path=") && lines.value(2).startsWith("DeletionDate=20"));
            const QString origin = QUrl::fromPercentEncoding(lines[1].mid(5));
            // chopped(10) takes off ".trashinfo". absoluteFilePath leaves an absolute origin as it
            // is, as in the home trash, and puts a relative one below top, as on a disk.
            EXPECT_TRUE(QFile::rename(folder.filePath(trash + "/files/" + name.chopped(10)),
                                      QDir(folder.filePath(top)).absoluteFilePath(origin)));
            note.remove();
        }
    }

    const QTemporaryDir folder;

private:
    const QByteArray former_ = qgetenv("XDG_DATA_HOME");
};

TEST_F(Trash, GivesEverythingBack) {
    // The names hold a percent sign, a hash and a line break, which the one-line Path has to
    // encode, and two are alike. The last takes 84 × 3 + 2 = 254 bytes, so with ".trashinfo" added
    // it would exceed the usual limit of 255, and the trash has to use a shorter one.
    const QStringList paths{write("One/100% #1\n=.mp3"), write("Two/100% #1\n=.mp3"), write("One/:.mp3"),
                            write(QString(84, QChar(0x6b4c)) + ".m")}; // as long as a name can be
    // A link to the folder that holds the trash itself: the link has to go, not what it points to.
    QFile::link(folder.filePath("home"), folder.filePath("link"));
    for (const QString &path : paths + QStringList(folder.filePath("link")))
        EXPECT_TRUE(discardUserFile(path) && !QFileInfo(path).isSymLink() && !QFile::exists(path));
    // What is already gone cannot be discarded again.
    EXPECT_FALSE(discardUserFile(paths[0]));
    EXPECT_EQ(entries("home/Trash/info").size(), 5);
    putBack("home/Trash");
    for (const QString &path : paths)
        EXPECT_EQ(readFile(path.toStdString()).size(), path.mid(folder.path().size() + 1).toUtf8().size());
    EXPECT_TRUE(entries("home/Trash/files").isEmpty());
}

TEST_F(Trash, TakesMoreOfOneName) {
    EXPECT_TRUE(discardUserFile(write("One/a.mp3")));
    // The file stays in the trash without its note, so a free note name alone does not mean that
    // the file name is free.
    ASSERT_TRUE(QFile::remove(folder.filePath("home/Trash/info/a.mp3.trashinfo"))); // by another program
    EXPECT_TRUE(discardUserFile(write("Two/a.mp3")) && discardUserFile(write("Three/a.mp3")));
    EXPECT_EQ(entries("home/Trash/files"), QStringList({"2-a.mp3", "3-a.mp3", "a.mp3"}));
    // Nine bytes are the text "One/a.mp3".
    EXPECT_EQ(readFile(folder.filePath("home/Trash/files/a.mp3").toStdString()).size(), 9);
}

TEST_F(Trash, MayBeALink) {
    QDir().mkpath(folder.filePath("home"));
    QDir().mkpath(folder.filePath("elsewhere"));
    QFile::link(folder.filePath("elsewhere"), folder.filePath("home/Trash"));
    EXPECT_TRUE(discardUserFile(write("a.mp3")));
    EXPECT_EQ(entries("elsewhere/files").size(), 1);
}

class TrashOfADisk : public Trash {
protected:
    // Skipping works from SetUp, where it also keeps the test body from running.
    void SetUp() override {
        QDir().mkpath(folder.filePath("disk"));
        if (!disk.putIn(folder.filePath("disk")))
            GTEST_SKIP() << "Nothing may be mounted here";
    }

    // As a member of the derived class it is destroyed before the folder it is mounted in.
    Disk disk;
    const QString own = "disk/.Trash-" + QString::number(getuid());
};

TEST_F(TrashOfADisk, GivesEverythingBackWhereverTheDiskIsMounted) {
    EXPECT_TRUE(discardUserFile(write("disk/Album/a.mp3")));
    QDir().mkpath(folder.filePath("another"));
    ASSERT_TRUE(disk.putIn(folder.filePath("another")));
    // mid(4) cuts "disk" off, leaving the trash below the new mount point. The notes must be
    // relative to the top of the disk, or they would still name the old place.
    putBack("another" + own.mid(4), "another");
    EXPECT_EQ(entries("another/Album"), QStringList("a.mp3"));
    EXPECT_TRUE(entries("home/Trash/info").isEmpty());
}

TEST_F(TrashOfADisk, TakesNothingThatItCouldNotGiveBack) {
    const QString song = write("disk/a.mp3");
    {
        // While the disk is full no note can be written. The song is then deleted outright, and
        // neither trash may keep a half-made entry.
        const FullDisk full;
        EXPECT_TRUE(discardUserFile(song));
    }
    EXPECT_FALSE(QFile::exists(song));
    for (const QString &part : {own + "/files", own + "/info", QStringLiteral("home/Trash/info")})
        EXPECT_TRUE(entries(part).isEmpty()) << part.toStdString();
}

TEST_F(TrashOfADisk, IsTheUsersOwn) {
    if (getuid() != 0)
        GTEST_SKIP() << "Only root can act another user";
    QDir().mkpath(folder.filePath(own));
    // A trash that belongs to another user is passed over, yet the song is still removed.
    ASSERT_EQ(chown(QFile::encodeName(folder.filePath(own)).constData(), 1234, 1234), 0);
    EXPECT_TRUE(discardUserFile(write("disk/a.mp3")));
    EXPECT_TRUE(entries(own + "/files").isEmpty());

    // One that all share gets a folder for each, and only where nobody can take it from him.
    const QString shared = folder.filePath("disk/.Trash");
    QDir().mkpath(shared);
    EXPECT_TRUE(discardUserFile(write("disk/a.mp3")));
    EXPECT_TRUE(entries("disk/.Trash").isEmpty());
    // The sticky bit stops users from removing each other's entries. Without it the shared folder
    // stayed unused; with it, root gets the subfolder 0.
    ASSERT_EQ(chmod(QFile::encodeName(shared).constData(), 01777), 0);
    EXPECT_TRUE(discardUserFile(write("disk/a.mp3")));
    EXPECT_EQ(entries("disk/.Trash/0/files").size(), 1);
}

// As on disks that know no owners: there the user's own trash belongs to the one who has put the disk in.
TEST_F(TrashOfADisk, TakesSongsWhereAllFilesBelongToSomebodyElse) {
    if (getuid() != 0)
        GTEST_SKIP() << "Only root can act another user";
    const QString song = write("disk/a.mp3");
    for (const QString &open : {folder.path(), folder.filePath("disk")})
        ASSERT_EQ(chmod(QFile::encodeName(open).constData(), 0777), 0);
    const QByteArray above = QFile::encodeName(QDir::tempPath()); // which may be its owner's alone
    struct stat status = {};
    ASSERT_EQ(stat(above.constData(), &status), 0);
    ASSERT_EQ(chmod(above.constData(), status.st_mode | S_IXGRP | S_IXOTH), 0);
    // Changes only the user for file access: getuid still gives 0, so the trash keeps its name
    // ending in 0 while new files belong to 1234. It is set back before the checks, so that the
    // cleanup runs as root.
    setfsuid(1234);
    const bool isGone = discardUserFile(song);
    setfsuid(0);
    EXPECT_TRUE(isGone);
    EXPECT_EQ(entries(own + "/files"), QStringList("a.mp3"));
}

TEST_F(TrashOfADisk, LeavesWhatCannotGo) {
    const QString song = write("disk/a.mp3");
    const QByteArray path = QFile::encodeName(song);
    // Mounting the file onto itself makes it a mount point, which the kernel refuses to rename or
    // delete.
    ASSERT_EQ(mount(path.constData(), path.constData(), nullptr, MS_BIND, nullptr), 0);
    EXPECT_FALSE(discardUserFile(song));
    umount(path.constData());
    EXPECT_TRUE(QFile::exists(song));
    // The note made for the failed attempt must be withdrawn.
    EXPECT_TRUE(entries(own + "/info").isEmpty());
}

} // namespace
