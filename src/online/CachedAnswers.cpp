/*
 * Turns answers of the music service into cache entries and back again. For the plaza, lists,
 * songs and videos, the keeping side weighs page, type and emptiness to decide whether there is an
 * entry at all and whether it also goes to a file. The reading side builds the same key from a
 * request and returns nothing when the entry lacks its main member. Keys and member names are the
 * contract between the two sides, so a change to one needs the same change to the other.
 */
#include "online/CachedAnswers.h"

#include "online/OnlineMusicCache.h"
#include "online/OnlineServices.h"
#include "online/models/ModelArchive.h"

using enum RequestType;

namespace {

constexpr auto SucceededKey = "KEY_ONLINEMUSIC_REQUEST_SUCCESSED";

OnlineMusicCache &cache() {
    return OnlineMusicCache::sharedOnlineMusicCache();
}

// Adds the models and the page count to the members its caller chose. An unknown page count leaves
// its member out, so that it is read back as unknown and not as a number.
template <class Model>
void keep(const OnlineAnswer<Model> &answer, QVariantMap members, bool onDisk,
          const char *pagesKey = "allpage") {
    members.insert("data", ModelArchive::records(answer.data));
    if (answer.allpage)
        members.insert(pagesKey, *answer.allpage);
    cache().storeOnlineMusicDict(members, CachedAnswers::keyOf(answer.userinfo), onDisk);
}

// A miss or an outdated entry comes back as an invalid variant, which toMap() turns into an empty
// map. Callers therefore test for a member instead of for an error.
ReplyEntry stored(const OnlineRequest &request) {
    return cache().queryOnlineMusicForKey(CachedAnswers::keyOf(request)).toMap();
}

template <class Model>
std::optional<OnlineAnswer<Model>> answerOf(const OnlineRequest &request, const ReplyEntry &kept,
                                            const char *pagesKey = "allpage") {
    if (!kept.has("data"))
        return std::nullopt;
    // The answer carries the request being made now, since the entry doesn't hold the one it was
    // stored for.
    return {{request, true, ModelArchive::models<Model>(kept.value("data")), kept.optionalInteger(pagesKey)}};
}

// A list that doesn't know its count learns it.
std::optional<SongsAnswer> songsOf(const OnlineRequest &request, const ReplyEntry &kept) {
    // The list is shared, so the caller's own object changes although the request is const. With
    // 40 stored, a list whose count is 0 gets 40, while one that says 25 keeps 25.
    const auto earlier = ModelArchive::model<OnlineListPtr>(kept.value("onlinelist"));
    if (earlier && request.onlinelist->count == 0)
        request.onlinelist->count = (*earlier)->count;
    return answerOf<OnlineMusicInfoModel>(request, kept);
}

} // namespace

// What tells two answers apart has to be in the key: tag 7, page 2 of the videos gives
// "MVListById7Page2". Singer lists, sub-lists and the plaza have no page in theirs, so a second
// page would overwrite the first. Types without a case get a null key, which the cache refuses to
// store.
QString CachedAnswers::keyOf(const OnlineRequest &request) {
    switch (request.requestType) {
    case Plaza:
        return QStringLiteral("Plaza");
    case SubLists:
        return QStringLiteral("SubSongListById%1").arg(request.tag);
    case ChannelList:
        return QStringLiteral("FMChannelList%1").arg(request.tag);
    case SingerList:
        return QStringLiteral("SingerListByType%1").arg(request.tag);
    case HotWords:
        return QStringLiteral("search_words");
    case IndexList:
        return QStringLiteral("IndexList60");
    case MVList:
        return QStringLiteral("MVListById%1Page%2").arg(request.tag).arg(request.page);
    case UrlList:
        return QStringLiteral("requestDownloadUrl%1").arg(request.tag);
    case ListSongs:
        return QStringLiteral("OnlineListSongs%1%2Page%3")
            .arg(request.onlinelist->type)
            .arg(request.onlinelist->list_id)
            .arg(request.page);
    default:
        return {};
    }
}

// The key has no page, hence only page 1 is kept. The page count goes into "extra", where plaza()
// looks for it; the SongsAnswer made here leaves its own count unset, so no "allpage" is written.
void CachedAnswers::keepPlaza(const PlazaAnswer &answer) {
    if (answer.curr_page != 1)
        return;
    QVariantMap extra{{"curr_page", answer.curr_page}, {"version", answer.version}};
    if (answer.allpage)
        extra.insert("all_page", *answer.allpage);
    keep(SongsAnswer{answer.userinfo, true, answer.data}, {{"extra", extra}, {"ttl", answer.ttl}}, true);
}

// Page 2 of a singer list fails the second test and is then shut out by the third, so it is
// dropped. Of the remaining types, channel lists and tag 281 reach the disk, while a sub-list with
// tag 12 stays in memory.
void CachedAnswers::keepLists(const ListsAnswer &answer) {
    const OnlineRequest &request = answer.userinfo;
    if (request.requestType == IndexList)
        keep(answer, {{SucceededKey, true}}, true);
    else if (request.requestType == SingerList && request.page == 1)
        keep(answer, {{"page", request.page}, {"tag", request.tag}}, false);
    else if (request.requestType != SingerList && !answer.data.isEmpty())
        keep(answer, {{"songlist_id", request.tag}, {SucceededKey, true}},
             request.requestType == ChannelList || request.tag == ChartsId);
}

// Of a collected list every page, since its songs may have to be found without a network.
void CachedAnswers::keepListSongs(const SongsAnswer &answer) {
    // Page 3 of a collected list is written to a file, page 3 of another is dropped, and page 1 of
    // another stays in memory. The list's own record goes along so that songsOf() can give its
    // count back later.
    const OnlineListPtr &list = answer.userinfo.onlinelist;
    const bool isCollected = onlineServices().hasCollectSongsCollection(list->type, list->list_id);
    if ((answer.userinfo.page == 1 || isCollected) && !answer.data.isEmpty())
        keep(answer, {{"onlinelist", ModelArchive::record(list)}, {SucceededKey, true}}, isCollected);
}

// Memory only. Pages 0 and 1 have separate entries, and the page count is stored as "all_page",
// the name videos() has to pass when reading.
void CachedAnswers::keepVideos(const VideosAnswer &answer) {
    const OnlineRequest &request = answer.userinfo;
    if ((request.page == 0 || request.page == 1) && !answer.data.isEmpty())
        keep(answer, {{"list_id", request.tag}, {"page", request.page}}, false, "all_page");
}

// Stored as a bare array without a date, so the words are served on any day. Their age is judged
// by the file's time instead.
void CachedAnswers::keepHotWords(const QList<OnlineHotwordsModel> &words) {
    cache().storeOnlineMusicArray(ModelArchive::records(words), keyOf({HotWords}), true, false);
}

// A song's record writes the same entry, without the song.
void CachedAnswers::keepUrlList(const OnlineMusicInfoModel &song, int songId) {
    cache().storeOnlineMusicDict({{"IdentifierOfMediaItem", songId},
                                  {"url_list", song.toDictionary().value("url_list")},
                                  {"OnlineMuslicInfo", ModelArchive::record(song)}},
                                 keyOf({UrlList, songId}));
}

// answerOf() finds no "allpage" in a plaza entry, so the count is filled in from "extra"
// afterwards.
std::optional<PlazaAnswer> CachedAnswers::plaza() {
    const ReplyEntry kept = stored({Plaza});
    const ReplyEntry extra = kept.entry("extra");
    auto songs = answerOf<OnlineMusicInfoModel>({Plaza}, kept);
    if (!songs)
        return std::nullopt;
    songs->allpage = extra.optionalInteger("all_page");
    return {{*songs, extra.integer("curr_page"), extra.integer("version"), kept.integer("ttl")}};
}

std::optional<ListsAnswer> CachedAnswers::lists(const OnlineRequest &request) {
    return answerOf<OnlineListPtr>(request, stored(request));
}

std::optional<SongsAnswer> CachedAnswers::listSongs(const OnlineRequest &request) {
    return songsOf(request, stored(request));
}

std::optional<SongsAnswer> CachedAnswers::listSongsOfAnyDay(const OnlineRequest &request) {
    return songsOf(request, cache().queryOnlineMusicOfAnyDay(keyOf(request)).toMap());
}

std::optional<VideosAnswer> CachedAnswers::videos(const OnlineRequest &request) {
    return answerOf<MVItemModel>(request, stored(request), "all_page");
}

QList<OnlineHotwordsModel> CachedAnswers::hotWords() {
    return ModelArchive::models<OnlineHotwordsModel>(cache().queryOnlineMusicForKey(keyOf({HotWords})));
}

// Checks "url_list" and not "data", which these entries don't have. The song may be absent, as an
// entry can come from a song's record.
std::optional<UrlListAnswer> CachedAnswers::urlList(int songId) {
    const ReplyEntry kept = stored({UrlList, songId});
    if (!kept.has("url_list"))
        return std::nullopt;
    UrlListAnswer answer{.onlineSongId = songId,
                         .song = ModelArchive::model<OnlineMusicInfoModel>(kept.value("OnlineMuslicInfo")),
                         .isFromCache = true};
    for (const ReplyEntry &file : kept.entries("url_list"))
        answer.url_list.emplaceBack().parseFromData(file);
    return answer;
}
