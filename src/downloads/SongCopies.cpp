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

// Where file and list agree, a shorter version is what was wanted.
bool SongCopies::isWhole(const QString &file, const RequestInfo &task, const QString &place) {
    const library::SoundLength sound = library::soundLength(file);
    const std::chrono::seconds listed(task.listedLength);
    if (!library::isWholeSong(sound, QFileInfo(file).size(), listed, task.leastFileSize))
        return false;
    if (listed > 0s && sound.reaches(std::max<Milliseconds>(listed, sound.stated)))
        return true;
    QStringList older = of(task.songId());
    older.removeIf([&](const QString &path) { return path == place || !isInDownloadFolders(path); });
    older.append(place);
    return std::ranges::all_of(older, [&](const QString &path) {
        return sound.there >= library::soundLength(path).there * 19 / 20; // another master may end sooner
    });
}

void SongCopies::keepOne(const QString &path, int songId, bool isUsersOwn) {
    QStringList older = of(songId);
    const bool isKnown = older.removeAll(path) > 0;
    older.removeIf([](const QString &old) { return !QFileInfo(old).isFile(); });
    if (older.isEmpty() || (isKnown && !isUsersOwn))
        return;
    if (!isUsersOwn)
        older = {path};
    for (const QString &unwanted : std::as_const(older))
        if (isInDownloadFolders(unwanted))
            QFile::remove(unwanted);
}
