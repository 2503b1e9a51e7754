#pragma once

#include <QString>

// Deletes a file or folder of the user's own: into the desktop's trash where its disk has one, else for good.
// A link goes without what it points to. False when something is still there.
bool discardUserFile(const QString &path);
