/*
 * Declares the equalizer's editor, which stands between a group of sliders and their curve as the
 * delegate of both. Touches on a slider are passed to the curve, and scrolling in either view is
 * passed on to the other as a fraction. The views exist from viewDidLoad on, and the callbacks use
 * them unchecked.
 */
#pragma once

#include "effect-screens/views/EqCurveView.h"
#include "effect-screens/views/SliderGroupView.h"
#include "screen-framework/NBaseFrameController.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

// The equalizer's editor: ten sliders under their curve. Each move is heard at once.
class EqualizerAdvController : public NBaseFrameController,
                               public SliderGroupViewDelegate,
                               public EqCurveViewDelegate,
                               public RaUIAlertViewControllerDelegate {
public:
    ~EqualizerAdvController() override;

    void viewDidLoad() override;
    void viewWillAppear(bool animated) override;
    void viewDidAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

    // Each beginning is matched by endChangeTuneAtIndex in sliderTouchEnd.
    void sliderTouchBegin(int band) override { curveView_->beginChangeTuneAtIndex(band); }
    void sliderValueChanged(int band, double tune) override;
    void sliderTouchEnd(int band) override;
    void sliderGroupViewScrolledToPercent(double fraction) override {
        curveView_->curveView().reLayoutThumbWithOffsetPercent(fraction);
    }
    void curveViewScrollOffsetChanged(double fraction) override {
        groupSliderView_->scrollToOffset(fraction);
    }
    void alertView(RaUIAlertViewController &alert, int button) override;

protected:
    void setNeedSetContentInset() override;

private:
    void updateViews();
    void presetsButtonWasTapped();
    void resetButtonClicked();
    void saveButtonWasTapped();
    void askForPresetName(const QString &proposal);

    std::shared_ptr<TVIndexedCurveView> curveView_;
    std::shared_ptr<SliderGroupView> groupSliderView_;
    EqualizerLevels levelsToSave_; // as they were when the name was asked for: the song may change meanwhile
    // Set by the first moved slider and never cleared, for the destructor to read.
    bool used_ = false;
    // Set by a change of value and cleared at the end of the touch, where it decides about
    // archiving.
    bool hasMovedInThisTouch_ = false;
    // Holds the one alert that is due next in the chain of saving.
    Timer nextAlert_;
    Observation effectChanged_;
};
