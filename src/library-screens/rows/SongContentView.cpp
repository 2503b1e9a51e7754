/*
 * Paints the rows of a song list: number, title, subtitle, quality badge and touchable marks are
 * drawn by hand, while the file status and the tick are child views. layoutSubviews places the
 * child views and calls resetFrames, where each kind of row sets its frames. Painting, touches and
 * the spoken description all take the marks from marks(), so a subclass adds a mark by extending
 * that list and giving it a frame. While editing, the marks are neither drawn nor touchable.
 */
#include "library-screens/rows/SongContentView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/accessibility/ReadingOrder.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UIImageView.h"

#include <QPainter>

namespace {

constexpr double RowTextLeft = 37;
constexpr double RowColumnGap = 14;
constexpr double RowMarkHeight = 44;
constexpr QSizeF RowBadgeSize(25, 14);
// Around this middle the status covers 12 to 24 and the tick 9 to 27, both clear of the texts at
// 37.
constexpr double RowStatusMiddle = 18;

QRectF squareAround(QPointF middle, double side) {
    return {middle - QPointF(side, side) / 2, QSizeF(side, side)};
}

} // namespace

void SongContentView::init() {
    UIView::init();
    titleFont_ = systemFont(16);
    subTitleFont_ = systemFont(14);
    fileStatusImageView_ = add<UIImageView>({});
    checkView_ = add<UIImageView>({});
    // The setters skip values that don't change, so the first state has to be shown here.
    showStatus();
}

void SongContentView::setFileStatusImage(const UIImage &image) {
    fileStatusImageView_->setImage(image);
}

void SongContentView::setCollectedImage(const UIImage &collected, const UIImage &uncollected) {
    change(collectedImage_, collected, collectedFrame_);
    change(uncollectedImage_, uncollected, collectedFrame_);
}

void SongContentView::setEditing(bool editing) {
    if (std::exchange(editing_, editing) == editing)
        return;
    showStatus();
    // The badge and the marks are painted, not child views, so they only vanish or return with a
    // redraw.
    setNeedsDisplay();
}

void SongContentView::setChecked(bool checked) {
    if (std::exchange(checked_, checked) != checked)
        showStatus();
}

void SongContentView::showStatus() {
    fileStatusImageView_->setHidden(editing_);
    checkView_->setHidden(!editing_);
    if (editing_)
        checkView_->setImage(
            UIImage::named(checked_ ? "list_edit_selected_pad.png" : "list_edit_unselected_pad.png"));
}

void SongContentView::setHighlighted(bool highlighted) {
    // Compared before the base class stores the new state; afterwards the two would always be
    // equal. The text colours depend on it.
    if (highlighted != this->highlighted())
        setNeedsDisplay();
    UIView::setHighlighted(highlighted);
}

void SongContentView::updateContentView() {
    // Empties the collected area while passing it on, so a second call without changes redraws
    // nothing.
    if (!redrawRect_.isEmpty())
        setNeedsDisplay(std::exchange(redrawRect_, {}));
}

void SongContentView::setSubTitleText(const QString &text) {
    // In a row with two lines the title sits in the middle when there is no subtitle, so gaining
    // or losing one needs a new layout and a full redraw.
    const bool movesTitle = text.isEmpty() != subTitleText_.isEmpty();
    change(subTitleText_, text, movesTitle ? bounds() : subTitleFrame_);
    if (movesTitle)
        setNeedsLayout();
}

void SongContentView::layoutSubviews() {
    const QPointF status(RowStatusMiddle, bounds().height() / 2);
    fileStatusImageView_->setFrame(squareAround(status, 12));
    checkView_->setFrame(squareAround(status, 18));
    resetFrames();
}

// Place 0 is the rightmost, and each further place lies one MarkWidth to the left. In a row 60
// high the mark starts at 8, which centres its 44.
QRectF SongContentView::markFrame(int placeFromRight) const {
    const double margin = hasTwoLines() ? 26 : 10; // beside the letters that slide in over a long list
    return {bounds().width() - margin - (placeFromRight + 1) * MarkWidth,
            (bounds().height() - RowMarkHeight) / 2, MarkWidth, RowMarkHeight};
}

bool SongContentView::hasTwoLines() const {
    return bounds().height() >= 55;
}

// Fits the texts and the quality badge between the left edge and right, which is where the marks
// begin. It may be called again with a smaller right, as every frame it sets is computed afresh.
void SongContentView::layOutTexts(double right) {
    const double height = bounds().height();
    const double badgeLeft = right - RowBadgeSize.width() - (hasTwoLines() ? 2 : RowColumnGap);
    if (hasTwoLines()) {
        subTitleFont_ = systemFont(13);
        // In a row 60 high, a title with a subtitle covers 7 to 31, with the subtitle from 31 to
        // 52; a lone title covers 18 to 42.
        const double titleTop =
            height / 2 - (subTitleText_.isEmpty() ? 12 : 23); // a lone title in the middle
        combinedTitleFrame_ = {RowTextLeft, titleTop, right - RowTextLeft, 24};
        subTitleFrame_ = {RowTextLeft, height / 2 + 1, badgeLeft - 4 - RowTextLeft, 21};
    } else {
        // With right at 600 the badge starts at 561, which leaves 496 to share: the title gets
        // 268, from 37 to 305, and the subtitle 228, from 319 to 547. A gap of 14 remains before
        // the badge.
        const double shared = badgeLeft - RowTextLeft - 2 * RowColumnGap;
        const double title = std::round(shared * 0.54);
        combinedTitleFrame_ = {RowTextLeft, 0, title, height};
        subTitleFrame_ = {RowTextLeft + title + RowColumnGap, 0, shared - title, height};
    }
    qualityFrame_ = {{badgeLeft, std::round(subTitleFrame_.center().y() - RowBadgeSize.height() / 2)},
                     RowBadgeSize};
}

QString SongContentView::combinedTitleText() const {
    return QString::number(index_) + "  " + titleText_;
}

QColor SongContentView::titleColor() const {
    // Without a valid highlight colour, the normal one stays in use.
    return highlighted() && titleColors_.highlightColor.isValid() ? titleColors_.highlightColor
                                                                  : titleColors_.normalColor;
}

QColor SongContentView::subTitleColor() const {
    return highlighted() && subTitleColors_.highlightColor.isValid() ? subTitleColors_.highlightColor
                                                                     : subTitleColors_.normalColor;
}

void SongContentView::drawLine(QPainter &painter, const QString &text, const QRectF &frame, const QFont &font,
                               const QColor &color) {
    const double height = lineHeight(font);
    // In a narrow row the computed width can fall to zero or below, and then nothing is drawn.
    if (!text.isEmpty() && frame.width() > 0)
        drawText(painter, text, {frame.x(), frame.center().y() - height / 2, frame.width(), height}, font,
                 color);
}

void SongContentView::drawRect(QPainter &painter, const QRectF &dirty) {
    if (dirty.intersects(combinedTitleFrame_)) {
        // Where a row has one line, the titles after 9 and after 10 begin one below the other.
        auto frame = combinedTitleFrame_;
        if (index_ < 10 && !hasTwoLines())
            frame.setLeft(frame.left() + textSize(QStringLiteral("0"), titleFont_).width());
        // Each by itself: a title that is written from the right would have the number at its other end.
        const QString number = QString::number(index_) + "  ";
        drawLine(painter, number, frame, titleFont_, titleColor());
        frame.setLeft(frame.left() + textSize(number, titleFont_).width());
        drawLine(painter, titleText_, frame, titleFont_, titleColor());
    }
    if (dirty.intersects(subTitleFrame_))
        drawLine(painter, subTitleText_, subTitleFrame_, subTitleFont_, subTitleColor());
    if (editing_)
        return;
    qualityImage_.paint(painter, qualityFrame_);
    for (const auto &mark : marks())
        mark.image.paint(painter, mark.frame);
}

std::vector<SongContentView::Mark> SongContentView::marks() const {
    return {{collectedFrame_, collected_ ? collectedImage_ : uncollectedImage_, collectedAction}};
}

std::optional<SongContentView::Mark> SongContentView::markAt(QPointF point) const {
    if (!editing_)
        for (const auto &mark : marks())
            if (!mark.image.isNull() && mark.frame.contains(point))
                return mark;
    return std::nullopt;
}

AccessibleElement SongContentView::accessibleElement() {
    AccessibleElement element{.role = QAccessible::StaticText};
    QStringList texts{combinedTitleText().simplified(), subTitleText_};
    if (editing_) {
        // The tick's image brings its own text, so the spoken row tells whether the song is
        // chosen.
        texts << checkView_->image().text();
    } else {
        texts << (collected_ ? Bundle::text("Spoken Favourite") : QString()) << qualityImage_.text()
              << fileStatusImageView_->image().text();
        for (const auto &mark : marks())
            if (!mark.image.isNull())
                element.marks.push_back({mark.image.text(), mark.frame});
        element.marks = ReadingOrder::sorted(std::move(element.marks));
    }
    // Takes out missing parts, which would leave separators with nothing between them.
    texts.removeAll(QString());
    element.name = texts.join(u"，");
    return element;
}

void SongContentView::touchesBegan(const UITouch &touch) {
    const auto mark = markAt(touch.locationIn(*this));
    pressedMark_ = mark ? mark->frame : QRectF();
    // The base class hears of a press only when it falls beside the marks.
    if (!mark)
        UIView::touchesBegan(touch);
}

void SongContentView::touchesEnded(const UITouch &touch) {
    // Acts only when the finger lifts from the mark it pressed. Marks are made anew on each call,
    // so the frame tells them apart; a layout in between that moves the mark cancels the action.
    if (const auto mark = markAt(touch.locationIn(*this)); mark && mark->frame == pressedMark_)
        mark->action(*this);
    UIView::touchesEnded(touch);
}

void LocalSongContentView_iPad::resetFrames() {
    collectedFrame_ = markFrame(0);
    addToListFrame_ = markFrame(1);
    layOutTexts(addToListFrame_.left());
}

std::vector<SongContentView::Mark> LocalSongContentView_iPad::marks() const {
    auto all = SongContentView::marks();
    all.push_back({addToListFrame_, addToListImage_, addToListAction});
    return all;
}

void OnlineSongContentView_iPad::resetFrames() {
    constexpr double PickWidth = 68; // the heart and seven digits
    // Lays the texts out up to the second mark, which is already the final result for a narrow
    // row.
    LocalSongContentView_iPad::resetFrames();
    // On a phone the song's menu has these two, and the texts get their room.
    if (bounds().width() < 420) {
        // Empty frames switch the extras off: marks() tests the download frame, and an empty pick
        // frame never meets the dirty area.
        mvFrame_ = downloadFrame_ = pickFrame_ = {};
        return;
    }
    mvFrame_ = markFrame(2);
    downloadFrame_ = markFrame(3);
    const double left = downloadFrame_.left() - PickWidth;
    layOutTexts(left);
    // Takes its height from the subtitle, so it has to follow the second layout of the texts.
    pickFrame_ = {left, subTitleFrame_.top(), PickWidth, subTitleFrame_.height()};
}

std::vector<SongContentView::Mark> OnlineSongContentView_iPad::marks() const {
    auto all = LocalSongContentView_iPad::marks();
    if (!downloadFrame_.isEmpty()) {
        all.push_back({mvFrame_, mvImage_, mvAction});
        all.push_back({downloadFrame_, downloadImage_, downloadAction});
    }
    return all;
}

void OnlineSongContentView_iPad::drawRect(QPainter &painter, const QRectF &dirty) {
    LocalSongContentView_iPad::drawRect(painter, dirty);
    if (editing() || redHeartImage_.isNull() || !dirty.intersects(pickFrame_))
        return;
    redHeartImage_.paint(painter, {pickFrame_.left(), pickFrame_.center().y() - 7, 15, 14});
    // The heart is 15 wide, so starting at 19 leaves a gap of 4 before the number.
    drawLine(painter, QString::number(pickCount_), pickFrame_.adjusted(19, 0, 0, 0), systemFont(12),
             subTitleColor());
}
