#include "platform/ui/scrolling/IndexLetters.h"

#include "platform/ui/drawing/Text.h"

#include <algorithm>
#include <cmath>

void IndexLetters::draw(QPainter &painter) const {
    const double height = lineHeight(font);
    const double closest = 0.7 * height; // letters have nothing below their line
    const int stride = std::max(1, static_cast<int>(std::ceil(closest / std::max(step, 0.1))));
    for (int index = 0; index < titles.size(); index += stride) {
        const double middle = first.center().y() + index * step;
        const bool isChosen = index <= chosen && chosen < index + stride;
        drawText(painter, titles[index], {first.x(), middle - height / 2, first.width(), height}, font,
                 isChosen ? chosenColor : color, Alignment::Center, LineBreak::Clip);
    }
}
