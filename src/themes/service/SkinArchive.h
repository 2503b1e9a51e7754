#pragma once

#include <QString>

// The zip archives in which skins come. They come from outside. Any thread.
namespace SkinArchive {

// Unpacks all of it below an empty folder. False, with a part of it left there, when the archive is damaged,
// names a place outside the folder, holds anything but files and folders, or is far larger than a skin.
[[nodiscard]] bool unpack(const QString &archive, const QString &folder);

// Makes the archive's folder the downloaded skin of that name: all of it, or nothing. The archive is deleted
// either way.
[[nodiscard]] bool install(const QString &archive, const QString &name);

} // namespace SkinArchive
