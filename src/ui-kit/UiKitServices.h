#pragma once

#include "platform/core/Notice.h"
#include "platform/ui/Types.h"

// What the floors above tell the kit.
namespace Notices {
// The pad's root frame has laid itself out for another way up.
inline constexpr Notice<> NotificationOrientationStateChanged{u"NotificationOrientationStateChanged"};
} // namespace Notices

// What the kit asks of parts that it doesn't know. Set once, when the application starts.
struct UiKitServices {
    // The root of the phone's screens and that of the pad's; the other one is null.
    std::function<ControllerPtr()> navigationController = [] { return nullptr; };
    std::function<ControllerPtr()> splitViewController = [] { return nullptr; };
    // Of the user who is logged in, in seconds since 1970.
    std::function<qint64()> birthday = [] { return 0; };
};

[[nodiscard]] UiKitServices &uiKitServices();
