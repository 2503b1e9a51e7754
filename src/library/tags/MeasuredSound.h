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

    // Whether all of a song has come from the service: by its own account, else by the service's list, which
    // tells its length or 0. Both may be wrong, so a doubt costs one more try, past any cache: what comes
    // twice the same is all that there is.
    [[nodiscard]] bool isWhole(std::chrono::seconds listed, bool cameTwice) const;
};
// Reads the whole file.
[[nodiscard]] SoundLength soundLength(const QString &path);

} // namespace library
