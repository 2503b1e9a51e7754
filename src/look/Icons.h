#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>
#include <QPainterPath>

// An icon of the family that all the application's icons come from, for what the table of pictures lacks:
//     iconImage("chevron_right", 20, SkinColors::current().secondaryText)
// Glyphs go by their names in the font "Material Icons". With a canvas, the icon stands in its middle.
[[nodiscard]] UIImage iconImage(const QString &glyph, double size, const QColor &color, QSizeF canvas = {});

// The glyph in a square of that side around the origin; empty when the font has none of that name.
[[nodiscard]] QPainterPath glyphOutline(const QString &glyph, double size);
