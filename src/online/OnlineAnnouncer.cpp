/*
 * Decides what becomes of each reply or failure of the music service. didGetReply looks up the
 * request's type in Routes, checks the reply's code and content, and hands it to the matching
 * function, which builds models, posts a notice and, for some types, has the answer cached.
 * Whatever can't be read goes to announceFailure, which first tries older songs from the cache and
 * otherwise posts the notice that the type's observers expect. Apart from the cache and the list
 * object shared through a request, nothing is remembered between calls.
 */
#include "online/OnlineAnnouncer.h"

#include "online/BlankEntries.h"
#include "online/CachedAnswers.h"
#include "platform/core/Values.h"

using enum RequestType;

namespace {

using Request = const OnlineRequest &;
using Reply = const ReplyEntry &;

// Only code 1 counts as success.
bool isSuccess(Reply reply) {
    return reply.integer("code") == 1;
}

// Some parts of the service send no code when all is well.
bool isRefusal(Reply reply) {
    return reply.has("code") && !isSuccess(reply);
}

// An entry counts as named once a single field ending in id, name, title or word holds a text
// other than "0". So "song_id" 0 with an empty "song_name" is blank, while "song_id" 5 alone is
// enough.
bool isNamed(Reply entry) {
    for (const auto &[key, value] : entry.values().asKeyValueRange())
        for (const auto ending : {u"id", u"name", u"title", u"word"})
            if (const QString text = Values::text(value);
                key.endsWith(ending) && !text.isEmpty() && text != u"0")
                return true;
    return false;
}

// Gives one model for each entry under "data", in the order of the reply.
template <class Model>
QList<Model> modelsOf(Reply reply) {
    QList<Model> models;
    for (const ReplyEntry &entry : reply.entries("data"))
        models.emplaceBack().parseFromData(entry);
    return models;
}

// The form tells the list how to read the entry, and it has to be parsed before its type can be
// checked. Unsupported types are dropped, so the result may be shorter than the reply.
template <class List = OnlineListInfoModel>
QList<std::shared_ptr<List>> listsOf(Reply reply, int form, const char *key = "data") {
    QList<std::shared_ptr<List>> lists;
    for (const ReplyEntry &entry : reply.entries(key)) {
        const auto list = std::make_shared<List>();
        list->parseFromData(entry, form);
        if (list->isTypeSupported())
            lists.append(list);
    }
    return lists;
}

// Page and item counts are taken from "extra" and stay unset when the reply doesn't give them.
// Replies that carry them at the top can't use this.
template <class Model>
OnlineAnswer<Model> answerWith(const QList<Model> &data, Request request, Reply reply) {
    const ReplyEntry extra = reply.entry("extra");
    return {request, true, data, extra.optionalInteger("all_page"), extra.optionalInteger("all_count")};
}

SongsAnswer songsAnswer(Request request, Reply reply) {
    return answerWith(modelsOf<OnlineMusicInfoModel>(reply), request, reply);
}

void announceLists(const Notice<ListsAnswer> &notice, int form, Request request, Reply reply) {
    const ListsAnswer answer = answerWith(listsOf(reply, form), request, reply);
    notice.post(answer);
    CachedAnswers::keepLists(answer);
}

// What is kept of a collected list holds until the service answers again. True when there was something.
bool announceEarlierSongs(Request request) {
    // A request that wants no notification gets none of the earlier songs either: its asker has
    // already been served from the cache.
    if (request.requestType != ListSongs || !request.notification)
        return false;
    const auto earlier = CachedAnswers::listSongsOfAnyDay(request);
    if (earlier)
        Notices::OMMessage_GetOnlineListSongsResult.post(*earlier);
    return earlier.has_value();
}

// Some types have a failure notice of their own. The others get their ordinary result notice with
// an answer made from the request alone, without the success flag and data that a real answer
// sets. A new request type needs a case here as well as a row in Routes.
void announceFailure(Request request) {
    if (announceEarlierSongs(request))
        return;
    switch (request.requestType) {
    case Configuration:
        return;
    case Plaza:
        return Notices::OMMessage_GetPlazaFailed.post(request);
    case SubLists:
        return Notices::OMMessage_GetSubSongListByIdFailed.post(request);
    case SingerList:
        return Notices::OMMessage_GetSingerListByTypeFailed.post(request);
    case RadioList:
        return Notices::OMMessage_GetFMRadioListFailed.post(request);
    case RadioSongs:
        return Notices::OMMessage_GetFMRadioSongs.post({request});
    case ChannelList:
        return Notices::OMMessage_GetFMChannelList.post({request});
    case SongSearch:
        return Notices::OMMessage_GetSearchResultNotFound.post(request);
    case AlbumSearch:
        return Notices::OMMessage_GetSearchAlbumResult.post({request});
    case UrlList:
        // isUnanswered tells this apart from a reply that came but had no song, which
        // didGetUrlListBySongId posts with the id alone.
        return Notices::OMMessage_GetUrlListBySongId.post(
            {.onlineSongId = request.tag, .isUnanswered = true});
    case UrlLists:
        // Posts twice: the failure, then an empty map for those who observe only the result.
        Notices::OMMessage_GetUrlListBySongIdsFailed.post(request);
        return Notices::OMMessage_GetUrlListBySongIds.post({});
    case Suggestions:
        return Notices::MMGetAssociativeWord.post({});
    case HotWords:
        return Notices::OMMessage_GetHotwordsFailed.post(request);
    case IndexList:
        return Notices::OMMessage_GetIndexList.post({request});
    case Splash:
        return Notices::OMMessage_GetSplashFailed.post(request);
    case MVList:
        return Notices::OMMessage_GetMVListByListIdFailed.post(request);
    case ListSongs:
        return Notices::OMMessage_GetOnlineListSongsResult.post({request});
    }
}

// The page and version are in "extra", but "ttl" is at the top of the reply. The page read here
// decides whether keepPlaza() stores anything.
void didGetPlaza(Request request, Reply reply) {
    const ReplyEntry extra = reply.entry("extra");
    const PlazaAnswer answer{songsAnswer(request, reply), extra.integer("curr_page"),
                             extra.integer("version"), reply.integer("ttl")};
    Notices::OMMessage_GetPlaza.post(answer);
    CachedAnswers::keepPlaza(answer);
}

// Its route accepts any code, so the refusal is handled here: observers get the result notice with
// just the request, and nothing is cached.
void didGetSubSongListById(Request request, Reply reply) {
    if (!isSuccess(reply))
        return Notices::OMMessage_GetSubSongListById.post({request});
    announceLists(Notices::OMMessage_GetSubSongListById, OnlineListType::SongList, request, reply);
}

void didGetSingerListByType(Request request, Reply reply) {
    announceLists(Notices::OMMessage_GetSingerListByType, OnlineListType::Singer, request, reply);
}

void didGetFMChannelList(Request request, Reply reply) {
    announceLists(Notices::OMMessage_GetFMChannelList, OnlineListType::RadioChannel, request, reply);
}

void didGetIndexList(Request request, Reply reply) {
    announceLists(Notices::OMMessage_GetIndexList, OnlineListType::Category, request, reply);
}

// The reply has two levels: groups under "data", each with its own "data" of tags. They are
// flattened into one list, and each tag keeps its group's name in details.
void didGetFMRadioList(Request request, Reply reply) {
    QList<OnlineListPtr> tags;
    for (const ReplyEntry &group : reply.entries("data")) {
        for (const OnlineListPtr &tag : listsOf(group, OnlineListType::RadioTag)) {
            tag->details = group.name("tag_type_name");
            tags.append(tag);
        }
    }
    Notices::OMMessage_GetFMRadioList.post({request, true, tags});
}

void didGetFMRadioSongs(Request request, Reply reply) {
    Notices::OMMessage_GetFMRadioSongs.post(songsAnswer(request, reply));
}

// Songs and matching singers come in one reply, the singers under "singer_info".
void didGetSearchAtPageResult(Request request, Reply reply) {
    Notices::OMMessage_GetSearchResult.post(
        {songsAnswer(request, reply), listsOf(reply, OnlineListType::Singer, "singer_info")});
}

// Album searches give "all_page" and "count" at the top of the reply, so answerWith(), which looks
// in "extra", doesn't fit.
void didGetSearchAlbumAtPageResult(Request request, Reply reply) {
    Notices::OMMessage_GetSearchAlbumResult.post(
        {request, true, listsOf<OnlineAlbumInfoModel>(reply, OnlineListType::Album),
         reply.optionalInteger("all_page"), reply.optionalInteger("count")});
}

// Also called with an empty reply when the service no longer has the song; then the id goes out
// alone and the cache is left as it was. A found song is cached under the id that was asked for,
// which is the one looked up later.
void didGetUrlListBySongId(Request request, Reply reply) {
    const auto songs = modelsOf<OnlineMusicInfoModel>(reply);
    if (songs.isEmpty())
        return Notices::OMMessage_GetUrlListBySongId.post({request.tag});
    Notices::OMMessage_GetUrlListBySongId.post({request.tag, songs.first(), songs.first().url_info});
    CachedAnswers::keepUrlList(songs.first(), request.tag);
}

// If an id comes twice, the later song replaces the earlier. An empty result is a failure only if
// the service refused; otherwise the empty map is posted as the answer.
void didGetUrlListBySongIds(Request request, Reply reply) {
    QMap<int, OnlineMusicInfoModel> byId;
    for (const auto &song : modelsOf<OnlineMusicInfoModel>(reply))
        byId.insert(song.song_id, song);
    if (byId.isEmpty() && isRefusal(reply))
        return announceFailure(request);
    Notices::OMMessage_GetUrlListBySongIds.post(byId);
}

// Here "data" is a list of plain words and not of records, so modelsOf() can't read it. Empty
// words are skipped.
void didGetAssociativeWord(Request, Reply reply) {
    QStringList words;
    for (const QVariant &word : reply.value("data").toList())
        if (const QString text = Values::text(word); !text.isEmpty())
            words.append(text);
    Notices::MMGetAssociativeWord.post(words);
}

// An empty result is treated as a failure before anything is stored, which leaves the words kept
// earlier in place.
void didGetHotwords(Request request, Reply reply) {
    const auto words = modelsOf<OnlineHotwordsModel>(reply);
    if (words.isEmpty())
        return announceFailure(request);
    Notices::OMMessage_GetHotwords.post(words);
    CachedAnswers::keepHotWords(words);
}

void didGetSplash(Request, Reply reply) {
    Notices::OMMessage_GetSplash.post(
        {modelsOf<SplashItemModel>(reply), reply.entry("extra").integer("version")});
}

void didGetMVListById(Request request, Reply reply) {
    const VideosAnswer answer = answerWith(modelsOf<MVItemModel>(reply), request, reply);
    Notices::OMMessage_GetMVListByListId.post(answer);
    CachedAnswers::keepVideos(answer);
}

// The count is set on the shared list before keepListSongs() records that list, or the record
// would hold 0 and later readers couldn't learn it. A quiet refresh skips the notice but still
// renews the cache.
void didGetOnlineListSongsResult(Request request, Reply reply) {
    const SongsAnswer answer = songsAnswer(request, reply);
    if (request.onlinelist->count == 0)
        request.onlinelist->count = reply.integer("count");
    if (request.notification)
        Notices::OMMessage_GetOnlineListSongsResult.post(answer);
    CachedAnswers::keepListSongs(answer);
}

// What a reply's "code" has to be for it to be read; any other is a failure.
enum class Code { One, OneOrNone, Any };

// Ties a request type to the codes it accepts and to the function that reads its replies.
struct Route {
    RequestType type;
    Code code;
    void (*announce)(Request, Reply);
};

// The first row of a type wins, so each has one. Configuration has none, and a reply to it is
// passed over.
constexpr Route Routes[] = {
    {Plaza, Code::One, didGetPlaza},
    {SubLists, Code::Any, didGetSubSongListById},
    {SingerList, Code::OneOrNone, didGetSingerListByType},
    {RadioList, Code::One, didGetFMRadioList},
    {RadioSongs, Code::OneOrNone, didGetFMRadioSongs},
    {ChannelList, Code::One, didGetFMChannelList},
    {SongSearch, Code::OneOrNone, didGetSearchAtPageResult},
    {AlbumSearch, Code::OneOrNone, didGetSearchAlbumAtPageResult},
    {UrlList, Code::Any, didGetUrlListBySongId},
    {UrlLists, Code::Any, didGetUrlListBySongIds},
    {Suggestions, Code::Any, didGetAssociativeWord},
    {HotWords, Code::Any, didGetHotwords},
    {IndexList, Code::One, didGetIndexList},
    {Splash, Code::One, didGetSplash},
    {MVList, Code::OneOrNone, didGetMVListById},
    {ListSongs, Code::One, didGetOnlineListSongsResult},
};

} // namespace

// A SingerList reply without a code is read, but with code 0 it fails; a ListSongs reply needs
// code 1. Entries that are all blank make a failure whatever the code. Splash is exempt from that
// test, and for UrlList blankness is an answer in itself, which is why it is checked first.
void OnlineAnnouncer::didGetReply(const OnlineRequest &request, const ReplyEntry &reply) {
    const auto route = std::ranges::find(Routes, request.requestType, &Route::type);
    if (route == std::end(Routes))
        return;
    const bool isBlank = route->type != Splash && areAllBlank(reply.entries("data"), isNamed);
    if (route->type == UrlList && isBlank) // it has the song no more
        route->announce(request, {});
    else if ((route->code == Code::One && !isSuccess(reply)) ||
             (route->code == Code::OneOrNone && isRefusal(reply)) || isBlank)
        announceFailure(request);
    else
        route->announce(request, reply);
}

void OnlineAnnouncer::didFail(const OnlineRequest &request) {
    announceFailure(request);
}

// Songs kept from any day replace the warning altogether. For the three types below both the
// failure and the warning go out.
void OnlineAnnouncer::wasRefusedWithoutWifi(const OnlineRequest &request) {
    if (announceEarlierSongs(request))
        return;
    // Those who ask for these, the player among them, don't watch for the warning and would wait for ever.
    if (request.requestType == UrlList || request.requestType == UrlLists ||
        request.requestType == RadioSongs)
        announceFailure(request);
    Notices::OMMessage_OnlyWIFIModeWithoutWIFI.post(request);
}

// Only a request for one song's addresses passes the status on; the other types fail in the
// ordinary way.
void OnlineAnnouncer::wasAnsweredOnTheWay(const OnlineRequest &request, int status) {
    if (request.requestType == UrlList)
        Notices::OMMessage_GetUrlListBySongId.post(
            {.onlineSongId = request.tag, .isUnanswered = true, .statusOnTheWay = status});
    else
        announceFailure(request);
}

void OnlineAnnouncer::didGetInvalidIP(const OnlineRequest &request) {
    Notices::OMMessage_InvalidIP.post(request);
}
