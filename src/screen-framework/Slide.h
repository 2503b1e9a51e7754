#pragma once

#include "platform/ui/views/UIView.h"

#include <algorithm>
#include <optional>

// How long a slide takes: the longest time, unless it goes on from a drag at that drag's velocity.
struct SlideTime {
    double shortest;
    double longest;

    [[nodiscard]] double seconds(double distance, std::optional<double> velocity) const {
        if (!velocity || std::abs(*velocity) <= 1)
            return longest;
        return std::clamp(std::abs(distance / *velocity), shortest, longest);
    }
};

// The frame of a view as it would be without its transform, which stays.
inline void setUntransformedFrame(UIView &view, const QRectF &frame) {
    if (view.transform().isIdentity())
        return view.setFrame(frame);
    view.setBounds({view.bounds().topLeft(), frame.size()});
    view.setCenter(frame.center());
}
