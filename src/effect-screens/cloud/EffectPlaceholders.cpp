/*
 * Shows an icon with one or two centred texts in place of missing cards. The base's init makes the
 * views, so texts can be set only after it; setTexts then asks for a new layout because the text
 * heights decide the positions. The derived views only choose the glyph and the texts.
 */
#include "effect-screens/cloud/EffectPlaceholders.h"

#include "effect-screens/EffectLook.h"
#include "look/Icons.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

void EffectPlaceholder::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    icon_ = add<UIImageView>({}, iconImage(glyph_, 48, QColor(0xb5, 0xd1, 0xd9)));
    descLabel_ = add<UILabel>({}, systemFont(14), EffectLook::Accent, Alignment::Center);
    tipsLabel_ = add<UILabel>({}, systemFont(12), EffectLook::QuietText, Alignment::Center);
    descLabel_->setNumberOfLines(0);
    tipsLabel_->setNumberOfLines(0);
}

void EffectPlaceholder::setTexts(const char *descriptionKey, const char *tipKey) {
    descLabel_->setText(Bundle::text(descriptionKey));
    // A null tip empties the label, which also removes the tip of an earlier state.
    tipsLabel_->setText(tipKey ? Bundle::text(tipKey) : QString());
    setNeedsLayout();
}

void EffectPlaceholder::layoutSubviews() {
    constexpr double TextWidth = 216;
    constexpr double LowestWithIcon = 150;
    const QPointF middle = bounds().center();
    // In a low area the icon gives way and the text moves up, from 10 to 26 above the middle.
    icon_->setHidden(bounds().height() < LowestWithIcon);
    icon_->setCenter(middle - QPointF(0, 44));
    double y = middle.y() - (icon_->hidden() ? 26 : 10);
    for (const auto &label : {descLabel_, tipsLabel_}) {
        // Each text is measured at the fixed width, so a description that wraps pushes the tip
        // down.
        const double height = std::ceil(textSize(label->text(), label->font(), {TextWidth, 200}).height());
        label->setFrame({middle.x() - TextWidth / 2, y, TextWidth, height});
        y += height + 8;
    }
}

void TAEmptyListView::setFailed(bool failed) {
    if (failed)
        setTexts("load failed");
    else
        setTexts("NoSharedEffect", "TipsToGetEffects");
}

void TAEffectDisabledView::init() {
    // Must come first, since setTexts writes to the labels made there.
    EffectPlaceholder::init();
    setTexts(ServiceAddress::isSet(Service::CloudEffects) ? "DisabledDescription" : "no service set up");
}
