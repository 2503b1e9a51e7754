/*
 * Sends the requests for the recommendations and for the music circle's messages. A public call
 * pairs an address from UrlForRemoteData with the caller's notice, and request() packs both into
 * one kernel for the shared RaApiService. The recommendations go as a query without input; the
 * messages go as a form body that carries the login token and the ids. Nothing is kept between
 * calls.
 */
#include "online/kernel/RequestWebData.h"

#include "online/OnlineServices.h"
#include "online/ServiceAddress.h"
#include "online/kernel/RaApiService.h"

#include <QJsonDocument>

using namespace UrlForRemoteData;

namespace {

// Both paths end here. The address isn't checked: that of a service that isn't set goes on as an
// empty text, and the answer is left to the service.
void request(const QUrl &url, RaApiKernel::ConstructType form, const QVariantMap &input,
             RequestWebData::MessageName name) {
    RaApiKernel kernel;
    // FullyEncoded keeps the percent escapes. The default form of toString would turn some of them
    // back, such as %20 into a space.
    kernel.url = url.toString(QUrl::FullyEncoded);
    kernel.input = input;
    kernel.constructType = form;
    // The output type and the notice's name belong together: the one asks for an answer by notice,
    // the other says under which.
    kernel.outputType = RaApiKernel::OutputType::Notification;
    kernel.notification = name.name();
    RaApiService::shared().requestApiWithKernel(kernel);
}

void requestSimpleRemoteData(const QUrl &url, RequestWebData::MessageName name) {
    request(url, RaApiKernel::ConstructType::Query, {}, name);
}

// Who isn't logged in sends nothing, the ids neither.
void requestMessages(const QUrl &url, const QStringList &ids, RequestWebData::MessageName name) {
    QVariantMap input;
    // The token is read anew for each request, so a login or logout counts from the next call on.
    if (const QString token = onlineServices().accessToken(); !token.isEmpty()) {
        input.insert(RaApiKernel::TokenKey, token);
        // The ids travel as one text field that holds a JSON array: the id 42 becomes ["42"]. For
        // an empty list the key is left out altogether.
        if (!ids.isEmpty())
            input.insert("msg_ids",
                         QString::fromUtf8(QJsonDocument::fromVariant(ids).toJson(QJsonDocument::Compact)));
    }
    // Without a token the request still goes out, with an empty form, so the caller gets its
    // notice all the same.
    request(url, RaApiKernel::ConstructType::FormBody, input, name);
}

// A null id ends here without a request, so no notice follows and the caller mustn't wait for one.
void requestOneMessage(const QUrl &url, const QString &id, RequestWebData::MessageName name) {
    if (!id.isNull())
        requestMessages(url, {id}, name);
}

} // namespace

void RequestWebData::requestRecommendPosterWithMessageName(MessageName name) {
    requestSimpleRemoteData(urlForRecommendPoster(), name);
}

void RequestWebData::requestRecommendFirstPublicWithMessageName(MessageName name) {
    requestSimpleRemoteData(urlForRecommendFirstPublic(), name);
}

void RequestWebData::requestRecommendMoreNewSongsWithMessageName(MessageName name) {
    requestSimpleRemoteData(urlForRecommendMoreNewSongs(), name);
}

// Unlike the overload without a page, this one asks another service, and for one page at a time.
void RequestWebData::requestRecommendMoreNewSongsWithMessageName(MessageName name, int page) {
    requestSimpleRemoteData(urlForRecommendMoreNewSongs_New(page), name);
}

void RequestWebData::requestMusicCirclePost(const QString &messageId, MessageName name) {
    requestOneMessage(urlForTimeLinePost(), messageId, name);
}

void RequestWebData::requestFavoriteOneMessage(const QString &messageId, MessageName name) {
    requestOneMessage(urlForFavoriteMessage(), messageId, name);
}

void RequestWebData::requestCancelOneFavoriteMessage(const QString &messageId, MessageName name) {
    requestOneMessage(urlForCancelFavoriteMessage(), messageId, name);
}

// The empty list leaves the token as the sole input.
void RequestWebData::requestAllFavoriteMessages(MessageName name) {
    requestMessages(urlForAllFavoriteMessages(), {}, name);
}

QUrl UrlForRemoteData::urlForRecommendPoster() {
    return ServiceAddress::url(Service::Recommend, "/recommend/poster", Query().addCommonParameters());
}

QUrl UrlForRemoteData::urlForRecommendFirstPublic() {
    return ServiceAddress::url(Service::Recommend, "/recommend/new_songs");
}

QUrl UrlForRemoteData::urlForRecommendMoreNewSongs() {
    return ServiceAddress::url(Service::Recommend, "/recommend/new_songs_more");
}

// The page goes into the query unchecked, beside the fixed size: page 2 gives page=2 and size=30.
QUrl UrlForRemoteData::urlForRecommendMoreNewSongs_New(int page) {
    constexpr int PageSize = 30;
    return ServiceAddress::url(Service::OnlineWeb, "/recomm/new_songs_more",
                               Query().add("page", page).add("size", PageSize));
}

// This address and the three below carry no query, since token and ids go in the form body.
QUrl UrlForRemoteData::urlForTimeLinePost() {
    return ServiceAddress::url(Service::MusicCircle, "/share/user_timeline");
}

QUrl UrlForRemoteData::urlForFavoriteMessage() {
    return ServiceAddress::url(Service::MusicCircle, "/collect/add_msg");
}

QUrl UrlForRemoteData::urlForCancelFavoriteMessage() {
    return ServiceAddress::url(Service::MusicCircle, "/collect/cancel_msg");
}

QUrl UrlForRemoteData::urlForAllFavoriteMessages() {
    return ServiceAddress::url(Service::MusicCircle, "/collect/get_msg_ids");
}
