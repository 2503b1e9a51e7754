#pragma once

#include <QVariantMap>

// Reading values whose type is not certain: ids and flags come as numbers or as text.
namespace Values {

// No value at all: invalid, or a null text, date or byte array. "" is a value.
bool isAbsent(const QVariant &value);

// A number without its fraction; of a text the leading digits ("12px" is 12, "-1http" is -1); else 0.
qlonglong integer(const QVariant &value);
// A number; of a text the leading number; else 0.
double real(const QVariant &value);
// A number other than 0; a text that begins with Y, y, T, t or a number other than 0; else false.
bool boolean(const QVariant &value);
// A text; a number as decimal text; else null.
QString text(const QVariant &value);

} // namespace Values
