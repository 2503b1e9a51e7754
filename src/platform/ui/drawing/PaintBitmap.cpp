/*
 * Draws an image into a rectangle, moved to whole device pixels if it needs no scaling there, and
 * leaves the painter's smoothing hint as it was.
 */
#include "platform/ui/drawing/PaintBitmap.h"

void paintOnPixels(QPainter &painter, const QRectF &rect, const QImage &pixels) {
    const auto toDevice = painter.deviceTransform();
    const auto place = toDevice.mapRect(rect);
    const bool fitsPixels = toDevice.type() <= QTransform::TxScale && toDevice.m11() > 0 &&
                            toDevice.m22() > 0 && place.size().toSize() == pixels.size();
    const bool smooth = painter.testRenderHint(QPainter::SmoothPixmapTransform);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth && !fitsPixels);
    // A place at 10.4 device pixels moves to 10, and is mapped back since drawImage() takes
    // logical coordinates.
    painter.drawImage(
        fitsPixels ? toDevice.inverted().mapRect(QRectF(place.topLeft().toPoint(), pixels.size())) : rect,
        pixels);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, smooth);
}
