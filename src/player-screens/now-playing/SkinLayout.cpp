/*
 * Maps the frames of a skin's page to places in the window. The constructor settles the page's
 * size and scale once, and place() works from these alone, so its results don't depend on earlier
 * calls. Nothing is enlarged, as the scale stops at 1.
 */
#include "player-screens/now-playing/SkinLayout.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double NearlyCentred = 8;

// Room for a button under the status bar.
double headLineOf(QSizeF page) {
    return std::min(page.width(), page.height()) > 400 ? 100 : 70;
}

} // namespace

// isLandscape() reads window_, and the scale needs page_, so the fields must stay declared in that
// order.
SkinLayout::SkinLayout(QSizeF uprightPage, QSizeF window)
    : window_(window),
      page_(uprightPage.isEmpty() ? window
            : isLandscape()       ? uprightPage.transposed()
                                  : uprightPage),
      scale_(page_.isEmpty()
                 ? 1
                 : std::min({1.0, window.width() / page_.width(), window.height() / page_.height()})) {}

QRectF SkinLayout::place(const QRectF &frame, bool isBackdrop) const {
    const auto spare = window_ - page_ * scale_;
    // A page of 320 by 480 in a window of 400 by 600 keeps scale 1 and moves by 40 and 60.
    auto shift = QPointF(spare.width(), spare.height()) / 2;
    if (frame.bottom() <= headLineOf(page_)) {
        shift.setY(0);
        if (std::abs(frame.center().x() - page_.width() / 2) > NearlyCentred)
            shift.setX(frame.left() < page_.width() / 2 ? 0 : spare.width());
    }
    // Whole points keep pictures and letters sharp.
    const auto origin = frame.topLeft() * scale_;
    QRectF placed(scale_ < 1 ? QPointF((origin + shift).toPoint()) : origin + shift.toPoint(),
                  scale_ < 1 ? QSizeF((frame.size() * scale_).toSize()) : frame.size());
    if (!isBackdrop)
        return placed;
    // Each setter moves one edge and leaves the opposite one where it is, so a backdrop is
    // stretched, not shifted.
    if (frame.left() <= 0)
        placed.setLeft(frame.left());
    if (frame.top() <= 0)
        placed.setTop(frame.top());
    if (frame.right() >= page_.width())
        placed.setRight(window_.width());
    if (frame.bottom() >= page_.height())
        placed.setBottom(window_.height());
    return placed;
}
