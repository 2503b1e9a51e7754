#pragma once

#include "effect-screens/cloud/EffectCard.h"

class TVAutoScrollLabel;
struct TAEffectItem;

// "Author: ..." of an effect; empty when it names none.
[[nodiscard]] QString effectProviderText(const TAEffectItem &item);

// A song that has an effect of its own.
class TABoundEffectCell : public EffectCard {
public:
    void init() override;
    void setEffectItem(const TAEffectItem &item);
    void setChosen(bool chosen) override;
    bool playing() const { return playing_; }
    void setPlaying(bool playing);

private:
    std::shared_ptr<UIImageView> playStateImageView_;
    std::shared_ptr<TVAutoScrollLabel> songLabel_;
    std::shared_ptr<TVAutoScrollLabel> providerLabel_;
    std::shared_ptr<TVAutoScrollLabel> artistLabel_;
    bool playing_ = false;
};
