/*
 * Carries out changes of favourites in a fixed order: the change is noted in pending_ and written
 * to the user's archive, then the library's list is changed, and if that fails the note is taken
 * back. pending_ passes the changes on to the service later. All state belongs to the user in
 * userId_, and loadUser replaces it as a whole at a log-in or log-out. Notices drive the rest: a
 * fresh pull or a rescued library leads to a merge, and going into the background sends what is
 * pending.
 */
#include "account/favourites/SongsCollector.h"

#include "account/AccountServices.h"
#include "account/RaUser.h"
#include "account/Session.h"
#include "account/favourites/RaUserFavourites.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/UnsavedChange.h"
#include "library/lists/ListManager.h"
#include "library/records/ConcreteMediaItem.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"

namespace {

// save writes these keys and loadUser reads them: under another name, the changes a user has
// stored would not be found.
constexpr char AddsKey[] = "periodicCollectedIds";
constexpr char RemovesKey[] = "periodicUncollectedIds";
constexpr char CopiedKey[] = "deviceFavouritesCopied";

ListManager &lists() {
    return ListManager::sharedListManager();
}

RaUserFavourites &service() {
    return RaUser::currentActiveUser().favourites();
}

// The device's media library has ids of its own, which may be the same numbers.
QList<MediaItemPtr> songsWithOnlineId(int onlineSongId) {
    if (onlineSongId <= 0)
        return {};
    auto songs = lists().mediaItemsWithPersistentId(onlineSongId);
    songs.removeIf([&](const MediaItemPtr &song) { return song->onlineSongId() != onlineSongId; });
    return songs;
}

bool isDoneOrTakenBack(bool isDone, const Deferred<> &takeBack) {
    if (!isDone)
        takeBack();
    return isDone;
}

} // namespace

// pending_ decides when to send, pull and store; these blocks tell it how. They ask for the active
// user at each call, so none of them holds on to a user who has left.
SongsCollector::SongsCollector()
    : pending_(
          [](Change change, const QList<int> &ids, const PendingChanges<int>::Answer &answer) {
              if (change == Change::Add)
                  service().addFavourite(ids, answer);
              else
                  service().removeFavourite(ids, answer);
          },
          [] { service().syncWithStateAndNotification(); },
          [this] {
              RaUser::currentActiveUser().saveUserInfo();
              save();
          }) {
    RaUser::currentActiveUser();
    loadUser();
    observations_.push_back(Notices::LoginSucceed.observe([this] { userLogin(); }));
    // With nobody logged in, loadUser leaves pending_ empty and list_ becomes the device's own
    // favourites.
    observations_.push_back(Notices::RaUserLogout.observe([this] {
        loadUser();
        postNotificationUpdated();
    }));
    // list_ may stem from the library as it was before, so it is looked up again before a merge
    // uses it.
    observations_.push_back(Notices::LibraryRescued.observe([this] {
        findList();
        postNotificationUpdated();
        mergeIfDue();
    }));
    // A pull that was skipped brings nothing to merge. A fresh one counts even when its ids are
    // the same as before.
    observations_.push_back(Notices::FavouritesPulled.observe([this](PullResult pull) {
        if (pull.isFresh)
            reloadIds(pull.updated);
    }));
    observations_.push_back(Notices::DidEnterBackground.observe([this] { submit(); }));
    observations_.push_back(Notices::SynchronizedStatusChanged.observe(
        [merge = Deferred<>(lifetime_, [this] { mergeIfDue(); })] { RunLoop::onMain(merge); }));
}

void SongsCollector::loadUser() {
    // Goes first: answers still under way for the previous user are bound to the old lifetime and
    // must not reach the state filled in below.
    user_ = {};
    endMerge();
    isMergeDue_ = false;
    isDownloadDue_ = true;
    mergeAgain_.cancel();
    unknownIds_.clear();
    // findList and archivePath both depend on this id, so it has to be set before them.
    userId_ = Session::userId();
    findList();
    const QVariantMap archive = userId_ != 0 ? KeyedArchive::read(archivePath()).toMap() : QVariantMap();
    pending_.restore(RaUserFavourites::songIdsOf(archive.value(AddsKey)),
                     RaUserFavourites::songIdsOf(archive.value(RemovesKey)));
    copied_ = archive.value(CopiedKey).toDateTime();
}

void SongsCollector::findList() {
    // The list's owner only has to be somebody: its name tells who.
    if (userId_ != 0 && !favList())
        lists().addMediaList(myUserFavoriteListName(), 0,
                             std::in_range<int>(userId_) ? static_cast<int>(userId_) : -1);
    list_ = currentFavList();
}

void SongsCollector::userLogin() {
    loadUser();
    postNotificationUpdated();
    // What was copied before may have been taken off in the account since.
    if (const ListPtr device = globalFavList(); !device || lists().songIDsInList(*device, copied_).isEmpty())
        return;
    playbackServices().ask({.title = Bundle::text("嘿，注意了！"),
                            .message = Bundle::text("“我的最爱”中已有的歌曲将同步到当前账户。"),
                            .no = Bundle::text("不同步"),
                            .yes = Bundle::text("立即同步")},
                           Deferred<bool>(user_, [this](bool yes) {
                               if (!yes)
                                   return;
                               accountServices().showActivity(Bundle::text("同步中..."));
                               globalFavoriteSyncToUserFavorite();
                               accountServices().hideActivity();
                           }));
}

void SongsCollector::globalFavoriteSyncToUserFavorite() {
    const ListPtr device = globalFavList();
    if (userId_ == 0 || !list_ || !device)
        return;
    const QList<int> songs = lists().songIDsInList(*device, copied_);
    // The service only has to hear of songs the user's list lacks. With 5 and 7 on the device and
    // 7 in the list, fresh is 5, while the library is given the rows of both.
    const QSet<qint64> fresh =
        lists().persistentIDInList(*device, copied_) - lists().persistentIDInList(*list_);
    QList<int> ids(fresh.begin(), fresh.end());
    std::ranges::sort(ids);
    // ids may be empty while songs isn't, for instance when the list has all the online ids
    // already. noteChange lets that pass, and the library part still runs.
    if (songs.isEmpty() || !changeFavourites(Change::Add, ids, [&] {
            return lists().addMediaItemWithIDs(songs, list_, device.get());
        }))
        return;
    // Moved on only after success, so after a failure the same songs are offered again at the next
    // log-in.
    copied_ = RunLoop::date();
    save();
    postNotificationUpdated();
}

// The service's part is stored first: if the program ends in between, the next merge makes up for it. What
// the disk doesn't take hasn't happened, for the service neither. Answers how to take it back.
std::optional<Deferred<>> SongsCollector::noteChange(Change change, const QList<int> &onlineSongIds) {
    // Both lists are copied before anything is recorded, so taking back returns to the state
    // before the whole change and not just before its last id.
    const auto restore = [this, adds = pending_.adds(), removes = pending_.removes()] {
        pending_.takeBack(adds, removes);
        save();
        tellOfUnsavedChange();
    };
    if (userId_ != 0)
        for (const int id : onlineSongIds) {
            // A merge that is running started from older lists and could undo what the user has
            // just decided about this song.
            if (merge_)
                merge_->leaveAlone(id);
            // Whether the service has the id already is passed along, since adding a song it has
            // is different from adding a new one.
            pending_.record(change, id, service().favSongs().contains(id));
        }
    // Without online songs there is nothing to store. The way back is bound to user_, so a late
    // failure can't write one user's changes into another's archive.
    if (onlineSongIds.isEmpty() || save())
        return Deferred<>(user_, restore);
    // The disk didn't take it: the lists go back at once, and the empty answer keeps the callers
    // from touching the library.
    restore();
    return std::nullopt;
}

bool SongsCollector::changeFavourites(Change change, const QList<int> &onlineSongIds,
                                      const std::function<bool()> &changeLibrary) {
    const auto takeBack = noteChange(change, onlineSongIds);
    return takeBack && isDoneOrTakenBack(changeLibrary(), *takeBack);
}

std::optional<SongsCollector::BegunChange> SongsCollector::beginChange(Change change,
                                                                       const QList<MediaItemPtr> &songs) {
    QList<int> onlineIds;
    // Songs without an online id concern the library alone; they are left out here but still reach
    // changeLibrary.
    for (const auto &song : songs)
        if (song->onlineSongId() > 0)
            onlineIds.append(song->onlineSongId());
    const auto takeBack = noteChange(change, onlineIds);
    if (!takeBack)
        return std::nullopt;
    // The list is held by value, because this may run later on another thread, when list_ may
    // already belong to somebody else.
    const auto changeLibrary = [change, list = list_](const QList<MediaItemPtr> &members) {
        QList<MediaItemPtr> all;
        for (const auto &song : members)
            if (change == Change::Add)
                all.append(ConcreteMediaItem::concreteMediaItemWithMediaItem(*song));
            else
                all += songsWithOnlineId(song->onlineSongId()) << song;
        return change == Change::Add ? lists().addMediaItem(all, list) : lists().removeMediaItems(all, list);
    };
    return BegunChange{changeLibrary, *takeBack};
}

bool SongsCollector::changeSong(Change change, const MediaItemPtr &song) {
    const auto begun = song ? beginChange(change, {song}) : std::nullopt;
    return begun && isDoneOrTakenBack(begun->changeLibrary({song}), begun->takeBack);
}

bool SongsCollector::changeSongWithId(Change change, int onlineSongId) {
    const bool isAdd = change == Change::Add;
    const auto changeLibrary = [&] {
        const auto songs = songsWithOnlineId(onlineSongId); // it needn't have any
        // An id without a library entry counts as done, since for a logged-in user the change has
        // been noted for the service by now.
        return songs.isEmpty() ||
               (isAdd ? lists().addMediaItem(songs, list_) : lists().removeMediaItems(songs, list_));
    };
    if (onlineSongId <= 0 || !changeFavourites(change, {onlineSongId}, changeLibrary))
        return false;
    Notices::SongsCollectionChanged.post();
    return true;
}

void SongsCollector::postNotificationUpdated() {
    Notices::SongsCollectionChanged.post();
}

bool SongsCollector::isIncludeMediaItem(const MediaItem &song) const {
    // An online song is looked up by its online id, so it counts as a favourite even when a
    // different file of it is in the list.
    return song.onlineSongId() != 0 ? isIncludeOnlineSongID(song.onlineSongId())
                                    : isIncludeSongID(song.songId());
}

bool SongsCollector::isIncludeOnlineSongID(int onlineSongId) const {
    return onlineSongId > 0 && list_ && lists().isMediaItemWithPersistentId(onlineSongId, *list_);
}

bool SongsCollector::isIncludeSongID(int songId) const {
    return list_ && lists().isMediaItemWithId(songId, *list_);
}

int SongsCollector::itemCount() const {
    const ListPtr list = currentFavList();
    const auto atService =
        std::ranges::count_if(service().favSongs(), [&](int id) { return !pending_.removes().contains(id); });
    // The two counts overlap, so the larger is taken and not the sum: 30 in the library and 40 at
    // the service, 2 of them waiting to be removed, give 38.
    return std::max(list ? list->itemCount : 0, static_cast<int>(atService));
}

ListPtr SongsCollector::favList() {
    const ListPtr list =
        Session::userId() != 0 ? lists().userdefinedListByListName(myUserFavoriteListName()) : nullptr;
    if (list) {
        list->kind = ListKind::UserCollected;
        list->userID = static_cast<int>(Session::userId());
    }
    return list;
}

ListPtr SongsCollector::globalFavList() {
    return lists().permanentListByPermanentListType(PermanentList::Favorite);
}

// Asks the session and not userId_, as these static lookups may run on any thread while members
// belong to the main one.
ListPtr SongsCollector::currentFavList() {
    return Session::userId() != 0 ? favList() : globalFavList();
}

ListPtr SongsCollector::favListWithOnlineSong(int onlineSongId) {
    const ListPtr list = onlineSongId > 0 ? currentFavList() : nullptr;
    return list && lists().isMediaItemWithPersistentId(onlineSongId, *list) ? list : nullptr;
}

// The user's list is found by this name alone. If it were built differently, findList would not
// find the existing list and would add an empty one.
QString SongsCollector::myUserFavoriteListName() {
    return QStringLiteral("Orvan") + Session::nameOf(Session::userId());
}

// Built from userId_ and not from the session, so changes are written to the user they were loaded
// for.
QString SongsCollector::archivePath() const {
    return Session::folderOfUser(userId_) + QStringLiteral("bakFavSongs0");
}

bool SongsCollector::save() const {
    // Device favourites have no archive, and true lets the change go on.
    if (userId_ == 0)
        return true;
    QVariantMap archive;
    // Empty lists and an unset time are left out; loadUser reads a missing key as just that.
    for (const auto &[key, ids] :
         {std::pair(+AddsKey, pending_.adds()), std::pair(+RemovesKey, pending_.removes())})
        if (!ids.isEmpty())
            archive.insert(key, QVariantList(ids.begin(), ids.end()));
    if (copied_.isValid())
        archive.insert(CopiedKey, copied_);
    return KeyedArchive::writeOrRemove(archivePath(), archive);
}
