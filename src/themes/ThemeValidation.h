#pragma once

#include <QString>

namespace ThemeValidation {

// Whether the skin in that folder can be used on this device: its player panel has version 4 or later.
[[nodiscard]] bool validate(const QString &skinPath);

} // namespace ThemeValidation
