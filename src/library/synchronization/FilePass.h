#pragma once

#include "library/synchronization/SongFiles.h"

#include <atomic>

namespace library {

// Progress through the files that a pass has to read. Any thread.
struct PassProgress {
    std::atomic<int> read = 0;
    std::atomic<int> toRead = 0;
};

// Brings the library in line with the files on the disk. Only what is new or has changed is read; a song
// whose file has moved stays in its lists. No file is ever touched.
class FilePass {
public:
    // The files as they were last seen at rest, how to find all there are right now, and the folders whose
    // songs stay although they can't be found.
    FilePass(ListManager &lists, SongFiles files, std::function<SongFiles()> lookAgain,
             const QStringList &outOfReach)
        : lists_(lists),
          files_(std::move(files)),
          lookAgain_(std::move(lookAgain)),
          outOfReach_(outOfReach) {}

    // True when the library has changed. It stops early, between two files, when it is told to.
    bool run(const std::atomic<bool> &stopped, PassProgress &progress);

private:
    using State = std::pair<qint64, qint64>; // size and time, which survive a move
    static State stateOf(const ListManager::StoredFile &file) { return {file.size, file.modified}; }

    void addFilesThatLostTheirSheet(const QHash<QString, ListManager::StoredFile> &stored);
    void compare(const QHash<QString, ListManager::StoredFile> &stored);
    [[nodiscard]] bool isMissing(const QString &path) const;
    void findMovedFiles(const QHash<QString, ListManager::StoredFile> &stored);
    QString formerPath(const QString &path, const MediaItem &song);
    const QMultiHash<QString, QString> &goneSongs();
    bool write(const QStringList &paths, const std::atomic<bool> &stopped, PassProgress &progress);

    ListManager &lists_;
    SongFiles files_;
    const std::function<SongFiles()> lookAgain_;
    const QStringList outOfReach_;
    QStringList toRead_;
    QSet<QString> known_; // of these, what the library has already
    // Files of the library that are nowhere any more, and how to know them again: by their state, by that
    // with their name, and by the song's identifier.
    QHash<QString, ListManager::StoredFile> gone_;
    QMultiHash<State, QString> goneFiles_;
    QMultiHash<std::pair<QString, State>, QString> goneNamedFiles_;
    QSet<QString> goneNames_;
    std::optional<QMultiHash<QString, QString>> goneSongs_;
};

} // namespace library
