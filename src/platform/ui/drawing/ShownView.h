#pragma once

#include <QRectF>
#include <QTransform>

class UIView;

// What is on the screen of a view at this moment, travels and layer animations included.
struct ShownView {
    explicit ShownView(const UIView &view);

    QRectF bounds;
    QTransform toSuperview;
    double alpha;
    bool visible;
    bool moving;   // the next frame will show it elsewhere, or more or less of what lies behind
    bool changing; // the next frame will show something else in it

    QRectF extent(const UIView &view) const; // of all that it paints itself
};
