#pragma once

#include "platform/core/NotificationCenter.h"

// Posting through the default centre, so that observers run on the main thread wherever the news comes from.
namespace PostNotification {

// On the calling thread, at once.
inline void postOnMainThread(const Notification &notification) {
    NotificationCenter::defaultCenter().post(notification);
}

// At once on the main thread, else handed to it without waiting.
inline void postNotification(const Notification &notification) {
    NotificationCenter::defaultCenter().postOnMain(notification);
}

// At the end of the main thread's present pass; one of the same name and object that waits takes over the new
// user info.
inline void PostNotificationAsynchronously(const Notification &notification) {
    NotificationCenter::defaultCenter().postSoon(notification);
}

} // namespace PostNotification
