/*
 * Keeps a lyric's rows on screen in step with the play position. Changes that can affect the
 * division into rows, such as a new lyric, width, font or mode, go through layOutRows(), which
 * formats the lyric again and drops the line views; other changes go straight to refresh(). That
 * shows the prompt, the scrolling rows or the MTV lines, depending on which set of rows has any.
 * Line views are kept by row number and get their pictures from the prefetcher.
 */
#include "lyrics/screens/LyricView.h"

#include "lyrics/LyricParser.h"
#include "lyrics/screens/LyricLineView.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UILabel.h"
#include "platform/ui/window/UIWindow.h"

void LyricView::init() {
    BaseView::init();
    setUserInteractionEnabled(false);
    setClipsToBounds(true);
    prompt_ = add<UILabel>({});
    prompt_->setText(Bundle::text("Lyric Prompt"));
    prompt_->setNumberOfLines(0);
    prompt_->setLineBreak(LineBreak::Character);
}

// Needs init() to have run, as it uses prompt_. The height doesn't affect how the text is divided,
// so a change of height alone needs no new layout.
void LyricView::setFrame(const QRectF &frame) {
    const double oldWidth = bounds().width();
    BaseView::setFrame(frame);
    prompt_->setFrame(bounds());
    if (bounds().width() != oldWidth)
        layOutRows();
    else
        refresh();
}

void LyricView::setLyricData(const LyricDataPtr &lyric) {
    lyricData_ = lyric;
    curPlayingTime_ = 0;
    drag_ = {}; // it was about the lyric before
    layOutRows();
}

void LyricView::setCurPlayingTime(int time, bool forceRedraw) {
    // During a drag the song's time is kept apart in the drag, and curPlayingTime_ is left as it
    // is.
    auto &shown = drag_ ? drag_->songTime : curPlayingTime_;
    shown = std::clamp(time, -LyricParser::LongestTime, LyricParser::LongestTime);
    if (drag_)
        return;
    // Without a window the view counts as in sight. When the redraw is skipped the time is already
    // stored, so the next refresh() shows the right place.
    const bool inSight = !window() || convertRect(bounds(), nullptr).intersects(window()->bounds());
    if (forceRedraw || userScrollingView_ || inSight)
        refresh();
}

void LyricView::setUserScrollingView(bool scrolling) {
    userScrollingView_ = scrolling;
    // Out of sight the rows may have fallen behind the song, so they catch up as the scrolling
    // starts.
    if (scrolling)
        refresh();
}

void LyricView::setLyricDisplayMode(LyricDisplayMode mode) {
    if (std::exchange(displayMode_, mode) != mode)
        layOutRows();
}

void LyricView::setStyles(const Style &normal, const Style &highlight) {
    normal_ = normal;
    highlight_ = highlight;
    layOutRows();
}

void LyricView::setFontSize(double size, double highlightSize) {
    normal_.font.setPixelSize(std::max(1, qRound(size)));
    highlight_.font.setPixelSize(std::max(1, qRound(highlightSize)));
    layOutRows();
}

void LyricView::setColors(const QColor &highlight, const QColor &normal, const QColor &strokeHighlight,
                          const QColor &strokeNormal) {
    highlight_.color = highlight;
    highlight_.shadow = strokeHighlight;
    normal_.color = normal;
    normal_.shadow = strokeNormal;
    refresh();
}

void LyricView::layOutRows() {
    const bool mtv = displayMode_ == LyricDisplayMode::Mtv;
    // Rows are divided for the larger of the two fonts, so that a row still fits when it becomes
    // the current one.
    const auto &largerFont =
        lineHeight(normal_.font) > lineHeight(highlight_.font) ? normal_.font : highlight_.font;
    // The set that is not in use gets null, because refresh() goes by the row counts alone and
    // looks at rows_ first.
    rows_.formatLyric(mtv ? nullptr : lyricData_, std::floor(bounds().width()), largerFont);
    mtvRows_.formatLyric(mtv ? lyricData_ : nullptr);
    // A drag counts in rows of the old layout, and the line views are kept under old row numbers,
    // so both go. The range from 0 to -1 is empty and drops every line.
    drag_.reset();
    keepLines(0, -1);
    refresh();
}

void LyricView::refresh() {
    const bool prompts = displayPrompt_ && rows_.count() == 0 && mtvRows_.count() == 0;
    prompt_->setHidden(!prompts);
    if (prompts) {
        prompt_->setFont(normal_.font);
        prompt_->setTextColor(normal_.color);
        prompt_->setAlignment(alignment_);
    }
    if (rows_.count() > 0)
        showScrollingRows();
    else if (mtvRows_.count() > 0)
        showMtvLines();
}

LyricView::Position LyricView::positionIn(int row, const std::optional<LyricRowInfo> &info) const {
    // Without times for the row, 0 of 1 gives a share of 0 and avoids a division by zero.
    return info ? Position{row, curPlayingTime_ - info->startTime, info->duration()} : Position{row, 0, 1};
}

double LyricView::sungWidth(const LyricRows &rows, const Position &at) const {
    // A trc lyric has its own timing within the row. For others the colour advances evenly: 1500
    // of 3000 milliseconds colour 100 points of a text 200 wide. Needs a lyric to be set.
    if (lyricData_->trc())
        return rows.getSeperateWidthByRow(at.row, at.elapsed, highlight_.font);
    const auto *row = rows.getItemByRow(at.row);
    return row ? textSize(row->text, highlight_.font).width() * at.share() : 0;
}

LyricLineView &LyricView::lineOfRow(int row, const LyricRowLook &look) {
    auto &line = lines_[row];
    if (!line)
        line = add<LyricLineView>({});
    // The prefetcher is asked just when the look changes; if its pictures aren't ready, the line
    // draws its own. The reference returned holds until keepLines() drops the row.
    if (line->look() != look)
        line->setLook(look, prefetcher_.images(look));
    return *line;
}

void LyricView::prefetch(const std::vector<LyricRowLook> &looks) {
    // The scale comes from the window, so without one there is nothing to draw for.
    if (window())
        prefetcher_.expect(looks, window()->scale());
}

void LyricView::keepLines(int first, int last) {
    std::erase_if(
        lines_,
        [&](const auto &entry) {
            const bool gone = entry.first < first || entry.first > last;
            // Erasing the entry gives up just this map's hold on the line, so it has to be taken
            // out of the view as well.
            if (gone)
                entry.second->removeFromSuperview();
            return gone;
        });
}
