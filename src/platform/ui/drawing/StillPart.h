#pragma once

#include "platform/ui/Types.h"

#include <QRegion>
#include <algorithm>
#include <vector>

// What lies still at the back of a view that moves, or that something large moves in front of: its ground and
// the first of its subviews. The view's picture holds that much.
struct StillPart {
    std::size_t subviews = 0;
    QRectF area;         // that the picture shows: whole pixels, once the view has come to rest
    QRegion painted;     // of the picture: the rest hasn't been in sight yet
    bool isExact = true; // since the last frame it has left on the screen what the view itself would
    int busyFrames = 0;  // in a row, in which it changed all the same

    [[nodiscard]] bool holds(const UIView &subview, const std::vector<ViewPtr> &all) const {
        return std::ranges::find(all, &subview, &ViewPtr::get) - all.begin() <
               static_cast<std::ptrdiff_t>(subviews);
    }
};
