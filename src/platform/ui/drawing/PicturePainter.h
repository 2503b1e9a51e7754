#pragma once

#include <QImage>
#include <QPainter>

// Paints on a picture in points. QPainter alone takes a device pixel ratio below 1, that of a small window,
// for 1.
class PicturePainter : public QPainter {
public:
    explicit PicturePainter(QImage &picture) : QPainter(&picture) {
        if (const double ratio = picture.devicePixelRatio(); ratio < 1)
            scale(ratio, ratio);
    }
};
