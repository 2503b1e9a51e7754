#pragma once

#include <QImage>
#include <QPainter>

// One that has as many pixels as its place is painted on the nearest ones: between two it would blur, or lose
// lines. Pixel on pixel there is nothing to smooth, and only without smoothing does Qt copy plainly. With it,
// it hands the rows to its thread pool and waits.
void paintOnPixels(QPainter &painter, const QRectF &rect, const QImage &pixels);
