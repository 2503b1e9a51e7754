#pragma once

#include "platform/ui/Types.h"

// The window turns as a whole; this is for a view that is to lie differently from it.
namespace DeviceOrientation {

[[nodiscard]] double angleFromOrientation(Orientation orientation); // radians

// The last way up that was one of the four; lying at first.
[[nodiscard]] Orientation validDeviceOrientation();
void setValidDeviceOrientation(Orientation orientation);

} // namespace DeviceOrientation

void transformViewWithOrientation(UIView &view, Orientation orientation);
