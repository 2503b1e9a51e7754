#pragma once

#include "platform/core/Singleton.h"

#include <functional>

// What the lyrics ask of parts that they don't know. Set once, when the application starts.
struct LyricServices {
    // Looks for a newer version of the program, unasked; after each search.
    std::function<void()> checkClientUpdate = [] {};
};

[[nodiscard]] inline LyricServices &lyricServices() {
    return Singleton<LyricServices>::get();
}
