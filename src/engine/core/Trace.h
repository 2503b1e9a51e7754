#pragma once

#include "engine/core/EngineSettings.h"

#include <cstdio>

namespace engine {

// One line on standard output while the log switch is on. Not for the thread that renders the sound, and
// never with a whole address: it may carry a key.
template <class... Values>
void trace(const char *format, Values... values) {
    if (EngineLogSwitch > 0) {
        char line[512];
        if constexpr (sizeof...(Values) == 0)
            std::snprintf(line, sizeof line, "%s", format);
        else
            std::snprintf(line, sizeof line, format, values...);
        std::puts(line);
    }
}

} // namespace engine
