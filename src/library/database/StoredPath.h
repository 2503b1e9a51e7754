#pragma once

#include <QString>
#include <algorithm>

namespace library {

// Where a song's file stands, as the database has it.
struct StoredPath {
    explicit StoredPath(const QString &path)
        : folder(path.left(std::max<qsizetype>(path.lastIndexOf(u'/'), 0))),
          name(path.mid(path.lastIndexOf(u'/') + 1)) {}

    QString folder;
    QString name;
};

} // namespace library
