#pragma once

#include "platform/ui/Types.h"

#include <functional>
#include <vector>

// An animation of the presentation alone: the view's model values don't change.
struct LayerAnimation {
    enum Kind { MoveX, MoveY, Rotation, Scale, Height, Alpha } kind; // moves: offsets; others: the value
    std::vector<double> values;
    double duration; // seconds
    std::vector<double> keyTimes = {};
    Curve curve = Curve::Linear;
    double delay = 0;
    int repeat = 1;              // 0: endless
    bool holdEnd = false;        // keeps the last picture until removed
    Deferred<bool> stopped = {}; // false, in a later turn, on removal and replacement

    // The value after so many seconds; nothing before the delay is over or once it has ended.
    [[nodiscard]] bool valueAt(double seconds, double &value) const;
    [[nodiscard]] bool endedAt(double seconds) const;
};
