/*
 * Tells the observers of a notification's name, at once on the calling thread or later through
 * RunLoop on the main one; the deferred ways all end in post().
 */
#include "platform/core/NotificationCenter.h"

#include "platform/core/RunLoop.h"

#include <algorithm>

NotificationCenter &NotificationCenter::defaultCenter() {
    static auto *center = new NotificationCenter; // outlives whatever still posts while the program ends
    return *center;
}

Observation NotificationCenter::observe(const QString &name, Handler handler) {
    return observers_.add(name, std::move(handler));
}

void NotificationCenter::post(const Notification &notification) {
    observers_.tell(notification.name, notification);
}

void NotificationCenter::postOnMain(const Notification &notification) {
    if (RunLoop::isMain())
        post(notification);
    else
        RunLoop::onMain({Unowned, [this, notification] { post(notification); }});
}

// Each waiting notification has one call queued on the main thread, and a replacement takes over
// the call of the one it removes. Posting A, B and a newer A leaves B, A and two calls, so front()
// finds an entry each time.
void NotificationCenter::postSoon(const Notification &notification) {
    {
        const std::lock_guard guard(lock_);
        const auto replaced = std::erase_if(waiting_, [&](const Notification &other) {
            return other.name == notification.name && other.subject == notification.subject;
        });
        waiting_.push_back(notification);
        if (replaced > 0)
            return;
    }
    RunLoop::onMain({Unowned, [this] {
                         Notification next;
                         {
                             // Released before post(), since an observer may call postSoon()
                             // itself.
                             const std::lock_guard guard(lock_);
                             next = std::move(waiting_.front());
                             waiting_.pop_front();
                         }
                         post(next);
                     }});
}

void NotificationCenter::postWhenIdle(const Notification &notification) {
    RunLoop::whenIdle({Unowned, [this, notification] { post(notification); }});
}
