#include "library/synchronization/FilePass.h"

#include "library/database/StoredPath.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <QFileInfo>
#include <algorithm>

namespace library {

bool FilePass::run(const std::atomic<bool> &stopped, PassProgress &progress) {
    const auto stored = lists_.storedFiles();
    if (!stored)
        return false;
    addFilesThatLostTheirSheet(*stored);
    compare(*stored);
    if (!gone_.isEmpty())
        findMovedFiles(*stored);

    // Written in small steps: nobody else waits long for the library, and what is done stays done.
    constexpr qsizetype Step = 256;
    std::sort(toRead_.begin(), toRead_.end());
    progress.read = 0;
    progress.toRead = static_cast<int>(toRead_.size());
    bool hasChanged = false;
    for (qsizetype start = 0; start < toRead_.size() && !stopped; start += Step)
        hasChanged |= write(toRead_.mid(start, Step), stopped, progress);

    const auto gone = gone_.keys();
    for (qsizetype start = 0; start < gone.size() && !stopped; start += Step)
        hasChanged |= lists_.removeSongsOfMissingFiles(gone.mid(start, Step));
    return hasChanged;
}

// Files of other kinds are found only through their cue sheet.
// Without it such a file is one song, as any other.
void FilePass::addFilesThatLostTheirSheet(const QHash<QString, ListManager::StoredFile> &stored) {
    std::optional<SongFiles> present;
    for (const auto &path : stored.keys()) {
        if (files_.contains(path) || isSupportedMusicFile(path))
            continue;
        const QFileInfo file(Home::path() + path);
        if (!file.isFile())
            continue;
        if (!present)
            present = lookAgain_();
        files_.insert(path, present->value(path, {file.size(), file.lastModified().toMSecsSinceEpoch()}));
    }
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
    for (const auto &[path, file] : stored.asKeyValueRange()) {
        if (files_.contains(path) || !isMissing(path))
            continue;
        gone_.insert(path, file);
        const QString name = StoredPath(path).name;
        goneFiles_.insert(stateOf(file), path);
        goneNamedFiles_.insert({name, stateOf(file)}, path);
        goneNames_.insert(name);
    }
}

// Only for a file that isn't known by its name: the library is asked for each of them.
const QMultiHash<QString, QString> &FilePass::goneSongs() {
    if (!goneSongs_) {
        goneSongs_.emplace();
        for (const auto &path : gone_.keys())
            if (const auto song = lists_.mediaItemsWithFilePath(path))
                goneSongs_->insert(song->identifier(), path);
    }
    return *goneSongs_;
}

bool FilePass::isMissing(const QString &path) const {
    const auto holdsIt = [&](const QString &folder) { return path.startsWith(folder + u'/'); };
    return std::none_of(outOfReach_.begin(), outOfReach_.end(), holdsIt) && isGone(Home::path() + path);
}

// What has moved may stand in a folder that isn't at rest yet.
void FilePass::findMovedFiles(const QHash<QString, ListManager::StoredFile> &stored) {
    for (const auto &[path, file] : lookAgain_().asKeyValueRange()) {
        const bool mayHaveMoved =
            goneFiles_.contains(stateOf(file.asStored())) || goneNames_.contains(StoredPath(path).name);
        if (!mayHaveMoved || files_.contains(path) || stored.contains(path))
            continue;
        files_.insert(path, file);
        toRead_.append(path);
    }
}

// Where the song stood before, when its file has moved or a new one has taken its place.
QString FilePass::formerPath(const QString &path, const MediaItem &song) {
    const State state = stateOf(files_[path].asStored());
    const auto find = [&](const auto &files, const auto &key, auto isMeant) {
        for (auto [file, end] = files.equal_range(key); file != end; ++file)
            if (gone_.contains(*file) && isMeant(gone_[*file]))
                return *file;
        return QString();
    };
    const auto isAny = [](const ListManager::StoredFile &) { return true; };
    const auto isSameFile = [&](const ListManager::StoredFile &file) { return stateOf(file) == state; };
    QString former = find(goneNamedFiles_, std::pair(StoredPath(path).name, state), isAny);
    if (former.isNull())
        former = find(goneSongs(), song.identifier(), isSameFile);
    if (former.isNull() && goneFiles_.count(state) == 1)
        former = goneFiles_.value(state);
    if (former.isNull())
        former = find(goneSongs(), song.identifier(), isAny);
    return gone_.contains(former) ? former : QString();
}

bool FilePass::write(const QStringList &paths, const std::atomic<bool> &stopped, PassProgress &progress) {
    QList<MediaItemPtr> songs;
    QMap<QString, QString> moved;
    for (const auto &path : paths) {
        if (stopped)
            return false;
        const auto inFile = files_[path].readSongs(path);
        ++progress.read;
        if (inFile.isEmpty())
            continue;
        bool isKnown = known_.contains(path);
        if (!isKnown)
            if (const auto from = formerPath(path, *inFile.first()); !from.isEmpty()) {
                moved.insert(from, path);
                gone_.remove(from);
                isKnown = true;
            }
        for (const auto &song : inFile) {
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
