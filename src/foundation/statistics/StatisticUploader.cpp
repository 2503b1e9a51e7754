/*
 * Posts the events' maps together with the general parameters to the configured host, and reports
 * success by the code in the reply.
 */
#include "foundation/statistics/StatisticUploader.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaUserRequest.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Values.h"

namespace {

QString host() {
    return ServiceConfiguration::host(QStringLiteral("statistics.host"));
}

} // namespace

bool StatisticUploader::hasService() {
    // An empty host turns uploads off; StatisticManager then only keeps its events.
    return !host().isEmpty();
}

void StatisticUploader::postStatistEvents(const std::vector<StatisticEventPtr> &events,
                                          const std::function<void(bool)> &ended) {
    QVariantList data;
    for (const auto &event : events)
        data.append(event->dictionaryValue());
    const auto request = RaUserRequest::create(
        QUrl(host() + QStringLiteral("/orvan_ios_pad/index.html")),
        {{QStringLiteral("param"), GeneralParameter::sharedParameter().dictionaryValue()},
         {QStringLiteral("data"), data}});
    request->startWithSuccessBlock([ended](const QVariantMap &result) {
        // Only code 1 means that the events were taken; after any other the manager keeps them for
        // a later upload.
        ended(Values::integer(result.value(QStringLiteral("code"))) == 1);
    });
}
