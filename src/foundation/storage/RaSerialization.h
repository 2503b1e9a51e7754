#pragma once

#include <QVariant>

// Small objects that outlive the process, archived in the user defaults. Any thread may use them.
namespace RaSerialization {

void addObject(const QVariant &object, const QString &key); // a missing one changes nothing
[[nodiscard]] QVariant objectForKey(const QString &key);    // invalid when there is none
void removeObjectForKey(const QString &key);
void synchronize(); // writes to the disk now

} // namespace RaSerialization
