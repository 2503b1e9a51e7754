#pragma once

#include <QString>
#include <optional>

namespace library {

// Makes a new song database of all that can still be read of a damaged one, and answers the number of rows;
// nothing when it isn't damaged after all. It is whole and on the disk then; else it throws a DatabaseError.
std::optional<int> rescueDatabase(const QString &damagedPath, const QString &newPath);

} // namespace library
