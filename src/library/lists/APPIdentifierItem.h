#pragma once

#include <QString>

// An application whose folders the library reads, with fingerprints of what it last found there.
struct APPIdentifierItem {
    int dbID = 0;
    QString bundleIdentifier;
    QString appUUID;
    quint64 persistentIdOfFilePaths = 0;
    quint64 persistentIdOfModificationDates = 0;
};
