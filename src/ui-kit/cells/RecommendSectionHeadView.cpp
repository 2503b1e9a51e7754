/*
 * A section heading coloured from the theme's sub bar panel: once in init, then whenever
 * setActiveTheme is called.
 */
#include "ui-kit/cells/RecommendSectionHeadView.h"

#include "platform/ui/views/UILabel.h"
#include "themes/ThemeManage.h"

void RecommendSectionHeadView::init() {
    UICollectionReusableView::init();
    label_ = add<UILabel>({}, systemFont(14), Qt::black);
    setActiveTheme(*currentTheme());
}

void RecommendSectionHeadView::setTextTip(const QString &text) {
    label_->setText(text);
}

void RecommendSectionHeadView::setActiveTheme(const ThemeDescription &theme) {
    const auto &panel = theme.subBarPanel();
    const auto ground = panel.backgroundColor().normalColor;
    // An invalid colour means no ground, hence the empty brush.
    setBackground(ground.isValid() ? QBrush(ground) : QBrush());
    label_->setTextColor(panel.titleTextColor().normalColor);
}

// The left edge is put at 0 before the insets come off: with 10 at each side, a width of 320
// becomes 300 at x 10. Changed insets wait for the next differing frame.
void RecommendSectionHeadView::setFrame(const QRectF &frame) {
    // Its own frame carries the insets already.
    if (frame != this->frame())
        UICollectionReusableView::setFrame(QRectF(QPointF(0, frame.top()), frame.size()) - insets_);
}

void RecommendSectionHeadView::layoutSubviews() {
    UICollectionReusableView::layoutSubviews();
    label_->setFrame(bounds().adjusted(10, 0, -10, 0));
}
