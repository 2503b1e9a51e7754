#include "playback/online/AuditionFetcher.h"

#include "foundation/base/NilSafeCollections.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/NotificationCenter.h"
#include "platform/core/Values.h"

#include <QJsonDocument>
#include <QJsonObject>

AuditionFetcher &AuditionFetcher::sharedAuditionFetcher() {
    static AuditionFetcher fetcher;
    return fetcher;
}

void AuditionFetcher::requestSourceUrlWithMediaItem(const MediaItemPtr &item) {
    if (!item->isMusicFromNetwork())
        return;
    cancelRequest();
    QUrl url = item->url();
    // Only the service itself learns what device asks.
    const QUrl service(ServiceConfiguration::value(QStringLiteral("online.host")));
    if (!service.host().isEmpty() && url.host() == service.host())
        url = QUrl(url.toString(QUrl::FullyEncoded) + u'&' +
                   GeneralParameter::sharedParameter().generalParameter());

    const QVariant song = QVariant::fromValue(item);
    request_ = HttpRequest::create(url);
    const auto failed = [song](HttpRequest &) {
        NotificationCenter::defaultCenter().post(
            {QStringLiteral("RequireAuditionUrlFailed"), {}, {{QStringLiteral("MediaItem"), song}}});
    };
    request_->failed = failed;
    request_->finished = [song, failed](HttpRequest &request) {
        constexpr int firstError = 400;
        if (request.answer().status >= firstError) {
            failed(request);
            return;
        }
        const QJsonObject reply = QJsonDocument::fromJson(request.answer().body).object();
        const QVariant address = reply.value(QStringLiteral("resourceUrl")).toVariant();
        const int duration =
            static_cast<int>(Values::integer(reply.value(QStringLiteral("duration")).toVariant()));
        NotificationCenter::defaultCenter().post(
            {QStringLiteral("AuditionUrlObtained"),
             {},
             dictionaryWithPairs({{QStringLiteral("MediaItem"), song},
                                  {QStringLiteral("AudtionUrl"), address},
                                  {QStringLiteral("Duration"), duration}})});
    };
    request_->start();
}

void AuditionFetcher::cancelRequest() {
    if (request_)
        request_->cancel();
    request_ = nullptr;
}
