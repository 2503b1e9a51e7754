/*
 * Makes real changes in a temporary folder and checks which folder path the watcher reports for
 * each. Reports go to the main queue and end up in one vector, so they arrive only while
 * RunLoop::runUntil turns the loop. The second folder, other, serves as a marker: its report shows
 * that those of the change before it are in.
 */
#include "platform/core/FolderWatcher.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/RunLoop.h"

#include <QDir>
#include <QTemporaryDir>
#include <gmock/gmock.h>

namespace {

TEST(FolderWatcher, TellsOfEveryKindOfChange) {
    const QTemporaryDir folder;
    const auto inside = [&](const char *name) { return folder.filePath(QString::fromLatin1(name)); };
    ASSERT_TRUE(QDir().mkpath(inside("sub")) && QDir().mkpath(inside("other")));
    std::vector<QString> told;
    FolderWatcher watcher([&](const QString &path) { told.push_back(path); }, DispatchQueue::main());
    EXPECT_TRUE(watcher.add(inside("sub")));
    EXPECT_TRUE(watcher.add(inside("other")));
    EXPECT_FALSE(watcher.add(inside("nothing")));

    // Each call needs its own what, because it also names the folder made in other, and mkdir
    // fails on a name that exists.
    const auto changes = [&](const char *what, const std::function<bool()> &change, const char *where) {
        told.clear();
        EXPECT_TRUE(change()) << what;
        EXPECT_TRUE(RunLoop::runUntil([&] { return !told.empty(); })) << what;
        EXPECT_EQ(told.empty() ? QString() : told[0], inside(where)) << what;
        // Some changes are several events. A new folder is just one: when it is told, nothing is on its way.
        EXPECT_TRUE(QDir(inside("other")).mkdir(QString::fromLatin1(what)));
        EXPECT_TRUE(RunLoop::runUntil([&] { return !told.empty() && told.back() == inside("other"); }));
    };
    changes(
        "add", [&] { return writeAtomically(inside("sub/a"), "1"); }, "sub");
    changes(
        "rename", [&] { return QFile::rename(inside("sub/a"), inside("sub/b")); }, "sub");
    changes(
        "remove", [&] { return QFile::remove(inside("sub/b")); }, "sub");
    changes(
        "folder", [&] { return QDir().mkdir(inside("sub/c")); }, "sub");

    watcher.remove(inside("other"));
    told.clear();
    // other is written before sub, so a watch left over on other would have its chance to show up
    // by the time sub is told.
    EXPECT_TRUE(writeAtomically(inside("other/b"), "1") && writeAtomically(inside("sub/b"), "1"));
    EXPECT_TRUE(RunLoop::runUntil([&] { return !told.empty(); }));
    EXPECT_THAT(told, testing::Each(inside("sub")));
}

} // namespace
