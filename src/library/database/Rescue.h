#pragma once

#include "library/database/Database.h"

namespace library {

// Copies what can still be read of a damaged song database into a new one and answers the number of rows:
// none of an older version.
int rescueRows(Database &database, const QString &damagedPath);

} // namespace library
