#pragma once

#include "library/synchronization/SongsSynchronizationManager.h"
#include "support/ManySongs.h"
#include "support/TaggedSong.h"

// The first of manySongs() as tagged files in Documents, each with a moment of sound. Answers their paths.
inline QStringList writeManySongs(qsizetype count = 50000) {
    constexpr qint64 OneDiskBlock = 4096;
    QStringList paths;
    for (const auto &song : manySongs().first(count)) {
        paths.append(song->absoluteUrl().toLocalFile());
        writeSong(paths.last(), {song->title(), song->artist(), song->album()});
        QFile::resize(paths.last(), OneDiskBlock);
    }
    return paths;
}

// Until the library has all files of Documents.
inline void readSongFiles() {
    ListManager::sharedListManager().ensureDBExecutable();
    const auto &pass = SongsSynchronizationManager::sharedSynchronizedManager();
    RunLoop::runUntil([&] { return pass.isSynchronizationFinished(); }, std::chrono::minutes(10));
    SongsSynchronizationManager::releasesharedInstance();
}
