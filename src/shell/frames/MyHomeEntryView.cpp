/*
 * Draws one row and turns touches into its action. The setters change a label or an offset and ask
 * for a new layout where positions depend on it, and layoutSubviews() then places everything
 * around one middle line. Colours come from the current theme by way of loadThemeElements(), which
 * also keeps the two backgrounds that setHighlighted() switches between.
 */
#include "shell/frames/MyHomeEntryView.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UITouch.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"

// The black is only a start, as loadThemeElements() sets the colours at the end. It and
// setMarked() use the subviews, so these must exist first.
void MyHomeEntryView::init() {
    UIView::init();
    imageView_ = add<UIImageView>({});
    titleLabel_ = add<UILabel>({}, systemFont(16), Qt::black, Alignment::Left, title_);
    hintLabel_ = add<UILabel>({}, systemFont(11), Qt::black);
    detailLabel_ = add<UILabel>({}, systemFont(12), Qt::black, Alignment::Right);
    markedView_ = add<UIImageView>({}, UIImage::named(QStringLiteral("my_home_marked.png")));
    entryImageView_ = add<UIImageView>({});
    setMarked(false);
    loadThemeElements();
}

void MyHomeEntryView::setVerticalOffset(double offset) {
    verticalOffset_ = offset;
    setNeedsLayout();
}

void MyHomeEntryView::setHint(const QString &hint) {
    hintLabel_->setText(hint);
    setNeedsLayout();
}

// The icon is tinted from the untouched icon_ each time, so tints do not pile up over theme
// changes. The last call puts the new background on a row in its present state, pressed or not.
void MyHomeEntryView::loadThemeElements() {
    const auto theme = currentTheme();
    const auto &panel = theme->homePanel();

    setTextColors(*titleLabel_, panel.titleTextColor());
    setTextColors(*hintLabel_, panel.subTitleTextColor());
    setTextColors(*detailLabel_, panel.subTitleTextColor());
    imageView_->setImage(icon_.tinted(SkinColors::current().accent));
    entryImageView_->setImage(panel.arrowImage());
    ground_ = panel.backgroundColor();
    setHighlighted(highlighted());
}

// Positions at the right count back from the edge. In a row 320 wide and 50 high without an
// offset, the middle is 25, the count spans 201 to 281, the mark 286 to 293 and the arrow 294 to
// 309.
void MyHomeEntryView::layoutSubviews() {
    const double right = bounds().width();
    const double middle = bounds().height() / 2 + verticalOffset_;
    const auto row = [middle](double x, double width, double height) {
        return QRectF(x, middle - height / 2, width, height);
    };
    imageView_->setFrame(row(16, 29, 29));
    // With a hint the title moves up by 8 to make room. In that same row it is then centred at 17
    // and the hint at 36.
    titleLabel_->setFrame(row(60, 110, 29).translated(0, hintLabel_->text().isEmpty() ? 0 : -8));
    hintLabel_->setFrame(row(60, right - 130, 16).translated(0, 11));
    detailLabel_->setFrame(row(right - 119, 80, 29));
    markedView_->setFrame(row(right - 34, 7, 7));
    entryImageView_->setFrame(row(right - 26, 15, 15));
}

void MyHomeEntryView::setHighlighted(bool highlighted) {
    UIView::setHighlighted(highlighted);
    highlightInside(*this, highlighted);
    setBackground(highlighted ? ground_.highlightColor : ground_.normalColor);
}

AccessibleElement MyHomeEntryView::accessibleElement() {
    return {.role = QAccessible::Button, .isPressable = true};
}

void MyHomeEntryView::touchesBegan(const UITouch &) {
    // A timer left from the last touch would otherwise end this touch's highlight early: 200 ms
    // after a release, it has only 100 ms to go.
    afterglow_.cancel();
    setHighlighted(true);
}

void MyHomeEntryView::touchesEnded(const UITouch &touch) {
    // The row stays lit for 300 ms after the release, so that even a short tap can be seen. The
    // action below does not wait for that.
    afterglow_ = RunLoop::after(Milliseconds(300), [this] { setHighlighted(false); });
    if (touch.chooses(*this))
        action();
}
