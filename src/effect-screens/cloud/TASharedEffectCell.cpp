/*
 * Draws one shared effect as a card with avatar, medal, nickname, sound and like button. init()
 * places the views once, setEffectItem() refills them for another effect, and setChosen() switches
 * the colours. A tap on the like button is passed to the delegate and changes nothing in the card
 * itself.
 */
#include "effect-screens/cloud/TASharedEffectCell.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/TALevelUpGuide.h"
#include "effect-settings/cloud/TAUserModel.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"
#include "ui-kit/controls/TVJellyButton.h"

void TASharedEffectCell::init() {
    EffectCard::init();
    UIView &content = *contentView();
    avatarView_ = content.add<UIImageView>({8, 8, 34, 34});
    medalImageView_ = content.add<UIImageView>({29, 29, 17, 17});
    nicknameLabel_ = content.add<TVAutoScrollLabel>({50, 14, 76, 22}, systemFont(12));
    placeSound({128, 6, 60, 38}, {190, 15, 60, 20});
    likeButton_ = content.add<TVJellyButton>({256, 2, 46, 46});
    // The delegate is looked up at the time of the tap; if it has gone, the tap does nothing.
    likeButton_->addTarget(weak(this), [this](UIControl &) {
        if (const auto delegate = delegate_.lock())
            delegate->sharedEffectCellDidTapThumbUpButton(*this);
    });
    thumbUpCountLabel_ =
        likeButton_->add<UILabel>({0, 23, 46, 20}, systemFont(12), Qt::white, Alignment::Center);
    // Gives the views their first colours, so it has to follow their creation.
    setChosen(false);
}

void TASharedEffectCell::setEffectItem(const TAEffectItem &item) {
    // Compares with the previous item, so it must run before effectItem_ is replaced. The same
    // picture isn't requested again on a reload, unless no image is there yet.
    if (avatarView_->image().isNull() || item.pic != effectItem_.pic)
        showEffectAvatar(*avatarView_, item.pic);
    effectItem_ = item;
    showSound(item.audioEffect);
    nicknameLabel_->setText(item.nickname);
    const auto *level = TALevelUpGuide::sharedInstance().levelOfPoints(totalExpPoints(item.expPoints));
    // Without a level the image is cleared, or a reused card would keep the medal of the user
    // before.
    medalImageView_->setImage(level ? UIImage::named(level->medalName) : UIImage());
    // 0 shows the invitation to like, 999 is written out, and from 1000 on it reads "999+", which
    // keeps the text short enough for the button.
    thumbUpCountLabel_->setText(item.pickCount == 0     ? Bundle::text("LikeEffect")
                                : item.pickCount < 1000 ? QString::number(item.pickCount)
                                                        : QStringLiteral("999+"));
}

void TASharedEffectCell::setChosen(bool chosen) {
    EffectCard::setChosen(chosen);
    nicknameLabel_->setTextColor(chosen ? QColor(Qt::white) : EffectLook::Text);
    // The nickname scrolls on the chosen card alone.
    nicknameLabel_->setScrollEnabled(chosen);
    likeButton_->setBackgroundImage(UIImage::named(chosen ? "btn_like_white" : "btn_like_blue"));
    thumbUpCountLabel_->setTextColor(chosen ? EffectLook::Accent : QColor(Qt::white));
}
