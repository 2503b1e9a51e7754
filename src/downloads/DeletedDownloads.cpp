/*
 * Has the library look for songs again when a supported music file is removed from the download
 * folder. The monitor is started, moved to a changed folder and let go on one serial queue, which
 * keeps these steps in order.
 */
#include "downloads/DeletedDownloads.h"

#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"

DeletedDownloads::DeletedDownloads()
    : queue_(DispatchQueue::serial(QStringLiteral("deleted downloads"))),
      moniter_(std::make_shared<DirectoryMoniter>(MonitorredDirectory(library::downloadDirectory()),
                                                  static_cast<DirectoryChangedDelegate &>(*this), queue_)) {
    queue_.async([moniter = moniter_] { moniter->start(); });
    musicFolder_ = Notices::MusicFolderChanged.observe([this] {
        queue_.async(
            [moniter = moniter_] { moniter->removeDirectoryToMoniter(library::downloadDirectory()); });
        watch();
    });
}

DeletedDownloads::~DeletedDownloads() {
    // The monitor has this object as its delegate. Waiting on the queue lets the work queued
    // earlier, which holds the monitor too, finish before the object goes.
    queue_.sync([this] { moniter_.reset(); });
}

void DeletedDownloads::watch() {
    queue_.async([moniter = moniter_] { moniter->addDirectoryToMoniter(library::downloadDirectory()); });
}

void DeletedDownloads::didChangeAtDirectory(const QString &, const QSet<FileAttribute> &changes) {
    const bool hasLostASong = std::ranges::any_of(changes, [](const FileAttribute &entry) {
        return entry.userAction == FileAttribute::Action::Removed && isSupportedMusicFile(entry.name);
    });
    if (hasLostASong)
        SongsSynchronizationManager::sharedSynchronizedManager().lookAgain();
}
