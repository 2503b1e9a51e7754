#pragma once

#include <QRectF>

// Fits a skin's page, which is drawn for one size, into a window of any size. In a smaller one it shrinks as
// a whole. In a larger one it stands in the middle, except that its head line keeps to the top and to the
// sides, and that backdrops which reach an edge go on reaching it.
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
