/*
 * Arranges a home tile in one of two ways, chosen by its width alone, and hands taps to a
 * delegate. A new frame lays the tile out at once and new backgrounds ask for a layout;
 * layoutSubviews then picks the picture and the places together, so they cannot disagree.
 */
#include "ui-kit/cells/RaMagneticView.h"

#include "platform/ui/input/UIGestureRecognizer.h"

namespace {

constexpr double WidestNarrow = 300;
constexpr double TextWidth = 200;

} // namespace

void RaMagneticView::init() {
    UIView::init();
    back_ = add<UIImageView>({});
    back_->setClipsToBounds(true);
    titleLabel_ = add<UILabel>({}, systemFont(18), Qt::white);
    descriptionLabel_ = add<UILabel>({}, systemFont(12), Qt::white);
    iconView_ = add<UIImageView>({0, 0, 60, 60});
    addGestureRecognizer(std::make_shared<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                                               [this](UIGestureRecognizer &) {
                                                                   // The delegate is held weakly, so a tap after it has
                                                                   // gone does nothing.
                                                                   if (const auto delegate = delegate_.lock())
                                                                       delegate->didTapMagneticView(*this);
                                                               }));
}

void RaMagneticView::setBackgroundImage(const UIImage &onPortrait, const UIImage &onLandscape) {
    portraitBack_ = onPortrait;
    landscapeBack_ = onLandscape;
    setNeedsLayout();
}

void RaMagneticView::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    layoutSubviews();
}

void RaMagneticView::layoutSubviews() {
    const double width = bounds().width();
    const auto middle = bounds().center();
    const bool wide = width > WidestNarrow;
    back_->setFrame(bounds());
    back_->setImage(wide ? landscapeBack_ : portraitBack_);
    // The icon goes first because the narrow title hangs from its frame. At 60 points high and 12
    // above the middle, it ends 18 below the middle and the title starts at 26.
    iconView_->setCenter(wide ? QPointF(65, middle.y()) : middle - QPointF(0, 12));
    titleLabel_->setAlignment(wide ? Alignment::Left : Alignment::Center);
    descriptionLabel_->setHidden(!wide);
    if (wide) {
        // A tile 301 wide leaves 191 for the texts; from 310 on they get the full 200.
        const double room = std::min(TextWidth, width - 110);
        titleLabel_->setFrame({110, middle.y() - 10, room, 20});
        descriptionLabel_->setFrame({110, middle.y() + 12.5, room, 15});
    } else {
        // Keeps 4 points free at each side, and gives no negative width below 8.
        const double room = std::clamp(width - 8, 0.0, TextWidth);
        titleLabel_->setFrame({middle.x() - room / 2, iconView_->frame().bottom() + 8, room, 20});
    }
}
