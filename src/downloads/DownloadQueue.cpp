/*
 * Spreads the downloads over four managers, one for each priority, and lets one of them run at a
 * time. Tasks enter through insertRequest, which settles who holds a song that is asked for twice.
 * Changes of the network, the settings or a manager's business lead to arrange, which picks the
 * manager that runs and records it in currentActiveQueue_. That one also serves calls that name no
 * priority. The priorities ever used are stored, and archiving goes through these alone.
 */
#include "downloads/DownloadQueue.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/storage/StorageRoots.h"
#include "library/synchronization/SongFiles.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"
#include "playback/player/PlayerNotices.h"

using enum DownloadPriority;

namespace {

// arrange and requestInfoWithID take the first match, so this order is what gives a higher
// priority its precedence.
constexpr DownloadPriority HighestFirst[] = {User, High, Low, Automatic};
constexpr char UsedPrioritiesKey[] = "ActiveDownloadQueue";
constexpr char ActivePriorityKey[] = "CurrentActiveQueue";

// On any network.
bool isSwitchedOff(DownloadPriority priority) {
    // This is kept apart from canDownloadSong, which also says no for the network's sake: arrange
    // pauses a list for the one and only suspends it for the other.
    return priority == User && RaSetting::currentSettings().downLoadSong() == DownloadMode::Off;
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
        // arrange goes through all four managers, so it must not run before this loop has made the
        // last one.
        made->busyChanged = {lifetime_, [this] { arrange(); }};
        managers_.at(static_cast<std::size_t>(priority)) = made;
    }

    GeneralParameter::sharedParameter(); // these two tell of the network
    RaNetworkSwitcher::shared();
    for (const auto &notice : {Notices::NetworkUseChanged, Notices::SettingChangeToDownloadSongAlways,
                               Notices::SettingChangeToStopDownloadSong})
        observations_.push_back(notice.observe([this] { followNetwork(); }));
    // What runs begins anew there.
    observations_.push_back(Notices::MusicFolderChanged.observe([this] { followNetwork(); }));
    observations_.push_back(Notices::AuditionIsBuffering.observe([this] {
        for (const auto &list : managers_)
            list->giveWay();
    }));
    observations_.push_back(Notices::DidEnterBackground.observe([this] { asynToArchiveToFile(); }));
    observations_.push_back(Notices::WillTerminate.observe([this] { archiveToFile(); }));
}

DownloadManager &DownloadQueue::manager(Which priority) const {
    // When nothing runs, the active priority is Automatic, so a call without a priority then
    // reaches the offline copies.
    return *managers_.at(static_cast<std::size_t>(priority.value_or(currentActiveQueue_)));
}

bool DownloadQueue::resumeWhenAppBecameActive() {
    for (const Priority priority : HighestFirst) {
        manager(priority).addRequestFirstBecomeActive();
        if (priority != User) // nobody pauses for good what isn't shown
            manager(priority).resume();
    }
    if (activeDownloadQueue_.contains(User))
        manager(User).removeInvalidDownloadingTask();
    // Only now do all the lists have their tasks, so the choice falls on the highest of them and
    // not on the first that was filled.
    arrange();
    // An empty priority means the one that arrange has just chosen.
    return manager({}).isBusy();
}

bool DownloadQueue::addRequest(const RequestInfoPtr &task, Priority priority) {
    return addArrayRequest({task}, priority) > 0;
}

int DownloadQueue::addArrayRequest(const Tasks &tasks, Priority priority) {
    // The counting does the inserting, so each task must be visited, even after a refusal.
    const auto accepted = static_cast<int>(std::ranges::count_if(
        tasks, [&](const RequestInfoPtr &task) { return insertRequest(task, priority); }));
    // Two accepted out of three post the number 2. If none of several is accepted the other notice
    // goes out, and an empty list posts nothing.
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
    // An empty optional is less than any priority, so a song that nobody holds passes. One held by
    // High is refused to Low.
    if (holder > priority)
        return false;
    // A task that didn't come takes over the new address or quality before it is resumed, so it
    // doesn't start with the old one.
    if (holder == priority && held->isMissing()) {
        moveTo(held, task);
        manager(priority).resumeRequest(*task);
        return true;
    }
    // The lower list lets go first, or two managers would be fetching the same song.
    if (holder && holder < priority)
        manager(holder).stopRequest(identity);
    // A priority's first use is stored at once. Without its entry here, archiving would pass over
    // its tasks.
    if (!activeDownloadQueue_.contains(priority)) {
        activeDownloadQueue_.append(priority);
        serialization();
    }
    // Only for the user does it matter whether the list really took the task on; for the others it
    // counts as accepted either way.
    return manager(priority).addRequest(task) || priority != User;
}

void DownloadQueue::moveTo(const RequestInfoPtr &task, const RequestInfoPtr &fresh) {
    const auto kindOf = [](const RequestInfo &one) {
        return std::pair(one.requestInfoDescription.value(DownloadingMusicRequestInfo::QualityKey),
                         one.mimeType);
    };
    DownloadManager &list = manager(Priority{task->priority});
    // The same quality and type mean the same file, and the partial bytes can be continued.
    // Otherwise the old task goes first, since the fresh one may bear the same identity.
    if (kindOf(*task) == kindOf(*fresh)) {
        list.moveRequest(task, *fresh);
    } else {
        list.stopRequest(task->requestInfoID());
        list.addRequest(fresh);
    }
}

// What may not run waits. Of the rest, the highest priority with something to do goes on alone.
void DownloadQueue::arrange() {
    std::optional<Priority> running;
    // If User may not use the network and High has work, User is suspended, High starts, and Low
    // and Automatic are suspended. A list that may run but has nothing to start passes the turn on
    // to the next.
    for (const Priority priority : HighestFirst) {
        DownloadManager &list = manager(priority);
        if (isSwitchedOff(priority))
            list.pause();
        if (running || !canDownloadSong(priority))
            list.suspend();
        else if (list.start())
            running = priority;
    }
    currentActiveQueue_ = running.value_or(Automatic);
}

bool DownloadQueue::startQueue(Priority priority) {
    arrange();
    // While this holds, canDownloadSong refuses every priority, so arrange has just suspended them
    // all.
    if (RaNetworkSwitcher::shared().warnning())
        Notices::NotificationWillTriggerNoWIFIWarning.post();
    return manager(priority).isBusy();
}

bool DownloadQueue::resumeQueue(Priority priority) {
    // The tasks are released before the lists are arranged, or this one could be passed over as
    // having nothing to do.
    manager(priority).resume();
    return startQueue(priority);
}

void DownloadQueue::pauseQueue(Priority priority) {
    // The lists aren't arranged here; that follows when the manager reports through busyChanged.
    manager(priority).pause();
}

void DownloadQueue::stopQueue(Priority priority) {
    manager(priority).stop();
}

void DownloadQueue::pauseRequest(const RequestInfo &task, Which priority) {
    manager(priority).pauseRequest(task);
}

void DownloadQueue::pauseArrayRequest(const Tasks &tasks, Which priority) {
    for (const auto &task : tasks)
        pauseRequest(*task, priority);
}

void DownloadQueue::stopArrayRequest(const Tasks &tasks, Which priority) {
    for (const auto &task : tasks)
        stopRequest(*task, priority);
}

void DownloadQueue::stopArrayRequestWithSongID(const QStringList &identities, Which priority) {
    for (const QString &identity : identities)
        stopRequestWithSongID(identity, priority);
}

void DownloadQueue::stopRequest(const RequestInfo &task, Which priority) {
    manager(priority).stopRequest(task.requestInfoID());
}

void DownloadQueue::stopRequestWithSongID(const QString &identity, Which priority) {
    manager(priority).stopRequest(identity);
}

bool DownloadQueue::resumeRequest(const RequestInfo &task, Which priority) {
    // The choice is made once, because resuming or arranging can change the active priority in
    // between. If the task can't be resumed, nothing is arranged.
    const Priority chosen = priority.value_or(currentActiveQueue_);
    return manager(chosen).resumeRequest(task) && startQueue(chosen);
}

bool DownloadQueue::resumeArrayRequest(const Tasks &tasks, Which priority) {
    // Without a priority, the active one is looked up anew for each task. An empty list gives
    // true.
    return std::ranges::all_of(
        tasks, [&](const RequestInfoPtr &task) { return resumeRequest(*task, priority); });
}

bool DownloadQueue::requestOpration(const RequestInfoPtr &task, Which priority) {
    const Priority chosen = priority.value_or(currentActiveQueue_);
    manager(chosen).requestOpration(task);
    return startQueue(chosen);
}

DownloadQueue::Tasks DownloadQueue::getDownloadRequestInfo(Which priority) const {
    return manager(priority).requestInfoArray();
}

DownloadQueue::Tasks DownloadQueue::getAllDownloadRequestInfo() const {
    Tasks all;
    // The tasks come in the order in which the priorities were first used, not by rank, and unused
    // priorities are left out.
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

// Whether its server can be reached is seen when it is asked.
bool DownloadQueue::canDownloadSong(Priority priority) {
    const DownloadMode mode =
        priority == User ? RaSetting::currentSettings().downLoadSong() : DownloadMode::WiFi;
    const bool isFree = !GeneralParameter::sharedParameter().isCellular();
    // On allows any network, WiFi any that isn't cellular, and Off none. So a user's task set to
    // WiFi is refused on cellular, and so is every offline copy.
    return !RaNetworkSwitcher::shared().warnning() &&
           (mode == DownloadMode::On || (mode == DownloadMode::WiFi && isFree));
}

void DownloadQueue::waitForLine(const RequestInfoPtr &task) {
    // The task's own priority decides, whichever list is active.
    manager(Priority{task->priority}).waitForLine(task);
}

void DownloadQueue::followNetwork() {
    for (const Priority priority : HighestFirst)
        manager(priority).resumeAllRequestForNetChanged();
    // This waits until every list has heard of the change, so that it chooses among their new
    // states.
    arrange();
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
    // With no priority used yet, what is stored stays untouched.
    if (activeDownloadQueue_.isEmpty())
        return;
    QVariantList used;
    // The numbers are the enum's values, which the constructor turns back into priorities, so
    // changing them would misread stored lists.
    for (const Priority priority : activeDownloadQueue_)
        used.append(static_cast<int>(priority));
    RaSerialization::addObject(used, UsedPrioritiesKey);
    RaSerialization::addObject(static_cast<int>(currentActiveQueue_), ActivePriorityKey);
}
