#include "library/synchronization/FilePass.h"

#include "library/synchronization/MissingDisks.h"
#include "platform/core/Home.h"

#include <QFileInfo>
#include <algorithm>
#include <future>
#include <vector>

namespace library {

namespace {

// So many files at a time: nobody else waits long for the library, and what is done stays done.
constexpr qsizetype Step = 256;

// One file after another keeps neither the processor nor the disk busy.
QList<MediaItemPtr> readSongs(const SongFiles &files, const QStringList &paths, const std::atomic<int> &stops,
                              std::atomic<int> &readCount) {
    constexpr qsizetype Readers = 4;
    std::vector<QList<MediaItemPtr>> songsOf(paths.size());
    std::atomic<qsizetype> next = 0;
    const auto readSome = [&] {
        for (qsizetype file = next++; file < paths.size() && stops == 0; file = next++) {
            songsOf[file] = files.constFind(paths[file])->readSongs(paths[file]);
            ++readCount;
        }
    };
    std::vector<std::future<void>> others;
    for (qsizetype reader = 1; reader < std::min(Readers, paths.size()); ++reader)
        others.push_back(std::async(std::launch::async, readSome));
    readSome();
    others.clear(); // waits for them

    QList<MediaItemPtr> songs;
    for (const auto &inFile : songsOf)
        songs += inFile;
    for (const auto &song : std::as_const(songs)) {
        // What the file doesn't say stays as it was.
        static_cast<ConcreteMediaItem &>(*song).setTimeAdded({});
        if (song->persistentID() == 0)
            song->setPersistentID(std::nullopt);
    }
    return songs;
}

} // namespace

bool FilePass::run(const std::atomic<int> &stops, PassProgress &progress, bool isChanging) {
    auto stored = lists_.storedFiles();
    if (!stored)
        return false;
    addFilesThatLostTheirSheet(*stored);
    compare(*stored);
    bool hasChanged = !unknown_.isEmpty() && lists_.takeBackSongsOfFiles(unknown_);
    hasChanged |= !spellings_.isEmpty() && lists_.renameFiles(spellings_);
    if (hasChanged) {
        stored = lists_.storedFiles();
        if (!stored)
            return true;
        compare(*stored);
    }
    if (!gone_.isEmpty())
        findMovedFiles(*stored);

    const int newestSong = lists_.newestSongId();
    const auto changes = lists_.manyChanges();
    std::sort(toRead_.begin(), toRead_.end());
    hasChanged |= write(toRead_, *stored, stops, progress);

    // Only now is it known which songs have no file any more, neither at their place nor at another.
    const bool hasWritten = !toRead_.isEmpty();
    for (qsizetype start = 0; (start < gone_.size() || (start == 0 && hasWritten)) && stops == 0;
         start += Step)
        hasChanged |= lists_.removeSongsOfMissingFiles(gone_.mid(start, Step), newestSong);
    if (!isChanging && stops == 0)
        hasChanged |= lists_.findStandIns();
    return hasChanged;
}

// Files of other kinds are found only through their cue sheet.
// Without it such a file is one song, as any other.
void FilePass::addFilesThatLostTheirSheet(const StoredFiles &stored) {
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

void FilePass::compare(const StoredFiles &stored) {
    toRead_.clear();
    unknown_.clear();
    spellings_.clear();
    neverHeard_.clear();
    gone_.clear();
    goneStates_.clear();
    for (const auto &[path, file] : files_.asKeyValueRange()) {
        const auto known = stored.constFind(path);
        if (known == stored.cend())
            unknown_.insert(path, file.asStored());
        if (known == stored.cend() || !known->isStill(file.asStored()))
            toRead_.append(path);
        else if (!known->changed)
            neverHeard_.insert(path, file.changed);
    }
    QStringList outOfReach = foldersOfMissingDisks(folders_, stored);
    const auto isOutOfReach = [&](const QString &path) {
        return std::any_of(outOfReach.begin(), outOfReach.end(),
                           [&](const QString &folder) { return path.startsWith(folder + u'/'); });
    };
    QStringList unlisted;
    for (const auto &[path, file] : stored.asKeyValueRange()) {
        if (files_.contains(path) || isOutOfReach(path))
            continue;
        if (!isGone(Home::path() + path)) {
            unlisted.append(path);
            continue;
        }
        gone_.append(path);
        goneStates_.insert({file.size, file.modified});
    }
    if (!unlisted.isEmpty())
        findOtherSpellings(unlisted);
    if (gone_.isEmpty())
        return;
    outOfReach = foldersOfMissingDisks(folders_, stored); // a disk may have been taken away meanwhile
    gone_.removeIf(isOutOfReach);
    gone_.sort();
}

// Many disks find a file by its name in any letters: one that has got others seems to be still at its place.
void FilePass::findOtherSpellings(const QStringList &unlisted) {
    const auto fold = [](const QString &path) {
        return path.normalized(QString::NormalizationForm_C).toCaseFolded();
    };
    QHash<QString, QString> listed;
    for (const auto &path : files_.keys())
        listed.insert(fold(path), path);
    std::optional<SongFiles> present;
    for (const auto &path : unlisted) {
        const QString now = listed.value(fold(path));
        if (now.isEmpty())
            continue;
        if (!present)
            present = lookAgain_();
        if (present->contains(now) && !present->contains(path))
            spellings_.insert(path, now);
    }
}

// What has moved may stand in a folder that isn't at rest yet.
void FilePass::findMovedFiles(const StoredFiles &stored) {
    for (const auto &[path, file] : lookAgain_().asKeyValueRange()) {
        const StoredFile state = file.asStored();
        if (!goneStates_.contains({state.size, state.modified}) || files_.contains(path) ||
            stored.contains(path))
            continue;
        files_.insert(path, file);
        toRead_.append(path);
    }
}

// The next files are read while the last ones are stored.
bool FilePass::write(const QStringList &paths, const StoredFiles &stored, const std::atomic<int> &stops,
                     PassProgress &progress) {
    progress.read = 0;
    progress.toRead = static_cast<int>(paths.size());
    const auto read = [&](qsizetype start) {
        return std::async(std::launch::async, [&, step = paths.mid(start, Step)] {
            return readSongs(files_, step, stops, progress.read);
        });
    };
    bool hasChanged = false;
    auto reading = read(0);
    for (qsizetype start = 0; start < paths.size(); start += Step) {
        const auto songs = reading.get();
        if (stops > 0) // in the midst of them, perhaps
            break;
        reading = read(start + Step);
        hasChanged |= !songs.isEmpty() && lists_.replaceSongsOfFiles(songs, stored);
    }
    return hasChanged;
}

} // namespace library
