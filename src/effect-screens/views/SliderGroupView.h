#pragma once

#include "platform/ui/scrolling/UIScrollView.h"
#include "ui-kit/controls/Slider.h"

class UILabel;

class SliderGroupViewDelegate {
public:
    virtual ~SliderGroupViewDelegate() = default;
    virtual void sliderTouchBegin(int band) = 0;
    virtual void sliderValueChanged(int band, double tune) = 0;
    virtual void sliderTouchEnd(int band) = 0;
    virtual void sliderGroupViewScrolledToPercent(double fraction) = 0;
};

// The equalizer's ten sliders beside their scale. They fill its width, and scroll where that is too narrow.
class SliderGroupView : public UIView, public SliderDelegate, public UIScrollViewDelegate {
public:
    void init() override;
    void setDelegate(std::weak_ptr<SliderGroupViewDelegate> delegate) { delegate_ = std::move(delegate); }

    void setTune(int band, double tune); // the one under the finger stays there
    double tuneAtIndex(int band) const { return bands_[band].slider->value(); } // its position: 1 is the top
    void reset();
    double shareInView() const; // 1 where there is nothing to scroll
    void scrollToOffset(double fraction);

    void layoutSubviews() override;
    void didScroll(UIScrollView &) override;
    void sliderTouchBegin(Slider &slider) override;
    void positionChanged(Slider &slider, double position) override;
    void sliderTouchEnd(Slider &slider) override;
    void sliderThumbHoldBegin(Slider &) override { lightHeld(); }
    void sliderThumbHoldEnd(Slider &) override { lightHeld(); }

private:
    struct Band {
        std::shared_ptr<Slider> slider;
        std::shared_ptr<UIImageView> dot;
        std::shared_ptr<UILabel> caption;
    };

    bool scrolls() const;
    double scrollableWidth() const;
    void lightHeld(); // each finger may have a thumb

    std::weak_ptr<SliderGroupViewDelegate> delegate_;
    std::shared_ptr<UIScrollView> scrollView_;
    QList<Band> bands_;
    QList<std::pair<ViewPtr, ViewPtr>> marks_; // the scale's labels and lines, from the top
};
