/*
 * Stores each observation's handle beside the observer, key path and context that identify it.
 * Adding looks for that identity first and does nothing when it is there; removing erases the
 * record together with its handle.
 */
#include "foundation/base/KeyValueObseverObject.h"

#include <algorithm>

void KeyValueObseverObject::addObserver(const void *observer, const QString &keyPath, Handler handler,
                                        const void *context, FirstCall first) {
    if (isObserver(observer, keyPath, context))
        return;
    // Recorded before the first call, in which the observer may already remove itself.
    observerArray_.push_back({{observer, keyPath, context}, observeKey(keyPath, handler)});
    // The handler was copied into observeKey, not moved, because it is needed here again. This
    // call has an empty old value and the present one as the new.
    if (first == FirstCall::AtOnce)
        handler({keyPath, {}, valueForKey(keyPath)});
}

void KeyValueObseverObject::removeObserver(const void *observer, const QString &keyPath,
                                           const void *context) {
    const KeyValueObseverDescription description{observer, keyPath, context};
    // All three parts must match, so a record with another context stays. Removing what isn't
    // there does nothing.
    std::erase_if(observerArray_, [&](const Record &record) { return record.description == description; });
}

bool KeyValueObseverObject::isObserver(const void *observer, const QString &keyPath,
                                       const void *context) const {
    const KeyValueObseverDescription description{observer, keyPath, context};
    return std::any_of(observerArray_.begin(), observerArray_.end(),
                       [&](const Record &record) { return record.description == description; });
}
