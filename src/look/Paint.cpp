/*
 * Turns a short text into a brush. paintFromText looks for a gradient sign first and splits the
 * text at it; the stops, or the whole text when there is no sign, then go through colorFromText,
 * which reads the colour for the given ground and its alpha. One part that is no colour makes the
 * whole text no paint.
 */
#include "look/Paint.h"

#include <QGradient>

namespace {

struct PaletteColor {
    QStringView name;
    QRgb onLight;
    QRgb onDark = onLight;
};

constexpr PaletteColor Palette[] = {
    // These follow the ground, in step with the built-in skins.
    {u"bar", 0x3f7785, 0xc6dbe2},
    {u"ink", 0x1b3b43, 0xe6eff2},
    {u"quiet", 0x7d8e96, 0x8799a3},
    {u"accent", 0x2f8fb0, 0x5cc6e6},
    {u"onAccent", 0xffffff, 0x0c1a21},
    {u"line", 0xcfd2d7, 0x2a363e},
    {u"topBar", 0xf0f6f8, 0x162128},
    {u"subBar", 0x356c80, 0x1c2c35},
    {u"playBar", 0xe3ebee, 0x19252d},
    {u"tile", 0xe6f1f5, 0x26363f},
    {u"tileFoot", 0xcde3eb, 0x1b2931},
    {u"onTile", 0x5b9cb1, 0x6a9bab},
    // These can be seen on both.
    {u"teal", 0x3d93ad},
    {u"grey", 0x8797a0},
    {u"red", 0xe8505b},
    {u"green", 0x35b37e},
    {u"gold", 0xe9a23b},
    // For plates, and for what stands on them.
    {u"white", 0xffffff},
    {u"black", 0x000000},
    {u"sky", 0x7fe0ff},
    {u"blue", 0x2f9ec4},
    {u"deep", 0x1c5f7c},
    {u"night", 0x111c23},
};

QColor colorFromText(const QString &text, Pictures::Ground ground) {
    const auto name = text.section(u'/', 0, 0);
    QColor color = name.startsWith(u'#') ? QColor(name) : QColor();
    // QColor ignores the alpha byte of a QRgb, so palette colours start out opaque.
    for (const auto &entry : Palette)
        if (entry.name == name)
            color = QColor(ground == Pictures::Ground::Dark ? entry.onDark : entry.onLight);
    if (color.isValid() && text.contains(u'/'))
        color.setAlphaF(text.section(u'/', 1).toFloat() / 100);
    return color;
}

} // namespace

std::optional<QBrush> paintFromText(const QString &text, Pictures::Ground ground) {
    // The first sign in this order that occurs in the text decides. A second kind, as in "a>b~c",
    // stays inside a stop, which then matches no colour.
    const std::pair<QChar, QGradient> gradients[] = {{u'>', QLinearGradient(0, 0, 0, 1)},
                                                     {u'~', QLinearGradient(0, 0, 1, 0)},
                                                     {u'\\', QLinearGradient(0, 0, 1, 1)},
                                                     {u'*', QRadialGradient(0.5, 0.5, 0.5)}};
    for (auto [sign, gradient] : gradients) {
        const auto stops = text.split(sign);
        if (stops.size() < 2)
            continue;
        for (qsizetype index = 0; index < stops.size(); ++index) {
            const auto color = colorFromText(stops[index], ground);
            if (!color.isValid())
                return std::nullopt;
            // Three stops lie at 0, 0.5 and 1. There are at least two here, so the divisor isn't
            // 0.
            gradient.setColorAt(static_cast<double>(index) / static_cast<double>(stops.size() - 1), color);
        }
        // Makes the coordinates from 0 to 1 above count as fractions of the painted shape's
        // bounds, not as pixels.
        gradient.setCoordinateMode(QGradient::ObjectMode);
        return gradient;
    }
    const auto color = colorFromText(text, ground);
    return color.isValid() ? std::optional<QBrush>(color) : std::nullopt;
}
