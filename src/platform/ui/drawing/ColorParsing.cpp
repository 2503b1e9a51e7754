/*
 * Turns colour texts into QColor along two paths that meet in colorOf. The hex code functions
 * insist on six characters and stop each pair at the first one that isn't hexadecimal; the skin
 * functions take letters up to z and fill what is missing with 0.
 */
#include "platform/ui/drawing/ColorParsing.h"

#include <QStringList>
#include <algorithm>
#include <limits>

namespace {

constexpr int HexDigits = 6;
constexpr int Opaque = 100;

// Components outside 0 to 255 are kept, as far as a colour can hold them; painting clamps them.
QColor colorOf(const std::array<int, 3> &parts, double alpha) {
    // QColor keeps components outside 0 to 1 as half-precision floats, which end at 65504; 6e4
    // stays within that.
    const auto fraction = [](int part) { return std::clamp(static_cast<float>(part) / 255, -6e4F, 6e4F); };
    auto color = QColor::fromRgbF(fraction(parts[0]), fraction(parts[1]), fraction(parts[2]));
    color.setAlphaF(static_cast<float>(std::clamp(alpha, 0.0, 1.0)));
    return color;
}

std::array<int, 3> pairsOf(QStringView digits) {
    if (digits.size() < HexDigits)
        return {};
    return {intWithC1(digits[0], digits[1]), intWithC1(digits[2], digits[3]),
            intWithC1(digits[4], digits[5])};
}

int leadingHexadecimal(QStringView pair) {
    int value = 0;
    for (const auto digit : pair.trimmed()) {
        const int next = intWithChar(digit);
        // intWithChar gives 0 for unknown characters too, so only a real '0' may count as zero.
        // "1g" gives 1 and "g1" gives 0.
        if (next > 15 || (next == 0 && digit != u'0'))
            break;
        value = value * 16 + next;
    }
    return value;
}

} // namespace

QColor colorWithHexCodeString(const QString &digits, double alpha) {
    if (digits.size() != HexDigits)
        return {};
    const auto pair = [&](int at) { return leadingHexadecimal(QStringView(digits).mid(at, 2)); };
    return colorOf({pair(0), pair(2), pair(4)}, alpha);
}

QColor colorWithHexCode(const QString &text, double alpha) {
    // The length is checked after the prefix is gone: "0x1f2d" has six characters but leaves four,
    // so it gives no colour.
    return colorWithHexCodeString(text.startsWith(u"0x") ? text.mid(2) : text, alpha);
}

QColor colorWithPsOutput(const QString &text) {
    return colorWithHexCode(text.mid(1));
}

QColor colorWithHexStr(const QString &text) {
    return colorOf(pairsOf(QStringView(text).mid(text.startsWith(u'#') ? 1 : 0)), 1);
}

QColor colorWithSkinSyntaxText(const QString &text) {
    if (text.isEmpty())
        return {};
    const auto parts = text.split(u' ');
    const double alpha = alphaWithSkinSyntaxText(text) / double{Opaque};
    if (text.startsWith(u'#'))
        return colorOf(pairsOf(QStringView(parts[0]).mid(1)), alpha);
    // value() gives an empty text for a missing part, which reads as 0: "31 45" becomes 31, 45, 0.
    const auto part = [&](int index) { return leadingInteger(parts.value(index)); };
    return colorOf({part(0), part(1), part(2)}, alpha);
}

int alphaWithSkinSyntaxText(const QString &text) {
    const auto parts = text.split(u' ');
    // After "#" the second part is the alpha; otherwise only a fourth and last one is, so "31 45
    // 52 80" gives 80. The result isn't limited to 100 here; colorOf clamps it.
    if (text.startsWith(u'#') && parts.size() >= 2)
        return leadingInteger(parts[1]);
    return parts.size() == 4 ? leadingInteger(parts[3]) : Opaque;
}

int intWithChar(QChar digit) {
    const auto code = digit.unicode();
    if (code >= u'0' && code <= u'9')
        return code - u'0';
    if (code >= u'a' && code <= u'z')
        return code - u'a' + 10;
    return code >= u'A' && code <= u'Z' ? code - u'A' + 10 : 0;
}

int intWithC1(QChar high, QChar low) {
    return 16 * intWithChar(high) + intWithChar(low);
}

int leadingInteger(QStringView text) {
    text = text.trimmed();
    const bool negative = text.startsWith(u'-');
    qint64 value = 0;
    for (const auto digit : text.mid(negative || text.startsWith(u'+') ? 1 : 0)) {
        if (digit < u'0' || digit > u'9')
            break;
        // Limited at each digit, so the 64-bit value can't overflow however long the number:
        // "99999999999" gives 2147483647.
        value = std::min<qint64>(value * 10 + intWithChar(digit), std::numeric_limits<int>::max());
    }
    return static_cast<int>(negative ? -value : value);
}

std::array<float, 4> getRGBA(const QColor &color) {
    return {color.redF(), color.greenF(), color.blueF(), color.alphaF()};
}
