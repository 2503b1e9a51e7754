#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QStringList>

// The application's pictures, drawn from the rows of resources/look/pictures.tsv. UIImage::named finds them
// in every program that is linked with this library. Any thread may ask.
namespace Pictures {

// The ground that a picture is made for; only those of skins differ by it.
enum class Ground { Light, Dark };

// With or without an extension; null when there is none of that name.
[[nodiscard]] UIImage named(const QString &name, Ground ground = Ground::Light);
[[nodiscard]] QStringList names();

} // namespace Pictures
