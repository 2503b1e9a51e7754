/*
 * Paints one row of text from ready-made pictures and repaints as little of it as it can.
 * setLook() comes first: it takes the text and its pictures and measures the text, and both
 * setTextOrigin() and setColors() work with that measure. setColors() compares the new sung width
 * with the one last drawn and marks the strip between them. drawRect() then lays the back picture
 * down and tints the white letters in two parts, sung and unsung, that meet at one pixel column.
 */
#include "lyrics/screens/LyricLineView.h"

#include "platform/ui/window/Application.h"

#include <QPainter>
#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr double SmallestStep = 0.5; // of the karaoke colour

// By hand: QPainter's composition modes wake its thread pool, which costs more than the work itself.
UIImage tintedPart(const UIImage &letters, const QRect &pixels, const QColor &color) {
    // One premultiplied colour for each possible coverage, so that a pixel costs one lookup. A
    // colour of alpha 200 at coverage 128 gets alpha 200 * 128 / 255 = 100.
    std::array<QRgb, 256> byCoverage{};
    const QRgb rgb = color.rgba();
    for (int coverage = 0; auto &tint : byCoverage)
        tint = qPremultiply(qRgba(qRed(rgb), qGreen(rgb), qBlue(rgb), qAlpha(rgb) * coverage++ / 255));
    // The copy has its own pixels, so the shared letters stay white. It is walked as one run of
    // 32-bit pixels, which needs a format of four bytes a pixel, without padding between the
    // lines.
    auto part = letters.pixels().copy(pixels);
    auto *const first = reinterpret_cast<QRgb *>(part.bits());
    std::transform(first, first + qsizetype(part.width()) * part.height(), first,
                   [&](QRgb pixel) { return byCoverage[static_cast<std::size_t>(qAlpha(pixel))]; });
    return UIImage(part, letters.scale());
}

} // namespace

double LyricLineView::makeValueRegular(double value) {
    // The small addend keeps a product such as 2.9999999 from losing a whole pixel. At scale 2,
    // 10.3 becomes 20.6, then 20, then 10.0.
    const double scale = Screen::scale();
    return std::floor(value * scale + 1e-6) / scale;
}

void LyricLineView::setLook(const LyricRowLook &look, const LyricRowImages &images) {
    // With an unchanged look the images passed along are ignored too.
    if (look == look_)
        return;
    look_ = look;
    images_ = images;
    textSize_ = look.textSize();
    setNeedsDisplay();
}

void LyricLineView::setTextOrigin(QPointF origin) {
    // Whole pixels, so that the bitmap is copied and not resampled.
    const QRectF wanted({makeValueRegular(origin.x() - Margin), makeValueRegular(origin.y() - Margin)},
                        LyricRowLook::sizeAround(textSize_, Screen::scale()));
    if (wanted != frame())
        setFrame(wanted);
}

void LyricLineView::setColors(const QColor &color, const QColor &sungColor, double sungWidth) {
    const double whole = textSize_.width();
    sungWidth = std::clamp(sungWidth, 0.0, whole);
    const auto [from, to] = std::minmax({sungWidth, sungWidth_});
    // At either end drawRect() moves the split out to the edge of the view, so more than the strip
    // changes colour.
    const bool atAnEnd = from == 0 || to == whole; // there the margin changes too
    if (color != color_ || sungColor != sungColor_ || (from != to && atAnEnd)) {
        setNeedsDisplay();
    } else if (to - from >= SmallestStep) {
        // The strip is a little wider than the change, to cover the rounding of the split and soft
        // letter edges. From 20 to 23 at scale 1 it reaches from 25 to 31, with the margin of 6.
        const double left = makeValueRegular(Margin + from - 1);
        setNeedsDisplay({left, 0, makeValueRegular(Margin + to + 2) - left, bounds().height()});
    } else {
        // Nothing is stored here, so small steps add up: after 20.0, the widths 20.2 and 20.4 are
        // passed over and 20.6 is drawn.
        return;
    }
    color_ = color;
    sungColor_ = sungColor;
    sungWidth_ = sungWidth;
}

void LyricLineView::drawRect(QPainter &painter, const QRectF &dirty) {
    const double scale = painter.device()->devicePixelRatioF();
    // Pictures that were not ready have scale 0 and so are drawn here, as are those made for
    // another screen scale.
    if (images_.scale != scale)
        images_ = LyricRowImages::draw(look_, scale);
    const auto all = bounds();
    const double split = sungWidth_ <= 0                   ? 0
                         : sungWidth_ >= textSize_.width() ? all.width()
                                                           : makeValueRegular(Margin + sungWidth_);
    painter.setRenderHint(QPainter::Antialiasing, false); // all lies on whole pixels
    painter.save();
    painter.setOpacity(painter.opacity() * color_.alphaF()); // shadow and glow fade with their letters
    images_.back.paint(painter, {{}, images_.back.size()});
    painter.restore();
    const auto drawPart = [&](const QRectF &part, const QColor &color, const UIImage &outline) {
        if (!part.intersects(dirty))
            return;
        painter.save();
        painter.setClipRect(part, Qt::IntersectClip);
        outline.paint(painter, {{}, outline.size()});
        if (images_.letters.isNull()) {
            look_.drawLetters(painter, color);
        } else {
            // In device pixels, rounded outwards, and no more than the dirty part is tinted.
            const auto pixels = QTransform::fromScale(scale, scale).mapRect(part & dirty).toAlignedRect();
            const auto tinted = tintedPart(images_.letters, pixels, color);
            tinted.paint(painter, {QPointF(pixels.topLeft()) / scale, tinted.size()});
        }
        painter.restore();
    };
    // With a split of 0 this part is empty, intersects nothing and is skipped; the same goes for
    // the other part when all is sung.
    drawPart({0, 0, split, all.height()}, sungColor_, images_.sungOutline);
    drawPart(all.adjusted(split, 0, 0, 0), color_, {});
}
