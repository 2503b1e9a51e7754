#pragma once

#include <QString>

// Warns that one of the program's own files can't be read and keeps it as "NAME.damaged", so that the next
// write doesn't destroy what could still be recovered by hand. A missing or empty one is left alone, and so
// is one that may not be read.
void setDamagedFileAside(const QString &path);
