/*
 * Lays out the lyric rows as a moving column around the current one and lets a finger move the
 * song time. Everything shown derives from curPlayingTime_: position() turns it into a row and the
 * time elapsed in it, from which showScrollingRows() takes the height, the colours and the range
 * of rows. A drag writes that same time and redraws. While drag_ is set, yOfCurrentRow() follows
 * the share of the row instead of the short change, so the begin of a drag must set it before
 * moves count, and its end clears it before the last redraw.
 */
#include "lyrics/screens/LyricLineView.h"
#include "lyrics/screens/LyricView.h"

#include <cmath>

namespace {

constexpr double RowSpacing = 6;
constexpr int ChangeTime = 1000; // in which a row fades in and, without slow scrolling, moves up

// Alpha is mixed like the three colours, so a translucent colour passes evenly into an opaque one.
// A red of 1 going to 0 is 0.75 at a share of 0.25.
QColor mixed(const QColor &from, const QColor &to, float share) {
    const auto between = [&](float (QColor::*part)() const) {
        return std::clamp(std::lerp((from.*part)(), (to.*part)(), share), 0.0F, 1.0F);
    };
    return QColor::fromRgbF(between(&QColor::redF), between(&QColor::greenF), between(&QColor::blueF),
                            between(&QColor::alphaF));
}

// Scales the alpha the colour already has instead of replacing it: 0.8 at half share becomes 0.4.
QColor withAlpha(QColor color, double alpha) {
    color.setAlphaF(color.alphaF() * static_cast<float>(alpha));
    return color;
}

// A row shorter than ChangeTime completes its change within its own duration: 100 ms into a row of
// 400 ms gives 0.25, while in a row of 5000 ms it gives 0.1. A negative elapsed time counts as 0.
double shareOfChange(int elapsed, int duration) {
    return std::clamp(static_cast<double>(elapsed) / std::min(duration, ChangeTime), 0.0, 1.0);
}

} // namespace

// The larger of both fonts decides, so the rows keep their distance when the highlight moves on.
double LyricView::rowHeight() const {
    return LyricLineView::makeValueRegular(std::max(lineHeight(normal_.font), lineHeight(highlight_.font)) +
                                           RowSpacing);
}

LyricView::Position LyricView::position() const {
    const int row = rows_.getRowByTimestamp(curPlayingTime_);
    return positionIn(row, rows_.getInfoByRow(row));
}

double LyricView::yOfCurrentRow(const Position &at) const {
    const double height = bounds().height();
    const double step = rowHeight();
    // With a height of 200, a step of 30 and a highlighted line height of 24, middle is 103 and
    // start 106. At rest rowsUp is 0.5, so the row's top is at 91 and its centre at 103.
    const double middle = std::floor((height < step ? height : height + RowSpacing) / 2);
    const double start = std::floor(middle + (step - lineHeight(highlight_.font)) / 2);
    // The quick change runs from -0.5 to 0.5, so a new row begins one step lower, where it stood
    // while its predecessor was at rest. The slow scroll runs from 0 to 1, and at 1 the next row
    // is exactly where it will begin.
    const double rowsUp = slowScroll_ || drag_ ? at.share() : shareOfChange(at.elapsed, at.duration) - 0.5;
    // At rest the row stands in the middle, and it passes there halfway through a slow scroll.
    return LyricLineView::makeValueRegular(start - rowsUp * step);
}

LyricView::Fade LyricView::fade(const Position &at) const {
    const bool single = displayMode_ == LyricDisplayMode::Single;
    // Outside the change the colours are final. In single mode with fading the row before is then
    // transparent, not merely normal.
    if (!fading_ || at.elapsed < 0 || at.elapsed >= ChangeTime)
        return {highlight_.color, single && fading_ ? QColor(Qt::transparent) : normal_.color};
    if (at.elapsed == 0)
        return {normal_.color, highlight_.color};
    const auto share = static_cast<float>(shareOfChange(at.elapsed, at.duration));
    if (single)
        return {withAlpha(highlight_.color, share), withAlpha(highlight_.color, 1 - share)};
    return {mixed(normal_.color, highlight_.color, share), mixed(highlight_.color, normal_.color, share)};
}

void LyricView::showScrollingRows() {
    const auto at = position();
    const auto colors = fade(at);
    const double step = rowHeight();
    const double y = yOfCurrentRow(at);
    const bool single = displayMode_ == LyricDisplayMode::Single;
    // With y at 91, a step of 30 and a height of 200, four rows are taken above and three below.
    // Rounding up above keeps a row that is only partly in sight.
    const int above = single ? 1 : static_cast<int>(std::ceil(y / step));
    const int below = single ? 0 : static_cast<int>((bounds().height() - y) / step);
    const int first = std::max(at.row - above, 0);
    const int last = std::min(at.row + below, rows_.count() - 1);
    keepLines(first, last);
    for (int row = first; row <= last; ++row) {
        // An empty row gets no line but keeps its place, since the others are placed by their row
        // number.
        if (rows_.getItemByRow(row)->text.isEmpty())
            continue;
        auto &line = lineOfRow(row, lookOfRow(row, at.row));
        colorRow(line, row, at, colors);
        const double spare = bounds().width() - line.textSize().width();
        const double x = alignment_ == Alignment::Left     ? 0
                         : alignment_ == Alignment::Center ? spare / 2
                                                           : spare;
        // A row of smaller letters stands in the middle of its place.
        const double lower =
            single ? 0 : std::floor((lineHeight(highlight_.font) - line.textSize().height()) / 2);
        const double top = y + (row - at.row) * step + lower;
        line.setTextOrigin({x, top});
        // A row fades as the view's edge cuts into it.
        const double cut = std::max(-top, top + line.textSize().height() - bounds().height());
        // cut is negative while the row is wholly inside, which clamps to full alpha. With a step
        // of 30, a cut of 7.5 gives 0.5, and from 15 on the row is invisible.
        line.setAlpha(fading_ && row != at.row ? std::clamp(1 - 2 * cut / step, 0.0, 1.0) : 1);
    }
    prefetch(comingLooks(first, last, at.row));
}

LyricRowLook LyricView::lookOfRow(int row, int currentRow) const {
    const auto &text = rows_.getItemByRow(row)->text;
    if (displayMode_ == LyricDisplayMode::Single && row != currentRow) {
        auto smaller = highlight_.font;
        // Qt refuses a pixel size of 0 or less, hence the lower limit of 1.
        smaller.setPixelSize(std::max(1, smaller.pixelSize() - 2));
        return {text, smaller};
    }
    // Several rows can belong to one unformatted line; all of them take the highlighted look
    // together with the current one.
    if (rows_.getUnformattedRowByFormattedRow(row) != rows_.getUnformattedRowByFormattedRow(currentRow))
        return {text, normal_.font, normal_.shadow, normal_.glow};
    return {text, highlight_.font, highlight_.shadow,
            kalaOK_ && row == currentRow ? QColor() : highlight_.glow};
}

// Of the rows that change when the next one begins, and of the one below those in sight.
std::vector<LyricRowLook> LyricView::comingLooks(int first, int last, int currentRow) const {
    std::vector<LyricRowLook> looks;
    for (int row = first; row <= std::min(last + 1, rows_.count() - 1); ++row) {
        const auto now = lookOfRow(row, currentRow);
        // Compares each row's look now with its look once the next row is current, so only real
        // changes are collected. The row below the visible ones is added as it looks now too, as
        // it may scroll in before the change.
        if (auto next = lookOfRow(row, currentRow + 1); next != now)
            looks.push_back(std::move(next));
        if (row > last)
            looks.push_back(now);
    }
    return looks;
}

void LyricView::colorRow(LyricLineView &line, int row, const Position &at, const Fade &colors) const {
    const bool single = displayMode_ == LyricDisplayMode::Single;
    const int currentLine = rows_.getUnformattedRowByFormattedRow(at.row);
    const int ownLine = rows_.getUnformattedRowByFormattedRow(row);
    const int lineBefore = rows_.getUnformattedRowByFormattedRow(at.row - 1);
    // If rows 4 and 5 share a line, row 3 fades out and both fade in when row 4 begins. When row 5
    // begins, row 3 is plainly normal and both stay highlighted.
    const bool lineBegins = lineBefore != currentLine; // colours fade from line to line, not within one

    if (single && row != at.row) {
        line.setColors(colors.out);
    } else if (ownLine != currentLine) {
        line.setColors(ownLine == lineBefore && lineBegins ? colors.out : normal_.color);
    } else if (kalaOK_) {
        // Within the current line, rows before the current one are sung in full and later ones not
        // at all.
        const double sung = row == at.row ? sungWidth(rows_, at) : row < at.row ? line.textSize().width() : 0;
        line.setColors(normal_.color, highlight_.color, sung);
    } else {
        line.setColors(single || lineBegins ? colors.in : highlight_.color);
    }
}

void LyricView::onTouchEventDragBegin(QPointF point) {
    if (rows_.count() == 0)
        return;
    const auto at = position();
    // The song time is kept so that a drag that isn't lifted can restore it.
    drag_ = Drag{point.y(), at.row + at.share(), curPlayingTime_};
}

void LyricView::onTouchEventDraging(QPointF point) {
    if (!drag_)
        return;
    // Counts from where the drag began, so rounding doesn't add up over the moves. From 4.25 rows,
    // 45 pixels upwards at a step of 30 give 5.75: three quarters through row 5.
    const double rows = drag_->rows - (point.y() - drag_->fingerY) / rowHeight();
    // The test for 0 must precede the cast, which would turn -0.5 into row 0. Beyond either end
    // the last valid time stays.
    const auto info =
        rows >= 0 && rows < rows_.count() ? rows_.getInfoByRow(static_cast<int>(rows)) : std::nullopt;
    if (!info)
        return;
    const int time = info->startTime + static_cast<int>((rows - std::floor(rows)) * info->duration());
    const int end = lyricData_->songDuration(); // 0 while a stream's is unknown
    curPlayingTime_ = std::max(0, end > 0 ? std::min(time, end) : time);
    refresh();
}

void LyricView::onTouchEventDragEnd(bool isLifted) {
    // Taking drag_ out first makes a second end do nothing and lets refresh() lay out the rows as
    // without a drag.
    const auto drag = std::exchange(drag_, {});
    if (!drag)
        return;
    if (!isLifted)
        curPlayingTime_ = drag->songTime;
    refresh();
    if (isLifted)
        guageValueChangedByDragLyric(curPlayingTime_);
}
