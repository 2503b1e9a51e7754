/*
 * Measures a row's text and draws it, with its effects, into pictures that all have the same size
 * and the text at the same place, so that they can be laid over each other without any offset.
 * LyricRowImages::draw() makes up to three: the letters in white, the outline of the sung part,
 * and a back with everything that lies behind the letters. The effects are all built from
 * drawLetters(), which puts the text inside the margin.
 */
#include "lyrics/screens/LyricRowImages.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/drawing/Text.h"

#include <QPainter>
#include <cmath>
#include <span>

namespace {

constexpr double GlowBlur = 0.025; // a standard deviation of 2.5 points
constexpr double WidestText = 10'000;

// The outline is the text moved by each pair of them; larger letters get a wider outline.
std::span<const double> outlineOffsets(int fontSize, double scale) {
    // The order matters, since a smaller font takes a shorter beginning of the list, and each
    // beginning used is symmetric. Size 18 takes seven offsets at scale 2, reaching 1.5 points,
    // but three at scale 1, reaching 1 point.
    static constexpr double Fine[] = {-1, 0, 1, -0.5, 0.5, -1.5, 1.5, -2, 2};
    static constexpr double Whole[] = {-1, 0, 1, -2, 2};
    if (scale < 1.5)
        return std::span(Whole).first(fontSize < 21 ? 3 : 5);
    return std::span(Fine).first(fontSize < 16 ? 5 : fontSize < 21 ? 7 : 9);
}

void drawBorder(QPainter &painter, const LyricRowLook &look, const QColor &color, double scale) {
    const auto image = [&](const std::function<void(QPainter &)> &drawing) {
        return UIImage::draw(look.size(scale), drawing, scale);
    };
    const auto spread = [&](QPainter &into, const UIImage &source, QPointF direction) {
        into.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform, false); // whole pixels
        // Each offset is rounded to whole pixels of this scale: 0.5 at scale 1.75 is 0.875 pixels,
        // so the copy moves by one.
        for (const double offset : outlineOffsets(look.font.pixelSize(), scale))
            source.paint(into, {direction * (std::round(offset * scale) / scale), source.size()});
    };
    // Across and then down: 18 copies of a picture in place of 81 of the text.
    const auto letters = image([&](QPainter &into) { look.drawLetters(into, color); });
    spread(painter, image([&](QPainter &into) { spread(into, letters, {1, 0}); }), {0, 1});
}

} // namespace

QSizeF LyricRowLook::textSize() const {
    // The limit bounds the size of the pictures; longer text is clipped there by drawLetters().
    return ::textSize(text, font).boundedTo({WidestText, WidestText});
}

QSizeF LyricRowLook::sizeAround(QSizeF letters, double scale) {
    const auto side = [&](double length) {
        // The extra point outweighs the rounding down, so the text and both margins still fit:
        // 100.3 at scale 2 gives 226.6, then 226 pixels or 113 points, where 112.3 are needed.
        return std::floor((length + 2 * Margin + 1) * scale + 1e-6) / scale;
    };
    return {side(letters.width()), side(letters.height())};
}

void LyricRowLook::drawLetters(QPainter &painter, const QColor &color, QPointF shift) const {
    drawText(painter, text, {QPointF(Margin, Margin) + shift, textSize()}, font, color, Alignment::Left,
             LineBreak::Clip);
}

LyricRowImages LyricRowImages::draw(const LyricRowLook &look, double scale) {
    const auto size = look.size(scale);
    const auto drawWhite = [&](QPainter &painter) { look.drawLetters(painter, Qt::white); };
    const auto drawGlow = [&](QPainter &painter) { look.drawLetters(painter, look.glow); };
    const auto drawBack = [&](QPainter &painter) {
        // The glow goes first, so that the outline or shadow lies over it. A look with both an
        // outline and a shadow gets the outline alone.
        if (look.glow.isValid())
            blurryImageWithBlurLevel(UIImage::draw(size, drawGlow), GlowBlur).paint(painter, {{}, size});
        if (look.outline.isValid())
            drawBorder(painter, look, look.outline, scale);
        else if (look.shadow.isValid())
            look.drawLetters(painter, look.shadow, {1, 1});
    };
    const auto drawSungOutline = [&](QPainter &painter) {
        drawBorder(painter, look, look.sungOutline, scale);
    };

    LyricRowImages images;
    images.scale = scale;
    // White letters are gray at any coverage, so a coloured pixel means that tinting by alpha
    // would lose the text's own colours. The picture is then left null and the row draws its text
    // directly.
    if (const auto letters = UIImage::draw(size, drawWhite, scale); letters.pixels().allGray())
        images.letters = letters;
    if (look.sungOutline.isValid())
        images.sungOutline = UIImage::draw(size, drawSungOutline, scale);
    if (look.glow.isValid() || look.outline.isValid() || look.shadow.isValid())
        images.back = UIImage::draw(size, drawBack, scale);
    return images;
}
