#include "downloads/DownloadQueue.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/storage/StorageRoots.h"
#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"

#include <QScopedValueRollback>

using enum DownloadPriority;

namespace {

constexpr DownloadPriority HighestFirst[] = {User, High, Low, Automatic};
constexpr char UsedPrioritiesKey[] = "ActiveDownloadQueue";
constexpr char ActivePriorityKey[] = "CurrentActiveQueue";

// Without a look at the network a whole queue would fail, task after task, where it only has to wait.
bool mayRun(DownloadPriority priority) {
    return DownloadQueue::canDownloadSong(priority) && RaNetworkSwitcher::shared().allowsLoading();
}

// On any network.
bool isSwitchedOff(DownloadPriority priority) {
    return priority == User && RaSetting::currentSettings().downLoadSong() == DownloadMode::Off;
}

bool waitsForNetwork(DownloadPriority priority) {
    return !isSwitchedOff(priority) && !mayRun(priority);
}

} // namespace

QString offlineCopiesDirectory() {
    return dataFolderPath() + QStringLiteral("/User/WebCache");
}

DownloadQueue::DownloadQueue() {
    for (const QVariant &stored : RaSerialization::objectForKey(UsedPrioritiesKey).toList())
        if (const Priority priority{stored.toInt()}; priority >= Automatic && priority <= User)
            activeDownloadQueue_.append(priority);
    for (const Priority priority : HighestFirst) {
        const auto made = std::make_shared<DownloadManager>(static_cast<int>(priority),
                                                            priority == User ? library::downloadDirectory()
                                                                             : offlineCopiesDirectory());
        made->requestQueueDidFinished = {lifetime_, [this, priority] { requestQueueDidFinished(priority); }};
        made->tasksWaitForService = {lifetime_, [this] { tryAgainLater(); }};
        managers_.at(static_cast<std::size_t>(priority)) = made;
    }

    GeneralParameter::sharedParameter(); // these two tell of the network
    RaNetworkSwitcher::shared();
    for (const auto &notice : {Notices::NetworkUseChanged, Notices::SettingChangeToDownloadSongAlways,
                               Notices::SettingChangeToStopDownloadSong})
        observations_.push_back(notice.observe([this] { followNetwork(); }));
    // What runs begins anew there.
    observations_.push_back(Notices::MusicFolderChanged.observe([this] { followNetwork(); }));
    observations_.push_back(Notices::DidEnterBackground.observe([this] { asynToArchiveToFile(); }));
    observations_.push_back(Notices::WillTerminate.observe([this] { archiveToFile(); }));
}

DownloadManager &DownloadQueue::manager(Which priority) const {
    return *managers_.at(static_cast<std::size_t>(priority.value_or(currentActiveQueue_)));
}

bool DownloadQueue::resumeWhenAppBecameActive() {
    for (const Priority priority : HighestFirst)
        manager(priority).addRequestFirstBecomeActive();
    if (activeDownloadQueue_.contains(User))
        manager(User).removeInvalidDownloadingTask();
    return followNetwork();
}

bool DownloadQueue::addRequest(const RequestInfoPtr &task, Priority priority) {
    return addArrayRequest({task}, priority) > 0;
}

int DownloadQueue::addArrayRequest(const Tasks &tasks, Priority priority) {
    const auto accepted = static_cast<int>(std::ranges::count_if(
        tasks, [&](const RequestInfoPtr &task) { return insertRequest(task, priority); }));
    if (priority == User && accepted > 0)
        Notices::NewDownloadSongCount.post(accepted);
    else if (priority == User && !tasks.isEmpty())
        Notices::NewTaskInDownloadQueue.post();
    return accepted;
}

bool DownloadQueue::insertRequest(const RequestInfoPtr &task, Priority priority) {
    const QString identity = task->requestInfoID();
    const auto held = requestInfoWithID(identity);
    const Which holder = held ? Which(Priority{held->priority}) : std::nullopt;
    if (holder > priority)
        return false;
    if (held && holder == priority && held->state == DownloadState::Failed && startAgain(*held, *task))
        return true;
    if (holder && holder < priority)
        manager(holder).stopRequest(identity);
    if (currentActiveQueue_ < priority)
        makeActive(priority);
    if (!activeDownloadQueue_.contains(priority)) {
        activeDownloadQueue_.append(priority);
        serialization();
    }
    // A queue that still runs must not begin it where the settings have just forbidden that.
    const bool now = priority == currentActiveQueue_ && mayRun(priority);
    return manager(priority).addRequest(task, now) || priority != User;
}

// What has arrived of the same file is still good. Another one begins anew: false.
bool DownloadQueue::startAgain(RequestInfo &failed, const RequestInfo &wanted) {
    const Priority priority{failed.priority};
    const auto qualityOf = [](const RequestInfo &task) {
        return task.requestInfoDescription.value(DownloadingMusicRequestInfo::QualityKey);
    };
    if (qualityOf(failed) != qualityOf(wanted) || failed.mimeType != wanted.mimeType) {
        manager(priority).stopRequest(failed.requestInfoID());
        return false;
    }
    failed.moveTo(wanted);
    if (mayRun(priority))
        resumeRequest(failed, priority);
    else
        manager(priority).letWaitForNetwork(failed);
    return true;
}

void DownloadQueue::makeActive(Priority priority) {
    const Priority before = std::exchange(currentActiveQueue_, priority);
    for (const Priority lower : HighestFirst)
        if (before < priority && lower < priority)
            manager(lower).pause();
}

bool DownloadQueue::takeTurn(Priority priority) {
    if (priority < currentActiveQueue_ || !mayRun(priority))
        return false;
    makeActive(priority);
    return true;
}

bool DownloadQueue::startQueue(Priority priority) {
    if (takeTurn(priority))
        return manager(priority).start();
    if (isSwitchedOff(priority)) {
        manager(priority).pause();
        requestQueueDidFinished(priority);
    } else if (!mayRun(priority)) {
        manager(priority).pauseAllRequestForNetChanged();
        if (RaNetworkSwitcher::shared().warnning())
            Notices::NotificationWillTriggerNoWIFIWarning.post();
    }
    return false;
}

bool DownloadQueue::resumeQueue(Priority priority) {
    if (waitsForNetwork(priority))
        for (const auto &task : getDownloadRequestInfo(priority))
            manager(priority).letWaitForNetwork(*task);
    return takeTurn(priority) && manager(priority).resume();
}

void DownloadQueue::pauseQueue(Priority priority) {
    manager(priority).pause();
    pauseArrayRequest(getDownloadRequestInfo(priority), priority);
}

void DownloadQueue::stopQueue(Priority priority) {
    manager(priority).stop();
}

void DownloadQueue::pauseRequest(const RequestInfo &task, Which priority) {
    manager(priority).pauseRequest(task);
}

// These go from the last, or the end of each would begin the next.
void DownloadQueue::pauseArrayRequest(const Tasks &tasks, Which priority) {
    DownloadManager &list = manager(priority);
    for (auto task = tasks.rbegin(); task != tasks.rend(); ++task)
        list.pauseRequest(**task);
}

void DownloadQueue::stopArrayRequest(const Tasks &tasks, Which priority) {
    QStringList identities;
    for (const auto &task : tasks)
        identities.append(task->requestInfoID());
    stopArrayRequestWithSongID(identities, priority);
}

void DownloadQueue::stopArrayRequestWithSongID(const QStringList &identities, Which priority) {
    DownloadManager &list = manager(priority);
    for (auto identity = identities.rbegin(); identity != identities.rend(); ++identity)
        list.stopRequest(*identity);
}

void DownloadQueue::stopRequest(const RequestInfo &task, Which priority) {
    manager(priority).stopRequest(task.requestInfoID());
}

void DownloadQueue::stopRequestWithSongID(const QString &identity, Which priority) {
    manager(priority).stopRequest(identity);
}

bool DownloadQueue::resumeRequest(const RequestInfo &task, Which priority, bool isNext) {
    const Priority chosen = priority.value_or(currentActiveQueue_);
    DownloadManager &list = manager(chosen);
    if (waitsForNetwork(chosen))
        list.letWaitForNetwork(task);
    if (!takeTurn(chosen))
        return false;
    const bool resumed = list.resumeRequest(task, isNext);
    return list.start() && resumed; // with nothing to run it hands its turn back
}

bool DownloadQueue::resumeArrayRequest(const Tasks &tasks, Which priority) {
    return std::ranges::all_of(
        tasks, [&](const RequestInfoPtr &task) { return resumeRequest(*task, priority); });
}

bool DownloadQueue::requestOpration(const RequestInfoPtr &task, Which priority) {
    const Priority chosen = priority.value_or(currentActiveQueue_);
    DownloadManager &list = manager(chosen);
    if (!takeTurn(chosen)) {
        if (!task->isUnderWay() && waitsForNetwork(chosen))
            list.letWaitForNetwork(*task);
        else
            list.pauseRequest(*task);
        return false;
    }
    list.requestOpration(task);
    list.start();
    return true;
}

DownloadQueue::Tasks DownloadQueue::getDownloadRequestInfo(Which priority) const {
    return manager(priority).requestInfoArray();
}

DownloadQueue::Tasks DownloadQueue::getAllDownloadRequestInfo() const {
    Tasks all;
    for (const Priority priority : activeDownloadQueue_)
        all += getDownloadRequestInfo(priority);
    return all;
}

RequestInfoPtr DownloadQueue::requestInfoWithID(const QString &identity) const {
    for (const Priority priority : HighestFirst)
        if (auto task = manager(priority).requestInfoWithID(identity))
            return task;
    return nullptr;
}

bool DownloadQueue::canDownloadSong(Priority priority) {
    const DownloadMode mode =
        priority == User ? RaSetting::currentSettings().downLoadSong() : DownloadMode::WiFi;
    return mode == DownloadMode::On ||
           (mode == DownloadMode::WiFi && GeneralParameter::sharedParameter().isWiFi());
}

void DownloadQueue::requestQueueDidFinished(Priority priority) {
    if (priority != currentActiveQueue_ || isRearranging_)
        return;
    for (const Priority lower : HighestFirst) {
        if (lower >= priority)
            continue;
        currentActiveQueue_ = lower;
        if (!getDownloadRequestInfo(lower).isEmpty() && resumeQueue(lower))
            break;
    }
}

void DownloadQueue::waitForService(const RequestInfoPtr &task) {
    if (requestInfoWithID(task->requestInfoID()) != task)
        return;
    task->setFailure(DownloadFailure::NoAnswer);
    if (DownloadManager &list = manager(Priority{task->priority}); !list.isLeftBehind(*task))
        list.letWaitForNetwork(*task);
    tryAgainLater();
}

void DownloadQueue::tryAgainLater() {
    if (!retry_.isActive())
        retry_ = RunLoop::after(
            retryDelay_.next(), [this] { tryAgain(); });
}

void DownloadQueue::tryAgain() {
    for (const Priority priority : HighestFirst)
        if (!manager(priority).isPausedByUserInThisQueue() && takeTurn(priority) &&
            manager(priority).resumeWhatWaits())
            return;
}

// What may not run now waits; of the rest, the highest priority with something to do goes on.
bool DownloadQueue::followNetwork() {
    const QScopedValueRollback rearranging(isRearranging_, true);
    retry_.cancel();
    std::optional<Priority> running;
    for (const Priority priority : HighestFirst) {
        DownloadManager &list = manager(priority);
        if (running || isSwitchedOff(priority)) {
            list.pause();
        } else if (!mayRun(priority)) {
            list.pauseAllRequestForNetChanged();
        } else {
            // Only the queue itself pauses the tasks that the user doesn't see.
            const bool hasResumed = list.resumeAllRequestForNetChanged();
            if ((priority != User && list.resume()) || hasResumed)
                running = priority;
        }
    }
    currentActiveQueue_ = running.value_or(Automatic);
    return running.has_value();
}

void DownloadQueue::setProgressDelegate(const DownloadDelegate &delegate, Priority priority) {
    manager(priority).setProgressDelegate(delegate);
}

void DownloadQueue::resetProgressDelegate(const DownloadManagerDelegate *delegate, Priority priority) {
    manager(priority).resetProgressDelegate(delegate);
}

void DownloadQueue::setDownloadDirectory(const QString &folder, Priority priority) {
    manager(priority).setDownloadDirectory(folder);
}

void DownloadQueue::archiveToFile() {
    serialization();
    for (const Priority priority : std::as_const(activeDownloadQueue_))
        manager(priority).archiveToFile();
}

void DownloadQueue::asynToArchiveToFile() {
    serialization();
    for (const Priority priority : std::as_const(activeDownloadQueue_))
        manager(priority).asynToArchiveToFile();
}

void DownloadQueue::serialization() const {
    if (activeDownloadQueue_.isEmpty())
        return;
    QVariantList used;
    for (const Priority priority : activeDownloadQueue_)
        used.append(static_cast<int>(priority));
    RaSerialization::addObject(used, UsedPrioritiesKey);
    RaSerialization::addObject(static_cast<int>(currentActiveQueue_), ActivePriorityKey);
}
