/*
 * Paints a ring of spokes with rising opacity and leaves the turning to a rotation animation under
 * the key "turn". The presence of that key is what counts as running, so starting and stopping add
 * or remove it and show or hide the view along with it.
 */
#include "platform/ui/views/UIActivityIndicatorView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"

#include <QPainter>
#include <cmath>

namespace {
constexpr int Spokes = 12;
constexpr double TurnSeconds = 1;
} // namespace

void UIActivityIndicatorView::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    setHidden(true);
}

// Takes just the corner from the caller; the side comes from the style.
void UIActivityIndicatorView::setFrame(const QRectF &frame) {
    UIView::setFrame({frame.topLeft(), QSizeF(size(), size())});
}

void UIActivityIndicatorView::startAnimating() {
    if (isAnimating())
        return;
    setHidden(false);
    // From spoke to spoke, the way a clock ticks.
    LayerAnimation turn{LayerAnimation::Rotation, {}, TurnSeconds};
    // Two key frames hold each angle for nearly its whole twelfth of the turn, then the angle
    // jumps. Spoke 1 stays at 30 degrees from 1/12 to 1.999/12.
    for (int spoke = 0; spoke < Spokes; ++spoke)
        for (const double time : {0.0, 0.999}) {
            turn.values.push_back(2 * M_PI * spoke / Spokes);
            turn.keyTimes.push_back((spoke + time) / Spokes);
        }
    // Zero means no end: awaitEnd sets no timer for it.
    turn.repeat = 0;
    addAnimation("turn", std::move(turn));
}

void UIActivityIndicatorView::stopAnimating() {
    removeAnimation("turn");
    setHidden(true);
}

AccessibleElement UIActivityIndicatorView::accessibleElement() {
    return {.role = QAccessible::Graphic, .name = Bundle::text("loading")};
}

void UIActivityIndicatorView::paintContent(QPainter &painter) {
    const double radius = size() / 2;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(bounds().center());
    auto color = style_ == Gray ? QColor(110, 110, 115) : QColor(Qt::white);
    for (int spoke = 0; spoke < Spokes; ++spoke) {
        // The first spoke gets 0.25, the last 0.25 + 0.75 * 11 / 11 = 1.
        color.setAlphaF(static_cast<float>(0.25 + 0.75 * spoke / (Spokes - 1)));
        painter.setPen(QPen(color, radius * 0.17, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(QPointF(0, -radius * 0.52), QPointF(0, -radius * 0.88));
        painter.rotate(360.0 / Spokes);
    }
}
