/*
 * Builds the common parts of effect cards, the grid that holds them and the header above. A
 * derived card calls init, then placeSound for its own layout, and then setChosen, since init
 * gives neither frames to the curve and dials nor a picture to the background. For each effect it
 * calls showSound. Header and grid share gridInsets, which keeps the text in line with the cards.
 */
#include "effect-screens/cloud/EffectCard.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/views/StrengthDials.h"
#include "effect-screens/views/TVCurveView.h"
#include "effect-settings/cloud/TAEqualizerModel.h"
#include "online/ServiceAddress.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/NetworkSwitch.h"

namespace {
constexpr double EffectCardGap = 8;
} // namespace

std::shared_ptr<UICollectionView> EffectCard::makeGrid() {
    const auto layout = std::make_shared<UICollectionViewFlowLayout>();
    layout->setItemSize(Size);
    layout->setItemSpacing(EffectCardGap);
    layout->setLineSpacing(EffectCardGap);
    const auto grid = make<UICollectionView>({}, layout);
    grid->setBackground({});
    return grid;
}

// A column takes 312, the card and a gap, but the last needs no gap. At width 1024 three columns
// fit and leave 48 on each side; at 375 one fits and leaves 35. The two lower bounds keep one
// column and no negative inset when the width is less than a card.
QMarginsF EffectCard::gridInsets(double width) {
    const double step = Size.width() + EffectCardGap;
    const double columns = std::max(1.0, std::floor((width - EffectCardGap) / step));
    const double side = std::max(0.0, std::floor((width - columns * step + EffectCardGap) / 2));
    return {side, 0, side, 10};
}

void EffectCard::init() {
    UICollectionReusableView::init();
    // Added first, so that the curve, the dials and what derived cards add lie on top of it.
    cardImageView_ = contentView()->add<UIImageView>({{}, Size});
    curveView_ = contentView()->add<TVCurveView>({});
    curveView_->setLineWidth(1.5);
    curveView_->setMask(UIImage::named("img_curve_mask"));
    dials_ = contentView()->add<StrengthDials>({}, StrengthDials::Style::Lettered);
}

void EffectCard::placeSound(const QRectF &curve, const QRectF &dials) {
    curveView_->setFrame(curve);
    dials_->setFrame(dials);
}

void EffectCard::showSound(const TAEqualizerModel &model) {
    curveView_->setTunes(model.eq);
    dials_->setStrengths(model);
}

void EffectCard::setChosen(bool chosen) {
    chosen_ = chosen;
    cardImageView_->setImage(UIImage::named(chosen ? "card_bkg_blue" : "card_bkg_white"));
    curveView_->setLineColor(chosen ? QColor(Qt::white) : QColor(0x7f, 0xb4, 0xc6));
    dials_->setOnBlue(chosen);
}

void EffectCardsHeader::init() {
    UICollectionReusableView::init();
    setUserInteractionEnabled(false);
    label_ = add<UILabel>({}, systemFont(12), EffectLook::QuietText);
    label_->setMinimumFontSize(10);
}

void EffectCardsHeader::setText(const QString &text) {
    label_->setText(text);
}

// The line stands at the foot, since the header may be taller to leave room for a banner.
void EffectCardsHeader::layoutSubviews() {
    UICollectionReusableView::layoutSubviews();
    // The text starts 6 inside the left edge of the first card, at 41 for a width of 375.
    const double side = EffectCard::gridInsets(bounds().width()).left() + 6;
    label_->setFrame({side, bounds().height() - Height, bounds().width() - 2 * side, Height});
}

// The radius comes from the present bounds, so the view must have its size before this call.
void showEffectAvatar(UIImageView &view, const QString &address) {
    view.setCornerRadius(view.bounds().width() / 2);
    view.setClipsToBounds(true);
    view.setContentMode(ContentMode::Fill);
    wifiOnly_setImageWithURL(view, ServiceAddress::fromReply(address),
                             UIImage::named("musiccircle_userinfo_avatar_default.png"));
}
