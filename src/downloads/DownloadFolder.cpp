/*
 * Tells the user's changes in the download folder from the program's own, and has the library look
 * again after the former. An added song that the list already knows by its path counts as the
 * program's. All work on the monitor goes through one serial queue.
 */
#include "downloads/DownloadFolder.h"

#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"

DownloadFolder::DownloadFolder()
    : queue_(DispatchQueue::serial(QStringLiteral("download folder"))),
      moniter_(std::make_shared<DirectoryMoniter>(MonitorredDirectory(library::downloadDirectory()),
                                                  static_cast<DirectoryChangedDelegate &>(*this), queue_)) {
    queue_.async([moniter = moniter_] { moniter->start(); });
    musicFolder_ = Notices::MusicFolderChanged.observe([this] {
        queue_.async(
            [moniter = moniter_] { moniter->removeDirectoryToMoniter(library::downloadDirectory()); });
        watch();
    });
}

DownloadFolder::~DownloadFolder() {
    // Waits for the queued work, whose copies of the pointer would otherwise keep the monitor
    // beyond its delegate.
    queue_.sync([this] { moniter_.reset(); });
}

void DownloadFolder::watch() {
    queue_.async([moniter = moniter_] { moniter->addDirectoryToMoniter(library::downloadDirectory()); });
}

void DownloadFolder::didChangeAtDirectory(const QString &directory, const QSet<FileAttribute> &changes) {
    const QString folder = filePathRelateToApplicationHome(directory) + u'/';
    const bool isByHand = std::ranges::any_of(changes, [&](const FileAttribute &entry) {
        // A listed song that is added is passed over, but its removal counts, as does adding a
        // song that isn't listed.
        return isSupportedMusicFile(entry.name) &&
               (entry.userAction != FileAttribute::Action::Added ||
                !ListManager::sharedListManager().mediaItemsWithFilePath(folder + entry.name));
    });
    if (isByHand)
        SongsSynchronizationManager::sharedSynchronizedManager().lookAgain();
}
