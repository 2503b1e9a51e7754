#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Observation.h"

#include <QList>

// Asks the user whether the downloads whose files have gone since the last run shall be fetched again.
class LostDownloads {
public:
    // Before the library is synchronised, since that forgets a song without a file. The question comes after:
    // a file may only have been moved.
    void look();

private:
    void ask();

    QList<qint64> songIds_;
    Observation synchronized_;
    Lifetime lifetime_;
};
