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

    [[nodiscard]] bool reaches(Milliseconds length) const; // but for rounding
};
// Reads the whole file.
[[nodiscard]] SoundLength soundLength(const QString &path);

// Whether all of a song has come from the service: no server is believed to know. The service's list tells
// its length and how many bytes it has at least, or 0.
[[nodiscard]] bool isWholeSong(const SoundLength &sound, qint64 bytes, Milliseconds listed,
                               qint64 leastBytes);

} // namespace library
