#pragma once

#include "platform/ui/scrolling/UITableViewCell.h"

class StrengthDials;
class TVCurveView;
struct TAEqualizerModel;

// A row of the control panel: a card with the effect's title and setting at the left and a picture of that at
// the right.
class TAEffectsMainViewCell : public UITableViewCell {
public:
    void init() override;
    void setHighlighted(bool highlighted) override;
    void layoutSubviews() override;

protected:
    void describe(const char *titleKey, const QString &setting);
    void setPicture(ViewPtr view);

private:
    ViewPtr card_;
    ViewPtr picture_;
    ViewPtr arrow_;
    std::shared_ptr<UILabel> titleLabel_;
    std::shared_ptr<UILabel> settingLabel_;
};

class TAEffectsMainViewEqualizerCell : public TAEffectsMainViewCell {
public:
    void init() override;
    void loadTunes();

private:
    std::shared_ptr<TVCurveView> curveView_;
};

class TAEffectsMainViewReverbCell : public TAEffectsMainViewCell {
public:
    void init() override;
    void loadReverb();

private:
    std::shared_ptr<UIImageView> reverbImageView_;
};

class TAEffectsMainViewBoostCell : public TAEffectsMainViewCell {
public:
    void init() override;
    void loadBoosts();

private:
    std::shared_ptr<StrengthDials> dials_;
};
