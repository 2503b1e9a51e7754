#pragma once

#include <QString>

namespace ThemeValidation {

// Whether the skin in that folder can be used on this device: its player panel has version 4 or later, and
// its pictures are readable.
[[nodiscard]] bool validate(const QString &skinPath);

// Whether they aren't too large to be shown together.
[[nodiscard]] bool hasReadablePictures(const QString &skinPath);

} // namespace ThemeValidation
