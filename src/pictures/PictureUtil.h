#pragma once

#include "foundation/settings/TypedSettings.h"

#include <QStringList>

// Where pictures, their records and their thumbnails are kept. Folders end in "/". Names come from tags and
// replies, so each is made into one harmless file name first.
namespace PictureUtil {

[[nodiscard]] QString pictureFileDirectory();
[[nodiscard]] QString artistDirectory(const QString &artist);
// The file that is there, else the ".jpg" that a download makes.
[[nodiscard]] QString pictureFilePathWithArtist(const QString &artist, const QString &name);
[[nodiscard]] QStringList enumeratePictureArtistDirectory(const QString &artist); // file names, sorted

[[nodiscard]] QString pictureCacheFileDirectory();
[[nodiscard]] QString pictureCacheFilePath(const QString &identifier);

[[nodiscard]] QString songThumbnailDirectory();
[[nodiscard]] QString artistThumbnailDirectory();
[[nodiscard]] QString songThumbnailFile(const QString &identifier);
[[nodiscard]] QString artistThumbnailFile(const QString &artist);

void ensurePictureDirectory(); // all of them
[[nodiscard]] quint64 totalCacheSize();
void clearCaches();

// A picture's name on its server, from the four "uid" attributes of a search reply.
[[nodiscard]] QString generatePictureCode(const QString &uid0, const QString &uid1, const QString &uid2,
                                          const QString &uid3);

inline constexpr DownloadModeSetting AutoDownload{"AutoDownloadPicture", DownloadMode::On};
[[nodiscard]] bool autoDownloadPicture(); // as far as the setting and the network go

} // namespace PictureUtil
