/*
 * Keeps the playing online list supplied with songs. play() and restore() set up a list with
 * begin(); from then on, changes of the song or of the network use lead to fetchIfDue(), which
 * asks for the next page once the queue's end is near. The request is held in awaited_, and take()
 * or tryAgain() act only on an answer equal to it. A page that arrives is appended to the player's
 * queue and stored for the next start, while a failure sets a timer that leads back to
 * fetchIfDue().
 */
#include "online/OnlinePlayList.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "online/ListPages.h"
#include "online/OnlineMusicManager.h"
#include "online/OrvanOnlineMusicSDK.h"
#include "online/ServiceAddress.h"
#include "online/models/ModelArchive.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/LastPlaybackLocation.h"

namespace {

constexpr int OtherSearch = 104;
// With 12 songs in the queue, fetching begins when one of the last five, index 7 to 11, is
// playing.
constexpr qsizetype SongsAhead = 5;

AuMusicPlayer &player() {
    return AuMusicPlayer::sharedMusicPlayer();
}

QList<MediaItemPtr> playable(const QList<OnlineMusicInfoModel> &songs) {
    QList<MediaItemPtr> items;
    for (const OnlineMusicInfoModel &song : songs)
        items.append(std::make_shared<MediaItem>(song, true));
    return items;
}

// Handles just the three kinds that requestForPage() builds; whatever is neither a list's songs
// nor the plaza goes out as a song search.
void send(const OnlineRequest &request) {
    auto &service = OnlineMusicManager::getInstance();
    if (request.requestType == RequestType::ListSongs)
        service.requestOnlineListSongs(request.onlinelist, request.page);
    else if (request.requestType == RequestType::Plaza)
        service.requestPlazaWithVersion(request.tag, request.page);
    else
        service.searchSongsWithParam({.searchString = request.search, .page = request.page});
}

} // namespace

OnlinePlayList::OnlinePlayList() {
    using namespace Notices;
    observations_.push_back(PlayItemChanged.observe([this] { fetchIfDue(); }));
    observations_.push_back(NetworkUseChanged.observe([this] { fetchIfDue(); }));
    observations_.push_back(
        OMMessage_GetOnlineListSongsResult.observe([this](const SongsAnswer &answer) { take(answer); }));
    observations_.push_back(
        OMMessage_GetSearchResult.observe([this](const SearchAnswer &answer) { take(answer); }));
    observations_.push_back(OMMessage_GetPlaza.observe([this](const PlazaAnswer &answer) { take(answer); }));
    // These notices bring the bare request. A failed page of a list's songs comes as an answer
    // instead, and take() passes it on to tryAgain().
    for (const auto &failure :
         {OMMessage_GetSearchResultNotFound, OMMessage_GetPlazaFailed, OMMessage_OnlyWIFIModeWithoutWIFI})
        observations_.push_back(failure.observe([this](const OnlineRequest &request) { tryAgain(request); }));
}

bool OnlinePlayList::isSearch(const OnlineListInfoModel &list) {
    return list.type == OnlineListType::Search || list.type == OtherSearch;
}

// The result is compared field by field with what comes back, so it must be built just as the
// client builds it. A search carries its page twice: page 3 has tag 3 and page 3.
std::optional<OnlineRequest> OnlinePlayList::requestForPage(const OnlineListPtr &list, int page) {
    if (OrvanOnlineMusicSDK::holdsSongs(*list))
        return OnlineRequest{.requestType = RequestType::ListSongs, .page = page, .onlinelist = list};
    if (list->type == OnlineListType::Plaza)
        return OnlineRequest{RequestType::Plaza, list->list_id, page};
    if (isSearch(*list) && !list->title.isEmpty())
        return OnlineRequest{
            .requestType = RequestType::SongSearch, .tag = page, .page = page, .search = list->title};
    return std::nullopt;
}

// `first` must be an index into `songs`, which therefore can't be empty. keep() runs before
// setPlayerList(), while the player still names the list that played before.
void OnlinePlayList::play(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info,
                          int first, int nextPage) {
    begin(songs, info, nextPage);
    keep(player().playList().get());
    const auto items = playable(songs);
    player().setPlayerList(list_, items);
    player().playMediaItem(items.at(first));
}

// Leaves the player alone. Fetching starts only after the caller has given it the returned list,
// since isPlaying() compares that very object.
ListWithSongs OnlinePlayList::restore() {
    if (isPlaying())
        return {list_, playable(songs_)};
    const auto record = LastPlaybackLocation::readOnlinePlayList();
    const auto info = ModelArchive::model<OnlineListPtr>(record.info);
    if (!info)
        return {};
    begin(ModelArchive::models<OnlineMusicInfoModel>(record.songs), **info, record.nextPage);
    return {list_, playable(songs_)};
}

void OnlinePlayList::begin(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info,
                           int nextPage) {
    info_ = std::make_shared<OnlineListInfoModel>(info); // a copy of its own, by which it knows its answers
    songs_ = songs;
    nextPage_ = nextPage;
    // An empty awaited_ equals no request, so a late answer for the former list is dropped.
    awaited_.reset();
    retry_.cancel();
    list_ = std::make_shared<ListTypeNormal>(info.list_id, info.title, static_cast<int>(songs.size()), 0,
                                             ListKind::OnlineMusic);
    list_->onlinemusicType = info.type;
}

// It becomes the last list played, as soon as it is written.
void OnlinePlayList::keep(const ListTypeNormal *playing) const {
    LastPlaybackLocation::sharedLastPlaybackLocation().saveCurrentOnlinePlayList(
        {ModelArchive::records(songs_), ModelArchive::record(info_), nextPage_}, *list_, playing);
}

bool OnlinePlayList::isPlaying() const {
    return list_ && player().playList() == list_;
}

bool OnlinePlayList::fetchMoreSongs() {
    // nextPage_ is tested first: before the first begin() it is 0 and info_ is null, which
    // requestForPage() would dereference.
    const bool hasMore = nextPage_ != 0 && requestForPage(info_, nextPage_);
    if (!hasMore || !isPlaying() || !ServiceAddress::mayBeAsked(Service::Lists))
        return false;
    // A pending retry would only repeat what is asked now. If a page is already awaited, nothing
    // new is sent.
    retry_.cancel();
    retryDelay_ = {}; // somebody waits
    if (!awaited_)
        fetchIfDue();
    return true;
}

void OnlinePlayList::fetchIfDue() {
    if (nextPage_ == 0 || !isPlaying() || !isEndNear() || !ServiceAddress::mayBeAsked(Service::Lists))
        return;
    // Set before sending, because an answer from the cache arrives before send() returns and would
    // otherwise not be recognised.
    awaited_ = requestForPage(info_, nextPage_);
    if (awaited_)
        send(*awaited_);
}

// Shuffled songs have no end, and come from all that are there.
bool OnlinePlayList::isEndNear() const {
    const auto &queue = player().playCollection();
    const auto &song = player().currentMediaItem();
    // A queue of 3 gives max(-2, 0) = 0, so all its songs count as the end.
    const auto last = queue.items().mid(std::max<qsizetype>(queue.itemCount() - SongsAhead, 0));
    return queue.repeatMode() == RepeatMode::Shuffle ||
           std::ranges::any_of(last, [&](const MediaItemPtr &item) {
               return song && item->onlineSongId() == song->onlineSongId();
           });
}

void OnlinePlayList::take(const SongsAnswer &answer) {
    if (answer.userinfo != awaited_)
        return;
    if (!answer.succeeded)
        return tryAgain(answer.userinfo);
    ListPages pages;
    // Emptying awaited_ here means that a second answer for the same page no longer matches, and
    // its songs aren't appended twice.
    pages.take(std::exchange(awaited_, {})->page, answer.data.isEmpty(), answer.allpage);
    nextPage_ = pages.hasMore() ? pages.next() : 0;
    if (!isPlaying())
        return;
    songs_ += answer.data;
    list_->itemCount = static_cast<int>(songs_.size());
    // Extends what the player holds now, under the same list object, so isPlaying() stays true.
    player().setPlayerList(list_, player().playCollection().items() + playable(answer.data));
    // Stores the songs together with the new page number, so that a restart goes on after them.
    keep(nullptr);
}

void OnlinePlayList::tryAgain(const OnlineRequest &failed) {
    if (failed != awaited_)
        return;
    // Lets fetchMoreSongs() ask again without waiting for the timer. The timer itself goes through
    // fetchIfDue(), so nothing is sent if the list has changed or the end is no longer near.
    awaited_.reset();
    if (!retry_.isActive())
        retry_ = RunLoop::after(retryDelay_.next(), [this] { fetchIfDue(); });
}
