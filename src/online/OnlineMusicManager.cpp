/*
 * The entry point for asking the music service. Several requests look in the cache first and post
 * what they find under the same notice a fresh answer would use, so observers needn't know the
 * source. The rest goes to the SDK, which reports back to the announcer, and that posts and caches
 * the answer. Results therefore arrive as notices; the returned bools tell only whether a request
 * was sent.
 */
#include "online/OnlineMusicManager.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "online/CachedAnswers.h"
#include "online/OnlineAnnouncer.h"
#include "online/OnlineMusicCache.h"
#include "online/ServiceAddress.h"

namespace {

// True when there was one.
template <class Answer>
bool announce(const Notice<Answer> &notice, const std::optional<Answer> &cached) {
    if (cached)
        notice.post(*cached);
    return cached.has_value();
}

// A request holds its list by shared pointer, so the list is copied for the key. Only its type and
// id matter there.
QString keyOfPage(const OnlineListInfoModel &list, int page) {
    return CachedAnswers::keyOf({.requestType = RequestType::ListSongs,
                                 .page = page,
                                 .onlinelist = std::make_shared<OnlineListInfoModel>(list)});
}

} // namespace

// The SDK keeps calling the announcer it is given here, so announcer_ must be constructed first.
// Members are built in the order the class declares them, not in the order of this list.
OnlineMusicManager::OnlineMusicManager()
    : announcer_(std::make_unique<OnlineAnnouncer>()),
      onlinemusicSDK_(std::make_unique<OrvanOnlineMusicSDK>(*announcer_)) {
    onlinemusicSDK_->start();
}

OnlineMusicManager::~OnlineMusicManager() = default;

// No answer yet counts as valid, and the check is sent again. Only an outright refusal gives
// false.
bool OnlineMusicManager::isIPValid() {
    const auto result = onlinemusicSDK_->IPCheckResult();
    if (result == OrvanOnlineMusicSDK::IPCheck::NoAnswer)
        checkIP();
    return result != OrvanOnlineMusicSDK::IPCheck::Refused;
}

void OnlineMusicManager::checkIP() {
    onlinemusicSDK_->requestGlobalInfo();
}

bool OnlineMusicManager::canDownload() const {
    return onlinemusicSDK_->canDownloadMusic();
}

// Despite its name it cancels every request of the type.
void OnlineMusicManager::cancelOneRequestByType(RequestType type) {
    onlinemusicSDK_->cancelWhere([&](const OnlineRequest &one) { return one.requestType == type; });
}

// Of several equal requests only the first is cancelled: once isFound is set, the condition is
// false for all that follow.
void OnlineMusicManager::cancelRequest(const OnlineRequest &request) {
    bool isFound = false;
    onlinemusicSDK_->cancelWhere(
        [&](const OnlineRequest &one) { return !isFound && (isFound = one == request); });
}

// While the switcher warns, nothing is sent, and observers get an answer holding just the request.
void OnlineMusicManager::requestIndexList() {
    if (RaNetworkSwitcher::shared().warnning())
        Notices::OMMessage_GetIndexList.post({{RequestType::IndexList}});
    else
        onlinemusicSDK_->requestIndexList();
}

// True means that a request went out and its answer is still to come. A cached list gives false,
// even for list 281, which is posted from the cache and asked for again. An unreachable service
// also gives false, after the failure has been posted.
bool OnlineMusicManager::requestSubSongListById(int listId) {
    const OnlineRequest request{RequestType::SubLists, listId};
    if (announce(Notices::OMMessage_GetSubSongListById, CachedAnswers::lists(request))) {
        if (listId == CachedAnswers::ChartsId)
            onlinemusicSDK_->requestSubSongListById(listId);
        return false;
    }
    if (!ServiceAddress::isReachable(Service::Lists)) {
        announcer_->didFail(request);
        return false;
    }
    onlinemusicSDK_->requestSubSongListById(listId);
    return true;
}

bool OnlineMusicManager::requestFMChannelList(const OnlineListInfoModel &list) {
    if (announce(Notices::OMMessage_GetFMChannelList,
                 CachedAnswers::lists({RequestType::ChannelList, list.list_id})))
        return false;
    onlinemusicSDK_->requestFMChannelList(list);
    return true;
}

void OnlineMusicManager::requestSingerListByType(int category, int page) {
    onlinemusicSDK_->requestSingerListByType(category, page);
}

void OnlineMusicManager::requestFMRadioList(int listId) {
    onlinemusicSDK_->requestFMRadioList(listId);
}

void OnlineMusicManager::requestFMRadioSongs(int channelId) {
    onlinemusicSDK_->requestFMRadioSongs(channelId);
}

// Pages above 1 are never cached, so they always go to the service.
void OnlineMusicManager::requestMVListById(int listId, int page) {
    if (!announce(Notices::OMMessage_GetMVListByListId,
                  CachedAnswers::videos({RequestType::MVList, listId, page})))
        onlinemusicSDK_->requestMVListById(listId, page);
}

void OnlineMusicManager::requestSplashWithVersion(int version) {
    onlinemusicSDK_->requestSplashWithVersion(version);
}

void OnlineMusicManager::requestPlaza() {
    onlinemusicSDK_->requestPlaza();
}

void OnlineMusicManager::requestPlazaWithVersion(int version, int page) {
    onlinemusicSDK_->requestPlazaWithVersion(version, page);
}

// requestPlaza() doesn't look in the cache, so whoever wants the kept plaza has to fetch it here.
std::optional<PlazaAnswer> OnlineMusicManager::cachedPlaza() const {
    return CachedAnswers::plaza();
}

// A list that can't hold songs is dropped without a notice. A cached page that is only in memory
// ends the matter. If it also has a file, it is posted and then requested with notification off,
// so observers aren't told twice. With readCache false, or only an outdated entry, the request
// goes out with notification on.
void OnlineMusicManager::requestOnlineListSongs(const OnlineListPtr &list, int page, bool readCache) {
    if (!list || !OrvanOnlineMusicSDK::holdsSongs(*list))
        return;
    const OnlineRequest request{.requestType = RequestType::ListSongs, .page = page, .onlinelist = list};
    const bool answered =
        readCache && announce(Notices::OMMessage_GetOnlineListSongsResult, CachedAnswers::listSongs(request));
    // What is on the disk is refreshed quietly.
    if (!answered || OnlineMusicCache::isCacheInDiskForKey(CachedAnswers::keyOf(request)))
        onlinemusicSDK_->requestOnlineListSongs(request.onlinelist, page, !answered);
}

// Writes what the memory holds of page 1, and does nothing if that page isn't there.
void OnlineMusicManager::saveSongListTypeToDisk(const OnlineListInfoModel &list) {
    OnlineMusicCache::sharedOnlineMusicCache().saveCacheToDiskForKey(keyOfPage(list, 1));
}

// Goes up from page 1 and ends at the first page without a file. Entries in memory stay.
void OnlineMusicManager::removeSongListTypeFromDisk(const OnlineListInfoModel &list) {
    for (int page = 1; OnlineMusicCache::isCacheInDiskForKey(keyOfPage(list, page)); ++page)
        OnlineMusicCache::removeCacheOnlyFromDiskForKey(keyOfPage(list, page));
}

void OnlineMusicManager::searchSongsWithParam(const SearchParameters &search) {
    onlinemusicSDK_->searchSongsWithParam(search);
}

void OnlineMusicManager::searchAlbum(const QString &text, int page) {
    searchSongsWithParam({text, page, SearchParameters::Albums});
}

void OnlineMusicManager::requestSearchAssociativeWords(const QString &text) {
    onlinemusicSDK_->requestSearchAssociativeWords(text);
}

// Kept words are posted at once, whatever their age, and the service is asked in any case, so
// observers may hear twice.
void OnlineMusicManager::requestHotwords() {
    if (const auto stored = CachedAnswers::hotWords(); !stored.isEmpty())
        Notices::OMMessage_GetHotwords.post(stored);
    onlinemusicSDK_->requestHotwords();
}

bool OnlineMusicManager::isHotwordsCacheExpired() const {
    return OnlineMusicCache::sharedOnlineMusicCache().isCacheExpiredForKey(
        CachedAnswers::keyOf({RequestType::HotWords}));
}

// Tries the cache, then the service. If that can't be reached, the failure is posted at once, so
// the asker gets a notice on each path.
void OnlineMusicManager::requestDownloadUrl(int songId, bool readCache) {
    if (readCache && announce(Notices::OMMessage_GetUrlListBySongId, CachedAnswers::urlList(songId)))
        return;
    if (ServiceAddress::isReachable(Service::Songs))
        onlinemusicSDK_->requestDownloadUrl(songId);
    else
        announcer_->didFail({RequestType::UrlList, songId});
}

// A new batch replaces the one under way. An empty one returns before the cancelling and leaves
// the running batch alone.
void OnlineMusicManager::requestDownloadUrlBySongIds(const QList<int> &songIds) {
    if (songIds.isEmpty())
        return;
    cancelOneRequestByType(RequestType::UrlLists);
    onlinemusicSDK_->requestDownloadUrlBySongIds(songIds);
}

// Sends no request and posts no notice; the list is empty when nothing is cached for today.
QList<OnlineMusicUrlInfoModel> OnlineMusicManager::getUrlsFromCacheBySongId(int songId) const {
    return CachedAnswers::urlList(songId).value_or(UrlListAnswer()).url_list;
}
