/*
 * Follows online songs from the queue to the library's record of their files. startAutoDownload
 * queues tasks, and the queue reports back through the delegate methods. A download that doesn't
 * come waits in songIdsForRequestUrl_ until downloadUrlReceived swaps in a task with another
 * address or gives up. One that has come waits in arrivedSongIds_ until the library has scanned it
 * and offlinedFiles_ is read again. stateOfOnlineSongId puts these sets, offliningSongId_ and the
 * queue's task together into one state.
 */
#include "downloads/OfflineStorage.h"

#include "downloads/DownloadQuality.h"
#include "downloads/DownloadStatistics.h"
#include "downloads/SongCopies.h"
#include "downloads/WholeList.h"
#include "foundation/FoundationServices.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/Bundle.h"
#include "playback/PlaybackServices.h"

namespace {

// In a task's description: the lists whose offline copy it is for. Titles don't tell lists apart.
constexpr char ListsKey[] = "OnlineList";
// Each unwritten file sets the timer anew, so the toast waits until no other has failed for half a
// second.
constexpr auto WhileOthersFail = std::chrono::milliseconds(500);

bool isUsersOwn(const RequestInfo &task) {
    return DownloadPriority{task.priority} == DownloadPriority::User;
}

QStringList listsOf(const RequestInfo &task) {
    return task.requestInfoDescription.value(ListsKey).toStringList();
}

// One task can serve several lists, so a second list adds its mark instead of a second download.
void joinList(RequestInfo &task, const QString &list) {
    if (const QStringList lists = listsOf(task); !lists.contains(list))
        task.requestInfoDescription.insert(ListsKey, lists + QStringList(list));
}

// True when it was for no other.
bool leaveList(RequestInfo &task, const QString &list) {
    QStringList lists = listsOf(task);
    const bool wasIn = lists.removeAll(list) > 0;
    task.requestInfoDescription.insert(ListsKey, lists);
    // A task for A and B that leaves A keeps B and gives false, so its download goes on; leaving B
    // as well gives true. A task that was not in the list gives false even if it has no list at
    // all.
    return wasIn && lists.isEmpty();
}

// Without the check for a valid value, a task that has no quality would read as 0 and match a
// choice of type 0.
bool hasQuality(const RequestInfo &task, const OnlineMusicUrlInfoModel &choice) {
    const QVariant wanted = task.requestInfoDescription.value(DownloadingMusicRequestInfo::QualityKey);
    return wanted.isValid() && wanted.toInt() == choice.type;
}

// The quality that was asked for, else the last one that the setting allows.
const OnlineMusicUrlInfoModel *pickDownloadUrl(const QList<OnlineMusicUrlInfoModel> &choices,
                                               const RequestInfo &task) {
    const int bitrate = DownloadQuality::getDownloadBitrate();
    const OnlineMusicUrlInfoModel *same = nullptr;
    const OnlineMusicUrlInfoModel *fitting = nullptr;
    // There is no early exit, so the order of the choices decides: with 128, 192 and 320 under a
    // limit of 192, fitting ends at 192. The limit doesn't bind the quality that was asked for.
    // The result points into choices, which must outlive it.
    for (const auto &choice : choices) {
        if (!choice.url.isEmpty() && hasQuality(task, choice))
            same = &choice;
        if (!choice.url.isEmpty() && choice.bitrate <= bitrate)
            fitting = &choice;
    }
    return same ? same : fitting;
}

} // namespace

OfflineStorage::OfflineStorage()
    : queue_(DownloadQueue::sharedDownloadQueue()), statistics_(std::make_unique<DownloadStatistics>()) {
    // Read before anything is observed, so the first states already rest on the library. The
    // result isn't needed: this first filling posts no notice.
    setOfflinedSongIdsViaDb();
    observations_.push_back(Notices::KNotificationListNotify.observe(
        [this](const LibraryChange &change) { listChangedNotify(change); }));
    observations_.push_back(Notices::OMMessage_GetUrlListBySongId.observe(
        [this](const UrlListAnswer &answer) { downloadUrlReceived(answer); }));
    queue_.setProgressDelegate(self_, DownloadPriority::Automatic);
    queue_.setProgressDelegate(self_, DownloadPriority::User);
}

// Defined here because the header only declares DownloadStatistics and WholeList, and their unique
// pointers need the whole types to delete them.
OfflineStorage::~OfflineStorage() = default;

// The order matters. A song that has a copy stays Stored even while another download of it runs,
// and the queue is asked last.
OfflineState OfflineStorage::stateOfOnlineSongId(int songId) const {
    if (hasStorageWithOnlineSongId(songId))
        return OfflineState::Stored;
    // A file that has arrived still counts as Downloading: the library doesn't list it yet, and
    // the song would otherwise seem to have no copy for a moment.
    if (songId == offliningSongId_ || arrivedSongIds_.contains(songId))
        return OfflineState::Downloading;
    const auto task = queue_.requestInfoWithID(QString::number(songId));
    // While a new address is asked for, the failure isn't final, and the song shows as Queued.
    const bool hasFailed =
        task && task->state == DownloadState::Failed && !songIdsForRequestUrl_.contains(songId);
    return !task ? OfflineState::None : hasFailed ? OfflineState::Failed : OfflineState::Queued;
}

// Each row of an online list asks: the library hears soon enough of a file that is deleted by hand.
bool OfflineStorage::hasStorageWithOnlineSongId(int songId) const {
    return offlinedFiles_.contains(songId);
}

QString OfflineStorage::localPathWithOnlineSongId(int songId) {
    // Null when the song has no copy, which is what isOfflinedWithOnlineSongId tests for.
    return SongCopies::of(songId).value(0);
}

bool OfflineStorage::isOfflinedWithOnlineSongId(int songId) {
    return !localPathWithOnlineSongId(songId).isNull();
}

void OfflineStorage::startAutoDownload(const QList<OnlineMusicInfoModel> &songs,
                                       const OnlineListInfoModel &list) {
    QList<MediaItemPtr> items;
    for (const auto &song : songs)
        items.append(std::make_shared<MediaItem>(song, false));
    startAutoDownload(items, list);
}

void OfflineStorage::startAutoDownload(const QList<MediaItemPtr> &songs, const OnlineListInfoModel &list) {
    const int quality = DownloadQuality::getAutoDownType();
    QList<int> songIds;
    QList<RequestInfoPtr> missing;
    for (const auto &song : songs) {
        // Songs that have their copy count too: clearing another list must leave them.
        const int id = song->onlineSongId();
        if (id <= 0)
            continue;
        songIds.append(id);
        auto task = queue_.requestInfoWithID(QString::number(id));
        // Even without a task, the song may be Stored, or have arrived and wait for the library.
        // Only None calls for a new download.
        if (!task && stateOfOnlineSongId(id) == OfflineState::None) {
            OnlineMusicUrlInfoModel unknown; // without an address it fails at first, and gets one
            unknown.type = quality;
            task = DownloadingMusicRequestInfo::create(
                song->getDownloadUrlInfoByQualityType(quality).value_or(unknown), song->title(),
                song->artist(), id, list.title);
            missing.append(task);
        }
        // A task that was queued before gets the mark too, so that stopping the other list doesn't
        // end a download that this one needs.
        if (task)
            joinList(*task, list.identifier());
    }
    queue_.addArrayRequest(missing, DownloadPriority::Automatic);
    queue_.startQueue(DownloadPriority::Automatic);
    storeOnlineSongIds(songIds, list.type, list.list_id, list.title);
}

void OfflineStorage::startAutoDownload(const OnlineListInfoModel &list) {
    const QString identifier = list.identifier();
    // The songs come in parts, and each part is queued as it comes. Starting the same list again
    // replaces its entry, so one identifier has one WholeList at a time.
    wholeLists_[identifier] = std::make_unique<WholeList>(
        list, [this, list, identifier](const QList<OnlineMusicInfoModel> &songs, bool isLast) {
            startAutoDownload(songs, list);
            if (isLast)
                wholeLists_.erase(identifier);
        });
}

void OfflineStorage::stopAutoDownload(const OnlineListInfoModel &list) {
    // Goes first, so that no further part of the list queues songs after its tasks have been
    // stopped.
    wholeLists_.erase(list.identifier());
    stopAutoDownloadsWhere(
        [identifier = list.identifier()](RequestInfo &task) { return leaveList(task, identifier); });
}

void OfflineStorage::stopAllAutoDownloads() {
    wholeLists_.clear();
    stopAutoDownloadsWhere([](RequestInfo &) { return true; });
}

// Asks isMeant once for each automatic task, and stopAutoDownload relies on that: its condition
// also takes the list's mark off the task. Tasks of the user's own priority are left alone.
void OfflineStorage::stopAutoDownloadsWhere(const std::function<bool(RequestInfo &)> &isMeant) {
    auto tasks = queue_.getDownloadRequestInfo(DownloadPriority::Automatic);
    tasks.removeIf([&](const RequestInfoPtr &task) { return !isMeant(*task); });
    queue_.stopArrayRequest(tasks, DownloadPriority::Automatic);
}

void OfflineStorage::storeOnlineSongIds(const QList<int> &songIds, int listType, int listId,
                                        const QString &title) {
    auto &library = ListManager::sharedListManager();
    // Without a list to hold them, the songs are not recorded.
    if (const ListPtr list = library.addOnlineList(title, listId, listType))
        library.addOnlineMediaItems(songIds, *list);
}

void OfflineStorage::clearStorageForList(int listType, int listId) {
    auto &library = ListManager::sharedListManager();
    if (const ListPtr list = library.onlineListWithType(listType, listId))
        library.removeOnlineMediaItemsInList(*list);
}

// Keeps offliningSongId_ in step with the queue. The id is compared before it is cleared, so a
// change of one task doesn't wipe out another that is running. A failure leaves it in place, since
// a new address may still help; giveUp clears it when none does.
void OfflineStorage::updateProgress(const RequestInfoPtr &task) {
    const int id = task->songId();
    const bool isRunning = task->state == DownloadState::Started || task->state == DownloadState::Receiving;
    if (isUsersOwn(*task))
        statistics_->follow(*task);
    if (isRunning)
        offliningSongId_ = id;
    else if (task->state != DownloadState::Failed && id == offliningSongId_)
        offliningSongId_ = -1;
    // Posted at Started only, so that the reports while data comes in don't each cause a notice.
    if (task->state == DownloadState::Started && !isUsersOwn(*task))
        Notices::OfflinedCollectionChanged.post({OfflineState::Downloading, id});
}

// The song may have moved, or the line is away.
void OfflineStorage::didNotCome(const RequestInfoPtr &task) {
    const int id = task->songId();
    // A song whose address is already being asked for isn't asked for twice.
    if (id <= 0 || songIdsForRequestUrl_.contains(id))
        return;
    // Noted before the request goes out, because downloadUrlReceived drops answers for songs that
    // aren't in this set.
    songIdsForRequestUrl_.insert(id);
    // Later: the answer may come inside the call, and others have yet to hear of the failure.
    RunLoop::onMain({self_, [id] { OnlineMusicManager::getInstance().requestDownloadUrl(id, false); }});
}

void OfflineStorage::downloadFinished(const RequestInfoPtr &task, const QString &path) {
    downloadFolder_.watch();
    const int id = lastOfflinedSongId_ = task->songId();
    // Must be in place before the scan, which ends with added taking it out again.
    arrivedSongIds_.insert(id);
    auto &library = SongsSynchronizationManager::sharedSynchronizedManager();
    // First: a song takes the place in the lists of a file that has gone.
    library.arrivals().async(
        [path, id, isUsersOwn = isUsersOwn(*task)] { SongCopies::keepOne(path, id, isUsersOwn); });
    const auto added = [this, task] { // until then the archive has the task, too
        const int song = task->songId();
        arrivedSongIds_.remove(song);
        // The library says nothing while its first synchronisation runs.
        if (setOfflinedSongIdsViaDb())
            Notices::OfflinedCollectionChanged.post({stateOfOnlineSongId(song), song});
    };
    // A task without a valid start date counts as begun now.
    const QDateTime begun = task->startDate.isValid() ? task->startDate : RunLoop::date();
    // When no scan is started, nothing will call added later. It must run here, or the song would
    // stay in arrivedSongIds_ and show as Downloading.
    if (!library.scanSongWithFilePath(path, begun, id, task->title, task->artist, {self_, added}))
        added();
}

void OfflineStorage::downloadFailed(const RequestInfoPtr &task, const QString &) {
    const bool isUnwritten = task->errorCodeForFail() == DownloadFailure::NotWritten;
    // Another address helps neither a file that couldn't be written nor a task that already has a
    // fresh one; those go straight to giveUp. The same holds for a task without a positive song
    // id, which can't be asked about.
    if (!isUnwritten && task->songId() > 0 && !task->hasFreshAddress)
        return didNotCome(task);
    giveUp(*task);
    if (isUnwritten)
        diskWarning_ = RunLoop::after(WhileOthersFail, [] {
            foundationServices().showToast(Bundle::text(QStringLiteral("Download Not Saved")));
        });
}

void OfflineStorage::downloadUrlReceived(const UrlListAnswer &answer) {
    // The cache is checked first, so a cached answer leaves the song in the set and the real one
    // is still accepted. An answer that nobody here waits for ends at remove.
    if (answer.isFromCache || !songIdsForRequestUrl_.remove(answer.onlineSongId))
        return;
    const auto task = queue_.requestInfoWithID(QString::number(answer.onlineSongId));
    if (!task)
        return;
    // No answer says nothing about the song, so the task is kept for later instead of given up.
    if (answer.isUnanswered)
        return queue_.waitForLine(task);
    // The task may have begun to receive while the question was out; then it keeps its address.
    if (!task->isMissing())
        return;
    const auto *choice = pickDownloadUrl(answer.url_list, *task);
    // The address that has just failed would fail again, so only a different one is worth a new
    // task.
    if (choice && choice->url != task->urlString) {
        const auto fresh = DownloadingMusicRequestInfo::create(*choice, task->title, task->artist,
                                                               answer.onlineSongId, task->downloadTaskFrom);
        // create sets only the quality in the description, so the marks of the lists must be
        // carried over, or stopAutoDownload wouldn't find the new task.
        fresh->requestInfoDescription.insert(ListsKey, listsOf(*task));
        queue_.moveTo(task, fresh);
        queue_.startQueue(DownloadPriority{task->priority});
    } else if (task->state == DownloadState::Failed) {
        giveUp(*task);
    }
}

void OfflineStorage::giveUp(const RequestInfo &task) {
    const int id = task.songId();
    if (id == offliningSongId_)
        offliningSongId_ = -1;
    if (!isUsersOwn(task))
        Notices::OfflinedCollectionChanged.post({OfflineState::Failed, id});
}

void OfflineStorage::listChangedNotify(const LibraryChange &change) {
    // The notice holds one song, so it names the last one that finished downloading, or 0 if none
    // has.
    if (change.mayBeChange & KListMayBeChangeSongs && setOfflinedSongIdsViaDb())
        Notices::OfflinedCollectionChanged.post(
            {stateOfOnlineSongId(lastOfflinedSongId_), lastOfflinedSongId_});
}

bool OfflineStorage::setOfflinedSongIdsViaDb() {
    const auto &library = ListManager::sharedListManager();
    const auto stored = library.unlessRefused([&] { return library.filesOfOnlineSongs(); });
    // A refused read keeps the old files and counts as no change. Otherwise the new ones go in and
    // are compared with those they replace: going from song 7 to songs 7 and 9 gives true, and
    // reading the same again gives false.
    return stored && std::exchange(offlinedFiles_, *stored) != *stored;
}
