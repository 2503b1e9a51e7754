/*
 * Finds the local files of an online song through the library and decides by length and folder
 * which of them stay. isWhole weighs a newly come file against the copies that it would replace,
 * and keepOne deletes the ones that give way. Both start from of(), and nothing outside the two
 * download folders is deleted.
 */
#include "downloads/SongCopies.h"

#include "downloads/DownloadQueue.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongFiles.h"
#include "library/tags/MeasuredSound.h"

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

// A copy that the user has moved elsewhere stays.
bool isInDownloadFolders(const QString &path) {
    const QString folder = QFileInfo(path).path();
    return folder == library::downloadDirectory() || folder == offlineCopiesDirectory();
}

} // namespace

QStringList SongCopies::of(int songId) {
    QStringList paths;
    if (songId > 0)
        for (const auto &song : ListManager::sharedListManager().mediaItemsWithPersistentId(songId))
            if (song->isLocalFile())
                paths.append(song->absoluteUrl().toLocalFile());
    return paths;
}

bool SongCopies::isWhole(const QString &file, const RequestInfo &task, const QString &place) {
    const library::SoundLength sound = library::soundLength(file);
    if (!sound.isWhole(task.listedLength, task.downloadedFileSize == task.doubtedFileSize))
        return false;
    QStringList older = of(task.songId());
    older.removeIf([&](const QString &path) { return path == place || !isInDownloadFolders(path); });
    older.append(place);
    // Another master may end sooner. What the list tells to be shorter is another version, but no sample.
    const auto wanted = task.listedLength > 0s ? std::max<Milliseconds>(task.listedLength, sound.stated)
                                               : Milliseconds::max();
    // Each older copy asks for 95% of its own length, or less where a shorter one is wanted, but
    // not below half. For an old copy of 200 s, no listed length asks for 190 s, a wanted 180 s
    // for 171 s, and a wanted 30 s, raised to 100 s, for 95 s.
    return std::ranges::all_of(older, [&](const QString &path) {
        const Milliseconds length = library::soundLength(path).there;
        return sound.there >= std::clamp(wanted, length / 2, length) * 19 / 20;
    });
}

void SongCopies::keepOne(const QString &path, int songId, bool isUsersOwn) {
    QStringList older = of(songId);
    const bool isKnown = older.removeAll(path) > 0;
    // The library may still list files that have gone. They are dropped before the choice, or an
    // offline copy would give way to a song that is no longer there.
    older.removeIf([](const QString &old) { return !QFileInfo(old).isFile(); });
    if (older.isEmpty() || (isKnown && !isUsersOwn))
        return;
    if (!isUsersOwn)
        older = {path};
    for (const QString &unwanted : std::as_const(older))
        if (isInDownloadFolders(unwanted))
            QFile::remove(unwanted);
}
