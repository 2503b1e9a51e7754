#pragma once

#include <QImage>
#include <QPainter>

// Paints on a picture in points. Before Qt 6.8 or so, QPainter takes a device pixel ratio below 1, that of a
// small window, for 1: this adds what is missing.
class PicturePainter : public QPainter {
public:
    explicit PicturePainter(QImage &picture) : QPainter(&picture) {
        const double missing = picture.devicePixelRatio() / deviceTransform().m11();
        scale(missing, missing);
    }
};
