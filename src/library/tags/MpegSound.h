#pragma once

#include <QString>

namespace library {

// Whether an MPEG frame begins within the range that the player searches. Checked first, since the tag
// library scans a damaged file to its end, several times.
[[nodiscard]] bool hasMpegSound(const QString &path);

} // namespace library
