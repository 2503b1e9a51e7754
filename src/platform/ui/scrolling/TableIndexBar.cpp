#include "platform/ui/scrolling/TableIndexBar.h"

#include "platform/ui/drawing/Text.h"
#include "platform/ui/input/UITouch.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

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
    return std::min(LetterHeight,
                    bounds().height() / std::max<double>(1, static_cast<double>(titles_.size())));
}

double TableIndexBar::lettersTop(double step) const {
    return (bounds().height() - step * static_cast<double>(titles_.size())) / 2;
}

bool TableIndexBar::continueTracking(const UITouch &touch) {
    if (titles_.isEmpty())
        return false;
    const double height = step();
    const auto place = (touch.locationIn(*this).y() - lettersTop(height)) / height;
    const int title =
        std::clamp(static_cast<int>(std::floor(place)), 0, static_cast<int>(titles_.size()) - 1);
    if (std::exchange(last_, title) != title && action_)
        action_(title);
    return true;
}

void TableIndexBar::paintContent(QPainter &painter) {
    const auto area = bounds();
    painter.fillRect(area, highlighted() ? tracking_ : background_);
    const double height = step();
    const double top = lettersTop(height);
    // Where they don't all fit, every nth stands for its neighbours.
    const int stride = std::max(1, static_cast<int>(std::ceil(LetterHeight * 0.8 / height)));
    const auto font = systemFont(11, true);
    for (int index = 0; index < titles_.size(); index += stride)
        drawText(painter, titles_[index], {area.x(), top + index * height, area.width(), LetterHeight + 4},
                 font, text_, Alignment::Center, LineBreak::Clip);
}
