#pragma once

#include "platform/ui/views/UIView.h"

class RaSlider;
class UIActivityIndicatorView;
class UIButton;
class UILabel;

// All that lies over a video: the two bars, which slide away, the volume panel, and in the middle the large
// play button and the spinner. Touches beside them go to the video.
class MVControlsView : public UIView {
public:
    void init() override;
    void layoutSubviews() override;
    bool pointInside(QPointF point) const override;

    [[nodiscard]] bool showsBars() const { return showsBars_; }
    void setShowsBars(bool shows); // the volume panel goes with them
    void toggleVolumePanel();

    std::shared_ptr<UIButton> backButton, qualityButton, playButton, volumeButton, centerPlayButton;
    std::shared_ptr<UILabel> nameLabel, progressLabel, durationLabel;
    std::shared_ptr<RaSlider> playbackSlider, volumeSlider;
    std::shared_ptr<UIActivityIndicatorView> loadingIndicator;

private:
    void makeTopBar();
    void makeBottomBar();
    void makeVolumePanel();
    void placeBars();
    void placeVolumePanel();

    ViewPtr topBar_, bottomBar_, volumePanel_;
    bool showsBars_ = true;
    bool showsVolume_ = false;
};
