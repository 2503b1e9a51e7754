/*
 * Sets one upright slider per equalizer band beside a scale of gains, and lets them scroll
 * sideways where the width is short. Callers and the delegate deal in tunes, which fall as the
 * gain rises, whereas a slider's value rises with it, so the value is flipped on its way in and
 * out. A slider's tag is its band number, on which both the layout and the delegate calls rely.
 * Scroll positions are exchanged as a fraction of the width that is out of view.
 */
#include "effect-screens/views/SliderGroupView.h"

#include "effect-screens/EffectLook.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

#include <algorithm>

namespace {

constexpr double BandScaleWidth = 36;
// With less than 34 for each band the group scrolls, and each band then gets 44. The content is
// thus wider than the view whenever scrolling is on.
constexpr double NarrowestBand = 34;
constexpr double ScrollingBand = 44;
constexpr double BandSliderWidth = 30;
constexpr double BandDotSide = 6;
constexpr double BandCaptionHeight = 20;

QString spokenGain(double decibels) {
    // The sign is chosen after rounding, so 0.4 is spoken as 0 without a plus. A negative number
    // brings its own minus.
    const int gain = qRound(decibels);
    return (gain > 0 ? "+" : "") + stringWithFormat(Bundle::text("Spoken Decibels"), {QString::number(gain)});
}

// A drag that misses the thumb scrolls the group.
class BandSlider : public Slider {
public:
    bool followsDrags() const override { return false; }
    AccessibleElement accessibleElement() override {
        constexpr double LoudestBand = HighestBandLevel / 100.0;
        auto element = Slider::accessibleElement();
        element.scale = element.scale->from(-LoudestBand, LoudestBand, 3);
        // Built from the scale just replaced, so this has to come after the line above to speak in
        // decibels.
        element.value = spokenGain(element.scale->value);
        return element;
    }
};

} // namespace

void SliderGroupView::init() {
    UIView::init();
    // Listed from the top down, because layoutSubviews places the marks in this order.
    for (const char *gain : {"+15db", "0db", "-15db"}) {
        marks_.append(
            {add<Unheard<UILabel>>({}, systemFont(9), EffectLook::QuietText, Alignment::Right, gain),
             add<UIView>({})});
        marks_.last().second->setBackground(EffectLook::Line);
    }
    scrollView_ = add<UIScrollView>({});
    scrollView_->setDirectionLock(true);
    scrollView_->setBounces(false);
    scrollView_->setShowsIndicators(false, false);
    scrollView_->setDelegate(weak(this));
    for (const char *frequency : {"31", "62", "125", "250", "500", "1K", "2K", "4K", "8K", "16K"}) {
        const Band band{scrollView_->add<BandSlider>({0, 0, BandSliderWidth, 230}),
                        scrollView_->add<UIImageView>({}, UIImage::named("dot_normal.png")),
                        scrollView_->add<UILabel>({}, systemFont(12), QColor(110, 114, 119),
                                                  Alignment::Center, frequency)};
        // Taken before the append, so the size is this band's index.
        band.slider->setTag(static_cast<int>(bands_.size()));
        band.slider->setTrackImage(UIImage::named("slider_normal"));
        band.slider->setTrackImage(UIImage::named("slider_selected"), ControlState::Highlighted);
        band.slider->setThumbImage(UIImage::named("slider_thumb_normal"));
        band.slider->setThumbImage(UIImage::named("slider_thumb_selected"), ControlState::Highlighted);
        band.slider->setDelegate(weak(this));
        band.dot->setHighlightedImage(UIImage::named("dot_selected.png"));
        band.caption->setHighlightedTextColor(EffectLook::Accent);
        bands_.append(band);
    }
    // Has to wait until bands_ is filled, since it reaches the sliders by index.
    reset();
}

void SliderGroupView::layoutSubviews() {
    const double height = bounds().height();
    scrollView_->setFrame(bounds().adjusted(BandScaleWidth, 0, 0, 0));
    const double step = scrolls() ? ScrollingBand : scrollView_->bounds().width() / EqualizerBandCount;
    scrollView_->setContentSize({step * EqualizerBandCount, height});
    const double track = height - BandDotSide - BandCaptionHeight;
    for (const Band &band : std::as_const(bands_)) {
        // The middle of the band's column: at a step of 44, band 0 has its middle at 22 and band 1
        // at 66.
        const double middle = std::round((band.slider->tag() + 0.5) * step);
        band.slider->setFrame({middle - BandSliderWidth / 2, BandDotSide, BandSliderWidth, track});
        band.dot->setCenter({middle, BandDotSide / 2});
        band.caption->setFrame({middle - step / 2, height - BandCaptionHeight, step, BandCaptionHeight});
    }
    // The marks stand where a thumb's middle does at that gain.
    double y = BandDotSide + BandSliderWidth / 2;
    for (const auto &[label, line] : std::as_const(marks_)) {
        label->setFrame({0, y - 10, BandScaleWidth - 4, 20});
        line->setFrame({BandScaleWidth + 4, y - 0.5, bounds().width() - BandScaleWidth - 12, 1});
        // A thumb as tall as BandSliderWidth has its middle half of that inside either end of the
        // track. At a height of 256 the track is 230, and the marks stand at 21, 121 and 221.
        y += (track - BandSliderWidth) / 2;
    }
}

void SliderGroupView::setTune(int band, double tune) {
    // A slider under the finger is left alone, so a tune coming back from outside cannot pull the
    // thumb away. This holds for reset too.
    if (Slider &slider = *bands_[band].slider; !slider.isDragingThumb())
        slider.setValue(1 - tune);
}

void SliderGroupView::reset() {
    for (int band = 0; band < EqualizerBandCount; ++band)
        setTune(band, 0.5);
}

// With ten bands and a width of 340, 304 remain beside the scale. That is less than 340, so the
// group scrolls, and shareInView gives 304 / 440, about 0.69.
bool SliderGroupView::scrolls() const {
    return bounds().width() - BandScaleWidth < NarrowestBand * EqualizerBandCount;
}

double SliderGroupView::shareInView() const {
    return scrolls() ? (bounds().width() - BandScaleWidth) / (ScrollingBand * EqualizerBandCount) : 1;
}

// The content's width less the visible part: 440 + 36 - 340 = 136 in the same case. It is sure to
// be above zero only while scrolls() is true, so callers check that first.
double SliderGroupView::scrollableWidth() const {
    return ScrollingBand * EqualizerBandCount + BandScaleWidth - bounds().width();
}

void SliderGroupView::scrollToOffset(double fraction) {
    if (scrolls())
        scrollView_->setContentOffset({fraction * scrollableWidth(), 0});
}

void SliderGroupView::didScroll(UIScrollView &) {
    // Without the check on scrolls(), the division could be by zero or by a negative width.
    if (const auto delegate = delegate_.lock(); delegate && scrolls())
        delegate->sliderGroupViewScrolledToPercent(scrollView_->contentOffset().x() / scrollableWidth());
}

void SliderGroupView::sliderTouchBegin(Slider &slider) {
    if (const auto delegate = delegate_.lock())
        delegate->sliderTouchBegin(slider.tag());
}

void SliderGroupView::positionChanged(Slider &slider, double position) {
    // Back from slider to tune: a position of 0.75 is reported as 0.25.
    if (const auto delegate = delegate_.lock())
        delegate->sliderValueChanged(slider.tag(), 1 - position);
}

void SliderGroupView::sliderTouchEnd(Slider &slider) {
    if (const auto delegate = delegate_.lock())
        delegate->sliderTouchEnd(slider.tag());
}

void SliderGroupView::lightHeld() {
    const auto isHeld = [](const Band &band) { return band.slider->isDragingThumb(); };
    // While a thumb is held the group must not scroll, or the slider would move away under the
    // finger.
    scrollView_->setScrollEnabled(std::ranges::none_of(bands_, isHeld));
    for (const Band &band : std::as_const(bands_)) {
        // Each band is set either way, so letting go of a thumb also clears its dot and caption at
        // the next call.
        band.dot->setHighlighted(isHeld(band));
        band.caption->setHighlighted(isHeld(band));
    }
}
