#pragma once

#include "platform/core/Observation.h"

// What the machine would sleep through.
enum class AwakeFor {
    Lyrics, // the screen stays lit, too
    Video,  // the same
    Music,  // the screen may go dark
};

// What the desktop does while nobody touches the machine. Without a desktop nothing happens. Main thread.
namespace ScreenSaver {

// An active screen saver locks and blanks the screen. Waking it lights the screen first, for the password.
[[nodiscard]] Observation watch(std::function<void(bool isBlanked)> blanked,
                                std::function<void(bool isLocked)> locked);

// Each reason counts by itself.
void stayAwake(AwakeFor reason, bool isOn);

} // namespace ScreenSaver
