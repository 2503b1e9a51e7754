/*
 * Draws the bands' tunes as a smoothed line, with an optional fill and an optional tiled grid
 * behind it. The setters store a value and ask for a redraw only if it differs from the old one.
 * drawRect() then builds the whole picture anew from what is stored.
 */
#include "effect-screens/views/TVCurveView.h"

#include "effect-screens/EffectLook.h"
#include "ui-kit/helpers/PathSmoothing.h"

#include <QPainter>

void drawEqualizerGrid(QPainter &painter, const QRectF &area) {
    const UIImage tile = UIImage::named("eq_bkg");
    const double side = tile.size().width();
    painter.fillRect(area, EffectLook::Accent); // where a scale leaves seams between the tiles
    // A step of 0 would keep the loops below from ending.
    if (side < 1)
        return;
    // Starts up to one tile above the area so that a tile edge falls on the middle: from top 0,
    // height 100 and side 40 give rows at -30, 10, 50 and 90.
    for (double y = area.top() + std::fmod(area.height() / 2, side) - side; y < area.bottom(); y += side)
        for (double x = area.left(); x < area.right(); x += side)
            tile.paint(painter, {x, y, side, side});
}

void TVCurveView::setTunes(const EqualizerLevels &gains) {
    for (int band = 0; band < EqualizerBandCount; ++band)
        setTune(band, tuneOfGain(gains.value(band)));
}

void TVCurveView::setTune(int band, double tune) {
    Q_ASSERT_X(band >= 0 && band < EqualizerBandCount, "setTune", "Bad index");
    change(tunes_[band], tune);
}

QPointF TVCurveView::point(int band) const {
    // An eighth of the height stays free above and below: at height 80, tunes 0, 0.5 and 1 lie at
    // 10, 40 and 70.
    const double margin = bounds().height() / 8;
    return {band * bounds().width() / (EqualizerBandCount - 1),
            margin + tunes_[band] * (bounds().height() - 2 * margin)};
}

void TVCurveView::showOnGrid() {
    change(onGrid_, true);
    setLineColor(Qt::white);
    setLineWidth(2);
    setFillColor(EffectLook::white(0.2));
}

void TVCurveView::drawRect(QPainter &painter, const QRectF &) {
    if (onGrid_)
        drawEqualizerGrid(painter, bounds());
    QPainterPath corners(point(0));
    for (int band = 1; band < EqualizerBandCount; ++band)
        corners.lineTo(point(band));
    const QPainterPath curve = smoothedPathWithGranularity(corners, 24);
    painter.setRenderHint(QPainter::Antialiasing);
    if (fillColor_.isValid()) {
        QPainterPath area = curve;
        // Filling closes the path by itself, from the left end of the middle line back to the
        // curve's start.
        area.lineTo(bounds().right(), bounds().center().y());
        area.lineTo(bounds().left(), bounds().center().y());
        painter.fillPath(area, fillColor_);
    }
    painter.strokePath(curve, QPen(lineColor_, lineWidth_, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}
