#include "platform/ui/window/StatusBar.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QPaintEngine>

namespace {

UIScrollView *scrollingToTop(const UIView &view) {
    const auto views = view.subviews();
    for (auto child = views.rbegin(); child != views.rend(); ++child) {
        if ((*child)->hidden() || (*child)->alpha() < 0.01)
            continue;
        if (auto *found = scrollingToTop(**child))
            return found;
        if (auto *scroll = dynamic_cast<UIScrollView *>(child->get()); scroll && scroll->scrollsToTop())
            return scroll;
    }
    return nullptr;
}

// How light the ground at both sides of a text is, which has been painted before it: 0 to 1.
std::optional<float> lightnessBeside(const QRectF &text, const QPainter &painter) {
    const auto *device = painter.paintEngine()->paintDevice();
    if (!device || device->devType() != QInternal::Image)
        return std::nullopt;
    const auto &ground = static_cast<const QImage &>(*device);
    const auto pixels = painter.deviceTransform().mapRect(text).toRect() & ground.rect();
    if (pixels.isEmpty())
        return std::nullopt;
    const auto lightness = [&](int x) { return ground.pixelColor(x, pixels.center().y()).lightnessF(); };
    return (lightness(pixels.left()) + lightness(pixels.right())) / 2;
}

} // namespace

void StatusBar::init() {
    UIView::init();
    waitForNextMinute();
}

void StatusBar::setLight(bool light) {
    light_ = light;
    contentChanged();
}

void StatusBar::waitForNextMinute() {
    constexpr int Minute = 60'000;
    const int gone = RunLoop::date().time().msecsSinceStartOfDay() % Minute;
    minute_ = RunLoop::after(Milliseconds(Minute - gone), [this] {
        contentChanged();
        waitForNextMinute();
    });
}

// A screen that slides by may have a ground on which the wanted colour would be lost.
void StatusBar::paintContent(QPainter &painter) {
    constexpr double ClockWidth = 40;
    constexpr float Lost = 0.2f;
    const QRectF clock(bounds().center().x() - ClockWidth / 2, 0, ClockWidth, bounds().height());
    const float wanted = light_ ? 1 : 0;
    const bool isLost = std::abs(lightnessBeside(clock, painter).value_or(1 - wanted) - wanted) < Lost;
    const bool isWhite = light_ != isLost;
    const bool isWhole = !painter.hasClipping() || painter.clipBoundingRect().contains(clock);
    if (std::exchange(isWhite_, isWhite) != isWhite && !isWhole)
        RunLoop::onMain({weak(this), [this] { contentChanged(); }});
    drawText(painter, RunLoop::date().toString("H:mm"), clock, systemFont(12, true),
             isWhite ? Qt::white : Qt::black, Alignment::Center);
}

void StatusBar::touchesEnded(const UITouch &) {
    if (auto *scroll = window() ? scrollingToTop(*window()) : nullptr)
        scroll->setContentOffset({scroll->contentOffset().x(), -scroll->contentInset().top()}, true);
}
