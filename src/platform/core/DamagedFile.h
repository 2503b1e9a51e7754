#pragma once

#include <QString>

// Says that a file can't be read and puts it aside as "NAME.damaged", where whoever writes the file next
// doesn't put an end to what can still be read in it by eye. A missing or empty one is left alone.
void setDamagedFileAside(const QString &path);
