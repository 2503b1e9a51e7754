#pragma once

#include "library/database/Database.h"
#include "platform/core/Notice.h"

namespace Notices {
// Once in a process: a newer Orvan has written the database. It is used as it is.
inline constexpr Notice<> NotificationDatabaseVersionTooHigh{u"NotificationDatabaseVersionTooHigh"};
} // namespace Notices

namespace library {

// That of the last step in resources/schema.
[[nodiscard]] int newestSchemaVersion();

// Brings the song database to a version by the migrations that it lacks, resources/schema/*.sql. Each step is
// done whole or not at all, so what fails can go on from there another time. A file of a newer version is
// left as it is; the first one in a process is announced as "NotificationDatabaseVersionTooHigh".
void upgradeSchema(Database &database, int version = newestSchemaVersion());

} // namespace library
