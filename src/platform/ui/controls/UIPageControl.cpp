/*
 * Keeps a current page within a page count, draws the dots and lets a tap or a screen reader turn
 * the page. Both ways go through setCurrentPage(), which limits the page but sends nothing, so
 * they send ValueChanged themselves. Pages count from 0 here and from 1 for the screen reader.
 */
#include "platform/ui/controls/UIPageControl.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"

#include <QPainter>
#include <algorithm>

namespace {
constexpr double Dot = 7;
constexpr double Step = 16;
} // namespace

void UIPageControl::setPageCount(int count) {
    count_ = std::max(0, count);
    // Brings the page into the new count: page 4 becomes 2 when three are left.
    setCurrentPage(page_);
    contentChanged();
}

void UIPageControl::setCurrentPage(int page) {
    // Without pages the upper end would be -1, below the lower one, which std::clamp doesn't
    // allow.
    page_ = std::clamp(page, 0, std::max(0, count_ - 1));
    contentChanged();
}

void UIPageControl::setDotColor(const QColor &color) {
    color_ = color;
    contentChanged();
}

void UIPageControl::touchesEnded(const UITouch &touch) {
    const int before = page_;
    // Has to come before the base class ends the touch, which clears the highlight. Targets of
    // TouchUpInside then find the new page already. At either end the limit leaves page_ as it
    // was, and no ValueChanged goes out.
    if (highlighted())
        setCurrentPage(page_ + (touch.locationIn(*this).x() < bounds().center().x() ? -1 : 1));
    if (page_ != before)
        sendActions(ControlEvent::ValueChanged);
    UIControl::touchesEnded(touch);
}

AccessibleElement UIPageControl::accessibleElement() {
    // Takes the spoken number, so 3 leads to page_ 2. The events are those of a tap, in the same
    // order.
    const auto turnTo = [this](double page) {
        setCurrentPage(static_cast<int>(std::lround(page)) - 1);
        sendActions(ControlEvent::ValueChanged);
        sendActions(ControlEvent::TouchUpInside);
    };
    return {.role = QAccessible::Slider,
            .name = Bundle::text("Spoken Page"),
            .value = QString("%1/%2").arg(page_ + 1).arg(count_),
            .isEnabled = enabled(),
            .scale = {{page_ + 1.0, 1, static_cast<double>(count_), 1, {weak(this), turnTo}}}};
}

void UIPageControl::paintContent(QPainter &painter) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    // Five pages span 4 * 16 = 64 from the first dot's center to the last, so the first lies 32
    // left of the middle.
    const double left = bounds().center().x() - Step * (count_ - 1) / 2.0;
    for (int page = 0; page < count_; ++page) {
        painter.setBrush(QColor(color_.red(), color_.green(), color_.blue(), page == page_ ? 255 : 100));
        painter.drawEllipse(QPointF(left + Step * page, bounds().center().y()), Dot / 2, Dot / 2);
    }
}
