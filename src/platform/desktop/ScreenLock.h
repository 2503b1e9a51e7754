#pragma once

#include "platform/core/Observation.h"

// Tells, on the main thread, when the desktop locks its screen or unlocks it.
[[nodiscard]] Observation watchScreenLock(std::function<void(bool isLocked)> changed);
