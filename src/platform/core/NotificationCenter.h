#pragma once

#include "platform/core/ObserverTable.h"

#include <QVariantMap>
#include <list>

// A notice to whoever wants to know. What it is about travels as the object or in the user info, whichever
// its readers expect; a shared record travels as QVariant::fromValue(std::shared_ptr<...>).
struct Notification {
    QString name;
    QVariant object = {};
    QVariantMap userInfo = {};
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
    // object that still waits is brought up to date in place of a second delivery.
    void postSoon(const Notification &notification);
    // On the main thread once it has nothing else to do; every one is delivered.
    void postWhenIdle(const Notification &notification);

private:
    ObserverTable<Notification> observers_;
    std::mutex lock_; // guards waiting_
    std::list<Notification> waiting_;
};
