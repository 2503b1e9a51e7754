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

// The file may state its length, or that of a longer one from which it was cut. The service's list may be
// wrong in the length or in the size, but hardly in both. Where file and list agree, a shorter version is
// what was wanted.
bool SongCopies::isWhole(const QString &file, const RequestInfo &task, const QString &place) {
    constexpr Milliseconds Rounding = 1s;
    const auto [there, stated] = library::soundLength(file);
    const Milliseconds listed = std::chrono::seconds(task.listedLength);
    const bool isAsStated = there + Rounding >= stated;
    const bool isAsListed = listed > 0ms && there + Rounding >= listed;
    const bool isAsLargeAsListed =
        QFileInfo(file).size() >= task.leastFileSize && (task.leastFileSize > 0 || listed == 0ms);
    if (there == 0ms || !(isAsListed || (stated > 0ms ? isAsStated : isAsLargeAsListed)))
        return false;
    if (isAsStated && isAsListed)
        return true;
    QStringList older = of(task.songId());
    older.removeIf([&](const QString &path) { return path == place || !isInDownloadFolders(path); });
    older.append(place);
    return std::ranges::all_of(older, [there = there](const QString &path) {
        return there >= library::soundLength(path).there * 19 / 20; // another master may end sooner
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
