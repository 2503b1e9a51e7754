#pragma once

#include <QByteArray>
#include <QVariantMap>

// Property lists, with a QVariant as the value. The types are kept apart: integer (qlonglong, qulonglong
// above its range), real (double), bool, QDateTime, QByteArray, QString, QVariantList, QVariantMap.
namespace PropertyList {

enum class Format { Xml, Binary };

// Either format; an invalid value when the bytes are damaged or empty.
QVariant fromBytes(const QByteArray &bytes);
// Null values are left out. Empty when a value has no form in a property list.
QByteArray toBytes(const QVariant &value, Format format = Format::Xml);

// Invalid when there is no file. A damaged one is set aside; of a dictionary in XML the entries up to the
// damage remain.
QVariant read(const QString &path);
QVariantMap readDictionary(const QString &path); // empty when the file holds something else
// Replaces the file in one step, or leaves it as it was and answers false: also one that could not be read.
[[nodiscard]] bool write(const QString &path, const QVariant &value, Format format = Format::Xml);

} // namespace PropertyList
