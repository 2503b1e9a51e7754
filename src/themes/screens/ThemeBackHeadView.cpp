#include "themes/screens/ThemeBackHeadView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"

namespace {
constexpr double BackHeadMargin = 12;
} // namespace

void ThemeBackHeadView::init() {
    UICollectionReusableView::init();
    addButton("theme_photolib.png", "Theme Album", QColor(0xc9962c));
    addButton("theme_camera.png", "Theme Camera", QColor(0x2f9ec4));
}

void ThemeBackHeadView::addButton(const char *picture, const char *title, const QColor &color) {
    const auto button = contentView()->add<UIButton>({});
    button->setImage(UIImage::named(picture));
    button->setTitle(Bundle::text(title));
    button->setTitleColor(Qt::white);
    button->titleLabel().setFont(systemFont(15));
    button->setImageInsets({0, 0, 10, 0});
    button->setTitleInsets({10, 0, 0, 0});
    button->setBackground(color);
    button->setCornerRadius(8);
    button->setShowsTouch(true);
    button->addTarget(weak(this), [action = actions_.at(buttons_.size())](UIControl &) { action(); });
    buttons_.push_back(button);
}

void ThemeBackHeadView::layoutSubviews() {
    UICollectionReusableView::layoutSubviews();
    const double width = (bounds().width() - 3 * BackHeadMargin) / 2;
    double x = BackHeadMargin;
    for (const auto &button : buttons_)
        button->setFrame({std::exchange(x, x + width + BackHeadMargin), BackHeadMargin, width, 60});
}

void ThemeBackTitleView::init() {
    UICollectionReusableView::init();
    label_ = contentView()->add<UILabel>({BackHeadMargin, 6, 200, Height - 6}, systemFont(13), Qt::black);
}

void ThemeBackTitleView::show(const QString &title, const QColor &color) {
    label_->setText(title);
    label_->setTextColor(color);
}
