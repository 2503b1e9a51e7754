#pragma once

#include "platform/core/RunLoop.h"

#include <QRegion>
#include <QTransform>
#include <functional>

class UIView;

// The compositor of a window: lays out and redraws the dirty views, computes the damaged region and paints
// it. With nothing dirty and nothing animating there is no frame.
class Composer {
public:
    Composer(UIView &root, std::function<void(const QRegion &)> repaint);

    void schedule();  // a frame is due, at most 60 a second
    void makeFrame(); // now
    void catchUp();   // with what has changed since the last frame, which is about to be painted
    bool isDue() const { return scheduled_; }
    void forget(UIView &view); // it leaves the screen with all that it holds

    // Lays out and draws what is marked in a view that needn't be on the screen.
    static void prepare(UIView &view, double scale);

private:
    void layOut(UIView &view);
    static QRectF draw(UIView &view, double scale); // says what it drew anew
    // Says whether the view or something in it looks other than in the last frame.
    bool update(UIView &view, const QTransform &parentToWindow, const QRectF &clip, bool changed);
    void damage(const QRectF &area);

    UIView &root_;
    std::function<void(const QRegion &)> repaint_;
    Timer next_;
    Milliseconds last_{-1000};
    QRegion damage_;
    bool scheduled_ = false;
    bool making_ = false;
    bool again_ = false; // something moves on, was marked too late, or has changed since the frame
};
