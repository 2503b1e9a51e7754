#pragma once

#include "platform/ui/views/UIView.h"

class ShimmerView;
class TVAutoScrollLabel;
class UIImageView;
class UILabel;
class UISwitch;

// The head of the shared effects: the switch that gives each song its own effect, and the playing song.
class TACloudAudioEffectPanelView : public UIView {
public:
    // On top of the whole page's area: the switch and the song have a row each, or share one.
    [[nodiscard]] static double heightIn(const QRectF &area);

    void init() override;
    UISwitch &featureSwitch() const { return *featureSwitch_; }
    void setSong(const QString &name, const QString &artist);
    void setPlaying(bool playing);
    void setMatched(bool matched);

    void layoutSubviews() override;

private:
    std::shared_ptr<UILabel> featureDescriptionLabel_;
    std::shared_ptr<UISwitch> featureSwitch_;
    ViewPtr songArea_;
    std::shared_ptr<UIImageView> playStateImageView_;
    std::shared_ptr<ShimmerView> shimmeringView_;
    std::shared_ptr<TVAutoScrollLabel> songNameLabel_;
    std::shared_ptr<TVAutoScrollLabel> artistLabel_;
    ViewPtr matchStateImageView_;
    std::shared_ptr<UILabel> matchStateLabel_;
};
