#pragma once

#include <QImage>
#include <QPainter>

// In pixels. Rows may lie halfway between two, where the last digit would send some up and others down.
constexpr double PastHalfway = 1e-6;

// Pixel on pixel there is nothing to smooth, and only without smoothing does Qt copy plainly. With it, it
// hands the rows to its thread pool and waits.
void paintBitmap(QPainter &painter, const QRectF &rect, const QImage &pixels);

// A bitmap that was made for this place: on whole pixels, for between two it would blur, or lose lines.
void paintOnPixels(QPainter &painter, const QRectF &rect, const QImage &pixels);
