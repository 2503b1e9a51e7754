#pragma once

#include <QString>

class QFont;

// How many characters of a text that is too wide go into its first row; at least one. A text of up to twice
// the width is broken into two rows as equal as they get, a longer one fills the row. The break is before a
// space where there is one. It avoids the inside of a Latin word, and prefers the end of a Chinese clause.
[[nodiscard]] int firstRowLength(const QString &text, const QFont &font, double width);
