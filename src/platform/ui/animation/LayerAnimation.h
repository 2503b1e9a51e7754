#pragma once

#include "platform/ui/Types.h"

#include <functional>
#include <vector>

// A movement of the picture alone: the view's own values never learn of it.
struct LayerAnimation {
    enum Kind { MoveX, MoveY, Rotation, Scale, Height, Alpha } kind; // moves: offsets; others: the value
    std::vector<double> values;
    double duration; // seconds
    std::vector<double> keyTimes = {};
    Curve curve = Curve::Linear;
    double delay = 0;
    int repeat = 1;                                  // 0: endless
    bool holdEnd = false;                            // keeps the last picture until removed
    std::function<void(bool finished)> stopped = {}; // also on removal and replacement, in a later turn

    // The value after so many seconds; nothing before the delay is over or once it has ended.
    [[nodiscard]] bool valueAt(double seconds, double &value) const;
    [[nodiscard]] bool endedAt(double seconds) const;
};
