/*
 * Compiles a recipe into a picture that can be drawn at any size. pictureFromRecipe splits the
 * text at "|" into a head and layers, and layerFrom turns each layer's words into a drawing
 * function, so mistakes show before anything is painted. At painting time the area is zoomed,
 * place() moves the origin to the layer's middle, and the outline functions build their paths
 * around that origin for drawShape() to stroke or fill.
 */
#include "look/PictureRecipe.h"

#include "look/Icons.h"
#include "look/Paint.h"
#include "platform/core/Bundle.h"
#include "platform/core/Warning.h"
#include "platform/ui/drawing/Text.h"

#include <QFontMetricsF>
#include <QHash>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// One layer as the table has it: "box 0 3 1.5 white/25 at=0,4".
struct Words {
    QStringList plain;
    // A name leads to its comma-separated values: "at=0,4" is stored as "at" with "0" and "4".
    QHash<QString, QStringList> options;

    explicit Words(const QString &text) {
        for (const auto &word : text.simplified().split(u' '))
            if (word.contains(u'='))
                options[word.section(u'=', 0, 0)] = word.section(u'=', 1).split(u',');
            else
                plain += word;
    }
    // Index 0 is the shape's own word, so arguments start at 1. A missing word, or one that is no
    // number, reads as 0.
    double number(int index) const { return plain.value(index).toDouble(); }
    double option(const QString &name, int index = 0) const {
        return options.value(name).value(index).toDouble();
    }
    // An extent of 0 or less counts from the picture's own.
    QSizeF size(int index, QSizeF area) const {
        // In an area 40 wide, 10 stays 10, 0 becomes 40 and -4 becomes 36.
        const auto extent = [](double given, double whole) { return given > 0 ? given : whole + given; };
        return {extent(number(index), area.width()), extent(number(index + 1), area.height())};
    }
};

QRectF aroundOrigin(QSizeF size) {
    return {QPointF(-size.width() / 2, -size.height() / 2), size};
}

QPainterPath glyph(const Words &words, QSizeF) {
    // The words can be indexed without a check here and in the other outlines, because layerFrom()
    // has compared their number with the table.
    return glyphOutline(words.plain[1], words.number(2));
}

QPainterPath text(const Words &words, QSizeF) {
    // The text is laid out at this one size and then scaled, by 0.12 for a size of 12, so its
    // proportions are the same at all sizes.
    constexpr double Em = 100;
    const auto font = systemFont(Em, words.plain[0] == u"bold");
    const auto shown = Bundle::text(words.plain[1]);
    QPainterPath path;
    // With the default odd-even rule, parts of letters that overlap would become holes.
    path.setFillRule(Qt::WindingFill);
    // Half the advance to the left centres the text across. The baseline goes below the origin, as
    // y grows downwards, so that the letters stand about the middle.
    path.addText(-QFontMetricsF(font).horizontalAdvance(shown) / 2, 0.37 * Em, font, shown);
    return QTransform::fromScale(words.number(2) / Em, words.number(2) / Em).map(path);
}

QPainterPath box(const Words &words, QSizeF area) {
    const auto size = words.size(1, area);
    // A radius beyond half the shorter side is cut down to it: a box of 20 by 8 with radius 10
    // gets 4 and so has round ends.
    const double radius = std::min({words.number(3), size.width() / 2, size.height() / 2});
    QPainterPath path;
    path.addRoundedRect(aroundOrigin(size), radius, radius);
    return path;
}

QPainterPath disc(const Words &words, QSizeF) {
    QPainterPath path;
    path.addEllipse(aroundOrigin({words.number(1), words.number(1)}));
    return path;
}

QPainterPath arc(const Words &words, QSizeF) {
    const auto circle = aroundOrigin({words.number(1), words.number(1)});
    QPainterPath path;
    // Qt counts these angles anticlockwise from the right. The minus signs make them clockwise, as
    // in ticks() and in QPainter::rotate: start 0 and sweep 90 run from the right to the bottom.
    path.arcMoveTo(circle, -words.number(2));
    path.arcTo(circle, -words.number(2), -words.number(3));
    return path;
}

QPainterPath ticks(const Words &words, QSizeF) {
    const int count = static_cast<int>(words.number(5));
    QPainterPath path;
    for (int index = 0; index < count; ++index) {
        // The first and last tick stand on the two ends of the span: 5 ticks over 180 degrees from
        // 0 are at 0, 45, 90, 135 and 180. A single tick stands at the start, and max() keeps its
        // divisor from being 0.
        const double degrees = words.number(3) + words.number(4) * index / std::max(1, count - 1);
        const QPointF way(std::cos(degrees * std::numbers::pi / 180),
                          std::sin(degrees * std::numbers::pi / 180));
        // Both lengths are diameters, as for discs and arcs, hence the halves.
        path.moveTo(way * words.number(1) / 2);
        path.lineTo(way * words.number(2) / 2);
    }
    return path;
}

QPainterPath bars(const Words &words, QSizeF) {
    const double width = words.number(1), step = words.number(2);
    const auto heights = words.plain[3].split(u',');
    // Centres the row as a whole: 4 bars of width 2 at step 3 take up 11, so they begin at -5.5
    // and end at 5.5.
    double left = -(step * static_cast<double>(heights.size() - 1) + width) / 2;
    QPainterPath path;
    for (const auto &entry : heights) {
        const double height = entry.toDouble();
        // "bars" are centred on the origin's height, while "columns" stand on it and grow upwards.
        path.addRoundedRect(left, words.plain[0] == u"bars" ? -height / 2 : -height, width, height, width / 2,
                            width / 2);
        left += step;
    }
    return path;
}

QPainterPath grid(const Words &words, QSizeF area) {
    const auto whole = aroundOrigin(area);
    QPainterPath path;
    // Without this the crossings of the lines would be holes.
    path.setFillRule(Qt::WindingFill);
    // Lines begin at the left edge: a width of 10 with step 4 has them at -5, -1 and 3.
    for (double x = whole.left(); x < whole.right(); x += words.number(1))
        path.addRect(x, whole.top(), words.number(2), whole.height());
    for (double y = whole.top(); y < whole.bottom(); y += words.number(1))
        path.addRect(whole.left(), y, whole.width(), words.number(2));
    return path;
}

// "M,0,0,L,5,5,C,...,Z": moves, lines and cubic curves.
QPainterPath path(const Words &words, QSizeF) {
    const auto parts = words.plain[1].split(u',');
    qsizetype next = 0;
    // Takes the next two values and moves past them. Values missing at the end read as 0.
    const auto point = [&] {
        next += 2;
        return QPointF(parts.value(next - 2).toDouble(), parts.value(next - 1).toDouble());
    };
    QPainterPath result;
    while (next < parts.size()) {
        const auto command = parts[next++];
        if (command == u"M") {
            result.moveTo(point());
        } else if (command == u"L") {
            result.lineTo(point());
        } else if (command == u"C") {
            // A braced list is evaluated from left to right. As direct arguments of cubicTo() the
            // three calls could run in any order and mix up the points.
            const QPointF points[] = {point(), point(), point()};
            result.cubicTo(points[0], points[1], points[2]);
        } else {
            result.closeSubpath();
        }
    }
    return result;
}

struct ShapeKind {
    QStringView word;
    int arguments; // before the paint
    QPainterPath (*outline)(const Words &, QSizeF area);
};

// Two words may share a function, which then tells them apart by the first word.
constexpr ShapeKind Shapes[] = {{u"glyph", 2, glyph}, {u"text", 2, text}, {u"bold", 2, text},
                                {u"box", 3, box},     {u"disc", 1, disc}, {u"arc", 3, arc},
                                {u"ticks", 5, ticks}, {u"bars", 3, bars}, {u"columns", 3, bars},
                                {u"grid", 2, grid},   {u"path", 1, path}};

// Puts the origin where the layer's middle is.
void place(QPainter &painter, const Words &words, QSizeF area) {
    // The shifts come before the rotation, so they follow the picture's axes and the layer turns
    // about its own middle.
    painter.translate(area.width() / 2 + words.option("at", 0), area.height() / 2 + words.option("at", 1));
    for (const auto &edge : words.options.value("from")) {
        // An edge of the other axis gives 0 here, so "from=left,top" reaches the corner. In a
        // width of 40, "from=right at=-5" puts the origin at 20 - 5 + 20 = 35.
        const int across = edge == u"left" ? -1 : edge == u"right" ? 1 : 0;
        const int down = edge == u"top" ? -1 : edge == u"bottom" ? 1 : 0;
        painter.translate(across * area.width() / 2, down * area.height() / 2);
    }
    painter.rotate(words.option("turn"));
}

void drawShape(QPainter &painter, const Words &words, const QPainterPath &outline, const QBrush &paint) {
    const auto pen = [](const QBrush &brush, double width) {
        return QPen(brush, width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    };
    const double line = words.option("line");
    if (const double gap = words.option("gap"); gap > 0) {
        // This mode erases what the layers below have painted, which leaves a clear rim around the
        // shape.
        painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
        painter.strokePath(outline, pen(Qt::black, line + 2 * gap));
        // A filled shape also clears its inside, so that a translucent paint doesn't show the
        // layers below. For a line the transparent fill erases nothing.
        painter.fillPath(outline, line > 0 ? Qt::transparent : Qt::black);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    }
    if (line > 0)
        painter.strokePath(outline, pen(paint, line));
    else
        painter.fillPath(outline, paint);
}

// Empty when the words make none.
UIImage::Drawing layerFrom(const Words &words, Pictures::Ground ground) {
    // The words are the name, width, height and tint. Those left out read as empty, which means
    // the area's full size and no tint.
    if (words.plain.value(0) == u"picture") {
        auto picture = Pictures::named(words.plain.value(1), ground);
        if (const auto tint = paintFromText(words.plain.value(4), ground))
            picture = picture.tinted(tint->color());
        if (picture.isNull())
            return {};
        return [words, picture](QPainter &painter, QSizeF area) {
            picture.paint(painter, aroundOrigin(words.size(2, area)));
        };
    }
    const auto *kind = std::ranges::find(Shapes, words.plain.value(0), &ShapeKind::word);
    // The 2 stands for the shape's word and the paint: "box 0 3 1.5 white" has 3 + 2 words.
    // Options don't count.
    if (kind == std::end(Shapes) || words.plain.size() != kind->arguments + 2)
        return {};
    const auto paint = paintFromText(words.plain.last(), ground);
    if (!paint)
        return {};
    return [words, kind, paint](QPainter &painter, QSizeF area) {
        drawShape(painter, words, kind->outline(words, area), *paint);
    };
}

} // namespace

UIImage pictureFromRecipe(const QString &recipe, Pictures::Ground ground) {
    const auto parts = recipe.split(u'|');
    const Words head(parts[0]);
    const QSizeF size(head.number(0), head.number(1));
    const auto fitting = head.plain.value(2);

    std::vector<std::pair<Words, UIImage::Drawing>> layers;
    for (const auto &part : parts.mid(1)) {
        const Words words(part);
        layers.emplace_back(words, layerFrom(words, ground));
    }
    // An empty size has to be refused here, since the drawing below divides by both extents.
    if (size.isEmpty() || std::ranges::any_of(layers, [](const auto &layer) { return !layer.second; })) {
        warn("No picture can be made of \"%\".", {recipe.simplified()});
        return {};
    }

    // Everything is captured by copy, because the drawing may run after this function has
    // returned.
    return UIImage::scalable(size, [=](QPainter &painter, QSizeF area) {
        // The braces matter: minmax() of a list returns values, while with two arguments it would
        // return references to temporaries.
        const auto [fits, covers] = std::minmax({area.width() / size.width(), area.height() / size.height()});
        // For a picture of 20 by 10 in an area of 40 by 40 the ratios are 2 and 4: the default
        // zooms by 2, "cover" by 4. "stretch" leaves the zoom at 1, so that just the extents of 0
        // or less follow the area.
        const double zoom = fitting == u"stretch" ? 1 : fitting == u"cover" ? covers : fits;
        painter.scale(zoom, zoom);
        for (const auto &[words, draw] : layers) {
            painter.save();
            // The area is divided by the zoom since the painter is already scaled, so layers
            // measure in the recipe's units.
            place(painter, words, area / zoom);
            draw(painter, area / zoom);
            painter.restore();
        }
    });
}
