#pragma once

#include <QPainterPath>

// A Catmull-Rom spline through all points of the path, control points included, made of so many straight
// pieces between two neighbours. A path of fewer than four points stays as it is.
[[nodiscard]] QPainterPath smoothedPathWithGranularity(const QPainterPath &path, int granularity);
