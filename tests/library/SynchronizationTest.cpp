#include "LibraryFixture.h"
#include "library/LibraryServices.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ManualClock.h"
#include "support/TaggedSong.h"

#include <gmock/gmock.h>

namespace {

using testing::UnorderedElementsAre;

class Synchronization : public LibraryFixture {
protected:
    ~Synchronization() override { end(); }

    static SongsSynchronizationManager &start() {
        auto &synchronization = SongsSynchronizationManager::sharedSynchronizedManager();
        EXPECT_TRUE(RunLoop::runUntil([&] { return synchronization.isSynchronizationFinished(); }));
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
    QStringList songs() const {
        QStringList all;
        for (const MediaItemPtr &item :
             manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection())
            all.append(QStringLiteral("%1|%2|%3|%4")
                           .arg(item->title(), item->artist())
                           .arg(item->beginPos())
                           .arg(item->duration()));
        return all;
    }
    // The paths of all songs below Documents.
    QStringList paths() const {
        QStringList all;
        for (const MediaItemPtr &item :
             manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection())
            all.append(item->contentOfURL().mid(QStringLiteral("/Documents/").size()));
        all.sort();
        return all;
    }
    bool becomes(const QStringList &expected) {
        const auto isSo = [&] {
            clock.advance(std::chrono::seconds(1));
            return paths() == expected;
        };
        return RunLoop::runUntil(isSo, std::chrono::seconds(10)) && RunLoop::settle();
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
    EXPECT_THAT(songs(), UnorderedElementsAre(
                             QStringLiteral("Chanson d'été|Anna|0|4"), QStringLiteral("七里香|Anna|0|4"),
                             QStringLiteral("没有标签||0|6"), QStringLiteral("empty||0|0"),
                             QStringLiteral("damaged||0|0"), QStringLiteral("Elsewhere||0|4")));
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
    const ListDataPtr all = manager.listDataOfMediaList(*permanent(PermanentList::AllSong));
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
    EXPECT_EQ(permanent(PermanentList::UserCreatedFolder)->itemCount, 2);
    change([&] { return QFile::remove(at(QStringLiteral("y/3.mp3"))); }, {"y/x/1.mp3", "y/x/二.mp3"});
    change([&] { return QDir(at(QStringLiteral("y"))).removeRecursively(); }, {});
    EXPECT_EQ(permanent(PermanentList::UserCreatedFolder)->itemCount, 0);
}

TEST_F(Synchronization, WaitsUntilAFileIsWhole) {
    start();
    QFile copy(at(QStringLiteral("copy.mp3")));
    const QByteArray sound = testSound();
    ASSERT_TRUE(copy.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
    for (qsizetype written = 0; written < sound.size(); written += sound.size() / 5 + 1) {
        copy.write(sound.mid(written, sound.size() / 5 + 1));
        clock.advance(std::chrono::milliseconds(900));
        EXPECT_TRUE(RunLoop::settle());
        EXPECT_TRUE(allTitles().isEmpty());
    }
    copy.close();
    EXPECT_TRUE(becomes({QStringLiteral("copy.mp3")}));
    EXPECT_THAT(songs(), UnorderedElementsAre(QStringLiteral("copy||0|4")));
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

} // namespace
