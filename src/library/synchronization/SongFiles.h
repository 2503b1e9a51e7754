#pragma once

#include "foundation/files/Directories.h"
#include "library/lists/ListManager.h"

#include <QHash>

// Whether the player knows what to do with a file of that name.
[[nodiscard]] bool isSupportedMusicFile(const QString &path);
[[nodiscard]] const QStringList &audioMediaFileExtension();

namespace library {

// An audio file as it stands on the disk. Its cue sheet, if it has one, lies beside it under the same name
// and counts as a part of it.
struct SongFile {
    qint64 size = 0;
    qint64 modified = 0; // milliseconds since 1970
    QString sheet = {};  // whole path
    qint64 sheetModified = 0;
    qint64 changed = 0; // either of them, be it by a new name
    qint64 node = 0;

    // Another time whenever there is something new to read, also when a sheet has come or gone.
    [[nodiscard]] QDateTime lastChange() const;
    [[nodiscard]] StoredFile asStored() const;

    // The songs in it: the sheet's, else the whole file. None when there is no such file any more.
    [[nodiscard]] QList<MediaItemPtr> readSongs(const QString &path) const;
};

// By their paths below the application's home.
using SongFiles = QHash<QString, SongFile>;
void addSongFiles(SongFiles &files, const QString &directory, const QSet<FileAttribute> &contents);

// Where downloads go. Made when the first one comes: the folder above it may be the user's own.
[[nodiscard]] QString downloadDirectory();

} // namespace library
