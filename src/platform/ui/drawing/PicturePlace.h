/*
 * Computes the rectangle to paint a picture into, which may reach beyond the bounds, so clipping
 * is up to the caller.
 */
#pragma once

#include "platform/ui/Types.h"

#include <QRectF>

// Where a picture of that size stands in a view.
inline QRectF picturePlace(ContentMode mode, const QSizeF &picture, const QRectF &bounds) {
    const auto middle = bounds.center();
    const auto centred = [&](const QSizeF &size) {
        return QRectF(middle - QPointF(size.width(), size.height()) / 2, size);
    };
    switch (mode) {
    case ContentMode::Stretch:
        return bounds;
    case ContentMode::Fit:
        // A picture of 200 x 100 in bounds of 100 x 100 becomes 100 x 50, 25 below the top.
        return centred(picture.scaled(bounds.size(), Qt::KeepAspectRatio));
    case ContentMode::Fill:
        // The same picture stays 200 x 100 here and begins 50 left of the bounds.
        return centred(picture.scaled(bounds.size(), Qt::KeepAspectRatioByExpanding));
    case ContentMode::Top:
        return {QPointF(middle.x() - picture.width() / 2, bounds.top()), picture};
    case ContentMode::Bottom:
        return {QPointF(middle.x() - picture.width() / 2, bounds.bottom() - picture.height()), picture};
    case ContentMode::Left:
        return {QPointF(bounds.left(), middle.y() - picture.height() / 2), picture};
    }
    return bounds;
}
