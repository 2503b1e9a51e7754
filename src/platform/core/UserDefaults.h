#pragma once

#include <QVariant>

// Small values that outlive the process, kept in Library/Preferences. Any thread may use them.
namespace UserDefaults {

QVariant value(const QString &key);
// Reaches the file soon; an invalid value removes the key.
void setValue(const QString &key, const QVariant &value);
void remove(const QString &key);
// Writes to the disk now.
bool synchronize();

} // namespace UserDefaults
