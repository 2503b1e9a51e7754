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

QVariant read(const QString &path);
QVariantMap readDictionary(const QString &path); // empty when the file is missing or is none
// Recovers the entries of a damaged dictionary up to the damage. Only the XML format allows that.
QVariantMap readUndamagedEntries(const QString &path);
// Replaces the file in one step, or leaves it as it was and answers false.
[[nodiscard]] bool write(const QString &path, const QVariant &value, Format format = Format::Xml);

} // namespace PropertyList
