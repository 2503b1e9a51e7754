#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>
#include <optional>

// For what the program remembers of its user.
inline constexpr QFile::Permissions ForOwnerOnly = QFile::ReadOwner | QFile::WriteOwner;

// Writes the whole file to the disk and then renames it over the old one: whoever reads, and whatever
// happens in between, finds either the old contents or the new. The folder must exist. False when the old
// contents stay, on a full disk for one.
[[nodiscard]] bool writeAtomically(const QString &path, const QByteArray &contents,
                                   std::optional<QFile::Permissions> permissions = std::nullopt);

// For a file that is to take another's place: else a power cut might leave half of it there. The last bytes
// may wait in memory until here, and only now turn out to have no room.
[[nodiscard]] bool reachesTheDisk(QFileDevice &file);

// Unlike QFile::rename, this takes the place of an older file, in one step. When it is false, errno says why.
bool renameOver(const QString &from, const QString &to);

// Whether the folder's disk refuses even a few bytes, or lets its user have no more of them.
[[nodiscard]] bool hasNoRoom(const QString &folder);
