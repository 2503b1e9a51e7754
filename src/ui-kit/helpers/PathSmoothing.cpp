/*
 * Rebuilds a path as short straight pieces along a cubic curve, taking four neighbouring points
 * for the stretch between the middle two.
 */
#include "ui-kit/helpers/PathSmoothing.h"

#include <algorithm>

QPainterPath smoothedPathWithGranularity(const QPainterPath &path, int granularity) {
    const int count = path.elementCount();
    if (count < 4)
        return path;
    // The end points count twice, so that the curve reaches them.
    const auto point = [&](int index) { return QPointF(path.elementAt(std::clamp(index, 0, count - 1))); };

    QPainterPath smooth(point(0));
    smooth.setFillRule(path.fillRule());
    for (int index = 0; index + 1 < count; ++index) {
        const auto p0 = point(index - 1), p1 = point(index), p2 = point(index + 1), p3 = point(index + 2);
        // A granularity of 4 adds points at t = 0.25, 0.5 and 0.75 and then p2 itself; at 1 or
        // less the loop adds none and the points are joined directly.
        for (int step = 1; step < granularity; ++step) {
            const double t = static_cast<double>(step) / granularity;
            smooth.lineTo(0.5 * (2 * p1 + (p2 - p0) * t + (2 * p0 - 5 * p1 + 4 * p2 - p3) * t * t +
                                 (3 * p1 - p0 - 3 * p2 + p3) * t * t * t));
        }
        smooth.lineTo(p2);
    }
    return smooth;
}
