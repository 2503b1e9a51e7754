/*
 * Lays a draggable window and a title over the equalizer's curve, and sets that curve above a row
 * of gains in decibels. The window's place is held as a fraction from 0 to 1, so it outlasts a
 * resize: layout turns the fraction into a frame again. A drag reports the new fraction to the
 * delegate, while placing the window from code does not.
 */
#include "effect-screens/views/EqCurveView.h"

#include "effect-screens/EffectLook.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/input/UITouch.h"
#include "platform/ui/views/UILabel.h"

namespace {

constexpr QSizeF GainLabelSize(25, 18);
constexpr double GainFontSize = 10;

} // namespace

void EqCurveView::init() {
    TVCurveView::init();
    showOnGrid();
    thumb_ = add<UIView>({});
    thumb_->setBackground(EffectLook::white(0.16));
    thumb_->setBorder(1, EffectLook::white(0.45));
    thumb_->setCornerRadius(4);
    // Touches on the window have to reach this view, whose own handlers move it.
    thumb_->setUserInteractionEnabled(false);
    modeTitleLabel_ = add<UILabel>({}, systemFont(13), Qt::white, Alignment::Right);
}

QString EqCurveView::modeTitle() const {
    return modeTitleLabel_->text();
}

void EqCurveView::setModeTitle(const QString &title) {
    modeTitleLabel_->setText(title);
}

void EqCurveView::setShareInView(double share) {
    shareInView_ = share;
    thumb_->setHidden(share >= 1);
    setNeedsLayout();
}

double EqCurveView::thumbTravel() const {
    // A width of 300 and a share of 0.6 leave 120 to travel. The lower limit of 1 keeps
    // touchesMoved from dividing by zero when the share is 1.
    return std::max(1.0, bounds().width() * (1 - shareInView_));
}

void EqCurveView::reLayoutThumbWithOffsetPercent(double fraction) {
    fraction_ = std::clamp(fraction, 0.0, 1.0);
    thumb_->setFrame({fraction_ * thumbTravel(), 0, bounds().width() * shareInView_, bounds().height()});
}

void EqCurveView::layoutSubviews() {
    reLayoutThumbWithOffsetPercent(fraction_);
    modeTitleLabel_->setFrame({8, bounds().height() - 23, bounds().width() - 16, 18});
}

void EqCurveView::touchesBegan(const UITouch &touch) {
    const QPointF at = touch.locationIn(*this);
    thumbOffset_.reset();
    // Remembers where on the window the finger landed, so that its left edge does not jump to the
    // finger at the first move.
    if (!thumb_->hidden() && thumb_->frame().contains(at))
        thumbOffset_ = at.x() - thumb_->frame().left();
}

void EqCurveView::touchesMoved(const UITouch &touch) {
    if (!thumbOffset_)
        return;
    reLayoutThumbWithOffsetPercent((touch.locationIn(*this).x() - *thumbOffset_) / thumbTravel());
    if (const auto delegate = delegate_.lock())
        delegate->curveViewScrollOffsetChanged(fraction_);
}

void TVIndexedCurveView::init() {
    UIView::init();
    setBackground(QColor(0x1c, 0x6c, 0x8a));
    curveView_ = add<EqCurveView>({});
    for (int band = 0; band < EqualizerBandCount; ++band)
        labels_.append(add<Unheard<UILabel>>({}, systemFont(GainFontSize), Qt::white, Alignment::Center));
    reset();
}

// A tune runs downwards: 0 is +15 dB, 0.5 is 0 dB and 1 is -15 dB. For 0.25 the sum gives 750
// hundredths, that is 7.5 dB, and the label reads 8.
void TVIndexedCurveView::setTune(int band, double tune) {
    curveView_->setTune(band, tune);
    // A half goes away from zero, as it does in the equalizer.
    labels_[band]->setText(QString::number(std::lround(std::round(1500 - 3000 * tune) / 100)));
}

void TVIndexedCurveView::reset() {
    for (int band = 0; band < EqualizerBandCount; ++band)
        setTune(band, 0.5);
}

void TVIndexedCurveView::beginChangeTuneAtIndex(int band) {
    labels_[band]->setFont(systemFont(GainFontSize + 3, true));
}

void TVIndexedCurveView::endChangeTuneAtIndex(int band) {
    labels_[band]->setFont(systemFont(GainFontSize));
}

void TVIndexedCurveView::layoutSubviews() {
    const double top = bounds().height() - GainLabelSize.height();
    curveView_->setFrame({0, 0, bounds().width(), top});
    // One label's width is taken off first, so the first label starts at the left edge and the
    // last ends at the right one.
    const double step = (bounds().width() - GainLabelSize.width()) / (EqualizerBandCount - 1);
    for (int band = 0; band < EqualizerBandCount; ++band)
        labels_[band]->setFrame({QPointF(std::round(band * step), top), GainLabelSize});
}
