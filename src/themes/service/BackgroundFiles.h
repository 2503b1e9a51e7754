#pragma once

#include "themes/ThemeTypes.h"

#include <QSize>
#include <QString>

class QImage;

// Stores and deletes background pictures, each with its small preview. Any thread.
namespace BackgroundFiles {

// For a picture that has been downloaded. When it is none, it is deleted.
[[nodiscard]] bool acceptDownloaded(const QString &name);

// As large and with as much of the photo as any window on a display of so many pixels can show, upright or
// lying. Its new name; null, with nothing left behind, when it could not be written.
[[nodiscard]] QString storePhoto(const QImage &photo, QSize display);

[[nodiscard]] bool remove(const QString &name, BackgroundType type); // false when the picture is still there

} // namespace BackgroundFiles
