/*
 * Sends an HTTP request for the playable address of an online song and answers through notices:
 * one with the song, its address and its duration, or one that tells of failure.
 */
#include "playback/online/AuditionFetcher.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Values.h"
#include "platform/net/HttpRequest.h"

#include <QJsonDocument>
#include <QJsonObject>

void AuditionFetcher::requestSourceUrlWithMediaItem(const MediaItemPtr &item) {
    if (!item->isMusicFromNetwork())
        return;
    // Both callbacks below hang on asking_, so dropping it keeps a former song's answer from
    // coming after this one's.
    cancelRequest();
    QUrl url = item->url();
    // Only the service itself learns what device asks.
    const QUrl service(ServiceConfiguration::host(QStringLiteral("online.songs.host")));
    // Joining with & counts on the address having a query already.
    if (url.host() == service.host())
        url = QUrl(url.toString(QUrl::FullyEncoded) + u'&' +
                   GeneralParameter::sharedParameter().generalParameter());

    const auto request = HttpRequest::create(url);
    const auto failed = [item](HttpRequest &) { Notices::RequireAuditionUrlFailed.post(item); };
    request->failed = {asking_, failed};
    const auto finished = [item, failed](HttpRequest &ended) {
        constexpr int FirstError = 400;
        // An HTTP error status arrives as a finished request, so it is turned into the failure
        // notice here.
        if (ended.answer().status >= FirstError) {
            failed(ended);
            return;
        }
        const QJsonObject reply = QJsonDocument::fromJson(ended.answer().body).object();
        const QVariant address = reply.value(QStringLiteral("resourceUrl")).toVariant();
        const int duration =
            static_cast<int>(Values::integer(reply.value(QStringLiteral("duration")).toVariant()));
        Notices::AuditionUrlObtained.post({item, Values::text(address), duration});
    };
    request->finished = {asking_, finished};
    request->start();
}
