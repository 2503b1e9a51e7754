#pragma once

#include "library/synchronization/SongFiles.h"

#include <atomic>

namespace library {

// Progress through the files that a pass has to read. Any thread.
struct PassProgress {
    std::atomic<int> read = 0;
    std::atomic<int> toRead = 0;
};

// Brings the library in line with the files on the disk. Only what is new or has changed is read. No file is
// ever touched.
class FilePass {
public:
    // The files as they were last seen at rest, the folders that were looked into, by their paths below the
    // application's home, and how to find all files there are right now.
    FilePass(ListManager &lists, SongFiles files, const QSet<QString> &folders,
             std::function<SongFiles()> lookAgain)
        : lists_(lists), files_(std::move(files)), folders_(folders), lookAgain_(std::move(lookAgain)) {}

    // True when the library has changed. It stops early, between two files, when it is told to. While
    // some folder is still changing, a song that isn't found by its sound may yet come from there.
    bool run(const std::atomic<int> &stops, PassProgress &progress, bool isChanging);

    // Files that only an older version has read, with the time of their last change.
    using Times = QHash<QString, qint64>;
    [[nodiscard]] const Times &filesNeverHeard() const noexcept { return neverHeard_; }

private:
    using State = std::pair<qint64, qint64>; // size and time, which survive a move

    void addFilesThatLostTheirSheet(const StoredFiles &stored);
    void compare(const StoredFiles &stored);
    void findOtherSpellings(const QStringList &unlisted);
    void findMovedFiles(const StoredFiles &stored);
    bool write(const QStringList &paths, const StoredFiles &stored, const std::atomic<int> &stops,
               PassProgress &progress);

    ListManager &lists_;
    SongFiles files_;
    const QSet<QString> folders_;
    const std::function<SongFiles()> lookAgain_;
    QStringList toRead_;
    StoredFiles unknown_;               // of these, what the library doesn't have at all
    QHash<QString, QString> spellings_; // what the library has of files, with what they are called now
    Times neverHeard_;
    QStringList gone_; // files of the library that are nowhere any more
    QSet<State> goneStates_;
};

} // namespace library
