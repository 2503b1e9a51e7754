#pragma once

#include <QString>

// Logs that a file can't be read and keeps it as "NAME.damaged", so that the next write doesn't destroy what
// could still be recovered by hand. A missing or empty one is left alone.
void setDamagedFileAside(const QString &path);
