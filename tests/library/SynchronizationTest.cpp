#include "LibraryFixture.h"
#include "library/LibraryServices.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ManualClock.h"
#include "platform/core/NotificationCenter.h"
#include "support/TaggedSong.h"

#include <gmock/gmock.h>

namespace {

using testing::UnorderedElementsAre;

class Synchronization : public LibraryFixture {
protected:
    ~Synchronization() override { end(); }

    static SongsSynchronizationManager &start() {
        auto &synchronization = SongsSynchronizationManager::sharedSynchronizedManager();
        EXPECT_TRUE(RunLoop::runUntil([&] { return synchronization.isSynchronizationFinished(); }) &&
                    RunLoop::settle());
        return synchronization;
    }
    static void end() { SongsSynchronizationManager::releasesharedInstance(); }
    static void restart() {
        end();
        start();
    }

    QString at(const QString &name) const { return Home::documents() + u'/' + name; }
    void song(const QString &name, const QString &title) const {
        writeSong(at(name), {title, QStringLiteral("Anna"), QStringLiteral("First")});
    }
    // Each with its artist, its beginning and its length.
    std::vector<std::string> songs() const {
        std::vector<std::string> all;
        for (const auto &item :
             manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection())
            all.push_back(QStringLiteral("%1|%2|%3|%4")
                              .arg(item->title(), item->artist())
                              .arg(item->beginPos())
                              .arg(item->duration())
                              .toStdString());
        return all;
    }
    // The paths of all songs below Documents.
    QStringList paths() const {
        QStringList all;
        for (const auto &item :
             manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection())
            all.append(item->contentOfURL().mid(QStringLiteral("/Documents/").size()));
        all.sort();
        return all;
    }
    // Once the folders have been quiet for long enough.
    bool comesTrue(const std::function<bool()> &condition) {
        const auto isSo = [&] {
            clock.advance(std::chrono::seconds(1));
            return condition();
        };
        return RunLoop::runUntil(isSo) && RunLoop::settle();
    }
    bool becomes(const QStringList &expected) {
        return comesTrue([&] { return paths() == expected; });
    }

    ManualClock clock;
};

TEST_F(Synchronization, FindsEachSongOnce) {
    song(QStringLiteral("Déjà vu/l'été 100%/chanson_1.mp3"), QStringLiteral("Chanson d'été"));
    song(QStringLiteral("周杰伦/七里香.MP3"), QStringLiteral("七里香"));
    writeFile(at(QStringLiteral("没有标签.m4a")), testSound("m4a-he-64.m4a"));
    writeFile(at(QStringLiteral("empty.mp3")), {});
    writeFile(at(QStringLiteral("damaged.flac")), "this is no sound");
    writeFile(at(QStringLiteral("notes.txt")), "this neither");
    writeFile(at(QStringLiteral("._notes.mp3")), "a trace of another system");
    QFile::link(Home::documents(), at(QStringLiteral("周杰伦/round")));
    QFile::link(home.path(), at(QStringLiteral("up")));
    QFile::link(at(QStringLiteral("周杰伦")), at(QStringLiteral("Again")));
    QFile::link(at(QStringLiteral("周杰伦/七里香.MP3")), at(QStringLiteral("again.mp3")));
    QTemporaryDir disk;
    writeSong(disk.filePath(QStringLiteral("elsewhere.mp3")), {QStringLiteral("Elsewhere")});
    QFile::link(disk.path(), at(QStringLiteral("Disk")));

    start();
    EXPECT_THAT(songs(), UnorderedElementsAre("Chanson d'été|Anna|0|4", "七里香|Anna|0|4", "没有标签||0|6",
                                              "empty||0|0", "damaged||0|0", "Elsewhere||0|4"));
    restart();
    EXPECT_EQ(songs().size(), 6);
}

// Followed while the program runs, or found at its next start.
class Changes : public Synchronization, public testing::WithParamInterface<bool> {
protected:
    void change(const std::function<bool()> &change, const QStringList &expected) {
        if (!GetParam())
            end();
        EXPECT_TRUE(change());
        if (!GetParam())
            start();
        EXPECT_TRUE(becomes(expected)) << expected.join(u' ').toStdString();
    }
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
    bool isFavorite(const char *title) const {
        return titlesIn(*permanent(PermanentList::Favorite)).contains(QString::fromUtf8(title));
    }
};
INSTANTIATE_TEST_SUITE_P(WhileRunning, Changes, testing::Values(true));
INSTANTIATE_TEST_SUITE_P(WhileClosed, Changes, testing::Values(false));

TEST_P(Changes, LeaveSongsInTheirLists) {
    song(QStringLiteral("x/1.mp3"), QStringLiteral("One"));
    song(QStringLiteral("x/2.mp3"), QStringLiteral("Two"));
    writeFile(at(QStringLiteral("Three.mp3")), testSound());
    start();
    const auto all = manager.listDataOfMediaList(*permanent(PermanentList::AllSong));
    ASSERT_TRUE(manager.addMediaItem(all->mediaCollection(), permanent(PermanentList::Favorite)));

    change([&] { return rename("x/2.mp3", "x/二.mp3") && rename("Three.mp3", "Drei.mp3"); },
           {"Drei.mp3", "x/1.mp3", "x/二.mp3"});
    EXPECT_TRUE(isFavorite("Two") && isFavorite("Drei"));
    change([&] { return append("x/1.mp3") && rename("x", "It's 100%_"); },
           {"Drei.mp3", "It's 100%_/1.mp3", "It's 100%_/二.mp3"});
    EXPECT_TRUE(isFavorite("Two") && isFavorite("One"));
    change(
        [&] {
            return QDir().mkpath(at(QStringLiteral("y"))) && rename("It's 100%_", "y/x") &&
                   rename("Drei.mp3", "y/3.mp3");
        },
        {"y/3.mp3", "y/x/1.mp3", "y/x/二.mp3"});
    EXPECT_TRUE(isFavorite("Two") && isFavorite("3"));
    EXPECT_TRUE(hasFolders(2));
    change([&] { return QFile::remove(at(QStringLiteral("y/3.mp3"))); }, {"y/x/1.mp3", "y/x/二.mp3"});
    change([&] { return QDir(at(QStringLiteral("y"))).removeRecursively(); }, {});
    EXPECT_TRUE(hasFolders(0));
}

TEST_F(Synchronization, WaitsUntilAFileIsWhole) {
    start();
    QFile copy(at(QStringLiteral("copy.mp3")));
    const auto sound = testSound();
    ASSERT_TRUE(copy.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    for (qsizetype written = 0; written < sound.size(); written += sound.size() / 5 + 1) {
        copy.write(sound.mid(written, sound.size() / 5 + 1));
        clock.advance(std::chrono::milliseconds(900));
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_TRUE(allTitles().isEmpty());
    }
    copy.close();
    EXPECT_TRUE(becomes({QStringLiteral("copy.mp3")}));
    EXPECT_THAT(songs(), UnorderedElementsAre("copy||0|4"));
}

TEST_F(Synchronization, FollowsAFolderThatTookThePlaceOfAnother) {
    song(QStringLiteral("x/a.mp3"), QStringLiteral("Old"));
    start();
    ASSERT_TRUE(QDir(at(QStringLiteral("x"))).removeRecursively());
    song(QStringLiteral("x/b.mp3"), QStringLiteral("New"));
    EXPECT_TRUE(becomes({QStringLiteral("x/b.mp3")}));
    song(QStringLiteral("x/c.mp3"), QStringLiteral("Newer"));
    EXPECT_TRUE(becomes({QStringLiteral("x/b.mp3"), QStringLiteral("x/c.mp3")}));
}

TEST_F(Synchronization, ForgetsNoSongOfADiskThatIsNotThere) {
    QTemporaryDir disk;
    writeSong(disk.filePath(QStringLiteral("music/a.mp3")), {QStringLiteral("There")});
    song(QStringLiteral("b.mp3"), QStringLiteral("Here"));
    ASSERT_TRUE(QFile::link(disk.filePath(QStringLiteral("music")), at(QStringLiteral("disk"))));
    start();
    ASSERT_EQ(allTitles().size(), 2);
    ASSERT_TRUE(QDir().rename(disk.filePath(QStringLiteral("music")), disk.filePath(QStringLiteral("away"))));
    restart();
    EXPECT_EQ(allTitles().size(), 2);
    QFile::remove(at(QStringLiteral("b.mp3")));
    restart();
    EXPECT_EQ(allTitles(), QStringList(QStringLiteral("There")));
}

TEST_F(Synchronization, ReadsNothingTwice) {
    song(QStringLiteral("a.mp3"), QStringLiteral("As it was"));
    writeFile(at(QStringLiteral("album.mp3")), testSound());
    writeFile(at(QStringLiteral("album.cue")), "FILE x.mp3 MP3\nTITLE Part\nINDEX 1 0:0:0\nINDEX 2 0:2:0");
    start();
    QFile file(at(QStringLiteral("a.mp3")));
    const auto time = QFileInfo(file).lastModified();
    song(QStringLiteral("a.mp3"), QStringLiteral("As it is."));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(time, QFileDevice::FileModificationTime));
    int announced = 0;
    const auto observation = NotificationCenter::defaultCenter().observe(
        KNotificationListNotify, [&](const Notification &) { ++announced; });
    restart();
    EXPECT_TRUE(allTitles().contains(QStringLiteral("As it was")));
    EXPECT_EQ(announced, 0);

    song(QStringLiteral("b.mp3"), QStringLiteral("New"));
    restart();
    EXPECT_EQ(announced, 1);
}

TEST_F(Synchronization, TakesTheSongsOfCueSheets) {
    const auto sheet = QStringLiteral("PERFORMER \"周杰伦\"\nFILE \"CDImage.mp3\" MP3\n"
                                      "TRACK 01 AUDIO\nTITLE \"七里香\"\nINDEX 01 00:00:00\n"
                                      "TRACK 02 AUDIO\nTITLE \"晴天\"\nINDEX 01 00:01:00\n");
    const QByteArray gb18030 = "\xc6\xdf\xc0\xef\xcf\xe3";
    for (const char *name : {"专辑", "old", "other"})
        writeFile(at(QString::fromUtf8(name) + QStringLiteral(".mp3")), testSound());
    writeFile(at(QStringLiteral("专辑.cue")), sheet.toUtf8());
    writeFile(at(QStringLiteral("old.CUE")), "FILE a.mp3 MP3\nTITLE \"" + gb18030 + "\"\nINDEX 1 0:0:0");
    writeFile(at(QStringLiteral("other.cue")), "FILE a.wav WAVE\nTITLE Lost\nINDEX 1 0:0:0");
    start();
    EXPECT_THAT(songs(),
                UnorderedElementsAre("七里香|周杰伦|0|1", "晴天|周杰伦|1|3", "七里香||0|4", "other||0|4"));
    QFile converted(at(QStringLiteral("old.CUE")));
    ASSERT_TRUE(converted.open(QIODevice::ReadOnly));
    EXPECT_TRUE(converted.readAll().contains("七里香"));

    QFile edited(at(QStringLiteral("专辑.cue")));
    ASSERT_TRUE(edited.open(QIODevice::ReadWrite) && edited.resize(sheet.toUtf8().indexOf("TRACK 02")));
    edited.setFileTime(QDateTime::currentDateTime().addSecs(5), QFileDevice::FileModificationTime);
    edited.close();
    QFile::remove(at(QStringLiteral("old.CUE")));
    restart();
    EXPECT_THAT(songs(), UnorderedElementsAre("七里香|周杰伦|0|4", "old||0|4", "other||0|4"));
}

TEST_F(Synchronization, TakesFinishedDownloads) {
    const auto before = std::exchange(libraryServices().favListWithOnlineSong, [&](int id) {
        return id == 123 ? permanent(PermanentList::Favorite) : nullptr;
    });
    auto &synchronization = start();
    const auto begun = RunLoop::date().addDays(-1);
    for (const int id : {123, 124}) {
        const auto name = QStringLiteral("Download/%1_x%1.mp3").arg(id);
        writeFile(at(name), testSound());
        EXPECT_TRUE(synchronization.scanSongWithFilePath(at(name), begun, id));
    }
    EXPECT_FALSE(synchronization.scanSongWithFilePath(at(QStringLiteral("a.ogg")), begun, 1));
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList(QStringLiteral("x123")));
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 2);
    restart();
    EXPECT_EQ(permanent(PermanentList::WebMusic)->itemCount, 2);
    libraryServices().favListWithOnlineSong = before;
}

} // namespace
