#pragma once

#include "library/database/Database.h"

namespace library {

constexpr int newestSchemaVersion = 21;

// Brings the song database to a version by the steps that it lacks, resources/schema/*.sql. Each step is done
// whole or not at all, so what fails can go on from there another time. A file of a newer version is left as
// it is; the first one in a process is announced as "NotificationDatabaseVersionTooHigh".
void upgradeSchema(Database &database, int version = newestSchemaVersion);

} // namespace library
