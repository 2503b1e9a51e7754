/*
 * Damages a reply in a way that the seed alone decides. A JSON object is walked recursively, with
 * values swapped for awkward ones on the way; anything else has some bytes overwritten. One
 * generator is handed through the whole walk, so the order of the draws is part of the result.
 */
#include "stand-in/Hostile.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <random>

namespace {

QJsonValue deeplyNested() {
    // Starts from an empty array and wraps it 300 times, which makes 301 levels.
    QJsonArray nested;
    for (int depth = 0; depth < 300; ++depth)
        nested = QJsonArray{QJsonValue(nested), depth};
    return nested;
}

QJsonValue spoiled(const QJsonValue &value, std::mt19937 &chance) {
    // Undefined stands for a missing value: inserted into a QJsonObject, it leaves the key out.
    static const QList<QJsonValue> harmful = {QJsonValue::Undefined,
                                              QJsonValue::Null,
                                              true,
                                              -1,
                                              1e300,
                                              -1e300,
                                              "99999999999999999999999M",
                                              "",
                                              "file:///etc/passwd",
                                              "../../outside",
                                              "1&a=b#%1<b>'\"",
                                              QString(5000, u'长'),
                                              QJsonArray{1, "two", QJsonValue::Null},
                                              QJsonObject{{"data", 1}},
                                              deeplyNested()};
    // One value in six, on average, is replaced, and a container is replaced with all it holds.
    // Otherwise containers are rebuilt element by element, and plain values stay as they are.
    if (chance() % 6 == 0)
        return harmful[static_cast<qsizetype>(chance() % harmful.size())];
    if (value.isArray()) {
        QJsonArray array;
        for (const QJsonValue element : value.toArray())
            array.append(spoiled(element, chance));
        return array;
    }
    if (!value.isObject())
        return value;
    QJsonObject object;
    for (const QString &key : value.toObject().keys())
        object.insert(key, spoiled(value[key], chance));
    return object;
}

} // namespace

QByteArray stand_in::hostile(const QByteArray &answer, unsigned seed) {
    std::mt19937 chance(seed);
    const auto document = QJsonDocument::fromJson(answer);
    if (!document.isObject()) {
        QByteArray damaged = answer;
        // A reply of 1000 bytes gets 21 hits, a short one still gets 1. Hits may fall on the same
        // place, and the length never changes. An empty reply is left alone, as a remainder by
        // zero would be undefined.
        for (auto count = answer.size() / 50 + 1; count > 0 && !answer.isEmpty(); --count)
            damaged[static_cast<qsizetype>(chance() % answer.size())] = static_cast<char>(chance());
        return damaged;
    }
    QJsonObject reply = document.object();
    // keys() is a copy, so a key that vanishes on the way doesn't disturb the loop.
    for (const QString &key : reply.keys())
        if (key != "code")
            reply.insert(key, spoiled(reply.value(key), chance));
    return QJsonDocument(reply).toJson(QJsonDocument::Compact);
}
