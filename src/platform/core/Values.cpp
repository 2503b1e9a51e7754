/*
 * Reads variants of uncertain type as numbers, flags or text, with 0, false or a null text for
 * what can't be read. Texts are cleaned by numberText() and then parsed by from_chars, which stops
 * at the first character that doesn't fit. Reals go through whole() to become integers, and other
 * types are left to Qt's conversions. Reals and texts too large for 64 bits end at the nearest
 * limit.
 */
#include "platform/core/Values.h"

#include <QDateTime>
#include <QLocale>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

constexpr auto Greatest = std::numeric_limits<qlonglong>::max();
constexpr auto Least = std::numeric_limits<qlonglong>::min();

// The text up to where a number can no longer go on, for from_chars, which takes no "+" and no blanks.
QByteArray numberText(const QVariant &value) {
    // What Latin-1 lacks becomes "?", which ends a number as a letter does. " +5 km" leaves "5
    // km", and so 5.
    auto text = value.toString().trimmed().toLatin1();
    return text.startsWith('+') ? text.mid(1) : text;
}

bool isText(const QVariant &value) {
    return value.typeId() == QMetaType::QString;
}

bool isReal(const QVariant &value) {
    return value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float;
}

// C++ leaves the cast undefined for a double that doesn't fit, so NaN and both ends are settled
// before it. The cast itself cuts towards 0: -2.9 gives -2.
qlonglong whole(double number) {
    if (std::isnan(number))
        return 0;
    constexpr double Bound = 9223372036854775808.0; // 2^63
    // 2^63 is one more than Greatest, hence ">="; -2^63 is exactly Least and can be cast, hence
    // "<".
    return number >= Bound ? Greatest : number < -Bound ? Least : static_cast<qlonglong>(number);
}

} // namespace

bool Values::isAbsent(const QVariant &value) {
    switch (value.typeId()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        return true;
    case QMetaType::QString:
        return value.toString().isNull();
    case QMetaType::QByteArray:
        return value.toByteArray().isNull();
    case QMetaType::QDateTime:
        return !value.toDateTime().isValid();
    default:
        return false;
    }
}

qlonglong Values::integer(const QVariant &value) {
    if (isReal(value))
        return whole(value.toDouble());
    if (!isText(value))
        return value.toLongLong();
    const auto text = numberText(value);
    qlonglong number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    // from_chars leaves the number at 0 when it overflows, so the sign in the text has to pick the
    // limit.
    if (error == std::errc::result_out_of_range)
        return text.startsWith('-') ? Least : Greatest;
    return number;
}

double Values::real(const QVariant &value) {
    if (!isText(value))
        return value.toDouble();
    const auto text = numberText(value);
    double number = 0;
    std::from_chars(text.begin(), text.end(), number);
    // from_chars also accepts "inf" and "nan", which count as 0 here.
    return std::isfinite(number) ? number : 0;
}

bool Values::boolean(const QVariant &value) {
    if (!isText(value))
        return value.toDouble() != 0;
    const auto text = value.toString().trimmed();
    // "Yes" is true by its letter and "07" by its number; "no" has neither.
    return (!text.isEmpty() && QStringLiteral("YyTt").contains(text[0])) || integer(value) != 0;
}

QString Values::text(const QVariant &value) {
    // QVariant itself would say "true" or "false".
    if (value.typeId() == QMetaType::Bool)
        return value.toBool() ? QStringLiteral("1") : QStringLiteral("0");
    // The fewest digits that read back as the same double: 0.1 gives "0.1".
    if (isReal(value))
        return QString::number(value.toDouble(), 'g', QLocale::FloatingPointShortest);
    return value.toString();
}
