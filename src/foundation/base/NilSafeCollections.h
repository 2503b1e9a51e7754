#pragma once

#include <QVariantMap>
#include <initializer_list>

// Collections that ignore a missing value (invalid, or a null text) in place of storing it: whoever fills a
// dictionary simply skips what isn't there. Indexes are the caller's duty.
void setObject(QVariantMap &dictionary, const QString &key, const QVariant &object); // the old value stays
void addObject(QVariantList &array, const QVariant &object);
void insertObject(QVariantList &array, const QVariant &object, qsizetype index);
void replaceObject(QVariantList &array, qsizetype index, const QVariant &object);

// A dictionary of pairs up to the first one whose value is missing.
QVariantMap dictionaryWithPairs(std::initializer_list<std::pair<QString, QVariant>> pairs);
