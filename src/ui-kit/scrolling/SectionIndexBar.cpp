/*
 * Draws a column of titles, follows a finger along it and slides the strip in and out sideways.
 * Drawing and touch share one geometry: titleRect() gives the places, and titleAt() turns a touch
 * back into an index by the same step. A touch runs from beginTracking() through
 * continueTracking() to endTracking() or cancelTracking(); touching_ spans it and holds off
 * setSelection() and hideDelayed() meanwhile.
 */
#include "ui-kit/scrolling/SectionIndexBar.h"

#include "platform/ui/drawing/Text.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/scrolling/IndexLetters.h"

#include <QPainter>
#include <algorithm>

namespace {

constexpr double Margin = 4;
constexpr QSizeF TitleSize(24, 12);
constexpr double SlideSeconds = 0.3;
constexpr Milliseconds Stay{2000};

} // namespace

void SectionIndexBar::init() {
    UIControl::init();
    setHidden(true);
}

void SectionIndexBar::setSectionIndexTitle(const QStringList &titles) {
    titles_ = titles;
    focus_ = None;
    setNeedsDisplay();
}

void SectionIndexBar::setSelection(int index) {
    if (!touching_)
        change(focus_, index);
}

// Spreads the titles evenly between the margins: at a height of 320, 26 titles stand (320 - 8 -
// 12) / 25 = 12 apart. A single title gets a step of 0. The index isn't checked, so titleRect(1)
// can be asked for even then.
QRectF SectionIndexBar::titleRect(int index) const {
    const double way = bounds().height() - 2 * Margin - TitleSize.height();
    const double step = titles_.size() > 1 ? way / static_cast<double>(titles_.size() - 1) : 0;
    return {QPointF((bounds().width() - TitleSize.width()) / 2, Margin + index * step), TitleSize};
}

void SectionIndexBar::drawRect(QPainter &painter, const QRectF &) {
    const auto &body =
        (touching_ && pressedBack_.isValid()) || !normalBack_.isValid() ? pressedBack_ : normalBack_;
    if (body.isValid()) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(body);
        painter.drawRoundedRect(QRectF(titleRect(0).left(), 0, TitleSize.width(), bounds().height()), 4, 4);
    }
    const auto first = titleRect(0);
    IndexLetters{titles_, first,     titleRect(1).top() - first.top(), systemFont(12, true), normalText_,
                 focus_,  focusText_}
        .draw(painter);
}

// Coming and going

void SectionIndexBar::setHideXAndShowX(double hideX, double showX) {
    hideX_ = hideX;
    showX_ = showX;
}

void SectionIndexBar::show() {
    wanted_ = true;
    setHidden(false);
    animate(SlideSeconds, [this] { setFrame({QPointF(showX_, frame().top()), frame().size()}); });
}

void SectionIndexBar::slideOut() {
    wanted_ = false;
    slideOut_ = {};
    // show() may be called while this runs; the end then finds wanted_ true and leaves the strip
    // visible.
    animate(SlideSeconds,
            [this] {
                setFrame({QPointF(hideX_, frame().top()), frame().size()});
            },
            {weak(this), [this](bool) { setHidden(!wanted_); }});
}

void SectionIndexBar::hideDelayed() {
    if (!touching_)
        slideOut_ = RunLoop::after(
            Stay, [this] { slideOut(); });
}

// The finger

// On a tall strip the letters stand far apart: the gaps belong to the nearer one.
int SectionIndexBar::titleAt(const UITouch &touch) const {
    const double y = touch.locationIn(*this).y();
    const int last = static_cast<int>(titles_.size()) - 1;
    if (last < 0 || y <= titleRect(0).top() || y > titleRect(last).bottom())
        return None;
    const double step = titleRect(1).top() - titleRect(0).top();
    // With a step of 12 and the first centre at 10, a touch at 30 gives 20 / 12, rounded to title
    // 2. A single title has a step of 0, which must not divide.
    return step > 0 ? std::clamp(qRound((y - titleRect(0).center().y()) / step), 0, last) : 0;
}

void SectionIndexBar::report(int index) {
    if (const auto delegate = delegate_.lock(); delegate && index != None)
        delegate->sectionIndexBarSelected(*this, index);
}

bool SectionIndexBar::beginTracking(const UITouch &) {
    focus_ = None;
    slideOut_ = {};
    change(touching_, true);
    return true;
}

bool SectionIndexBar::continueTracking(const UITouch &touch) {
    const int index = titleAt(touch);
    // Only a move onto another title counts, so a press that stays still is first reported by
    // endTracking().
    if (touch.position != touch.previous && index != None && index != focus_) {
        change(focus_, index);
        report(index);
    }
    return true;
}

void SectionIndexBar::endTracking(const UITouch &touch) {
    report(titleAt(touch));
    cancelTracking();
}

void SectionIndexBar::cancelTracking() {
    focus_ = None;
    // Has to come before hideDelayed(), which does nothing while touching_ is true.
    change(touching_, false);
    hideDelayed();
}
