#pragma once

#include "platform/ui/Types.h"

#include <functional>

// A list whose rows have a view only while they are on the screen. A screen reader goes further.
class AccessibleRows {
public:
    // From top to bottom: headers and the like, and the rows with their number, from 0.
    struct Part {
        ViewPtr view; // none: a row that isn't on the screen
        int row = -1;
        int edge = -1; // of a section, with a number of its own: its view comes and goes as those of rows do
    };

    virtual ~AccessibleRows() = default;
    virtual std::vector<Part> accessibleParts() = 0;
    // Makes a view for a row off the screen, which lasts for this call.
    virtual void readRow(int row, const std::function<void(UIView &)> &read) = 0;
    virtual void bringRowIntoView(int row) = 0;
};
