#pragma once

#include <QVariantMap>
#include <functional>

// The client of a usage-analytics service. There is none by default, and nothing is counted then. Set once,
// when the application starts; called on any thread.
struct UsageAnalytics {
    std::function<void(const QString &event, const QString &label, int times)> count =
        [](const QString &, const QString &, int) {};
    std::function<void(const QString &event, const QString &label)> endTimedEvent = [](const QString &,
                                                                                       const QString &) {};
    std::function<void(const QString &event, const QVariantMap &attributes, int milliseconds)> record =
        [](const QString &, const QVariantMap &, int) {};
    // What the service has been set to tell its clients; null when there is no such parameter.
    std::function<QString(const QString &name)> onlineParameter = [](const QString &) { return QString(); };
};

[[nodiscard]] UsageAnalytics &usageAnalytics();
