#include "playback/online/AuditionFetcher.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Values.h"

#include <QJsonDocument>
#include <QJsonObject>

void AuditionFetcher::requestSourceUrlWithMediaItem(const MediaItemPtr &item) {
    if (!item->isMusicFromNetwork())
        return;
    cancelRequest();
    QUrl url = item->url();
    // Only the service itself learns what device asks.
    const QUrl service(ServiceConfiguration::host(QStringLiteral("online.songs.host")));
    if (url.host() == service.host())
        url = QUrl(url.toString(QUrl::FullyEncoded) + u'&' +
                   GeneralParameter::sharedParameter().generalParameter());

    request_ = HttpRequest::create(url);
    const auto failed = [item](HttpRequest &) { Notices::RequireAuditionUrlFailed.post(item); };
    request_->failed = {Unowned, failed};
    const auto finished = [item, failed](HttpRequest &request) {
        constexpr int FirstError = 400;
        if (request.answer().status >= FirstError) {
            failed(request);
            return;
        }
        const QJsonObject reply = QJsonDocument::fromJson(request.answer().body).object();
        const QVariant address = reply.value(QStringLiteral("resourceUrl")).toVariant();
        const int duration =
            static_cast<int>(Values::integer(reply.value(QStringLiteral("duration")).toVariant()));
        Notices::AuditionUrlObtained.post({item, Values::text(address), duration});
    };
    request_->finished = {Unowned, finished};
    request_->start();
}

void AuditionFetcher::cancelRequest() {
    if (request_)
        request_->cancel();
    request_ = nullptr;
}
