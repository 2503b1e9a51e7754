#pragma once

#include "look/Pictures.h"

#include <QBrush>
#include <optional>

// What a layer of a picture is filled with: a colour of the palette or "#rrggbb", perhaps with its alpha in
// per cent ("white/40"). Several make a gradient over the shape: "a>b" downwards, "a~b" to the right, "a\b"
// from the upper left to the lower right, "a*b" from the middle outwards. None when the text is no paint.
[[nodiscard]] std::optional<QBrush> paintFromText(const QString &text, Pictures::Ground ground);
