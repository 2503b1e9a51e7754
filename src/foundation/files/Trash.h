#pragma once

#include <QString>

// Deletes a file or folder of the user's own: into the desktop's trash, or for good where its disk has none
// or no room for it. A link goes without what it points to. False when it is still there.
bool discardUserFile(const QString &path);
