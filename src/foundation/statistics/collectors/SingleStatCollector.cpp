#include "foundation/statistics/collectors/SingleStatCollector.h"

#include "foundation/statistics/StatisticManager.h"
#include "foundation/statistics/UsageAnalytics.h"

void SingleStatCollector::collect(const QString &module, const QString &type, const QString &origin,
                                  const Details &details) {
    const auto event = std::make_shared<SingleStatisticEvent>(module, type, origin);
    event->optValue = details.optValue;
    event->optValue2 = details.optValue2;
    event->optionalMessage = details.message;
    event->optionalMessage2 = details.message2;
    StatisticManager::sharedManager().addEvent(event);
}

void SingleStatCollector::showPage(const QString &origin, const QString &module, const Details &details) {
    collect(module, "show", origin, details);
    usageAnalytics().count(module, origin, 1);
}

void SingleStatCollector::requestListenSongFromOrigin(const QString &origin, const QString &module,
                                                      const Details &details) {
    collect(module, "listen", origin, details);
}

void SingleStatCollector::requestCollectPostFromOrigin(const QString &origin, const QString &module,
                                                       const Details &details) {
    collect(module, "collect", origin, details);
}

void SingleStatCollector::collectIssueForStartup() {
    collect("startup", "startup", "startup");
}
