#pragma once

#include <QHash>
#include <QString>
#include <algorithm>
#include <optional>

namespace library {

// Where a song's file stands, as the database has it.
struct StoredPath {
    explicit StoredPath(const QString &path)
        : folder(path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 0))),
          name(path.mid(path.lastIndexOf(u'/') + 1)) {}

    QString folder;
    QString name;
};

// A file as it was when its songs were written.
struct StoredFile {
    qint64 size = 0;
    qint64 modified = 0; // in seconds since 2001
    // Its last change, be it of its name alone: in milliseconds since 1970, or 0 where the disk doesn't tell.
    // An older version didn't note it.
    std::optional<qint64> changed = {};

    [[nodiscard]] bool isStill(const StoredFile &present) const {
        return size == present.size && modified == present.modified &&
               (!changed || changed == present.changed);
    }
};
using StoredFiles = QHash<QString, StoredFile>; // by their paths below the application's home

} // namespace library
