#pragma once

#include <QString>

namespace library {

// Makes a new song database of all that can still be read of a damaged one, and answers the number of rows.
// It is whole and on the disk then; else it throws a DatabaseError.
int rescueDatabase(const QString &damagedPath, const QString &newPath);

} // namespace library
