#pragma once

#include "platform/core/ObserverTable.h"

#include <QString>
#include <any>
#include <list>

// A notice to whoever wants to know. Posters and observers go through Notice, which knows the content's type.
struct Notification {
    QString name;
    std::any content = {};
    const void *subject = nullptr; // only compared, see postSoon
};

// Delivered at once, on the posting thread. The observation ends with the handle that its owner keeps;
// observing twice is told twice.
class NotificationCenter {
public:
    using Handler = std::function<void(const Notification &)>;

    static NotificationCenter &defaultCenter();

    [[nodiscard]] Observation observe(const QString &name, Handler handler);
    void post(const Notification &notification);

    // At once when this is the main thread, else handed to it without waiting.
    void postOnMain(const Notification &notification);
    // On the main thread at the end of the present pass, from the main thread too. One of the same name and
    // subject that still waits gives way to it, so that the last word is always the newest.
    void postSoon(const Notification &notification);
    // On the main thread once it has nothing else to do; every one is delivered.
    void postWhenIdle(const Notification &notification);

private:
    ObserverTable<Notification> observers_;
    std::mutex lock_; // guards waiting_
    std::list<Notification> waiting_;
};
