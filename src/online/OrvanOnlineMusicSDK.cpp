/*
 * Turns calls into HTTP requests to the music service and their ends into calls of the delegate.
 * Each method describes its question as an OnlineRequest, and ask() or add() attaches it to the
 * HTTP request, from which it is read back at the end. A finished reply is parsed off the main
 * thread, then take() decides whether it came from the service, from something on the way, or
 * counts as failed. The configuration is asked for on construction and its results are kept here,
 * where the getters read them.
 */
#include "online/OrvanOnlineMusicSDK.h"

#include "engine/http/AnswerOnTheWay.h"
#include "foundation/cipher/RC4.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Values.h"
#include "platform/net/HttpRoute.h"

#include <QRegularExpression>

namespace {

constexpr int PageSize = 50;
const QString RequestKey = QStringLiteral("request");
const QString ListPath = QStringLiteral("/orvan");
const QString SongPath = QStringLiteral("/v2/songs/download");

// Sub-lists, singers, videos and a list's songs are all asked for this way; only the request's
// type tells the replies apart.
Query listQuery(int id) {
    return Query().add("a", "getneworvan").add("id", id);
}

Query searchQuery(const QString &text, int page) {
    return Query().add("q", text).add("page", page).add("size", PageSize);
}

Query radioPictures() {
    return Query().add("image_type", "240_200");
}

// Null unless the list is an album whose ids are nothing but ids.
QString songIdsOf(const OnlineListInfoModel &list) {
    // The whole text must match: "12,34" passes, while an empty text, ",12" and "12, 34" don't.
    static const QRegularExpression ids(QRegularExpression::anchoredPattern("[0-9][0-9,]*"));
    const auto *album = dynamic_cast<const OnlineAlbumInfoModel *>(&list);
    return album && ids.match(album->song_ids).hasMatch() ? album->song_ids : QString();
}

OnlineRequest requestOf(const HttpRequest &http) {
    return http.userInfo.value(RequestKey).value<OnlineRequest>();
}

// Runs beside the main thread, so it uses nothing but its arguments. Each branch ends in UTF-8
// bytes for the JSON reader.
QByteArray replyText(RequestType type, const HttpRequest &http) {
    switch (type) {
    case RequestType::Configuration:
        // White space around the encrypted text isn't part of it and must go before decryption.
        return RC4::decrypt(http.text().trimmed()).toUtf8();
    case RequestType::Plaza:
    case RequestType::UrlList:
    case RequestType::UrlLists:
        return http.answer().body; // UTF-8, whatever the header says
    default:
        return http.text().toUtf8();
    }
}

} // namespace

OrvanOnlineMusicSDK::OrvanOnlineMusicSDK(OnlineMusicDelegate &delegate) : delegate_(delegate) {
    requestQueue_.requestFinished = {lifetime_, [this](HttpRequest &http) { requestFinished(http); }};
    requestQueue_.requestFailed = {lifetime_, [this](HttpRequest &http) { requestFailed(http); }};
    requestGlobalInfo();
}

void OrvanOnlineMusicSDK::cancelWhere(const std::function<bool(const OnlineRequest &)> &isMeant) {
    // From the last, or the end of one that runs would begin one that waits.
    const auto all = requestQueue_.requests();
    // Walks a copy of the queue's list, which cancelling may change.
    for (auto http = all.rbegin(); http != all.rend(); ++http)
        if (isMeant(requestOf(**http)))
            (*http)->cancel();
    // Replies that have arrived but are still being parsed have left the queue's hands. Removing
    // the reading ends its lifetime, and with it the call that would deliver the reply.
    readings_.remove_if([&](const Reading &reading) { return isMeant(reading.request); });
}

void OrvanOnlineMusicSDK::requestGlobalInfo() {
    ask({RequestType::Configuration}, Service::Configuration, "/global");
}

// The version isn't known yet, so the tag stays 0, and this request differs from one for a given
// version.
void OrvanOnlineMusicSDK::requestPlaza() {
    ask({RequestType::Plaza}, Service::Plaza, QStringLiteral("/new/plaza/newest/%1").arg(PageSize));
}

// Version 7, page 2 gives "/new/plaza/7/2/50".
void OrvanOnlineMusicSDK::requestPlazaWithVersion(int version, int page) {
    ask({RequestType::Plaza, version, page}, Service::Plaza,
        QStringLiteral("/new/plaza/%1/%2/%3").arg(version).arg(page).arg(PageSize));
}

void OrvanOnlineMusicSDK::requestSubSongListById(int listId) {
    ask({RequestType::SubLists, listId}, Service::Lists, ListPath, listQuery(listId));
}

void OrvanOnlineMusicSDK::requestSingerListByType(int category, int page) {
    ask({RequestType::SingerList, category, page}, Service::Lists, ListPath,
        listQuery(category).add("page", page));
}

void OrvanOnlineMusicSDK::requestFMRadioList(int listId) {
    ask({RequestType::RadioList, listId}, Service::Radio, "/radiolist", radioPictures());
}

void OrvanOnlineMusicSDK::requestFMRadioSongs(int channelId) {
    ask({RequestType::RadioSongs, channelId}, Service::Radio, "/vipradiosong",
        Query().add("userid", "0000001").add("num", PageSize).add("tagid", channelId));
}

void OrvanOnlineMusicSDK::requestFMChannelList(const OnlineListInfoModel &list) {
    ask({RequestType::ChannelList, list.list_id}, Service::Radio, "/channellist", radioPictures());
}

// The page is also the tag, as OnlinePlayList expects when it compares requests. `sugg` goes into
// the address only, so it plays no part in that comparison.
void OrvanOnlineMusicSDK::searchSongsWithParam(const SearchParameters &search) {
    const bool albums = search.type == SearchParameters::Albums;
    Query query = searchQuery(search.searchString, search.page).addCommonParameters();
    if (!search.sugg.isEmpty())
        query.add("sugg", search.sugg);
    add({.requestType = albums ? RequestType::AlbumSearch : RequestType::SongSearch,
         .tag = search.page,
         .page = search.page,
         .search = search.searchString},
        ServiceAddress::url(Service::Search, albums ? "/albums/search" : "/v2/songs/search", query));
}

void OrvanOnlineMusicSDK::requestDownloadUrl(int songId) {
    ask({RequestType::UrlList, songId}, Service::Songs, SongPath, Query().add("song_id", songId));
}

// The ids 3 and 8 are sent as "3,8". They aren't in the OnlineRequest, so two such requests
// compare equal whatever their songs.
void OrvanOnlineMusicSDK::requestDownloadUrlBySongIds(const QList<int> &songIds) {
    QStringList ids;
    for (const int id : songIds)
        ids.append(QString::number(id));
    ask({RequestType::UrlLists}, Service::Songs, SongPath, Query().add("song_id", ids.join(u',')));
}

void OrvanOnlineMusicSDK::requestSearchAssociativeWords(const QString &text) {
    ask({.requestType = RequestType::Suggestions, .search = text}, Service::Search, "/suggest.do",
        Query().add("q", text));
}

void OrvanOnlineMusicSDK::requestHotwords() {
    ask({RequestType::HotWords}, Service::HotWords, "/search_words");
}

void OrvanOnlineMusicSDK::requestIndexList() {
    ask({RequestType::IndexList}, Service::Lists, "/indexchannel/list");
}

void OrvanOnlineMusicSDK::requestSplashWithVersion(int version) {
    ask({RequestType::Splash, version}, Service::Splash, "/screen/", Query().add("version", version));
}

void OrvanOnlineMusicSDK::requestMVListById(int listId, int page) {
    ask({RequestType::MVList, listId, page}, Service::Lists, ListPath, listQuery(listId).add("page", page));
}

// A list type without a case here adds no request, and the delegate hears nothing.
void OrvanOnlineMusicSDK::requestOnlineListSongs(const OnlineListPtr &list, int page, bool needNotification) {
    const OnlineRequest request{.requestType = RequestType::ListSongs,
                                .page = page,
                                .notification = needNotification,
                                .onlinelist = list};
    switch (list->type) {
    case OnlineListType::Singer:
        // A singer's songs are searched by name, not by id.
        return ask(request, Service::Search, "/v2/songs/singersearch", searchQuery(list->title, page));
    case OnlineListType::RadioChannel:
        return ask(request, Service::Radio, "/vipchannelsong",
                   Query()
                       .add("userid", "0000000")
                       .add("size", PageSize)
                       .add("tagid", list->list_id)
                       .add("page", page));
    case OnlineListType::SongList:
    case OnlineListType::SubList:
        return ask(request, Service::Lists, ListPath, listQuery(list->list_id).add("page", page));
    case OnlineListType::Album:
        // The album brings its song ids along, so all are asked for at once and the page isn't
        // sent.
        if (const QString ids = songIdsOf(*list); !ids.isNull())
            return ask(request, Service::Songs, SongPath, Query().add("song_id", ids));
        // Without usable ids the request is still queued with an empty address, so that the
        // delegate hears of a failure.
        return add(request, {});
    }
}

bool OrvanOnlineMusicSDK::holdsSongs(const OnlineListInfoModel &list) {
    using namespace OnlineListType;
    // Keep these types in step with the cases of requestOnlineListSongs(). OnlinePlayList relies
    // on them to decide whether a page can be asked for, and would wait in vain for a type that
    // has no case.
    return QList<int>{SongList, Singer, RadioChannel, SubList, Album}.contains(list.type);
}

void OrvanOnlineMusicSDK::ask(const OnlineRequest &request, Service service, const QString &path,
                              Query query) {
    add(request, ServiceAddress::url(service, path, query.addCommonParameters()));
}

// Without an address it fails in the loop's next turn, and the network is left alone.
void OrvanOnlineMusicSDK::add(const OnlineRequest &request, const QUrl &url) {
    const auto http = HttpRequest::create(url);
    // The handlers get nothing but the HTTP request, so this must be attached before it is queued.
    http->userInfo.insert(RequestKey, QVariant::fromValue(request));
    requestQueue_.add(http);
}

void OrvanOnlineMusicSDK::requestFinished(const HttpRequest &http) {
    constexpr int FirstServerError = 500;
    // A server error fails without its body being read. A status from 400 to 499 is read first,
    // since the service may have put a "code" into it.
    if (http.answer().status >= FirstServerError)
        return requestFailed(http);
    // `taken` keeps this iterator; in a std::list it stays valid while other readings come and go.
    const auto reading = readings_.insert(readings_.end(), {requestOf(http)});
    // Holds the HTTP request itself and not `this`, so parsing can go on after the client is gone.
    const auto read = [type = reading->request.requestType, http = http.shared_from_this()] {
        return ReplyEntry::fromJson(replyText(type, *http));
    };
    const auto taken = [this, reading, http = http.shared_from_this()](const auto &reply) {
        // Must come before take(): the delegate may cancel from within its call, which could
        // remove the reading and leave the iterator dangling.
        readings_.erase(reading);
        // A reply that can't be parsed becomes an empty entry, and take() judges it by its status.
        take(*http, reply.value_or(ReplyEntry()));
    };
    DispatchQueue::global().async(read, {reading->lifetime, taken});
}

// A 404 with a "code" is the service's own reply and goes to didGetReply(). A 404 without one has
// failed. A 200 with neither "code" nor "data", such as a log-in page, counts as answered on the
// way.
void OrvanOnlineMusicSDK::take(const HttpRequest &http, const ReplyEntry &reply) {
    constexpr int FirstErrorStatus = 400;
    const OnlineRequest request = requestOf(http);
    if (http.answer().status >= FirstErrorStatus && !reply.has("code"))
        requestFailed(http);
    else if (request.requestType == RequestType::Configuration)
        readConfiguration(request, reply);
    else if (reply.has("code") || reply.has("data"))
        delegate_.didGetReply(request, reply);
    else // the service itself always sends one of them
        delegate_.wasAnsweredOnTheWay(request, NetworkWantsLogIn);
}

// The order matters. A refusal for want of Wi-Fi is told even for the configuration and leaves
// ipCheckResult_ as it was. Any other failure of the configuration resets it to NoAnswer without a
// word to the delegate. Only then do the log-in statuses get separated from plain failures.
void OrvanOnlineMusicSDK::requestFailed(const HttpRequest &http) {
    const OnlineRequest request = requestOf(http);
    if (http.answer().error == HttpError::Refused)
        delegate_.wasRefusedWithoutWifi(request);
    else if (request.requestType == RequestType::Configuration)
        ipCheckResult_ = IPCheck::NoAnswer;
    else if (const int status = http.answer().status;
             status == ProxyWantsLogIn || status == NetworkWantsLogIn)
        delegate_.wasAnsweredOnTheWay(request, status);
    else
        delegate_.didFail(request);
}

// Code 1 is Served and 2 is Refused; with any other code all earlier results stay. A refusal
// changes only the check's result, so the addresses and the download permission remain as they
// were.
void OrvanOnlineMusicSDK::readConfiguration(const OnlineRequest &request, const ReplyEntry &reply) {
    const auto result = static_cast<IPCheck>(reply.integer("code"));
    if (result == IPCheck::Served) {
        ipCheckResult_ = result;
        onlinemusicUrls_.parseFromData(reply.value("data").toList());
        // Until a configuration with code 1 has been read, downloading counts as allowed.
        canDownloadMusic_ = Values::boolean(reply.entry("extra").value("force"));
    } else if (result == IPCheck::Refused) {
        ipCheckResult_ = result;
        delegate_.didGetInvalidIP(request);
    }
}
