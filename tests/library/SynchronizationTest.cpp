/*
 * Puts files into a temporary music folder, lets the library look at them, and compares the songs,
 * lists and folders it then knows with what lies on the disk. A test usually writes through at(),
 * calls start() or restart(), or waits with becomes() for a running library, and reads the result
 * back through songs(), paths() or allTitles(). The Changes tests run twice, once with the library
 * open during a change and once with it closed, while DeletedTracks starts each test from an album
 * of which one track has been deleted. Time is moved on by hand through clock where a test depends
 * on delays. The hooks in libraryServices() outlive a test, so whoever sets them has to put them
 * back.
 */
#include "SynchronizedLibrary.h"
#include "foundation/storage/StorageRoots.h"
#include "library/LibraryServices.h"
#include "library/database/ListDbOperator.h"
#include "support/Disk.h"
#include "support/OlderLibrary.h"

#include <gmock/gmock.h>

namespace {

using testing::UnorderedElementsAre;

class Synchronization : public SynchronizedLibrary {
protected:
    // Gives each song the artist Anna, so its lines from songs() read like "One|Anna|0|4". Files
    // written with testSound() carry no names instead: their artist is empty and their title comes
    // from the file name, as in "copy||0|4".
    void song(const QString &name, const QString &title) const {
        writeSong(at(name), {title, "Anna", "First"});
    }
    // Each with its artist, its beginning and its length.
    std::vector<std::string> songs() const {
        // Flattens each song into one string so that a whole library can be compared at once.
        // "Two||1|3" is a song called Two without an artist that begins at second 1 of its file
        // and lasts 3 seconds.
        std::vector<std::string> all;
        for (const auto &item : allSongs())
            all.push_back(QStringLiteral("%1|%2|%3|%4")
                              .arg(item->title(), item->artist())
                              .arg(item->beginPos())
                              .arg(item->duration())
                              .toStdString());
        return all;
    }
};

// Nine songs are expected from many more entries: the text file and the "._" file give none, and a
// song that can be reached in several ways counts once.
TEST_F(Synchronization, FindsEachSongOnce) {
    song("Déjà vu/l'été 100%/chanson_1.mp3", "Chanson d'été");
    song("周杰伦/七里香.MP3", "七里香");
    writeFile(at("没有标签.m4a"), testSound("m4a-he-64.m4a"));
    // An empty or damaged file of a known kind still gets a row, with its file name as title and a
    // length of 0.
    writeFile(at("empty.mp3"), {});
    writeFile(at("damaged.flac"), "this is no sound");
    writeFile(at("notes.txt"), "this neither");
    writeFile(at("._notes.mp3"), "a trace of another system");
    // Leading dots alone don't make a name one to pass over: this song is expected, while
    // "._notes.mp3" above is not.
    song("...And Justice for All/...One.mp3", "One");
    song(".store/7f3a.mp3", "From the store");
    song(".store/whole/1.mp3", "From the whole store");
    QFile::link(at(".store/7f3a.mp3"), at("Two.mp3"));
    QFile::link(at(".store/whole"), at("Album"));
    // These three links lead back to a folder above them: the music folder, the one it lies in,
    // and the root. Following them blindly would find the same songs under ever longer paths, or
    // take in the whole disk.
    QFile::link(Home::documents(), at("周杰伦/round"));
    QFile::link(home.path(), at("up"));
    QFile::link("/", at("c:"));
    // Second ways to a folder and to a file that are already in the library. Neither may add
    // another row.
    QFile::link(at("周杰伦"), at("Again"));
    QFile::link(at("周杰伦/七里香.MP3"), at("again.mp3"));
    // This folder lies outside the music folder and is reached through the link alone, so its song
    // does belong in the library.
    QTemporaryDir disk;
    writeSong(disk.filePath("elsewhere.mp3"), {"Elsewhere"});
    QFile::link(disk.path(), at("Disk"));

    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("Chanson d'été|Anna|0|4", "七里香|Anna|0|4", "没有标签||0|6",
                                              "empty||0|0", "damaged||0|0", "Elsewhere||0|4", "One|Anna|0|4",
                                              "From the store|Anna|0|4", "From the whole store|Anna|0|4"));
    // On the second start the rows are already there. They have to be recognised, not added again.
    restart();
    EXPECT_EQ(songs().size(), 9);
}

// Followed while the program runs, or found at its next start.
class Changes : public Synchronization, public testing::WithParamInterface<bool> {
protected:
    // Makes one change and waits until the library has exactly the expected paths. With the
    // parameter true the library is running meanwhile and has to notice by itself; with false it
    // is closed before the change and opened after it, so it has to find the difference at its
    // start. The change returns whether it succeeded, so that a failed file operation isn't
    // mistaken for a library that noticed nothing.
    void change(const std::function<bool()> &change, const QStringList &expected) {
        if (!GetParam())
            end();
        EXPECT_TRUE(change());
        if (!GetParam())
            start();
        EXPECT_TRUE(becomes(expected)) << expected.join(u' ').toStdString();
    }
    // QFile::rename() doesn't overwrite: it returns false if the new name is taken, and change()
    // then reports it.
    bool rename(const char *from, const char *to) {
        return QFile::rename(at(QString::fromUtf8(from)), at(QString::fromUtf8(to)));
    }
    bool append(const char *name) { // as if more were written of the same song
        QFile file(at(QString::fromUtf8(name)));
        return file.open(QIODevice::Append) && file.write("more") > 0;
    }
    bool hasFolders(int count) {
        return comesTrue([&] { return permanent(PermanentList::UserCreatedFolder)->itemCount == count; });
    }
    // Looks once and doesn't wait. The lists may catch up later than the paths, so the callers
    // wrap this in comesTrue().
    bool isFavorite(const char *title) const {
        return titlesIn(*permanent(PermanentList::Favorite)).contains(QString::fromUtf8(title));
    }
};
INSTANTIATE_TEST_SUITE_P(WhileRunning, Changes, testing::Values(true));
INSTANTIATE_TEST_SUITE_P(WhileClosed, Changes, testing::Values(false));

// Moves and renames songs in several ways and checks that they stay favorites. Three.mp3 has no
// title of its own, so its title follows its file name, from Three to Drei to 3, while One and Two
// keep theirs from their tags.
TEST_P(Changes, LeaveSongsInTheirLists) {
    song("x/1.mp3", "One");
    song("x/2.mp3", "Two");
    writeFile(at("Three.mp3"), testSound());
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));

    change([&] { return rename("x/2.mp3", "x/二.mp3") && rename("Three.mp3", "Drei.mp3"); },
           {"Drei.mp3", "x/1.mp3", "x/二.mp3"});
    EXPECT_TRUE(comesTrue([&] { return isFavorite("Two") && isFavorite("Drei"); }));
    // The folder is renamed just after one of its files has grown, so neither the path nor the
    // size of that song is what it was. The new name has a quote and the SQL wildcards % and _,
    // which would break or widen a query that took the path in unescaped.
    change([&] { return append("x/1.mp3") && rename("x", "It's 100%_"); },
           {"Drei.mp3", "It's 100%_/1.mp3", "It's 100%_/二.mp3"});
    EXPECT_TRUE(comesTrue([&] { return isFavorite("Two") && isFavorite("One"); }));
    // Now the folder sinks one level deeper, into a parent that is new as well. That makes two
    // folders, y and y/x, which are counted below.
    change(
        [&] {
            return QDir().mkpath(at("y")) && rename("It's 100%_", "y/x") && rename("Drei.mp3", "y/3.mp3");
        },
        {"y/3.mp3", "y/x/1.mp3", "y/x/二.mp3"});
    EXPECT_TRUE(comesTrue([&] { return isFavorite("Two") && isFavorite("3"); }));
    EXPECT_TRUE(hasFolders(2));
    change([&] { return QFile::remove(at("y/3.mp3")); }, {"y/x/1.mp3", "y/x/二.mp3"});
    change([&] { return QDir(at("y")).removeRecursively(); }, {});
    EXPECT_TRUE(hasFolders(0));
}

// A file that is still being written must not enter the library half finished. It arrives in five
// pieces, as each is a fifth of the size plus one byte: for 1000 bytes, four of 201 and one of
// 196.
TEST_F(Synchronization, WaitsUntilAFileIsWhole) {
    start();
    QFile copy(at("copy.mp3"));
    const auto sound = testSound();
    // Unbuffered, so that each piece reaches the disk at once and not only when the file is
    // closed.
    ASSERT_TRUE(copy.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    for (qsizetype written = 0; written < sound.size(); written += sound.size() / 5 + 1) {
        copy.write(sound.mid(written, sound.size() / 5 + 1));
        // A pause of 900 ms after a piece is still too short to count as the end of the writing,
        // so the library has to be empty after each of the five.
        clock.advance(std::chrono::milliseconds(900));
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_TRUE(allTitles().isEmpty());
    }
    copy.close();
    EXPECT_TRUE(becomes({"copy.mp3"}));
    EXPECT_THAT(songs(), UnorderedElementsAre("copy||0|4"));
}

// The folder is removed and made again under the same name before the library gets a chance to
// look. A watch kept on the removed folder would tell nothing of the new one, which is why a
// second song is added once the first has been found.
TEST_F(Synchronization, FollowsAFolderThatTookThePlaceOfAnother) {
    song("x/a.mp3", "Old");
    start();
    ASSERT_TRUE(QDir(at("x")).removeRecursively());
    song("x/b.mp3", "New");
    EXPECT_TRUE(becomes({"x/b.mp3"}));
    song("x/c.mp3", "Newer");
    EXPECT_TRUE(becomes({"x/b.mp3", "x/c.mp3"}));
}

// Here the earlier folder lives on under another name, so both have to be watched from now on.
// Songs added to each must appear under its present path: d.mp3 in Old, not in Album.
TEST_F(Synchronization, FollowsAFolderThatTookThePlaceOfAMovedOne) {
    song("Album/a.mp3", "Old");
    start();
    ASSERT_TRUE(QDir().rename(at("Album"), at("Old")));
    song("Album/b.mp3", "New");
    EXPECT_TRUE(becomes({"Album/b.mp3", "Old/a.mp3"}));
    song("Album/c.mp3", "Newer");
    song("Old/d.mp3", "Older");
    EXPECT_TRUE(becomes({"Album/b.mp3", "Album/c.mp3", "Old/a.mp3", "Old/d.mp3"}));
}

// All nine files have the same sound and no tags, so nothing but their paths tells them apart, and
// still none may be taken for another. They are listed in the order in which paths() returns them.
TEST_F(Synchronization, GivesEachFileARowOfItsOwn) {
    const QStringList files = {
        "Download/01_Gamma.mp3",    "Download/20230514_183012.mp3", "Download/20230514_Lecture.mp3",
        "Download/471100_Song.mp3", "Download/471100_Twin.mp3",     "Download/5550123_20230514.mp3",
        "Downloads/A/01_Alpha.mp3", "Downloads/B/01_Beta.mp3",      "Downloads/B/20150202_Live.mp3"};
    for (const auto &file : files)
        writeFile(at(file), testSound());
    // The first round fills the library, the second meets the rows of the first. Both must give
    // the same paths and numbers.
    for (int round = 0; round < 2; ++round) {
        restart();
        EXPECT_EQ(paths(), files);
        // A number at the start of a file name isn't always an id: 471100 is taken for both files
        // that have it, while 20230514, 20150202, 5550123 and 01 give none.
        for (const auto &item : allSongs())
            EXPECT_EQ(item->persistentID().value_or(0), item->contentOfURL().contains("471100") ? 471100 : 0);
    }
}

TEST_F(Synchronization, TakesSongsThatArriveWhileAnotherProgramHoldsTheDatabase) {
    start();
    {
        // A second connection to the library's own database file keeps a write transaction open
        // until the end of this block, so what the library finds meanwhile can't be stored.
        library::Database other(dataFolderPath() + "/ratb");
        const library::Transaction writing(other);
        const auto &library = ListManager::sharedListManager();
        // Counted before the song arrives, so that the wait below ends with a new failure and not
        // with an earlier one.
        const int failures = library.failures();
        song("new.mp3", "New");
        const auto hasFailed = [&] { // it goes on trying
            clock.advance(std::chrono::seconds(1));
            return library.failures() > failures;
        };
        EXPECT_TRUE(RunLoop::runUntil(hasFailed));
        EXPECT_TRUE(paths().isEmpty());
    }
    EXPECT_TRUE(becomes({"new.mp3"}));
}

// Switches the music folder back and forth and checks that favorites come back with the same ids.
// Musical begins with the name Music and also has a c.mp3, so neither a comparison of path
// beginnings nor one of relative paths is enough to tell the two folders apart.
TEST_P(Changes, LoseNothingWhenAnotherFolderIsNamed) {
    const QTemporaryDir disk;
    for (const QString name : {"Music/X/a", "Music/Y/b", "Music/c", "Musical/c"})
        writeSong(disk.filePath(name + ".mp3"), {name});
    // Makes this file differ from Music/c.mp3 in more than its title, because it has to count as
    // another song: the heart of Music/c must not pass to it.
    QFile another(disk.filePath("Musical/c.mp3"));
    ASSERT_TRUE(another.open(QIODevice::Append) && another.write(testSound()) > 0);
    another.close();
    // Names the music folder either through the running library, which answers later through a
    // callback, or directly while it is closed. The callback writes to the local isLinked, so the
    // wait for the answer has to end before this returns.
    const auto name = [&](const char *folder) {
        std::optional<bool> isLinked;
        if (GetParam()) {
            start().linkDocuments(disk.filePath(folder), {Unowned, [&](bool answer) { isLinked = answer; }});
            EXPECT_TRUE(RunLoop::runUntil([&] { return isLinked.has_value(); }));
        } else {
            end();
            isLinked = Home::linkDocuments(disk.filePath(folder));
        }
        EXPECT_TRUE(*isLinked);
        start();
    };
    // Maps titles to ids. Comparing the whole map shows that the same rows are back in the list,
    // not new ones with equal titles.
    const auto favorites = [&] {
        QMap<QString, int> ids;
        for (const auto &item :
             manager.listDataOfMediaList(*permanent(PermanentList::Favorite))->mediaCollection())
            ids.insert(item->title(), item->songId());
        return ids;
    };
    name("Music");
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    const auto before = favorites();
    ASSERT_EQ(before.size(), 3);

    // The new folder lies inside the old one, so the same file is now called b.mp3 instead of
    // Y/b.mp3. The two songs outside it leave the list for now, but their hearts are needed again
    // below.
    name("Music/Y");
    EXPECT_EQ(paths(), QStringList("b.mp3"));
    EXPECT_EQ(favorites().keys(), QStringList("Music/Y/b"));
    name("Musical"); // it has a file of the same name
    EXPECT_EQ(allTitles(), QStringList("Musical/c"));
    EXPECT_TRUE(favorites().isEmpty());
    name("Music");
    EXPECT_EQ(paths(), QStringList({"X/a.mp3", "Y/b.mp3", "c.mp3"}));
    EXPECT_EQ(favorites(), before);

    // Closed in both runs, since the folder is moved behind the library's back and only then named
    // at its new place.
    end();
    ASSERT_TRUE(QDir().rename(disk.filePath("Music"), disk.filePath("Moved")));
    name("Moved");
    EXPECT_EQ(favorites(), before);

    writeSong(at("d.mp3"), {"New"});
    EXPECT_TRUE(becomes({"X/a.mp3", "Y/b.mp3", "c.mp3", "d.mp3"})) << "it is watched";
}

// Renaming the link's target leaves a link that leads nowhere, as when a disk is unplugged. The
// song behind it has to stay, while b.mp3, removed from a folder that can be read, really is gone.
TEST_F(Synchronization, ForgetsNoSongOfADiskThatIsNotThere) {
    QTemporaryDir disk;
    writeSong(disk.filePath("music/a.mp3"), {"There"});
    song("b.mp3", "Here");
    ASSERT_TRUE(QFile::link(disk.filePath("music"), at("disk")));
    start();
    ASSERT_EQ(allTitles().size(), 2);
    ASSERT_TRUE(QDir().rename(disk.filePath("music"), disk.filePath("away")));
    restart();
    EXPECT_EQ(allTitles().size(), 2);
    QFile::remove(at("b.mp3"));
    restart();
    EXPECT_EQ(allTitles(), QStringList("There"));
}

// The mount point exists as an empty folder when the library starts, so what it first saw there is
// not the folder that later holds the songs. Where mounting isn't allowed, the test ends as
// skipped.
TEST_F(Synchronization, FindsTheSongsOfADiskThatIsMountedLater) {
    Disk disk;
    QDir().mkpath(at("disk"));
    song("here.mp3", "Here");
    start();
    if (!disk.putIn(at("disk")))
        GTEST_SKIP() << "Nothing may be mounted here";
    song("disk/album/there.mp3", "There");
    song("disk/too.mp3", "There too");
    EXPECT_TRUE(becomes({"disk/album/there.mp3", "disk/too.mp3", "here.mp3"}));
}

// The song is deleted while its disk is away: its row goes, but the file can't be reached and
// survives. Once the disk is back the file is there again, and so must be the song.
TEST_F(Synchronization, FindsWhatADeletionHasMissedOnADiskThatWasAwayForAMoment) {
    Disk disk;
    QDir().mkpath(at("disk"));
    if (!disk.putIn(at("disk")))
        GTEST_SKIP() << "Nothing may be mounted here";
    song("disk/a.mp3", "A");
    start();
    disk.takeAway();
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath(QStringList("/Documents/disk/a.mp3")));
    EXPECT_EQ(paths(), QStringList());
    ASSERT_TRUE(disk.putIn(at("disk")));
    EXPECT_TRUE(becomes({"disk/a.mp3"}));
    song("disk/b.mp3", "B");
    EXPECT_TRUE(becomes({"disk/a.mp3", "disk/b.mp3"})) << "it is watched";
}

TEST_F(Synchronization, FindsTheWholeMusicFolderAgainWhenItsDiskIsBack) {
    Disk disk;
    QDir().mkpath(home.path("stick"));
    if (!disk.putIn(home.path("stick")))
        GTEST_SKIP() << "Nothing may be mounted here";
    writeSong(home.path("stick/Music/Album/a.mp3"), {"A"});
    // The music folder itself lies on the disk, so with the disk the whole library goes and not
    // just a folder within it.
    ASSERT_TRUE(Home::linkDocuments(home.path("stick/Music")));
    start();
    disk.takeAway();
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath(QStringList("/Documents/Album/a.mp3")));
    for (int seconds = 0; seconds < 5; ++seconds) // it has seen the disk go
        EXPECT_TRUE(becomes({}));
    ASSERT_TRUE(disk.putIn(home.path("stick")));
    EXPECT_TRUE(becomes({"Album/a.mp3"}));
}

// Songs on a disk that was taken away have to stay, even when something new is written into the
// bare folder where it was mounted, while deletions elsewhere still count.
TEST_P(Changes, ForgetNoSongOfADiskThatIsTakenAway) {
    Disk disk;
    QDir().mkpath(at("disk"));
    if (!disk.putIn(at("disk")))
        GTEST_SKIP() << "Nothing may be mounted here";
    // Returns true so that it can end a change, whose result is checked.
    const auto write = [&](const QStringList &names) {
        for (const auto &name : names)
            song(name, name);
        return true;
    };
    write({"a.mp3", "disk/1.mp3", "disk/album/2.mp3"});
    start();
    write({"b.mp3"}); // the library looks because of this one, before it notices that the disk has gone
    clock.advance(std::chrono::milliseconds(500));
    change(
        [&] {
            // From here on disk/ is the bare folder beneath the mount. It can be read and holds a
            // file, yet the two songs of the disk aren't in it and must not be taken for deleted.
            disk.takeAway();
            return write({"disk/new.mp3"});
        },
        {"a.mp3", "b.mp3", "disk/1.mp3", "disk/album/2.mp3", "disk/new.mp3"});
    change([&] { return QFile::remove(at("a.mp3")); },
           {"b.mp3", "disk/1.mp3", "disk/album/2.mp3", "disk/new.mp3"});
    // The mounted disk covers the bare folder, so new.mp3 can't be seen and leaves the list. It
    // turns up again when the disk is next taken away.
    change([&] { return disk.putIn(at("disk")); }, {"b.mp3", "disk/1.mp3", "disk/album/2.mp3"});
    change([&] { return QFile::remove(at("disk/1.mp3")); }, {"b.mp3", "disk/album/2.mp3"});

    // All its songs were copied to where it stood: it isn't missing any more.
    change(
        [&] {
            // Since disk/1.mp3 was removed above, album/2.mp3 is the one song left on the disk.
            // Writing that path is therefore enough to replace all of it, and deleting it
            // afterwards counts as a real deletion.
            disk.takeAway();
            return write({"disk/album/2.mp3", "c.mp3"});
        },
        {"b.mp3", "c.mp3", "disk/album/2.mp3", "disk/new.mp3"});
    change([&] { return QFile::remove(at("disk/album/2.mp3")); }, {"b.mp3", "c.mp3", "disk/new.mp3"});
}

// Between the two starts the title, the artist and the file name change, and only the sound stays.
// The song has to keep its id, and the hooks have to be told the old and the new form so that
// lyric and picture can follow.
TEST_F(Synchronization, KeepsLyricAndPictureOfASongThatIsTaggedAnew) {
    writeSong(at("a.mp3"), {"Befor", "Ana", "First", "its sound"});
    start();
    const auto before = manager.mediaItemsWithFilePath("/Documents/a.mp3");
    QStringList told, pictures;
    // Set after the first start, so what they record comes from the second one.
    libraryServices().keepPicture = [&](const QString &old, const QString &now, bool) {
        pictures = {old, now};
    };
    libraryServices().keepLyric = [&](const MediaItem &old, const MediaItem &now, bool) {
        told = {old.title(), now.title()};
    };
    end();
    QFile::remove(at("a.mp3"));
    writeSong(at("b.mp3"), {"Before", "Anna", "First", "its sound"});
    start();
    const auto after = manager.mediaItemsWithFilePath("/Documents/b.mp3");
    ASSERT_TRUE(after);
    EXPECT_EQ(after->songId(), before->songId());
    EXPECT_EQ(pictures, QStringList({before->identifier(), after->identifier()}));
    EXPECT_EQ(told, QStringList({"Befor", "Before"}));
    // The hooks refer to local variables of this test, so they must not remain for the tests that
    // follow.
    libraryServices() = {};
}

// Its tables as they were before songs were known by their sound.
TEST_P(Changes, KeepTheListsOfAnOlderVersion) {
    // Takes the database back to an older form. The library has to be closed and its idle
    // connections gone first, as the tables are dropped through a connection of its own.
    const auto makeOld = [&] {
        end();
        manager.closeIdleConnections();
        ListDbOperator(home.path() + "/Library/ORVAN/ratb")
            .execute("DROP TABLE song_sound; DROP TABLE shelved_lately; DROP VIEW loan; DROP TABLE heir; "
                     "DROP TABLE stand_in; PRAGMA application_id = 0");
    };
    const auto hasAllFavorites = [&] { return permanent(PermanentList::Favorite)->itemCount == 3; };
    const QTemporaryDir music;
    for (const QString name : {"a", "b"})
        writeSong(music.filePath("Music/" + name + ".mp3"), {name, "Anna"});
    writeFile(music.filePath("Music/c.mp3"), testSound());
    ASSERT_TRUE(Home::linkDocuments(music.filePath("Music")));
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    makeOld();
    // In one run the old database is opened while the files are still in place, so it can learn
    // about them before they move. In the other they have already moved at its first start, and
    // the songs have to be found again without that.
    if (GetParam())
        start();
    ASSERT_TRUE(QDir(music.path()).mkdir("Music/x") && rename("a.mp3", "x/1.mp3") &&
                rename("c.mp3", "3.mp3"));
    start();
    EXPECT_TRUE(becomes({"3.mp3", "b.mp3", "x/1.mp3"}));
    EXPECT_TRUE(comesTrue(hasAllFavorites));

    // The copy was named long ago, and its lists were empty.
    makeOld();
    for (const QString name : {"3.mp3", "b.mp3", "x/1.mp3"}) {
        // QFile::copy() makes no folders, so Copy/x has to exist before the copy.
        QDir().mkpath(music.filePath("Copy/x"));
        ASSERT_TRUE(QFile::copy(music.filePath("Music/" + name), music.filePath("Copy/" + name)));
    }
    ASSERT_TRUE(Home::linkDocuments(music.filePath("Copy")));
    start();
    EXPECT_TRUE(becomes({"3.mp3", "b.mp3", "x/1.mp3"}));
    EXPECT_TRUE(comesTrue(hasAllFavorites));
}

// A tagged song, one divided by a sheet and a link that leads nowhere: after the first start none
// of them may be read or announced again. The count begins after that start, and a single new song
// then gives exactly one notice.
TEST_F(Synchronization, ReadsNothingTwice) {
    song("a.mp3", "Known");
    writeFile(at("album.mp3"), testSound());
    writeFile(at("album.cue"), "FILE x.mp3 MP3\nTITLE Part\nINDEX 1 0:0:0\nINDEX 2 0:2:0");
    ASSERT_TRUE(QFile::link(at("nowhere.mp3"), at("lost.mp3")));
    start();
    int announced = 0;
    const auto observation = Notices::KNotificationListNotify.observe([&] { ++announced; });
    end();
    EXPECT_EQ(start().progress().toRead, 0);
    EXPECT_EQ(announced, 0);

    song("b.mp3", "New");
    restart();
    EXPECT_EQ(announced, 1);
}

TEST_F(Synchronization, ListensOnceWhereTheDiskTellsNoTimeOfChange) {
    song("a.mp3", "Known");
    // The time of change is made up and the same in both runs. The first pass has to read the file
    // once, and the second has to be content with that.
    const library::SongFiles files{
        {"/Documents/a.mp3", {.size = QFileInfo(at("a.mp3")).size(), .modified = 1'000'000'000'000}}};
    for (const int toRead : {1, 0}) {
        library::FilePass pass(manager, files, {}, [&] { return files; });
        library::PassProgress progress;
        pass.run(false, progress, false);
        EXPECT_EQ(progress.toRead, toRead);
        EXPECT_TRUE(pass.filesNeverHeard().isEmpty());
    }
}

// Times in a sheet are minutes, seconds and frames. The file lasts 4 seconds, so a track from
// 00:00:00 and one from 00:01:00 give 0|1 and 1|3, the last reaching to the end of the file. None
// of the sheets names the file beside it correctly; they are matched by their own names.
TEST_F(Synchronization, TakesTheSongsOfCueSheets) {
    const auto sheet = QStringLiteral("PERFORMER \"周杰伦\"\nFILE \"CDImage.mp3\" MP3\n"
                                      "TRACK 01 AUDIO\nTITLE \"七里香\"\nINDEX 01 00:00:00\n"
                                      "TRACK 02 AUDIO\nTITLE \"晴天\"\nINDEX 01 00:01:00\n");
    // The same title as above but not in UTF-8, so the encoding of a sheet has to be found from
    // its bytes.
    const QByteArray gb18030 = "\xc6\xdf\xc0\xef\xcf\xe3";
    for (const char *name : {"专辑", "old", "other"})
        writeFile(at(QString::fromUtf8(name) + ".mp3"), testSound());
    writeFile(at("专辑.cue"), sheet.toUtf8());
    writeFile(at("old.CUE"), "FILE a.mp3 MP3\nTITLE \"" + gb18030 + "\"\nINDEX 1 0:0:0");
    writeFile(at("other.cue"), "FILE a.wav WAVE\nTITLE Lost\nINDEX 1 0:0:0");
    start();
    EXPECT_THAT(songs(),
                UnorderedElementsAre("七里香|周杰伦|0|1", "晴天|周杰伦|1|3", "七里香||0|4", "Lost||0|4"));

    QFile edited(at("专辑.cue"));
    // Cuts the sheet off before its second track, so the first one now reaches to the end: 0|4
    // instead of 0|1. The time is set 5 seconds ahead because a change right after the first
    // reading might otherwise show no later time.
    ASSERT_TRUE(edited.open(QIODevice::ReadWrite) && edited.resize(sheet.toUtf8().indexOf("TRACK 02")));
    edited.setFileTime(QDateTime::currentDateTime().addSecs(5), QFileDevice::FileModificationTime);
    edited.close();
    QFile::remove(at("old.CUE"));
    restart();
    EXPECT_THAT(songs(), UnorderedElementsAre("七里香|周杰伦|0|4", "old||0|4", "Lost||0|4"));
}

// The sheet is written first.
TEST_F(Synchronization, DividesTheFileThatASheetMeansWhateverItIsCalledByNow) {
    const QByteArray tracks = "TITLE One\nINDEX 1 0:0:0\nTITLE Two\nINDEX 1 0:1:0\n";
    writeFile(at("CDImage.flac"), testSound("flac-24bit.flac"));
    writeFile(at("CDImage.cue"), "FILE CDImage.wav WAVE\n" + tracks);
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("One||0|1", "Two||1|2"));

    // While it is there, it is meant.
    writeFile(at("CDImage.wav"), testSound("music-48000-stereo.wav"));
    restart();
    EXPECT_THAT(songs(), UnorderedElementsAre("CDImage||0|3", "One||0|1", "Two||1|3"));
    QFile::remove(at("CDImage.wav"));
    restart();
    EXPECT_THAT(songs(), UnorderedElementsAre("One||0|1", "Two||1|2"));
}

// The heart of the undivided file passes to both tracks. It is then taken from One, and that has
// to be remembered while the sheet is away: the whole file still has a heart because of Two, but
// when the sheet is back only Two has one.
TEST_F(Synchronization, PutsTheTracksOfALongSongIntoItsLists) {
    song("a.mp3", "Other");
    writeFile(at("CDImage.flac"), testSound("flac-24bit.flac"));
    start();
    const auto favorites = permanent(PermanentList::Favorite);
    ASSERT_TRUE(manager.addMediaItem({manager.mediaItemsWithFilePath("/Documents/CDImage.flac")}, favorites));
    writeFile(at("CDImage.cue"),
              "FILE CDImage.wav WAVE\nTITLE One\nINDEX 1 0:0:0\nTITLE Two\nINDEX 1 0:1:0\n");
    restart();
    EXPECT_THAT(titlesIn(*favorites), UnorderedElementsAre("One", "Two"));
    const auto first = manager.mediaItemsWithFilePath("/Documents/CDImage.flac");
    ASSERT_TRUE(manager.removeMediaItem(first, favorites));
    QFile::rename(at("CDImage.cue"), at("CDImage.txt"));
    restart();
    EXPECT_EQ(titlesIn(*favorites), QStringList("CDImage"));
    QFile::rename(at("CDImage.txt"), at("CDImage.cue"));
    restart();
    EXPECT_EQ(titlesIn(*favorites), QStringList("Two"));
}

// The file lasts 4 seconds. Of the first sheet's five tracks three begin within it; of the
// second's four only One and Two do, as Four and Five begin at 9 and 10 minutes. The file then
// counts as one song again and has to keep the heart its first track was given.
TEST_F(Synchronization, KeepsTheListsOfASongThatWasTakenForAnAlbum) {
    const QByteArray last = "TITLE Four\nINDEX 1 9:0:0\nTITLE Five\nINDEX 1 10:0:0\n";
    const QByteArray first = "FILE a.wav WAVE\nTITLE One\nINDEX 1 0:0:0\nTITLE Two\nINDEX 1 0:1:0\n";
    writeFile(at("Album.mp3"), testSound());
    writeFile(at("Album.cue"), first + "TITLE Three\nINDEX 1 0:2:0\n" + last);
    start();
    const auto favorites = permanent(PermanentList::Favorite);
    ASSERT_TRUE(manager.addMediaItem({manager.mediaItemsWithFilePath("/Documents/Album.mp3")}, favorites));
    writeFile(at("Album.cue"), first + last);
    restart();
    EXPECT_EQ(titlesIn(*favorites), QStringList("Album"));
}

// A long song with a heart is divided by a sheet, and one of its tracks is deleted.
class DeletedTracks : public Synchronization {
protected:
    // Leaves "Three Two*" in Music: One is deleted, Three has lost its heart. The sheets are
    // written after the heart was given, so that all three tracks inherit it. Stick has the same
    // file and sheet but has not been visited yet. Googletest's ASSERT macros can't be used in a
    // constructor, hence EXPECT.
    DeletedTracks() {
        for (const char *folder : {"/Music", "/Stick"})
            writeFile(home.path() + folder + "/CDImage.flac", longSong("CDImage"));
        name("Music");
        EXPECT_TRUE(manager.addMediaItem(allSongs(), favorites()));
        for (const char *folder : {"/Music", "/Stick"})
            writeFile(home.path() + folder + "/CDImage.cue", Sheet);
        restart();
        EXPECT_EQ(library(), "One* Three* Two*");
        EXPECT_TRUE(manager.removeMediaItem(track("Three"), favorites()));
        remove("One");
    }
    // Overwrites the count of samples and the digest in the header in place; the 5 bytes from 21
    // end where the digest begins, at 26. The digest is made from the given name, so "CDImage"
    // yields equal sounds wherever it is used and "Live" another. The name may have at most 16
    // bytes, because leftJustified() doesn't cut a longer one and the file would grow.
    static QByteArray longSong(const QByteArray &sound) { // of 4 seconds
        constexpr int Samples = 21;
        constexpr int Digest = 26;
        QByteArray file = testSound("flac-mono.flac");
        // The size is passed because the bytes include a zero, which would otherwise end the
        // string.
        file.replace(Samples, 5, QByteArray("\xf0\x00\x02\xb1\x10", 5));
        return file.replace(Digest, 16, sound.leftJustified(16, 'x'));
    }
    void name(const QString &folder) {
        end();
        EXPECT_TRUE(Home::linkDocuments(home.path() + u'/' + folder));
        start();
    }
    MediaItemPtr track(const QString &title) const {
        for (const auto &song : allSongs())
            if (song->title() == title)
                return song;
        return nullptr;
    }
    // Deleting one track leaves the file for the others. It goes with its last track, as
    // AreBackWithTheirWholeFile shows.
    void remove(const QString &title) {
        EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath({track(title)}));
    }
    // The file or its sheet is saved again, some time later.
    void save(const QString &name) {
        QFile file(at(name));
        // Each save lies 5 seconds further ahead than the one before, 5, 10, 15 and so on, so
        // several within one moment still count as separate changes.
        EXPECT_TRUE(file.open(QIODevice::ReadWrite) &&
                    file.setFileTime(QDateTime::currentDateTime().addSecs(++saved_ * 5),
                                     QFileDevice::FileModificationTime));
        file.close();
        restart();
    }
    // Closes the library, turns its database into an older one, applies the given SQL to it and
    // opens it again.
    void update(const char *changes = "") {
        end();
        manager.closeIdleConnections();
        makeOlder(home.path() + "/Library/ORVAN/ratb", changes);
        start();
    }
    ListPtr favorites() const { return permanent(PermanentList::Favorite); }
    // All songs, those with a heart marked.
    std::string library() const {
        QStringList all = allTitles();
        for (QString &title : all)
            if (titlesIn(*favorites()).contains(title))
                title += u'*';
        return all.join(u' ').toStdString();
    }

    static constexpr char Sheet[] = "FILE CDImage.flac WAVE\nTITLE One\nINDEX 1 0:0:0\n"
                                    "TITLE Two\nINDEX 1 0:1:0\nTITLE Three\nINDEX 1 0:2:0\n";

private:
    int saved_ = 0;
};

// Saving, updating, switching folders and moving must not bring One back. The deletion belongs to
// the file in Music, but the heart belongs to the song: in Stick One is there with its heart,
// while Three has none there either.
TEST_F(DeletedTracks, StayAwayWhileTheirFileStays) {
    const std::string left = "Three Two*";
    EXPECT_EQ(library(), left);
    for (const char *name : {"CDImage.cue", "CDImage.flac", "CDImage.cue"}) {
        save(name);
        EXPECT_EQ(library(), left) << name;
    }
    update();
    EXPECT_EQ(library(), left);
    // The second visit meets what the first has left in the database, so the state must survive
    // going back and forth.
    for (int visit = 0; visit < 2; ++visit) {
        name("Stick");
        EXPECT_EQ(library(), "One* Three Two*") << "it is deleted in the other folder alone";
        name("Music");
        EXPECT_EQ(library(), left);
    }
    ASSERT_TRUE(QDir(at("")).mkdir("New") && QFile::rename(at("CDImage.flac"), at("New/CDImage.flac")) &&
                QFile::rename(at("CDImage.cue"), at("New/CDImage.cue")));
    restart();
    EXPECT_EQ(library(), left);
    save("New/CDImage.cue");
    EXPECT_EQ(library(), left);
    end();
    ASSERT_TRUE(QDir(home.path()).rename("Music", "Moved"));
    name("Moved");
    EXPECT_EQ(library(), left);
}

// A copy counts as a file of its own, so its One is there although the original's stays deleted.
// Saving any of the four files must not mix the two up, and when the original is gone the copy
// keeps its three tracks.
TEST_F(DeletedTracks, AreInACopyOfTheirFile) {
    ASSERT_TRUE(QDir(at("")).mkdir("Copy") && QFile::copy(at("CDImage.flac"), at("Copy/CDImage.flac")) &&
                QFile::copy(at("CDImage.cue"), at("Copy/CDImage.cue")));
    restart();
    for (const char *name : {"CDImage.cue", "Copy/CDImage.cue", "CDImage.flac", "Copy/CDImage.flac"}) {
        EXPECT_EQ(library(), "One Three Three Two* Two*") << name;
        save(name);
    }
    ASSERT_TRUE(QFile::remove(at("CDImage.flac")) && QFile::remove(at("CDImage.cue")));
    restart();
    EXPECT_EQ(library(), "One Three Two*");
}

TEST_F(DeletedTracks, StayAwayThoughAPageOfTheLibraryIsLost) {
    const QString path = home.path() + "/Library/ORVAN/ratb";
    for (const QString table : {"deleted_song", "shelved_songinfo"}) {
        end();
        manager.closeIdleConnections();
        QFile::remove(path + ".copy");
        {
            const library::Database whole(path);
            whole.copyTo(path + ".copy"); // as an hour later
            // In SQLite's dbstat the path '/' is the root page of a table, so this gives the place
            // in the file where the table begins. Overwriting it makes the table unreadable.
            const auto page =
                whole.integer("SELECT pgoffset FROM dbstat WHERE name = ? AND path = '/'", table);
            QFile file(path);
            ASSERT_TRUE(page && file.open(QIODevice::ReadWrite) && file.seek(*page));
            file.write(QByteArray(4096, 'x'));
        }
        // The connection and the file above are closed by now, at the end of their block, so the
        // library opens the damaged database as it lies on the disk.
        start();
        save("CDImage.cue");
        EXPECT_TRUE(comesTrue([] { return !ListManager::sharedListManager().isBeingRescued(); }));
        EXPECT_EQ(library(), "Three Two*") << table.toStdString();
    }
}

// Two albums with equal titles but different sounds. Deleting a track of one must not delete its
// namesake in the other.
TEST_F(DeletedTracks, TakeNobodyAlongForWhomTheyStood) {
    const QByteArray sheet = QByteArray(Sheet).replace("CDImage", "Live");
    writeFile(at("Live.flac"), longSong("Live"));
    writeFile(at("Live.cue"), sheet);
    restart();
    EXPECT_EQ(library(), "One Three Three Two* Two*");
    // Without its sheet Live is one undivided song, so the only Three left to delete is that of
    // CDImage. When the sheet returns, Live has to bring its own Three along.
    QFile::remove(at("Live.cue"));
    restart();
    remove("Three");
    writeFile(at("Live.cue"), sheet);
    restart();
    EXPECT_EQ(library(), "One Three Two* Two*");
}

// The SQL removes the records of deletions and the sounds of songs that have no row. One must stay
// away nevertheless, even after the sheet has changed.
TEST_F(DeletedTracks, StayAwayThoughAnOlderVersionForgotThem) {
    update("DELETE FROM deleted_song; DELETE FROM shelved_file; DELETE FROM shelved_songinfo;"
           "DELETE FROM song_sound WHERE id NOT IN (SELECT id FROM songinfo);");
    EXPECT_EQ(library(), "Three Two*");
    // The last track gets both another title and another beginning, so it can't be recognised by
    // either and must still not open the way for One.
    writeFile(at("CDImage.cue"), QByteArray(Sheet).replace("Three", "Last").replace("0:2:0", "0:2:30"));
    save("CDImage.cue");
    EXPECT_EQ(library(), "Last Two*");
}

// Its encoder knew no length.
TEST_F(DeletedTracks, LeaveTheLastOneThatAnOlderVersionNeverFound) {
    constexpr qsizetype Length = 22;
    writeFile(at("CDImage.flac"), longSong("CDImage").replace(Length, 4, QByteArray(4, '\0')));
    restart();
    remove("One");
    update("DELETE FROM deleted_song; DELETE FROM shelved_file; DELETE FROM shelved_songinfo;"
           "DELETE FROM songinfo WHERE title = 'Three'; UPDATE songinfo SET bitrate = 0;"
           "DELETE FROM song_sound WHERE id NOT IN (SELECT id FROM songinfo);");
    EXPECT_EQ(library(), "Three Two*");
}

// Deleting the last tracks deletes the file too. A file put there again later is whole, with the
// hearts that One and Two had, and the earlier deletions no longer apply. A new deletion then has
// to hold as before.
TEST_F(DeletedTracks, AreBackWithTheirWholeFile) {
    const QString kept = home.path() + "/Stick/CDImage.flac";
    remove("Two");
    remove("Three");
    EXPECT_FALSE(QFile::exists(at("CDImage.flac")));
    restart();
    EXPECT_EQ(library(), "");
    ASSERT_TRUE(QFile::copy(kept, at("CDImage.flac")));
    restart();
    EXPECT_EQ(library(), "One* Three Two*");
    save("CDImage.cue");
    EXPECT_EQ(library(), "One* Three Two*");
    remove("Two");
    save("CDImage.cue");
    EXPECT_EQ(library(), "One* Three");
}

// CD1.cue names two files but divides only the one it shares its name with, so CD2 stays whole. A
// second INDEX 1 without a new title starts another song of the same title. The last pair shows
// that upper and lower case don't matter.
TEST_F(Synchronization, DividesOnlyWhatASheetNamesOfSeveralFiles) {
    writeFile(at("CD1.mp3"), testSound());
    writeFile(at("CD2.mp3"), testSound());
    writeFile(at("CD1.cue"), "FILE CD1.mp3 MP3\nTITLE One\nINDEX 1 0:0:0\nINDEX 1 0:1:0\n"
                             "FILE CD2.mp3 MP3\nTITLE Two\nINDEX 1 0:0:0\nINDEX 1 0:2:0");
    writeFile(at("Album.MP3"), testSound());
    writeFile(at("ALBUM.CUE"), "FILE album.mp3 MP3\nTITLE Three\nINDEX 1 0:0:0");
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("One||0|1", "One||1|3", "CD2||0|4", "Three||0|4"));
}

// Its sheet stays behind, and one of the songs has the album's name.
TEST_F(Synchronization, DividesNoSongOfAnAlbumThatWasCutIntoFiles) {
    // Writes a song called Album beside a sheet whose second track is called Album too, so the
    // file might be either the whole album or just that track. The folder's name serves as its
    // sound, which keeps the cases apart.
    const auto album = [&](const QString &folder, unsigned track, const char *start) {
        writeSong(at(folder + "/Album.mp3"), {.title = "Album", .sound = folder, .track = track});
        writeFile(at(folder + "/Album.cue"),
                  QByteArray("FILE Album.wav WAVE\nTITLE One\nINDEX 1 0:0:0\nTITLE Album\nINDEX 1 ") + start);
    };
    // Three signs that the file is a single track: the sheet's second track would begin at 0:4:0,
    // just where the file ends; its track number is 2, as in the sheet; or the other song lies
    // beside it.
    album("too short for it", 0, "0:4:0");
    album("with its number", 2, "0:1:0");
    album("beside others", 0, "0:1:0");
    song("beside others/01 One.mp3", "a");
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("Album||0|4", "Album||0|4", "Album||0|4", "a|Anna|0|4"));

    // Now files that are to be divided even with other songs beside them. This one has the track
    // number 1, not the 2 that Album has in the sheet, and both cut songs are there as well.
    album("whole", 1, "0:1:0");
    song("whole/01 One.mp3", "b");
    song("whole/02 Album.mp3", "c");
    // Long is the first track and would last 1 second by the sheet, but the file lasts 4, so it
    // holds more than that track.
    writeSong(at("long/Long.mp3"), {"Long"});
    song("long/Other.mp3", "d");
    writeFile(at("long/Long.cue"), "FILE a.wav WAVE\nTITLE Long\nINDEX 1 0:0:0\nTITLE Other\nINDEX 1 0:1:0");
    writeFile(at("uncut/Last.mp3"),
              testSound("mp3-vbr-crc.mp3")); // its last song would have got the album's name
    song("uncut/First.mp3", "e");
    writeFile(at("uncut/Last.cue"), "FILE a.wav WAVE\nTITLE First\nINDEX 1 0:0:0\nTITLE Last\nINDEX 1 0:4:0");
    restart();
    EXPECT_THAT(songs(), testing::IsSupersetOf({"One||0|1", "Album||1|3", "b|Anna|0|4", "c|Anna|0|4",
                                                "Long||0|1", "Other||1|3", "First||0|4", "Last||4|2"}));
}

// Its songs stay where they are, but for the last.
TEST_F(Synchronization, DividesAnAlbumThatBreaksOff) {
    writeSong(at("Album.mp3"), {"Album"});
    writeFile(at("Album.cue"), "FILE Album.wav WAVE\nTITLE One\nINDEX 1 0:0:0\nTITLE Two\nINDEX 1 0:1:0\n"
                               "TITLE Three\nINDEX 1 0:2:0\nTITLE Album\nINDEX 1 0:9:0");
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("One||0|1", "Two||1|1", "Three||2|7"));
}

// Discs with games are kept in such files.
TEST_F(Synchronization, TakesNoSongsOfRawDiscs) {
    writeFile(at("Game.bin"), QByteArray(4096, '\1'));
    writeFile(at("Game.cue"), "FILE Game.bin BINARY\nTRACK 01 MODE1/2352\nINDEX 1 0:0:0");
    writeFile(at("Music.bin"), QByteArray(4096, '\1'));
    writeFile(at("Music.mp3"), testSound());
    writeFile(at("Music.cue"), "FILE Music.bin BINARY\nTITLE One\nINDEX 1 0:0:0\nTITLE Two\nINDEX 1 0:1:0");
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("One||0|1", "Two||1|3"));
}

// The title in the database no longer matches the file, and only reading the file again can put it
// right. The song must keep its heart through this, and the start after it has nothing left to
// read.
TEST_F(Synchronization, ReadsEachSongOfAnOlderVersionOnceMore) {
    song("a.mp3", "薛之谦");
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    manager.closeIdleConnections();
    makeOlder(home.path() + "/Library/ORVAN/ratb", "UPDATE songinfo SET title = 'Ѧ֮ǫ'");
    start();
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("薛之谦"));
    end();
    EXPECT_EQ(start().progress().toRead, 0);
}

// INDEX 2 divides a track as well, so one title gives two songs: of 6 seconds, 0|2 and 2|4. A file
// of such a kind stays in the library when its sheet is removed, as caf does, whole and named
// after its file.
TEST_F(Synchronization, TakesAFileOfAnyKindThatASheetNames) {
    for (const auto &[kind, sound] :
         {std::pair("mp4", "m4a-he-64.m4a"), std::pair("caf", "alac-16bit.caf")}) {
        const QString name = at(kind);
        writeFile(name + u'.' + kind, testSound(sound));
        writeFile(name + ".log", "how it was ripped");
        writeFile(name + ".cue",
                  QByteArray("FILE x.") + kind + " WAVE\nTITLE " + kind + "\nINDEX 1 0:0:0\nINDEX 2 0:2:0");
    }
    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("mp4||0|2", "mp4||2|4", "caf||0|2", "caf||2|4"));
    QFile::remove(at("caf.cue"));
    restart();
    EXPECT_THAT(songs(), UnorderedElementsAre("mp4||0|2", "mp4||2|4", "caf||0|6"));
}

// The service has told its names, and its file has none.
TEST_F(Synchronization, KeepsTheNamesOfADownloadThatIsReadAgain) {
    const QString path = at("Download/123_What_.mp3");
    writeFile(path, testSound());
    start().scanSongWithFilePath(path, RunLoop::date(), 123, "What?", "Anna");
    RunLoop::settle();
    EXPECT_THAT(songs(), UnorderedElementsAre("What?|Anna|0|4"));
    end();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) &&
                file.setFileTime(RunLoop::date().addSecs(5), QFileDevice::FileModificationTime));
    file.close();
    EXPECT_EQ(start().progress().toRead, 1);
    EXPECT_THAT(songs(), UnorderedElementsAre("What?|Anna|0|4"));
}

// Their files' names don't tell what they are.
TEST_F(Synchronization, KnowsDownloadsThatAPassHasReadBefore) {
    const QString early = at("Download/-1_play.mp3"), late = at("Download/-1_play (2).mp3"),
                  again = at("Download/12_play.mp3");
    // Is there only to be removed: a song that has gone makes the pass look at the folder a second
    // time, and that calls meanwhile.
    song("gone.mp3", "Gone");
    auto &synchronization = start();
    const auto arrive = [&](const QString &path, int id) {
        synchronization.scanSongWithFilePath(path, RunLoop::date(), id, "play", "Anna");
        RunLoop::settle();
    };
    // First arrives with another sound and is overwritten below, so the pass finds a known path
    // with new contents.
    writeFile(again, testSound("mp3-64-mono.mp3"));
    arrive(again, 12);
    for (const auto &path : {early, late, again})
        writeFile(path, testSound());
    ASSERT_TRUE(QFile::remove(at("gone.mp3")));

    library::SongFiles files;
    library::addSongFiles(files, library::downloadDirectory(),
                          visibleContentsOfDirectory(library::downloadDirectory()));
    const auto meanwhile = [&] { // it looks for the one that has gone
        arrive(early, -1);
        return files;
    };
    library::PassProgress progress;
    EXPECT_TRUE(library::FilePass(manager, files, {}, meanwhile).run(false, progress, false));
    EXPECT_EQ(progress.read, 3);
    arrive(late, -1);
    arrive(again, 12);
    EXPECT_THAT(songs(), testing::ElementsAre("play|Anna|0|4", "play|Anna|0|4", "play|Anna|0|4"));
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 3);
}

TEST_F(Synchronization, TakesFinishedDownloads) {
    // Puts in a hook that gives a list for 123 and none for 124, and keeps the earlier one to
    // restore it at the end.
    const auto before = std::exchange(libraryServices().favListWithOnlineSong, [&](int id) {
        return id == 123 ? permanent(PermanentList::Favorite) : nullptr;
    });
    auto &synchronization = start();
    const auto begun = RunLoop::date().addDays(-1);
    for (const int id : {123, 124}) {
        // One arg() fills both places, giving 123_x123.mp3. The title expected below is x123, the
        // name without the id in front.
        const auto name = QStringLiteral("Download/%1_x%1.mp3").arg(id);
        writeFile(at(name), testSound());
        EXPECT_TRUE(synchronization.scanSongWithFilePath(at(name), begun, id));
    }
    EXPECT_FALSE(synchronization.scanSongWithFilePath(at("a.ogg"), begun, 1));
    RunLoop::settle();
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("x123"));
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 2);
    restart();
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 2);
    libraryServices().favListWithOnlineSong = before;
}

} // namespace
