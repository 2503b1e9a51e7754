/*
 * Draws the time, with a timer that sets itself again at each full minute, and on a tap looks
 * through the window's views for a scroll view to send back to its beginning.
 */
#include "platform/ui/window/StatusBar.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

namespace {

UIScrollView *scrollingToTop(const UIView &view) {
    const auto views = view.subviews();
    // The last subview lies in front, so the search starts there. A hidden or almost clear view is
    // skipped with all that it holds, and a match deeper inside wins over the scroll view around
    // it.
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

} // namespace

void StatusBar::init() {
    UIView::init();
    waitForNextMinute();
}

void StatusBar::setLight(bool light) {
    light_ = light;
    setNeedsDisplay();
}

void StatusBar::waitForNextMinute() {
    constexpr int Minute = 60'000;
    // At 56,500 ms into the minute the timer waits 3,500; on the full minute it waits 60,000,
    // never 0.
    const int gone = RunLoop::date().time().msecsSinceStartOfDay() % Minute;
    minute_ = RunLoop::after(Milliseconds(Minute - gone), [this] {
        setNeedsDisplay();
        waitForNextMinute();
    });
}

// The glow is only seen on a ground in which the text itself would be lost, as of a screen that slides by.
void StatusBar::drawRect(QPainter &painter, const QRectF &) {
    const QColor text = light_ ? Qt::white : Qt::black, glow = light_ ? Qt::black : Qt::white;
    drawText(painter, RunLoop::date().toString("H:mm"), bounds(), systemFont(12, true), text,
             Alignment::Center, LineBreak::Tail, glow);
}

void StatusBar::touchesEnded(const UITouch &) {
    // With a top inset of 20 the beginning is at -20, not 0.
    if (auto *scroll = window() ? scrollingToTop(*window()) : nullptr)
        scroll->setContentOffset({scroll->contentOffset().x(), -scroll->contentInset().top()}, true);
}
