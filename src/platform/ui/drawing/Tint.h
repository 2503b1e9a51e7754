#pragma once

#include <QColor>

// The blue of ticks, switches and plain buttons, where no skin gives them a colour.
inline constexpr QColor DefaultTint(0x27, 0x88, 0xab);
