/*
 * Keeps a test library in step with the files in Documents. A test calls start(), changes files,
 * and then waits with becomes() or comesTrue(), which move the manual clock on between checks. The
 * shared manager outlives single calls, so end() must release it before another start.
 */
#pragma once

#include "LibraryFixture.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ManualClock.h"
#include "support/TaggedSong.h"

// A library that follows the files in Documents.
class SynchronizedLibrary : public LibraryFixture {
protected:
    // Runs before clock is destroyed, so the manager is released while the clock still exists.
    ~SynchronizedLibrary() override { end(); }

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
    QList<MediaItemPtr> allSongs() const {
        return manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection();
    }
    // The paths of all songs below Documents.
    QStringList paths() const {
        QStringList all;
        // Cuts the first 11 characters, so "/Documents/a/b.mp3" becomes "a/b.mp3".
        for (const auto &item : allSongs())
            all.append(item->contentOfURL().mid(QStringLiteral("/Documents/").size()));
        // Lists handed to becomes() must be sorted in the same way.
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
