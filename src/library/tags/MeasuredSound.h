#pragma once

#include "library/tags/SongTags.h"

namespace library {

// As the player itself finds it in the file, which takes longer than to read what a header says. All 0 for a
// file that it doesn't play.
[[nodiscard]] SoundProperties measuredSound(const QString &path);

} // namespace library
