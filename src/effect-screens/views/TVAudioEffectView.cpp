/*
 * Paints a model's bands as one curve on the left, over a grid that fills the view. setEqData()
 * keeps the gains for the next drawRect(), which works the curve out anew, and hands the same
 * model to the dials at once. Dials and preset name are subviews and need no painting here.
 */
#include "effect-screens/views/TVAudioEffectView.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/views/StrengthDials.h"
#include "effect-screens/views/TVCurveView.h"
#include "platform/ui/views/UILabel.h"

#include <QPainter>

namespace {

constexpr int BezierWidth = 22 * (EqualizerBandCount - 1);

// De Casteljau's algorithm.
double bezierAt(QList<double> controls, double t) {
    // Each pass blends neighbours and leaves one value fewer: 0, 1, 0 at t = 0.5 becomes 0.5, 0.5
    // and then 0.5.
    for (auto count = controls.size() - 1; count > 0; --count)
        for (qsizetype i = 0; i < count; ++i)
            controls[i] = std::lerp(controls[i], controls[i + 1], t);
    return controls.first();
}

} // namespace

void TVAudioEffectView::init() {
    UIView::init();
    dials_ = add<StrengthDials>({}, StrengthDials::Style::Captioned);
    dials_->setOnBlue(true);
    musicStyleLabel_ = add<UILabel>({}, systemFont(13), Qt::white);
}

void TVAudioEffectView::setEqData(const TAEqualizerModel &model) {
    gains_ = model.eq;
    dials_->setStrengths(model);
    setNeedsDisplay();
}

void TVAudioEffectView::setMusicStyle(MusicStyle style) {
    musicStyleLabel_->setText(EffectLook::presetTitle(style));
}

void TVAudioEffectView::layoutSubviews() {
    dials_->setFrame(bounds().adjusted(BezierWidth + 4, 8, -4, -8));
    musicStyleLabel_->setFrame({8, bounds().height() - 23, BezierWidth - 8, 18});
}

void TVAudioEffectView::drawRect(QPainter &painter, const QRectF &) {
    drawEqualizerGrid(painter, bounds());
    // Before setEqData() there are no gains: value() then gives 0, which lies at half height.
    QList<double> heights;
    for (int band = 0; band < EqualizerBandCount; ++band)
        heights.append(std::rint(bounds().height() * tuneOfGain(gains_.value(band))));
    QPainterPath curve({0, heights.first()});
    // The controls count as evenly spaced, so x grows linearly with t and x / 198 serves as t. The
    // curve meets the first and last heights; the others only pull it.
    for (double x = 1; x <= BezierWidth; ++x)
        curve.lineTo(x, bezierAt(heights, x / BezierWidth));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.strokePath(curve, QPen(QColor(0x98, 0xde, 0xf2), 3));
}
