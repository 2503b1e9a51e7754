/*
 * Describes a reusable card that keeps a copy of the effect it shows and reports taps on its like
 * button to a delegate.
 */
#pragma once

#include "effect-screens/cloud/EffectCard.h"
#include "effect-settings/cloud/TAEffectItem.h"

class TASharedEffectCell;
class TVAutoScrollLabel;
class UIButton;

class TASharedEffectCellDelegate {
public:
    virtual ~TASharedEffectCellDelegate() = default;
    // Read the effect from card.effectItem() during the call; the card may show another one later.
    virtual void sharedEffectCellDidTapThumbUpButton(TASharedEffectCell &card) = 0;
};

// An effect that somebody has shared: who it was, what it does, and how many like it.
class TASharedEffectCell : public EffectCard {
public:
    void init() override;
    void setDelegate(std::weak_ptr<TASharedEffectCellDelegate> delegate) { delegate_ = std::move(delegate); }

    const TAEffectItem &effectItem() const { return effectItem_; }
    void setEffectItem(const TAEffectItem &item);
    void setChosen(bool chosen) override;

private:
    // Weak, because the controller holds the grid with its cards, and a strong pointer back would
    // keep them all alive.
    std::weak_ptr<TASharedEffectCellDelegate> delegate_;
    // Also the record of the previous effect, by which setEffectItem() sees whether the avatar
    // changes.
    TAEffectItem effectItem_;
    std::shared_ptr<UIImageView> avatarView_;
    std::shared_ptr<UIImageView> medalImageView_;
    std::shared_ptr<TVAutoScrollLabel> nicknameLabel_;
    std::shared_ptr<UIButton> likeButton_;
    std::shared_ptr<UILabel> thumbUpCountLabel_;
};
