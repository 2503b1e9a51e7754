#pragma once

#include "platform/core/Observation.h"

// The desktop's screen-saver service. Without a desktop nothing happens. Main thread.
namespace ScreenSaver {

// An active screen saver locks and blanks the screen. Waking it lights the screen first, for the password.
[[nodiscard]] Observation watch(std::function<void(bool isBlanked)> blanked,
                                std::function<void(bool isLocked)> locked);

// Inhibits the screen saver, or allows it again. The calls are not counted.
void keepScreenLit(bool isKeptLit);

} // namespace ScreenSaver
