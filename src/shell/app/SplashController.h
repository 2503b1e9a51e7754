#pragma once

#include "platform/core/Observation.h"
#include "screen-framework/NRaBaseViewController.h"

class UIControl;

// The phone's picture of the day, with its sound. It closes by itself, at a tap, or when the sound ends.
class SplashController : public NRaBaseViewController {
public:
    // Of today, in the cache; null when there is none.
    [[nodiscard]] static QString splashPictureFilePath();
    [[nodiscard]] static QString splashAudioFilePath();
    [[nodiscard]] static bool isSettingSplashAudioMute();
    [[nodiscard]] static bool willPlaySplashAudio();

    // With "Default.png" it shows the launch image alone, until somebody closes it.
    explicit SplashController(QString imageName) : imageName_(std::move(imageName)) {}
    bool isSplashViewController() const { return imageName_ != u"Default.png"; }

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    void viewDidDisappear(bool animated) override;
    void gestureBegan() override;
    void gestureEnd() override;
    bool escapePressed() override;
    Orientations supportedOrientations() const override { return {Orientation::Portrait}; }

private:
    void addButtons();
    static bool playSplashAudio();
    void showShareMenu();
    static void muteButtonClicked(UIControl &button);
    void closeAfter(Milliseconds delay);
    void closeView();

    const QString imageName_;
    bool isSharing_ = false;
    bool isGestureDragging_ = false;
    bool isViewAppeared_ = false;
    Timer closeTimer_;
    std::vector<Observation> observations_;
};
