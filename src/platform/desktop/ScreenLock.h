#pragma once

#include "platform/core/Observation.h"

// Tells, on the main thread, when the desktop locks its screen and when the user is back.
[[nodiscard]] Observation watchScreenLock(std::function<void(bool isLocked)> changed);
