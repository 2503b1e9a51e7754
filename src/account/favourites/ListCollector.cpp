/*
 * Keeps one user's collected list ids, settings and cached descriptions, and writes them to that
 * user's folder. What the user changes goes into the ids and into pending_, is written, and is
 * then announced; pending_ sends it later through the service's song lists. A fresh pull replaces
 * the ids, with the still pending changes laid over it. A log-in or log-out runs loadData, which
 * swaps all of this for the state of the session's user.
 */
#include "account/favourites/ListCollector.h"

#include "account/RaUser.h"
#include "account/Session.h"
#include "account/favourites/RaUserSongLists.h"
#include "downloads/OfflineStorage.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/UnsavedChange.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/KeyedArchive.h"

namespace {

constexpr char IdsFile[] = "bakListIds";
// The keys within the ids file. With another key, loadData no longer finds what earlier runs have
// stored, and changes not yet sent are lost.
constexpr char AddsKey[] = "bakColIds";
constexpr char RemovesKey[] = "bakUncolIds";
constexpr char CollectedKey[] = "collectedIds";
constexpr char PreferencesKey[] = "colListPrefs";
constexpr char AutoDownKey[] = "AutoDown";
constexpr char CacheFile[] = "cacheListInfos";
constexpr auto BeforeListsGoOffline = std::chrono::seconds(5); // the program has started by then

ListId idOf(const OnlineListInfoModel &list) {
    return {list.type, list.list_id};
}

RaUserSongLists &service() {
    return RaUser::currentActiveUser().songLists();
}

} // namespace

ListCollector::ListCollector()
    : pending_(
          [](Change change, const QList<ListId> &ids, const PendingChanges<ListId>::Answer &answer) {
              if (change == Change::Add)
                  service().addSongLists(ids, answer);
              else
                  service().removeSongLists(ids, answer);
          },
          [] { service().syncListsWithStateAndNotification(); },
          [this] {
              // Runs when confirmed changes have left their queue. Without this write they would
              // be pending again after the next start.
              RaUser::currentActiveUser().saveUserInfo();
              saveListIds();
          }) {
    RaUser::currentActiveUser();
    loadData();
    for (const auto &notice : {Notices::LoginSucceed, Notices::RaUserLogout})
        observations_.push_back(notice.observe([this] {
            loadData();
            Notices::ListCollectionChanged.post();
        }));
    observations_.push_back(Notices::RaUserSonglistsUpdated.observe([this](PullResult pull) {
        // An answer that isn't fresh must not be merged: mergeNewIds takes each call as one more
        // word from the service when it decides whether to drop a copy.
        if (pull.isFresh)
            mergeNewIds();
    }));
}

bool ListCollector::canBeCollected(int listType) {
    return listType == OnlineListType::SongList || listType == OnlineListType::Singer ||
           listType == OnlineListType::RadioChannel;
}

void ListCollector::loadData() {
    // Details asked for the previous user would otherwise end up in the new user's cache and be
    // saved there.
    cancelListInfoRequests();
    // Comes before the first read, because pathOf builds its folder from it.
    userId_ = Session::userId();
    const QVariantMap archive = KeyedArchive::read(pathOf(IdsFile)).toMap();
    // Restored before the ids, since withPendingChanges reads both queues.
    pending_.restore(ListId::fromList(archive.value(AddsKey)), ListId::fromList(archive.value(RemovesKey)));
    // saveListIds leaves out empty lists, so a missing key means an empty collection or one that
    // was never stored. Both start from the service's lists with the pending changes applied: if
    // it holds only a list whose removal is pending, the result is empty.
    collectedListIds_ = archive.contains(CollectedKey) ? ListId::fromList(archive.value(CollectedKey))
                                                       : withPendingChanges(service().songLists());
    collectedListPreferences_ = archive.value(PreferencesKey).toMap();
    cacheListInfos_.clear();
    for (const QVariant &described : KeyedArchive::read(pathOf(CacheFile)).toMap())
        if (const auto list = described.value<OnlineListPtr>())
            cacheListInfos_.insert(list->identifier(), list);
    takingOffline_ = RunLoop::after(BeforeListsGoOffline, [this] { takeListsOffline(); });
}

// Those that were interrupted, by a log-out or the program's end, go on; the others get their new songs.
void ListCollector::takeListsOffline() const {
    for (const auto &list : cacheListInfos_)
        if (hasCollectSongsCollection(*list) && hasTurnedOnAutoDownload(*list))
            OfflineStorage::sharedStorage().startAutoDownload(*list);
}

void ListCollector::collectSongsCollection(const OnlineListInfoModel &list) {
    if (userId_ == 0)
        return;
    // A list that is already there keeps its place; only a new one goes to the front. Its
    // description is renewed in both cases.
    if (!hasCollectSongsCollection(list))
        collectedListIds_.prepend(idOf(list));
    keepListInfo(list);
    record(Change::Add, idOf(list));
}

void ListCollector::uncollectSongsCollection(const OnlineListInfoModel &list) {
    if (userId_ == 0)
        return;
    collectedListIds_.removeAll(idOf(list));
    // This takes the list's settings out of memory but doesn't write the ids file. The record call
    // after it does, so it has to come last.
    dropCopyOf(idOf(list));
    record(Change::Remove, idOf(list));
}

// All that this device has of a list that has left the collection, here or on another device.
void ListCollector::dropCopyOf(ListId id) {
    OnlineListInfoModel list;
    list.type = id.type;
    list.list_id = id.id;
    cacheListInfos_.remove(list.identifier());
    saveCache();
    collectedListPreferences_.remove(list.identifier());
    OnlineMusicManager::getInstance().removeSongListTypeFromDisk(list);
    OfflineStorage::sharedStorage().stopAutoDownload(list);
    OfflineStorage::clearStorageForList(list.type, list.list_id);
}

void ListCollector::record(Change change, ListId id) {
    // Whether the service has the list decides if opposite changes cancel out. Collecting and then
    // uncollecting one that it lacks leaves nothing to send, provided that no batch is on its way
    // and no doubt is open from earlier ones.
    pending_.record(change, id, service().songLists().contains(id));
    saveUsersChange();
    // Posted after the queues, the ids and the file are up to date, so observers read the new
    // state.
    Notices::ListCollectionChanged.post();
}

bool ListCollector::hasCollectSongsCollection(const OnlineListInfoModel &list) const {
    return collectedListIds_.contains(idOf(list));
}

bool ListCollector::hasCollectSongsCollection(int listType, int listId) const {
    return collectedListIds_.contains(ListId{listType, listId});
}

void ListCollector::mergeNewIds() {
    const QList<ListId> atService = service().songLists();
    // Drops the adds that the service already has and the removals of what it lacks, so that only
    // changes still open are laid over its answer. It does nothing while a batch is unanswered or
    // may still arrive.
    pending_.compare(atService);
    const QList<ListId> merged = withPendingChanges(atService);
    const QList<ListId> before = std::exchange(collectedListIds_, merged);
    // One answer without a list may be the service's mistake. What this device has of it goes with the next.
    for (const OnlineListPtr &list : cacheListInfos_.values())
        if (!before.contains(idOf(*list)) && !merged.contains(idOf(*list)))
            dropCopyOf(idOf(*list));
    RaUser::currentActiveUser().saveUserInfo();
    // Written even if the ids are the same, since compare may have shortened the queues and
    // dropCopyOf may have removed settings.
    saveListIds();
    if (before != merged)
        Notices::ListCollectionChanged.post();
}

QList<ListId> ListCollector::withPendingChanges(QList<ListId> ids) const {
    // The adds are stored oldest first, and putting each in front turns them round: adds 1, 2 over
    // ids 9 give 2, 1, 9, the latest first. An id that the service already lists keeps its place.
    for (const ListId id : pending_.adds())
        if (!ids.contains(id))
            ids.prepend(id);
    ids.removeIf([&](ListId id) { return pending_.removes().contains(id); });
    return ids;
}

bool ListCollector::hasTurnedOnAutoDownload(const OnlineListInfoModel &list) const {
    // A list without settings yields 0 here, so automatic download is off until it is turned on.
    return collectedListPreferences_.value(list.identifier()).toMap().value(AutoDownKey).toInt() == 1;
}

void ListCollector::turnOnAutoDownload(const OnlineListInfoModel &list) {
    collectedListPreferences_.insert(list.identifier(), QVariantMap{{AutoDownKey, 1}});
    saveUsersChange();
    if (!hasCollectSongsCollection(list))
        return; // the favourite songs, whose screen knows them
    // takeListsOffline walks the cached descriptions, so without an entry there the download would
    // not be resumed after the next start.
    keepListInfo(list);
    OfflineStorage::sharedStorage().startAutoDownload(list);
}

void ListCollector::turnOffAutodownload(const OnlineListInfoModel &list) {
    // Only the setting goes: songs already taken offline stay, and takeListsOffline passes the
    // list over from then on.
    if (collectedListPreferences_.remove(list.identifier()))
        saveUsersChange();
}

void ListCollector::listsCollectionToIndex(int count, const Descriptions &handler) {
    // A negative count asks for nothing, and one beyond the end gives all. The ids are copied, so
    // changes to the collection before the reply don't alter what is answered.
    const QList<ListId> wanted = collectedListIds_.mid(0, std::max(count, 0));
    // Looks into the cache only when called, so after a reply it finds the new descriptions too.
    // Ids without one are skipped: of three wanted with two known, two come back.
    const auto inOrder = [this, wanted] {
        QList<OnlineListPtr> lists;
        for (const ListId id : wanted)
            if (const auto list = cacheListInfos_.value(id.text()))
                lists.append(list);
        return lists;
    };
    QList<ListId> missing = wanted;
    missing.removeIf([&](ListId id) { return cacheListInfos_.contains(id.text()); });
    if (missing.isEmpty())
        return handler(true, inOrder());

    const auto answered = [this, inOrder, handler](bool success, const QList<ReplyEntry> &details) {
        for (const ReplyEntry &detail : details) {
            const auto list = std::make_shared<OnlineListInfoModel>();
            list->parseFromData(detail, OnlineListType::SongList);
            cacheListInfos_.insert(list->identifier(), list);
        }
        saveCache();
        handler(success, inOrder());
    };
    // Bound to listInfoRequests_, so that cancelListInfoRequests keeps a late reply from reaching
    // the cache and the handler.
    service().fetchlistsDetail(missing, {listInfoRequests_, answered});
}

void ListCollector::keepListInfo(const OnlineListInfoModel &list) {
    cacheListInfos_.insert(list.identifier(), std::make_shared<OnlineListInfoModel>(list));
    saveCache();
}

void ListCollector::save() const {
    saveListIds();
    saveCache();
}

void ListCollector::saveUsersChange() const {
    // Only what the user has done is reported when it can't be written; after a merge the result
    // is passed over.
    if (!saveListIds())
        tellOfUnsavedChange();
}

bool ListCollector::saveListIds() const {
    QVariantMap archive;
    for (const auto &[key, ids] :
         {std::pair(+AddsKey, pending_.adds()), std::pair(+RemovesKey, pending_.removes()),
          std::pair(+CollectedKey, collectedListIds_)})
        if (!ids.isEmpty())
            archive.insert(key, ListId::toList(ids));
    if (!collectedListPreferences_.isEmpty())
        archive.insert(PreferencesKey, collectedListPreferences_);
    return KeyedArchive::writeOrRemove(pathOf(IdsFile), archive);
}

void ListCollector::saveCache() const {
    QVariantMap archive;
    for (const auto &[identifier, list] : cacheListInfos_.asKeyValueRange())
        archive.insert(identifier, QVariant::fromValue(list));
    (void)KeyedArchive::writeOrRemove(pathOf(CacheFile), archive); // the service can be asked again
}

QString ListCollector::pathOf(const char *file) const {
    // Takes the user that was loaded, not the session's current one, so data in memory is written
    // to its own user's folder until loadData switches.
    return Session::folderOfUser(userId_) + file;
}
