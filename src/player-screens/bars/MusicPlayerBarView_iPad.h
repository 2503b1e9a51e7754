#pragma once

#include "player-screens/bars/MusicPlayerBarView.h"
#include "ui-kit/controls/Slider.h"

// The bar along the bottom of the pad: the mini bar's song and buttons, with share, heart, volume, play mode,
// the previous song and the queue. Where the volume slider has no room, its button brings it up for a while.
class MusicPlayerBarView_iPad : public MusicPlayerBarView, public SliderDelegate, public TouchEventDelegate {
public:
    ~MusicPlayerBarView_iPad() override;
    void init() override;

    void loadThemElements() override;
    bool opensPlayerAt(QPointF point) const override;
    void layoutSubviews() override;

    void positionChanged(Slider &, double value) override;
    void valueChanged(Slider &slider, double value) override { positionChanged(slider, value); }
    void touchBegan() override { hidingSlider_.cancel(); }
    void touchEnd() override { hideVolumeSliderSoon(); }

protected:
    void initControlls() override;
    void showSong(const MediaItemPtr &song) override;

private:
    void setPlayModeButtonImage();
    void updateFavButton();
    void shareButtonClicked();
    bool hasRoomForSlider() const;
    void placeVolumeSlider();
    void volumeButtonClicked();
    void hideVolumeSliderSoon();

    std::shared_ptr<UIButton> shareButton_, favButton_, volumeButton_;
    std::shared_ptr<UIButton> playModeButton_, preSongButton_, playListButton_;
    std::shared_ptr<Slider> volumeSlider_;
    Timer hidingSlider_;
    QSizeF laidOutFor_;
};
