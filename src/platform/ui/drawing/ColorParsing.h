#pragma once

#include <QColor>
#include <QString>
#include <array>

// Colours from texts. Nothing here fails: bad input gives a defined colour, or an invalid one for "none".

// Exactly six hexadecimal digits; none for any other length.
[[nodiscard]] QColor colorWithHexCodeString(const QString &digits, double alpha);
// The same, perhaps after "0x".
[[nodiscard]] QColor colorWithHexCode(const QString &text, double alpha = 1);
// The same after any one character, usually "#".
[[nodiscard]] QColor colorWithPsOutput(const QString &text);

// Six digits, perhaps after "#"; black when there are fewer.
[[nodiscard]] QColor colorWithHexStr(const QString &text);
// "#1f2d34" or "31 45 52", and then perhaps the alpha in per cent: "#1f2d34 80". None for an empty text.
[[nodiscard]] QColor colorWithSkinSyntaxText(const QString &text);
[[nodiscard]] int alphaWithSkinSyntaxText(const QString &text); // in per cent

// The digits of skins: the whole alphabet counts on from 10, anything else is 0.
[[nodiscard]] int intWithChar(QChar digit);
[[nodiscard]] int intWithC1(QChar high, QChar low);
// The whole number that a text begins with; 0 when it begins with none.
[[nodiscard]] int leadingInteger(QStringView text);

[[nodiscard]] std::array<float, 4> getRGBA(const QColor &color);
