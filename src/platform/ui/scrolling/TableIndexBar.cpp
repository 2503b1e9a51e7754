/*
 * Turns the height of a finger on a column of letters into the index of a title and reports it
 * through action_. Painting and tracking both take their geometry from step() and middleOfFirst(),
 * so a letter is hit where it is drawn. A screen reader gets the same action as a slider, with its
 * own place in said_.
 */
#include "platform/ui/scrolling/TableIndexBar.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/scrolling/IndexLetters.h"

#include <QPainter>
#include <algorithm>

namespace {
constexpr double LetterHeight = 14;
}

void TableIndexBar::setTitles(const QStringList &titles) {
    if (titles_ == titles)
        return;
    titles_ = titles;
    contentChanged();
}

void TableIndexBar::setColors(const QColor &text, const QColor &background, const QColor &tracking) {
    text_ = text;
    background_ = background;
    tracking_ = tracking;
    contentChanged();
}

double TableIndexBar::step() const {
    const auto steps = static_cast<double>(titles_.size() - 1);
    return std::clamp((bounds().height() - LetterHeight) / std::max(1.0, steps), 0.1, LetterHeight);
}

// Centres the column. In a height of 300 with a step of 11 the first middle is at (300 - 286) / 2
// = 7, half a letter from the top.
double TableIndexBar::middleOfFirst(double step) const {
    return (bounds().height() - step * static_cast<double>(titles_.size() - 1)) / 2;
}

AccessibleElement TableIndexBar::accessibleElement() {
    const auto last = static_cast<int>(titles_.size()) - 1;
    const auto goTo = [this, last](double title) {
        said_ = std::clamp(qRound(title), 0, last);
        if (action_)
            action_(said_);
    };
    return {.role = QAccessible::Slider,
            .name = Bundle::text("Spoken Index"),
            .value = titles_.value(said_),
            .scale = {{static_cast<double>(said_), 0, static_cast<double>(last), 1, {weak(this), goTo}}}};
}

bool TableIndexBar::continueTracking(const UITouch &touch) {
    if (titles_.isEmpty())
        return false;
    const double way = touch.locationIn(*this).y() - middleOfFirst(step());
    // With a first middle of 7 and a step of 11, a finger at 40 is on title 33 / 11 = 3. Beyond
    // the ends, the first or last title counts.
    const int title = std::clamp(qRound(way / step()), 0, static_cast<int>(titles_.size()) - 1);
    // Told once per title while the finger stays on it; last_ is -1 between touches, so the same
    // title can be chosen again.
    if (std::exchange(last_, title) != title && action_)
        action_(title);
    return true;
}

void TableIndexBar::paintContent(QPainter &painter) {
    const auto area = bounds();
    painter.fillRect(area, highlighted() ? tracking_ : background_);
    const QRectF first(area.x(), middleOfFirst(step()) - LetterHeight / 2, area.width(), LetterHeight);
    IndexLetters{titles_, first, step(), systemFont(11, true), text_}.draw(painter);
}
