#pragma once

#include "platform/core/ObserverTable.h"

#include <QVariant>

struct KeyChange {
    QString key;
    QVariant oldValue = {};
    QVariant newValue = {};
};

// An object whose values can be watched by name. Observers are told of every set, also of an equal value,
// on the thread that sets it.
class KeyObservable {
public:
    using Handler = std::function<void(const KeyChange &)>;
    enum class FirstCall { OnChange, AtOnce };

    virtual ~KeyObservable() = default;

    // AtOnce also tells the present value before it returns.
    [[nodiscard]] Observation observeKey(const QString &key, Handler handler,
                                         FirstCall first = FirstCall::OnChange);
    // The present value; for the keys that observers want to be told at once.
    virtual QVariant valueForKey(const QString &key) const;

protected:
    KeyObservable() = default;
    KeyObservable(const KeyObservable &) {}
    KeyObservable &operator=(const KeyObservable &) { return *this; }

    // To be called after each set, with no lock held that an observer may want.
    void keyDidChange(const KeyChange &change) const { observers_.tell(change.key, change); }

private:
    ObserverTable<KeyChange> observers_;
};
