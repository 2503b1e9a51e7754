#pragma once

#include <QString>

class QFont;

// How many characters of a text that is too wide go into its first row; at least one. A text of up to twice
// the width is broken into two rows as equal as they get, a longer one fills the row. The break is before a
// space where there is one, and avoids the inside of a Latin word.
[[nodiscard]] int firstRowLength(const QString &text, const QFont &font, double width);
