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
    bool becomes(const QStringList &titles) {
        const bool did = RunLoop::runUntil(
            [&] {
                clock.advance(std::chrono::seconds(1));
                QStringList now = allTitles();
                now.sort();
                return now == titles;
            },
            std::chrono::seconds(10));
        if (!did)
            ADD_FAILURE() << allTitles().join(u' ').toStdString();
        return did;
    }

    ManualClock clock;
};

const QString a = QStringLiteral("a");
const QString b = QStringLiteral("b");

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

} // namespace
