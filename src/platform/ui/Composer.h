#pragma once

#include "platform/core/RunLoop.h"

#include <QImage>
#include <QRegion>
#include <QTransform>
#include <functional>

class QPainter;
class UIView;

// Makes the frames of a window: lays out what is marked, lets views draw themselves, finds out what changed
// on the screen and paints that. Nothing marked and nothing moving: no frame.
class Composer {
public:
    Composer(UIView &root, std::function<void(const QRegion &)> repaint);

    void schedule();           // a frame is due, at most 60 a second
    void makeFrame();          // now
    void forget(UIView &view); // it leaves the screen with all that it holds

    // Paints the view and what lies in it as it is shown now, in its superview's coordinates.
    static void paint(const UIView &view, QPainter &painter);
    static QImage picture(UIView &view, double scale);

private:
    struct Shown;
    class ViewPainter;

    void layOut(UIView &view);
    void update(UIView &view, const QTransform &parentToWindow, const QRectF &clip, bool changed);
    void damage(const QRectF &area);

    UIView &root_;
    std::function<void(const QRegion &)> repaint_;
    Timer next_;
    Milliseconds last_{-1000};
    QRegion damage_;
    bool scheduled_ = false;
    bool making_ = false;
    bool again_ = false; // something moves on or was marked too late
};
