/*
 * Asks the cloud-effect service and turns its answers into notices. Public queries go out with
 * plain parameters, while requests for the user carry the token in the path. Both kinds end in
 * send, which folds success, failure and a request that can't start into one callback, with an
 * empty reply standing for failure. The request for the playing song has its own lifetime, so that
 * it can be dropped without touching the others, which share the manager's.
 */
#include "effect-settings/cloud/TAURLManager.h"

#include "account/RaUser.h"
#include "account/Session.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/network/ReplyEntry.h"
#include "library/records/MediaItem.h"
#include "online/ServiceAddress.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpForm.h"
#include "platform/net/HttpRequest.h"

namespace {

// An empty reply has code 0, so a failed or unreadable answer is refused here without a separate
// error path.
bool isGranted(const ReplyEntry &reply) {
    return reply.integer("code") == 1;
}

TAEffectItem effectOfReply(const ReplyEntry &entry, const EffectsQuery &query) {
    TAEffectItem item = TAEffectItem::withDictionary(entry);
    // The song comes from the query, so the effect belongs to the song that was asked about,
    // whatever the reply says of it.
    item.song = query.song;
    return item;
}

void announceEffectsPage(const EffectsQuery &query, const ReplyEntry &reply) {
    if (!isGranted(reply))
        return Notices::TADidFailToReceiveEffectsNotification.post(query);
    EffectsPage page{query, {}, reply.integer("all_page")};
    for (const ReplyEntry &entry : reply.entries("data"))
        page.items.append(effectOfReply(entry, query));
    Notices::TADidReceiveEffectsNotification.post(page);
}

// The service puts its choice last.
void announceEffectForSong(const EffectsQuery &query, const ReplyEntry &reply) {
    if (!isGranted(reply))
        return Notices::TADidFailToReceiveEffectForNowPlayingSong.post(query);
    EffectForSong answer{query, {}};
    // A granted answer with an empty list, or with a last element that isn't an object, is still
    // posted as received, but without an item. Listeners can thus tell "no effect for this song"
    // from a failed request.
    const QVariantList data = reply.value("data").toList();
    if (!data.isEmpty() && data.last().typeId() == QMetaType::QVariantMap)
        answer.item = effectOfReply(data.last().toMap(), query);
    Notices::TADidReceiveEffectForNowPlayingSong.post(answer);
}

} // namespace

EffectsQuery EffectsQuery::of(const MediaItem &song, int page) {
    return {song.identifier(), EffectSong::of(song), page};
}

QString TAURLManager::currentUserToken() {
    const QString &token = RaUser::currentActiveUser().access_token();
    // The literal text "null" counts as no token, so that nobody is taken for a logged-in user.
    return token == u"null" ? QString() : token;
}

bool TAURLManager::networkIsUsable() {
    return ServiceAddress::mayBeAsked(Service::CloudEffects);
}

void TAURLManager::send(const std::shared_ptr<HttpRequest> &request, const Owner &owner, Answered answered) {
    request->finished = {owner,
                         [answered](HttpRequest &done) {
                             // A body that can't be parsed becomes an empty reply, the same as no
                             // answer.
                             answered(ReplyEntry::fromJson(done.answer().body).value_or(ReplyEntry()));
                         }};
    request->failed = {owner, [answered](HttpRequest &) { answered({}); }};
    // An empty address is tested first, so such a request is never started. The failure is queued
    // rather than called directly, so the caller is done with its own work before the notice
    // arrives.
    if (request->url.isEmpty() || !request->start())
        RunLoop::onMain({owner, [answered] { answered({}); }});
}

void TAURLManager::downloadEffectForSong(const EffectsQuery &query, int size, Purpose purpose) {
    const EffectSong &song = query.song;
    // An id of 0 means that the song has none. The choice decides both the parameters and the
    // path, which have to agree.
    const bool byId = song.persistentSongId != 0;
    Query values = byId ? Query().add("song_id", song.persistentSongId)
                        : Query().add("song_name", song.songName).add("singer_name", song.artistName);
    const QUrl url = ServiceAddress::url(Service::CloudEffects,
                                         byId ? "/public/query_by_song_id" : "/public/query_by_song_info",
                                         values.add("page", query.page).add("size", size));
    if (purpose == Purpose::List)
        return downloadList(url, query);
    // Dropped even if no new request follows, so that a late answer about the previous song can't
    // be reported.
    cancelRequest();
    if (url.isEmpty())
        return;
    nowPlayingRequest_ = HttpRequest::create(url);
    send(nowPlayingRequest_, nowPlaying_, std::bind_front(announceEffectForSong, query));
}

// The answer is announced as a page under the given query, so listeners recognize it by that query
// and not by the effect's id.
void TAURLManager::downloadEffectForEffectId(const QString &effectId, const EffectsQuery &query) {
    downloadList(
        ServiceAddress::url(Service::CloudEffects, "/public/query_by_ae_id", Query().add("_id", effectId)),
        query);
}

void TAURLManager::downloadList(const QUrl &url, const EffectsQuery &query) {
    if (!url.isEmpty())
        send(HttpRequest::create(url), lifetime_, std::bind_front(announceEffectsPage, query));
}

void TAURLManager::cancelRequest() {
    // Replacing the lifetime also covers a failure that send has queued on the run loop, which
    // cancelling the request wouldn't reach. The member is emptied before the cancel, so it
    // doesn't keep a cancelled request.
    nowPlaying_ = {};
    if (const auto request = std::exchange(nowPlayingRequest_, nullptr))
        request->cancel();
}

// The token stands in the path, so an address that isn't secure fails the request.
void TAURLManager::sendAsUser(const QString &path, const QString &effectId,
                              const QMap<QString, QString> &form, Answered answered) {
    const QString token = currentUserToken();
    // Without a token or a service it ends here silently. Past this point even an empty address
    // leads to a failure notice through send.
    if (token.isEmpty() || !ServiceAddress::isSet(Service::CloudEffects))
        return;
    // The order of the segments is fixed: "/ae/pick" with token T and effect 42 becomes
    // "/ae/pick/T/42".
    QString target = path + u'/' + ServiceAddress::segment(token);
    if (!effectId.isEmpty())
        target += u'/' + ServiceAddress::segment(effectId);
    const auto request = HttpRequest::create(ServiceAddress::secureUrl(Service::CloudEffects, target));
    hideInLogs(*request, token);
    if (!form.isEmpty())
        setForm(*request, HttpFields(form.keyValueBegin(), form.keyValueEnd()));
    send(request, lifetime_, std::move(answered));
}

void TAURLManager::fetchUserCloudEffectsInfo() {
    sendAsUser(
        "/user/info", {}, {},
        [session = Session::number()](const ReplyEntry &reply) {
            // The session number was taken at sending. If it has changed since, the data belongs
            // to an earlier login and is reported as a failure instead of being shown for the
            // present one.
            if (isGranted(reply) && session == Session::number())
                Notices::TADidReceiveUserInfoNotification.post(
                    TAUserModel::withDictionary(reply.entry("data")));
            else
                Notices::TADidFailToReceiveUserInfoNotification.post();
        });
}

void TAURLManager::uploadEffect(const TAEffectItem &item) {
    sendAsUser(
        "/ae/create", {}, item.dictionaryForEffrectUploading(),
        [](const ReplyEntry &reply) {
            if (isGranted(reply))
                Notices::TADidPostEffectNotification.post();
            else
                Notices::TADidFailToPostEffectNotification.post();
        });
}

void TAURLManager::thumbUpForEffectId(const QString &effectId) {
    sendAsUser(
        "/ae/pick", effectId, {},
        [effectId](const ReplyEntry &reply) {
            // The code is passed on unjudged, because a like that was already counted has a code
            // of its own that listeners tell apart from a failure.
            Notices::TADidReceiveThumbUpResultNotification.post({effectId, reply.integer("code")});
        });
}

void TAURLManager::bindForEffectId(const QString &effectId) {
    sendAsUser(
        "/ae/bind", effectId, {},
        [](const ReplyEntry &reply) {
            Notices::TADidReceiveBindEffectResultNotification.post(reply.integer("code"));
        });
}
