#pragma once

#include "platform/core/KeyObservable.h"

#include <vector>

// Who watches which value of an object, and under which context: the observation's identity.
struct KeyValueObseverDescription {
    const void *obsever = nullptr;
    QString keyPath;
    const void *context = nullptr;

    bool operator==(const KeyValueObseverDescription &) const = default;
};

// An object that keeps a record of its observations: each is registered once, and ends only when the one who
// removes it names it exactly. Those of one object are added and removed by one thread at a time.
class KeyValueObseverObject : public KeyObservable {
public:
    // The observer removes itself before it goes; who can keep a handle uses observeKey instead.
    void addObserver(const void *observer, const QString &keyPath, Handler handler,
                     const void *context = nullptr, FirstCall first = FirstCall::OnChange);
    void removeObserver(const void *observer, const QString &keyPath, const void *context = nullptr);
    bool isObserver(const void *observer, const QString &keyPath, const void *context = nullptr) const;

private:
    struct Record {
        KeyValueObseverDescription description;
        Observation observation;
    };
    std::vector<Record> observerArray_;
};
