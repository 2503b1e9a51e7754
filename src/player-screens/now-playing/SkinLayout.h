#pragma once

#include <QRectF>

// Fits a skin's page, which is drawn for one size, into a window of any size. In a smaller one it shrinks as
// a whole. In a larger one it stands in the middle, except that its head line stays at the top, what is in
// the head line's corners stays in the window's, and backdrops that reach an edge go on reaching it.
class SkinLayout {
public:
    SkinLayout(QSizeF uprightPage, QSizeF window);

    bool isLandscape() const { return window_.width() > window_.height(); }
    double scale() const { return scale_; }
    QRectF place(const QRectF &frame, bool isBackdrop = false) const;

private:
    QSizeF window_;
    QSizeF page_; // the way up that the window is
    double scale_;
};
