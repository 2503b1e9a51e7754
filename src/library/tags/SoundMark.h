#pragma once

#include <QString>

namespace library {

// What a song is known by whatever its tags say and wherever its file lies: a number made of its sound. A
// lossless file that was only packed anew keeps it. 0 when there is no sound to be read.
[[nodiscard]] qint64 soundMark(const QString &path);

} // namespace library
