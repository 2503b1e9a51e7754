#include "platform/ui/scrolling/ScrollIndicators.h"

#include "platform/ui/animation/FrameMoment.h"

#include <QPainter>
#include <algorithm>

namespace {

constexpr Milliseconds FrameTime{16};
constexpr Milliseconds Stay{600};
constexpr Milliseconds Fade{250};
constexpr double Width = 3;
constexpr double Margin = 3;
constexpr double Shortest = 36;
constexpr QColor Color(128, 128, 128, 170);

struct Bar {
    double start;
    double length;
};

// Past an end of the content the bar shrinks against the end of its track.
Bar bar(double offset, double low, double high, double track) {
    const double room = track - 2 * Margin;
    const double beyond = std::max({0.0, low - offset, offset - high});
    const double size = std::max(Shortest, room * track / (high - low + track)) - beyond;
    const double length = std::max(2 * Width, std::min(size, room));
    return {Margin + std::clamp((offset - low) / (high - low), 0.0, 1.0) * (room - length), length};
}

} // namespace

void ScrollIndicators::show() {
    shown_ = RunLoop::now();
    if (directions && !fading_.isActive())
        fading_ = RunLoop::after(Stay, [this] { fade(); });
}

void ScrollIndicators::fade() {
    // They may have been shown again meanwhile.
    const auto rest = shown_ + Stay - RunLoop::now();
    if (rest <= Milliseconds(0))
        repaint_();
    if (strength() > 0)
        fading_ = RunLoop::after(std::max(rest, FrameTime), [this] { fade(); });
}

double ScrollIndicators::strength() const {
    const auto fading = static_cast<double>((FrameMoment::now() - shown_ - Stay).count());
    return 1 - std::clamp(fading / static_cast<double>(Fade.count()), 0.0, 1.0);
}

void ScrollIndicators::paint(QPainter &painter, const QRectF &track, QPointF offset, QPointF low,
                             QPointF high) const {
    if (!directions || strength() <= 0)
        return;
    auto color = Color;
    color.setAlphaF(static_cast<float>(color.alphaF() * strength()));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    const auto draw = [&](const QRectF &place) { painter.drawRoundedRect(place, Width / 2, Width / 2); };
    if (directions.testFlag(Qt::Vertical) && high.y() > low.y()) {
        const auto [start, length] = bar(offset.y(), low.y(), high.y(), track.height());
        draw({track.right() - Margin - Width, track.top() + start, Width, length});
    }
    if (directions.testFlag(Qt::Horizontal) && high.x() > low.x()) {
        const auto [start, length] = bar(offset.x(), low.x(), high.x(), track.width());
        draw({track.left() + start, track.bottom() - Margin - Width, length, Width});
    }
}
