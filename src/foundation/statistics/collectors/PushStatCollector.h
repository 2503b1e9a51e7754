#pragma once

#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"

// Notices that the service pushes to this device.
namespace PushStatCollector {

inline void login(const QString &clientId) {
    SingleStatCollector::collect("push", "show", "gexin", {.message = clientId});
    usageAnalytics().count("push", "gexin", 1);
}

inline void showWithType(int kind, const QString &clientId) {
    SingleStatCollector::collect("push", "show", "gexin", {.optValue = kind, .message = clientId});
    usageAnalytics().count("push", QString::number(kind), 1);
}

inline void receiveNotification(const QString &payload) {
    SingleStatCollector::collect("push", "notification", "gexin", {.message = payload});
    usageAnalytics().count("push", "notification", 1);
}

inline void openDetailPage() {
    SingleStatCollector::collect("music_circle", "push", "gexin");
}

} // namespace PushStatCollector
