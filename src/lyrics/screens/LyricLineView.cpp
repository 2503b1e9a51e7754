#include "lyrics/screens/LyricLineView.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/drawing/Text.h"
#include "platform/ui/window/Application.h"

#include <QPainter>
#include <cmath>
#include <span>

namespace {

constexpr double SmallestStep = 0.5; // of the karaoke colour
constexpr double GlowBlur = 0.025;   // a standard deviation of 2.5 points
constexpr double WidestText = 10'000;

// The outline is the text moved by each pair of them; larger letters get a wider outline.
std::span<const double> outlineOffsets(int fontSize, double scale) {
    static constexpr double Fine[] = {-1, 0, 1, -0.5, 0.5, -1.5, 1.5, -2, 2};
    static constexpr double Whole[] = {-1, 0, 1, -2, 2};
    if (scale < 1.5)
        return std::span(Whole).first(fontSize < 21 ? 3 : 5);
    return std::span(Fine).first(fontSize < 16 ? 5 : fontSize < 21 ? 7 : 9);
}

} // namespace

double LyricLineView::makeValueRegular(double value) {
    const double scale = Screen::scale();
    return std::floor(value * scale + 1e-6) / scale;
}

void LyricLineView::setLook(const Look &look) {
    if (look == look_)
        return;
    look_ = look;
    textSize_ = ::textSize(look.text, look.font).boundedTo({WidestText, WidestText});
    effectsScale_ = 0;
    setNeedsDisplay();
}

void LyricLineView::setTextOrigin(QPointF origin) {
    // Whole pixels, so that the bitmap is copied and not resampled.
    const auto side = [](double length) { return makeValueRegular(length + 2 * Margin + 1); };
    const QRectF wanted(makeValueRegular(origin.x() - Margin), makeValueRegular(origin.y() - Margin),
                        side(textSize_.width()), side(textSize_.height()));
    if (wanted != frame())
        setFrame(wanted);
}

void LyricLineView::setColors(const QColor &color, const QColor &sungColor, double sungWidth) {
    const double whole = textSize_.width();
    sungWidth = std::clamp(sungWidth, 0.0, whole);
    const auto [from, to] = std::minmax({sungWidth, sungWidth_});
    const bool atAnEnd = from == 0 || to == whole; // there the margin changes too
    if (color != color_ || sungColor != sungColor_ || (from != to && atAnEnd)) {
        setNeedsDisplay();
    } else if (to - from >= SmallestStep) {
        const double left = makeValueRegular(Margin + from - 1);
        setNeedsDisplay({left, 0, makeValueRegular(Margin + to + 2) - left, bounds().height()});
    } else {
        return;
    }
    color_ = color;
    sungColor_ = sungColor;
    sungWidth_ = sungWidth;
}

void LyricLineView::drawRect(QPainter &painter, const QRectF &) {
    prepareEffects(painter.device()->devicePixelRatioF());
    const auto all = bounds();
    back_.paint(painter, all);
    const double split = sungWidth_ <= 0                   ? 0
                         : sungWidth_ >= textSize_.width() ? all.width()
                                                           : makeValueRegular(Margin + sungWidth_);
    if (split < all.width()) {
        painter.save();
        painter.setClipRect(all.adjusted(split, 0, 0, 0), Qt::IntersectClip);
        drawLetters(painter, color_);
        painter.restore();
    }
    if (split > 0) {
        painter.setClipRect(QRectF(0, 0, split, all.height()), Qt::IntersectClip);
        sungOutline_.paint(painter, all);
        drawLetters(painter, sungColor_);
    }
}

void LyricLineView::drawLetters(QPainter &painter, const QColor &color, QPointF shift) const {
    drawText(painter, look_.text, {QPointF(Margin, Margin) + shift, textSize_}, look_.font, color,
             Alignment::Left, LineBreak::Clip);
}

void LyricLineView::drawBorder(QPainter &painter, const QColor &color) const {
    const auto image = [this](const std::function<void(QPainter &)> &drawing) {
        return UIImage::draw(bounds().size(), drawing, effectsScale_);
    };
    const auto spread = [this](QPainter &into, const UIImage &source, QPointF direction) {
        into.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform, false); // whole pixels
        for (const double offset : outlineOffsets(look_.font.pixelSize(), effectsScale_))
            source.paint(into,
                         {direction * (std::round(offset * effectsScale_) / effectsScale_), source.size()});
    };
    // Across and then down: 18 copies of a picture in place of 81 of the text.
    const auto letters = image([&](QPainter &into) { drawLetters(into, color); });
    spread(painter, image([&](QPainter &into) { spread(into, letters, {1, 0}); }), {0, 1});
}

void LyricLineView::prepareEffects(double scale) {
    if (std::exchange(effectsScale_, scale) == scale)
        return;
    const auto drawGlow = [this](QPainter &painter) { drawLetters(painter, look_.glow); };
    const auto drawBack = [&](QPainter &painter) {
        if (look_.glow.isValid())
            blurryImageWithBlurLevel(UIImage::draw(bounds().size(), drawGlow), GlowBlur)
                .paint(painter, bounds());
        if (look_.outline.isValid())
            drawBorder(painter, look_.outline);
        else if (look_.shadow.isValid())
            drawLetters(painter, look_.shadow, {1, 1});
    };
    const auto drawSungOutline = [this](QPainter &painter) { drawBorder(painter, look_.sungOutline); };
    const bool hasBack = look_.glow.isValid() || look_.outline.isValid() || look_.shadow.isValid();
    back_ = hasBack ? UIImage::draw(bounds().size(), drawBack, scale) : UIImage();
    sungOutline_ =
        look_.sungOutline.isValid() ? UIImage::draw(bounds().size(), drawSungOutline, scale) : UIImage();
}
