#pragma once

#include "themes/ThemeTypes.h"

#include <QSize>
#include <QString>

class QImage;

// Stores and deletes background pictures, each with its small preview. Any thread.
namespace BackgroundFiles {

// For a picture that has been downloaded. When it is none, it is deleted.
[[nodiscard]] bool acceptDownloaded(const QString &name);

// Cuts the photo's middle to the shape of a screen of so many pixels. Its new name; null, with nothing left
// behind, when it could not be written.
[[nodiscard]] QString storePhoto(const QImage &photo, QSize screen);

[[nodiscard]] bool remove(const QString &name, BackgroundType type); // false when the picture is still there

} // namespace BackgroundFiles
