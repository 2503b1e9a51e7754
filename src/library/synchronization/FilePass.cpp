#include "library/synchronization/FilePass.h"

#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <algorithm>

namespace library {

bool FilePass::run(const std::atomic<bool> &stopped, PassProgress &progress) {
    const auto stored = lists_.storedFiles();
    if (!stored)
        return false;
    compare(*stored);
    if (!gone_.isEmpty())
        findMovedFiles(*stored);

    // Written in small steps: nobody else waits long for the library, and what is done stays done.
    constexpr qsizetype step = 64;
    std::sort(toRead_.begin(), toRead_.end());
    progress.read = 0;
    progress.toRead = int(toRead_.size());
    bool hasChanged = false;
    for (qsizetype start = 0; start < toRead_.size() && !stopped; start += step)
        hasChanged |= write(toRead_.mid(start, step), stopped, progress);

    if (!gone_.isEmpty() && !stopped)
        hasChanged |= lists_.removeSongsOfMissingFiles(gone_.values());
    return hasChanged;
}

void FilePass::compare(const QHash<QString, ListManager::StoredFile> &stored) {
    for (const auto &[path, file] : files_.asKeyValueRange()) {
        const auto known = stored.constFind(path);
        if (known != stored.cend() && *known == file.asStored())
            continue;
        toRead_.append(path);
        if (known != stored.cend())
            known_.insert(path);
    }
    for (const auto &[path, file] : stored.asKeyValueRange())
        if (!files_.contains(path) && isGone(Home::path() + path))
            gone_.insert({file.size, file.modified}, path);
}

// A file that has only moved is whole wherever it is, also where others are still being copied.
void FilePass::findMovedFiles(const QHash<QString, ListManager::StoredFile> &stored) {
    for (const auto &[path, file] : lookAgain_().asKeyValueRange()) {
        const ListManager::StoredFile state = file.asStored();
        if (files_.contains(path) || stored.contains(path) || !gone_.contains({state.size, state.modified}))
            continue;
        files_.insert(path, file);
        toRead_.append(path);
    }
}

// Where the song's file stood before, when it has moved; then it isn't gone any more.
QString FilePass::formerPath(const QString &path, const MediaItem &song) {
    const ListManager::StoredFile state = files_[path].asStored();
    const QStringList candidates = gone_.values({state.size, state.modified});
    const auto fileName = [](const QString &file) { return file.mid(file.lastIndexOf(u'/') + 1); };
    auto former = std::find_if(candidates.begin(), candidates.end(), [&](const QString &candidate) {
        return fileName(candidate) == fileName(path);
    });
    if (former == candidates.end())
        former = candidates.size() == 1
                     ? candidates.begin()
                     : std::find_if(candidates.begin(), candidates.end(), [&](const auto &file) {
                           const MediaItemPtr known = lists_.mediaItemsWithFilePath(file);
                           return known && known->identifier() == song.identifier();
                       });
    if (former == candidates.end())
        return {};
    gone_.remove({state.size, state.modified}, *former);
    return *former;
}

bool FilePass::write(const QStringList &paths, const std::atomic<bool> &stopped, PassProgress &progress) {
    QList<MediaItemPtr> songs;
    QMap<QString, QString> moved;
    for (const QString &path : paths) {
        if (stopped)
            return false;
        const QList<MediaItemPtr> inFile = files_[path].readSongs(path);
        ++progress.read;
        if (inFile.isEmpty())
            continue;
        bool isKnown = known_.contains(path);
        if (!isKnown)
            if (const QString from = formerPath(path, *inFile.first()); !from.isEmpty()) {
                moved.insert(from, path);
                isKnown = true;
            }
        for (const MediaItemPtr &song : inFile) {
            // What the file doesn't say stays as it was.
            auto &added = static_cast<ConcreteMediaItem &>(*song);
            added.setTimeAdded(isKnown ? QDateTime() : RunLoop::date());
            if (song->persistentID() == 0)
                song->setPersistentID(std::nullopt);
        }
        songs += inFile;
    }
    return (moved.isEmpty() || lists_.moveSongFiles(moved)) && !songs.isEmpty() &&
           lists_.replaceSongsOfFiles(songs);
}

} // namespace library
