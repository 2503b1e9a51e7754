#pragma once

#include "library/tags/SongTags.h"
#include "platform/core/Timer.h"

namespace library {

// As the player itself finds it in the file, which takes longer than to read what a header says. All 0 for a
// file that it doesn't play.
[[nodiscard]] SoundProperties measuredSound(const QString &path);

// What there is to be heard in a file, and what should be there by its own account. 0: none, or it doesn't
// say.
struct SoundLength {
    Milliseconds there{};
    Milliseconds stated{};
};
// Reads the whole file.
[[nodiscard]] SoundLength soundLength(const QString &path);

} // namespace library
