/*
 * Calls the handler with the present value, if asked, before adding it to the observers.
 */
#include "platform/core/KeyObservable.h"

Observation KeyObservable::observeKey(const QString &key, Handler handler, FirstCall first) {
    if (first == FirstCall::AtOnce)
        handler({key, {}, valueForKey(key)});
    return observers_.add(key, std::move(handler));
}

QVariant KeyObservable::valueForKey(const QString &) const {
    return {};
}
