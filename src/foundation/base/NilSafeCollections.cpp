/*
 * Checks values with Values::isAbsent before they reach a variant map or list, so that an absent
 * one leaves the container unchanged.
 */
#include "foundation/base/NilSafeCollections.h"

#include "platform/core/Values.h"

void setObject(QVariantMap &dictionary, const QString &key, const QVariant &object) {
    // Only a null key is refused; an empty one that isn't null is stored like any other.
    if (!key.isNull() && !Values::isAbsent(object))
        dictionary.insert(key, object);
}

void addObject(QVariantList &array, const QVariant &object) {
    if (!Values::isAbsent(object))
        array.append(object);
}

void insertObject(QVariantList &array, const QVariant &object, qsizetype index) {
    if (!Values::isAbsent(object))
        array.insert(index, object);
}

void replaceObject(QVariantList &array, qsizetype index, const QVariant &object) {
    if (!Values::isAbsent(object))
        array.replace(index, object);
}

QVariantMap dictionaryWithPairs(std::initializer_list<std::pair<QString, QVariant>> pairs) {
    QVariantMap dictionary;
    for (const auto &[key, value] : pairs) {
        // This ends the list instead of skipping one pair: a = 1, b absent, c = 3 gives just {a:
        // 1}.
        if (Values::isAbsent(value))
            break;
        dictionary.insert(key, value);
    }
    return dictionary;
}
