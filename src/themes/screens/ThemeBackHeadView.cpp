/*
 * Builds the header with the album button and the section title for a grid of backgrounds; both
 * views make their controls in init.
 */
#include "themes/screens/ThemeBackHeadView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"

namespace {
constexpr double BackHeadMargin = 12;
} // namespace

void ThemeBackHeadView::init() {
    UICollectionReusableView::init();
    // With the margin of 12 the button reaches to 156 across and 72 down, so the header must be at
    // least that high to show it whole.
    const auto button = contentView()->add<UIButton>({BackHeadMargin, BackHeadMargin, 144, 60});
    button->setImage(UIImage::named("theme_photolib.png"));
    button->setTitle(Bundle::text("Theme Album"));
    button->setTitleColor(Qt::white);
    button->titleLabel().setFont(systemFont(15));
    button->setImageInsets({0, 0, 10, 0});
    button->setTitleInsets({10, 0, 0, 0});
    button->setBackground(QColor(0xc9962c));
    button->setCornerRadius(8);
    button->setShowsTouch(true);
    button->addTarget(weak(this), [this](UIControl &) { album_(); });
}

void ThemeBackTitleView::init() {
    UICollectionReusableView::init();
    label_ = contentView()->add<UILabel>({BackHeadMargin, 6, 200, Height - 6}, systemFont(13), Qt::black);
}

// Needs init to have run, since label_ is made there.
void ThemeBackTitleView::show(const QString &title, const QColor &color) {
    label_->setText(title);
    label_->setTextColor(color);
}
