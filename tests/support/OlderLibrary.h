#pragma once

#include "library/database/Rescue.h"

#include <QFile>

// Leaves of a library, which nobody may have open, what the version before the last great change had: that
// one read files in another way, and knew nothing that has been added since. Then makes the changes.
inline void makeOlder(const QString &path, const QByteArray &changes = {}) {
    const QString older = path + ".older";
    {
        library::Database library(path), made(":memory:");
        library.execute("PRAGMA user_version = 21");
        library::takeAll(library, made);
        made.execute(changes.constData());
        made.copyTo(older);
    }
    QFile::remove(path);
    QFile::rename(older, path);
}
