#include "lyrics/screens/LyricLineView.h"
#include "lyrics/screens/LyricView.h"

#include <cmath>

namespace {

constexpr double Inset = 6;
constexpr int CountDownTime = 5000;
constexpr QChar CountDownMark(0x25CF);

// A mark for each of the last seconds of a silence.
QString countDown(int timeLeft) {
    return QString(timeLeft > 0 && timeLeft < CountDownTime ? timeLeft / 1000 + 1 : 0, CountDownMark);
}

} // namespace

void LyricView::showMtvLines() {
    const int row = mtvRows_.getRowByTimestamp(curPlayingTime_);
    // Before the first row that one waits as if it were the current one.
    const auto at = row < 0 ? Position{0, 0, CountDownTime} : positionIn(row, mtvRows_.getInfoByRow(row));
    // The row just sung stays for a moment, then the next takes its place.
    const bool nextIsDue = at.row == 0 || at.elapsed >= std::min(at.duration, 1000) / 2;
    const int first = nextIsDue ? at.row : at.row - 1;
    const int last = std::min(first + 1, mtvRows_.count() - 1);
    keepLines(first, last);
    for (int shown = first; shown <= last; ++shown)
        showMtvLine(shown, at);

    std::vector<LyricRowLook> coming;
    if (const int next = at.row + 1; next < mtvRows_.count())
        coming.push_back(lookOfMtvLine(next, {next, 0, 1}));
    if (last + 1 < mtvRows_.count())
        coming.push_back(lookOfMtvLine(last + 1, at));
    prefetch(coming);
}

LyricRowLook LyricView::lookOfMtvLine(int row, const Position &at) const {
    const auto &item = *mtvRows_.getItemByRow(row);
    const bool counts = item.type == LyricItem::Type::Gap && row == at.row;
    const bool coming = row > at.row;
    const auto &style = coming ? normal_ : highlight_;
    LyricRowLook look{counts ? countDown(at.duration - at.elapsed) : item.text, style.font};
    if (counts) {
        look.font.setPixelSize(std::max(1, style.font.pixelSize() * 2 / 3));
        look.font.setLetterSpacing(QFont::AbsoluteSpacing, Inset);
    } else {
        look.shadow = style.shadow;
        look.glow = style.glow;
    }
    if (!counts && mtvStroke_) {
        look.outline = normal_.shadow.isValid() ? normal_.shadow : QColor(85, 85, 85);
        if (!coming)
            look.sungOutline = highlight_.shadow.isValid() ? highlight_.shadow : QColor(Qt::white);
    }
    return look;
}

void LyricView::showMtvLine(int row, const Position &at) {
    const bool counts = mtvRows_.getItemByRow(row)->type == LyricItem::Type::Gap && row == at.row;
    const bool coming = row > at.row;
    auto &line = lineOfRow(row, lookOfMtvLine(row, at));
    const auto size = line.textSize();
    const double sung = coming ? 0 : row == at.row ? sungWidth(mtvRows_, at) : size.width();
    line.setColors(normal_.color, highlight_.color, sung);

    // Even rows stand at the top left, odd ones at the bottom right. One that is too wide slides, so that the
    // singing stays within the first three quarters.
    const bool upper = row % 2 == 0;
    const double room = bounds().width() - 2 * Inset;
    const double overflow = size.width() - room;
    const double shift = overflow > 0      ? std::clamp(sung - (room - std::floor(room / 4)), 0.0, overflow)
                         : upper || counts ? 0
                                           : overflow;
    const double height = std::max(lineHeight(normal_.font), lineHeight(highlight_.font));
    const double top = upper ? Inset : bounds().height() - height - Inset;
    const double down = counts ? 0.5 : upper ? 1 : 0; // a smaller font keeps to the other line
    line.setTextOrigin({Inset - shift, top + down * (height - size.height())});
}
