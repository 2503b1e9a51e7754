#pragma once

#include <QString>

namespace library {

// Whether sound begins where the player looks for it. The tag library goes through a damaged file to its end,
// several times.
[[nodiscard]] bool hasMpegSound(const QString &path);

} // namespace library
