#pragma once

#include <QRectF>
#include <QTransform>

class UIView;

// A view's presentation values at this moment, with all its animations applied.
struct ShownView {
    explicit ShownView(const UIView &view);

    QRectF bounds;
    QTransform toSuperview;
    double alpha;
    bool visible;
    bool moving;   // the next frame will show it elsewhere, or with another opacity
    bool changing; // the next frame will show something else in it

    QRectF extent(const UIView &view) const; // of all that it paints itself
};
