#pragma once

#include <QByteArray>
#include <QString>

// All that a file holds; null when there is none. A disk that hesitates is asked again for some seconds. What
// it still refuses reads as if it weren't there, and is left alone for as long as the program runs.
[[nodiscard]] QByteArray readWhole(const QString &path);

// Whether the file could not be read: nobody knows what it holds, so it is neither replaced nor removed.
// writeAtomically heeds it by itself.
[[nodiscard]] bool isLeftAlone(const QString &path);

// Keeps a file whose contents make no sense as "NAME.damaged", so that the next write doesn't destroy what
// could still be recovered by hand. PropertyList and KeyedArchive do so with what they read.
void setDamagedFileAside(const QString &path, const QByteArray &contents);
