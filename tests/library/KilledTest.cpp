/*
 * Kills a process in the middle of its work and checks that the library has kept what was done.
 * Each test starts its own program again for just the same test, with the home in an environment
 * variable. Where that variable is set, the test does the work to be interrupted and returns;
 * where it isn't, it starts such processes, kills them and looks at what they left in the shared
 * home.
 */
#include "LibraryFixture.h"
#include "library/database/Database.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/RunLoop.h"
#include "support/TaggedSong.h"

#include <QProcess>
#include <cstdio>

namespace {

constexpr char WriterMark[] = "ORVAN_TEST_WRITES_UNTIL_KILLED";

// What the other process does: it writes songs into the library and a list, and names each one that the
// library has taken.
void writeUntilKilled(ListManager &manager) {
    const auto favorites = manager.permanentListByPermanentListType(PermanentList::Favorite);
    ASSERT_TRUE(favorites);
    // Goes on from the number of songs already there, so that the titles of a later writer don't
    // repeat earlier ones. The loop has no end but the kill or a failed assertion.
    for (int number = favorites->itemCount;; ++number) {
        const auto song = std::make_shared<ConcreteMediaItem>();
        song->setItemWithId(0, LocationType::HomeRelative, QString::number(number), {}, {});
        song->setFilePath(QStringLiteral("/Documents/%1.mp3").arg(number));
        ASSERT_TRUE(manager.addNewMediaItem(song, nullptr, favorites));
        std::printf("taken %d\n", number);
        // Output to a pipe is buffered and would be lost with the process. A line must come out as
        // soon as its song is taken, and never before.
        std::fflush(stdout);
    }
}

class Killed : public LibraryFixture {
protected:
    // The running test once more, in another process on the same home.
    void startAgain(QProcess &process) const {
        const auto *test = testing::UnitTest::GetInstance()->current_test_info();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QLatin1String(WriterMark), home.path());
        process.setProcessEnvironment(environment);
        process.start("/proc/self/exe", {"--gtest_filter=Killed." + QLatin1String(test->name())});
    }
};

TEST_F(Killed, LosesNothingThatTheLibraryHasTaken) {
    if (qEnvironmentVariableIsSet(WriterMark)) {
        // The fixture has given this process a home of its own, but it has to work in that of the
        // process that started it.
        Home::setPath(qEnvironmentVariable(WriterMark));
        return writeUntilKilled(manager);
    }
    QStringList taken;
    for (const int untilKilled : {1, 13, 2, 40, 7}) {
        QProcess writer;
        startAgain(writer);
        for (int count = 0; count < untilKilled;) {
            // Lines that have already arrived bring no further signal, so they are looked for
            // before waiting.
            ASSERT_TRUE(writer.canReadLine() || writer.waitForReadyRead());
            // The test framework prints to the same stream, so other lines are passed over.
            while (writer.canReadLine())
                if (const auto line = writer.readLine().trimmed(); line.startsWith("taken ")) {
                    taken.append(QString::fromLatin1(line.mid(6)));
                    ++count;
                }
        }
        writer.kill();
        writer.waitForFinished();

        ListManager next; // as the next start
        ASSERT_TRUE(next.ensureDBExecutable() && RunLoop::settle());
        // Also where the log of the killed one is lost from now on.
        const library::Database alone(home.path("Library/ORVAN/ratb"), library::Database::Access::ReadOnly);
        // There may be more than were read: the writer can be killed after a song is taken but
        // before its line arrives. Names from earlier rounds stay in taken, so each round checks
        // those too.
        EXPECT_GE(alone.integer("SELECT count(*) FROM songinlist"), taken.size());
        const auto kept = titlesIn(*permanent(PermanentList::Favorite));
        for (const auto &title : taken)
            EXPECT_TRUE(kept.contains(title)) << title.toStdString();
    }
}

TEST_F(Killed, InTheMiddleOfAPassTheLibraryGoesOnFromThere) {
    const auto pass = [] {
        auto &synchronization = SongsSynchronizationManager::sharedSynchronizedManager();
        EXPECT_TRUE(RunLoop::runUntil([&] { return synchronization.isSynchronizationFinished(); }));
        SongsSynchronizationManager::releasesharedInstance();
    };
    if (qEnvironmentVariableIsSet(WriterMark)) {
        Home::setPath(qEnvironmentVariable(WriterMark));
        return pass();
    }
    constexpr int Count = 1000;
    for (int number = 0; number < Count; ++number)
        writeSong(Home::documents() + QStringLiteral("/%1.mp3").arg(number), {QString::number(number)});

    int favorites = 0;
    for (int known = 0; known < Count;) {
        QProcess synchronizing;
        startAgain(synchronizing);
        int found = 0;
        // Looks about every millisecond until the other process has added at least one song or has
        // ended.
        while ((found = manager.localSongsCount()) <= known && !synchronizing.waitForFinished(1)) {
        }
        synchronizing.kill();
        synchronizing.waitForFinished();
        // Each pass must get further than the one before. If it began from nothing each time, the
        // loop might not come to an end.
        ASSERT_GT(found, known);
        known = found;

        ASSERT_TRUE(ListManager().ensureDBExecutable()); // as the next start
        const MediaItemPtr song =
            manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection().at(favorites);
        // One more favourite in each round shows that later passes keep the rows of known songs,
        // as new rows would lose their place in the list.
        ASSERT_TRUE(manager.addMediaItem({song}, permanent(PermanentList::Favorite)));
        EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, ++favorites);
    }
    pass();
    EXPECT_EQ(allTitles().size(), Count);
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, favorites);
    // With one round only, the first pass would have found all 1000 songs and nothing would have
    // been interrupted.
    EXPECT_GT(favorites, 1);
}

} // namespace
