/*
 * Scrolls a column of titles so that a row comes to rest in the middle. Insets above and below let
 * even the first and last rows get there, and row(), setRow() and pageNear() all reckon with the
 * same inset, which layoutSubviews() sets. A drag, a tap and the accessible scale report through
 * turned_; setRow() itself does not call it.
 */
#include "platform/ui/controls/PickerWheel.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/input/UIGestureRecognizer.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {
constexpr double RunOut = 0.25; // seconds: how far a turning wheel still goes
}

class PickerWheel::Rest : public UIScrollViewDelegate {
public:
    explicit Rest(PickerWheel &wheel) : wheel_(wheel) {}
    // A drag that glides on is reported when the glide ends, any other at once, so the row is not
    // read halfway.
    void didEndDragging(UIScrollView &, bool glides) override {
        if (!glides)
            wheel_.turned_();
    }
    void didEndDecelerating(UIScrollView &) override { wheel_.turned_(); }

private:
    PickerWheel &wheel_;
};

void PickerWheel::init() {
    UIScrollView::init();
    setPaging(true);
    setShowsIndicators(false, false);
    // An empty std::function would throw when called. As this replaces any earlier action,
    // onTurned() belongs after init().
    turned_ = [] {};
    rest_ = std::make_shared<Rest>(*this);
    setDelegate(rest_);
    const auto choose = [this](UIGestureRecognizer &tap) {
        // A tap at 80 is in row 2. Above the first row, floor() turns -10 / 36 into -1, which is
        // refused, where a bare cast would give row 0.
        const auto tapped = static_cast<int>(std::floor(tap.locationIn(*this).y() / RowHeight));
        if (tapped < 0 || tapped >= titles_.size())
            return;
        setRow(tapped);
        turned_();
    };
    addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), choose));
}

void PickerWheel::setTitles(const QStringList &titles) {
    if (titles == titles_)
        return;
    titles_ = titles;
    setNeedsLayout();
    contentChanged();
}

void PickerWheel::layoutSubviews() {
    UIScrollView::layoutSubviews();
    // In a wheel 180 high this is 72, so row 0 is in the middle at offset -72.
    const double above = (bounds().height() - RowHeight) / 2;
    setContentInset({0, above, 0, above});
    setContentSize({bounds().width(), RowHeight * static_cast<double>(titles_.size())});
}

int PickerWheel::row() const {
    // With an inset of 72, offset 0 gives row 2. Pulled past an end, it stays at the last row
    // there; without titles it is 0.
    const auto row = std::lround((contentOffset().y() + contentInset().top()) / RowHeight);
    return std::clamp(static_cast<int>(row), 0, std::max(0, static_cast<int>(titles_.size()) - 1));
}

void PickerWheel::setRow(int row, bool animated) {
    // The inset below is only right once the layout has been done.
    layoutIfNeeded();
    setContentOffset({0, row * RowHeight - contentInset().top()}, animated);
}

AccessibleElement PickerWheel::accessibleElement() {
    const auto turnTo = [this](double row) {
        setRow(static_cast<int>(std::lround(row)));
        turned_();
    };
    return {.role = QAccessible::SpinBox,
            .name = titles_.value(row()),
            .scale = {{static_cast<double>(row()),
                       0,
                       static_cast<double>(titles_.size() - 1),
                       1,
                       {weak(this), turnTo}}}};
}

QPointF PickerWheel::pageNear(QPointF offset, QPointF velocity) const {
    const double top = contentInset().top();
    // With an inset of 72, offset 10 and velocity 200 land at 10 + 50 + 72 = 132, nearest to row
    // 4, so the wheel rests at offset 72.
    const double landing = offset.y() + velocity.y() * RunOut + top;
    return {offset.x(), std::round(landing / RowHeight) * RowHeight - top};
}

void PickerWheel::paintContent(QPainter &painter) {
    const auto area = bounds();
    const double middle = area.center().y();
    const int first = std::max(0, static_cast<int>(area.top() / RowHeight));
    const int last =
        std::min(static_cast<int>(titles_.size()) - 1, static_cast<int>(area.bottom() / RowHeight));
    const auto font = systemFont(20);
    const double height = lineHeight(font);
    for (int row = first; row <= last; ++row) {
        // Towards the edges the rows turn away.
        const double center = (row + 0.5) * RowHeight;
        const double distance = std::min(1.0, std::abs(center - middle) / (area.height() / 2));
        // Less than half a row from the middle, a title is fully black. In a wheel 180 high the
        // next row is 36 / 90 = 0.4 away and gets about 90; at the edge nothing is left.
        const int strength =
            distance * area.height() / 2 < RowHeight / 2 ? 255 : static_cast<int>(150 * (1 - distance));
        drawText(painter, titles_[row], {area.x(), center - height / 2, area.width(), height}, font,
                 QColor(0, 0, 0, strength), Alignment::Center);
    }
}
