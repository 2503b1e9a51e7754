/*
 * Turns an object into archive bytes on its way into the user defaults and the bytes back into an
 * object on its way out.
 */
#include "foundation/storage/RaSerialization.h"

#include "platform/core/KeyedArchive.h"
#include "platform/core/UserDefaults.h"
#include "platform/core/Values.h"

void RaSerialization::addObject(const QVariant &object, const QString &key) {
    if (key.isNull() || Values::isAbsent(object))
        return;
    const auto archive = KeyedArchive::toBytes(object);
    // An object that gives no bytes leaves the key's former value in place.
    if (!archive.isEmpty())
        UserDefaults::setValue(key, archive);
}

QVariant RaSerialization::objectForKey(const QString &key) {
    return KeyedArchive::fromBytes(UserDefaults::value(key).toByteArray());
}

void RaSerialization::removeObjectForKey(const QString &key) {
    UserDefaults::remove(key);
}

void RaSerialization::synchronize() {
    UserDefaults::synchronize();
}
