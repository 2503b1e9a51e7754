/*
 * Keeps a list of downloads, chooses which begins next and stores the list. State changes here go
 * through setDownloadState and removeFromList, which tell the delegates and schedule what follows:
 * settleSoon later archives the list and calls beginNext, which fills the free turns. A running
 * request has its entry in transfers_, and cancelling takes it out. Delegates may change the list
 * or release the manager while they are told, hence the copied lists and the `self` pointers. The
 * constructor only restores tasks; none begins before start().
 */
#include "downloads/DownloadManager.h"

#include "foundation/files/Directories.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/text/Text.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/Home.h"
#include "platform/net/DownloadedFiles.h"
#include "platform/net/Reachability.h"

#include <algorithm>

using enum DownloadState;

namespace {

// Added without a dot: `song.mp3` grows as `song.mp3tmp`.
constexpr QStringView TemporaryEnding = u"tmp";
constexpr auto BetweenArchives = std::chrono::seconds(10);

// Before what didn't come is asked for again: as long as nothing has come already, within these.
constexpr Milliseconds ShortestPause = std::chrono::seconds(5);
constexpr Milliseconds LongestPause = std::chrono::minutes(1);
constexpr int EnoughToTell = 3; // without an answer: then it is the line, and all wait for it

constexpr Milliseconds Moment = std::chrono::seconds(20); // that is left to a song that is heard

} // namespace

DownloadManager::DownloadManager(int priority, const QString &folder) : priority_(priority), folder_(folder) {
    downloadQueue_.setSuspended(false);
    if (priority == NoPriority)
        return;
    for (const QVariant &stored : RaSerialization::objectForKey(requestKeyWithDownloadPriority()).toList()) {
        const auto task = stored.value<RequestInfoPtr>();
        // An entry that can't be read back gives null. Of two with the same identity the first
        // stays, so that the list and tasksByIdentity_ agree.
        if (!task || requestInfoWithID(task->requestInfoID()))
            continue;
        task->priority = priority;
        tasks_.append(task);
        tasksByIdentity_.insert(task->requestInfoID(), task);
    }
}

void DownloadManager::resetProgressDelegate(const DownloadManagerDelegate *delegate) {
    // A delegate that calls this from its destructor has expired already, so lock() gives null;
    // the first condition removes it.
    delegates_.removeIf(
        [&](const DownloadDelegate &held) { return held.expired() || held.lock().get() == delegate; });
}

RequestInfoPtr DownloadManager::requestInfoWithID(const QString &identity) const {
    return tasksByIdentity_.value(identity);
}

bool DownloadManager::isFileNameInDownloadRequest(const QString &name) const {
    return std::ranges::any_of(
        tasks_, [&](const RequestInfoPtr &task) { return task->fileName() == name; });
}

bool DownloadManager::isBusy() const {
    return std::ranges::any_of(transfers_, [this](const auto &entry) {
        // Relies on the task of each transfer being listed: remove() therefore cancels the
        // transfer before the identity leaves the hash.
        return entry.second.patience.isActive() && requestInfoWithID(entry.first)->tries == 0;
    });
}

// A transfer whose patience has run out keeps running but no longer counts, which makes room for
// another beside it.
int DownloadManager::countComing() const {
    return static_cast<int>(std::ranges::count_if(
        transfers_, [](const auto &entry) { return entry.second.patience.isActive(); }));
}

bool DownloadManager::addRequest(const RequestInfoPtr &task) {
    if (requestInfoWithID(task->requestInfoID()))
        return false;
    // Has to come before the task is appended, or it would find its own name taken.
    if (needsFreeName(*task))
        takeFreeName(*task);
    task->priority = priority_;
    tasks_.append(task);
    tasksByIdentity_.insert(task->requestInfoID(), task);
    settleSoon();
    return true;
}

// A song's id keeps its file apart from all others.
bool DownloadManager::needsFreeName(const RequestInfo &task) const {
    return priority_ != NoPriority && task.songId() <= 0;
}

// Among those that are under way. What has the name on the disk is known once the file is to get there.
void DownloadManager::takeFreeName(RequestInfo &task) const {
    const QString wanted = task.fileName();
    // Each try numbers the wanted name itself, so numbers don't pile up: if that name and its
    // number 2 are taken, number 3 is next.
    for (int number = 2; isFileNameInDownloadRequest(task.fileName()); ++number)
        task.setFileName(wanted, number);
}

void DownloadManager::pauseRequest(const RequestInfo &task) {
    if (const auto stored = requestInfoWithID(task.requestInfoID())) {
        cancelRequest(*stored);
        setDownloadState(stored, Paused);
    }
}

bool DownloadManager::resumeRequest(const RequestInfo &task) {
    const auto stored = requestInfoWithID(task.requestInfoID());
    if (!stored || transfers_.contains(stored->requestInfoID()))
        return false;
    beginAnew(stored);
    return true;
}

void DownloadManager::moveRequest(const RequestInfoPtr &task, const RequestInfo &fresh) {
    cancelRequest(*task);
    task->urlString = fresh.urlString;
    task->listedLength = fresh.listedLength;
    task->incoming = fresh.incoming;
    // Only the first move since beginAnew() ends the rest. A task that moves again stays in
    // resting_ until the pause is over, and its tries are kept.
    if (!std::exchange(task->hasFreshAddress, true)) // else it moves each time
        resting_.remove(task);
    wait(task);
}

void DownloadManager::waitForLine(const RequestInfoPtr &task) {
    // Counts as a sign of life: a pause that rest() sets now gets the shortest length, 5 seconds.
    // One that runs already isn't changed.
    lastCame_ = RunLoop::now();
    auto silent = tasks_;
    // With three or more tasks resting, the whole list rests; with fewer, just those that are
    // missing.
    if (resting_.size() < EnoughToTell)
        silent.removeIf([](const RequestInfoPtr &other) { return !other->isMissing(); });
    rest(silent);
    if (task->state == Failed)
        wait(task);
}

void DownloadManager::stopRequest(const QString &identity) {
    if (const auto stored = requestInfoWithID(identity))
        remove(stored);
}

void DownloadManager::requestOpration(const RequestInfoPtr &task) {
    const auto stored = requestInfoWithID(task->requestInfoID());
    if (!stored)
        setDownloadState(task, Failed);
    else if (stored->isUnderWay())
        pauseRequest(*task);
    else
        resumeRequest(*task);
}

bool DownloadManager::start() {
    const auto self = shared_from_this();
    // Has to be set before the loop, as wait() reads it and would leave the tasks in
    // PausedForNetwork.
    runs_ = true;
    for (const auto all = tasks_; const auto &task : all)
        if (task->state == PausedForNetwork)
            wait(task);
    beginNext();
    return isBusy();
}

void DownloadManager::suspend() {
    const auto self = shared_from_this();
    // With this off, wait() puts the tasks into PausedForNetwork, the state that start() looks
    // for. Tasks that neither ran nor waited keep theirs, so a paused one stays paused.
    runs_ = false;
    for (const auto all = tasks_; const auto &task : all) {
        task->incoming = nullptr; // it is asked for later
        if (cancelRequest(*task) || task->state == Waiting)
            wait(task);
    }
}

void DownloadManager::giveWay() {
    const auto self = shared_from_this();
    // The cancelled tasks become Waiting again, and only resting_ keeps them from beginning at
    // once. If a pause runs already, its end frees them, even before the 20 seconds are over.
    rest(tasks_, Moment);
    for (const auto all = tasks_; const auto &task : all) {
        const auto transfer = transfers_.find(task->requestInfoID());
        if (transfer != transfers_.end() && !transfer->second.isTakenOver) {
            cancelRequest(*task);
            wait(task);
        }
    }
}

void DownloadManager::pause() {
    const auto self = shared_from_this();
    for (const auto all = tasks_; const auto &task : all) {
        cancelRequest(*task);
        setDownloadState(task, Paused);
    }
}

bool DownloadManager::resume() {
    const auto self = shared_from_this();
    // Takes in failed tasks as well as paused ones. Those with a transfer are left alone, so that
    // it isn't begun twice.
    for (const auto all = tasks_; const auto &task : all)
        if (!transfers_.contains(task->requestInfoID()))
            beginAnew(task);
    return start();
}

// Connections of the old network may hang for long.
void DownloadManager::resumeAllRequestForNetChanged() {
    const auto self = shared_from_this();
    for (const auto all = tasks_; const auto &task : all) {
        if (task->state == Paused)
            continue;
        // Cancelled first, since begun anew the task may get a second request while the old one
        // still writes to the file.
        cancelRequest(*task);
        beginAnew(task);
    }
}

void DownloadManager::addRequestFirstBecomeActive() {
    for (const auto all = tasks_; const auto &task : all)
        if (task->state == Finished) // the program was killed before a delegate had stored that
            removeFromList(task, Finished);
    resumeAllRequestForNetChanged();
}

void DownloadManager::beginAnew(const RequestInfoPtr &task) {
    task->tries = 0;
    task->hasFreshAddress = false;
    resting_.remove(task);
    wait(task);
}

// For its turn or, as the user is told, the network.
void DownloadManager::wait(const RequestInfoPtr &task) {
    // A list without priority doesn't ask for the network, so while it runs its tasks are Waiting
    // even offline.
    const bool hasNetwork = priority_ == NoPriority || Reachability::reaches(QUrl(task->urlString));
    setDownloadState(task, runs_ && hasNetwork ? Waiting : PausedForNetwork);
}

void DownloadManager::beginNext() {
    const auto self = shared_from_this();
    // begin() has to clear `incoming`, or nextTask() would return the same task without end.
    while (const auto next = runs_ ? nextTask() : nullptr)
        begin(next);
    // Stored before the call, so busyChanged comes once for each change, even if it leads back
    // here.
    if (const bool now = isBusy(); now != std::exchange(wasBusy_, now) && busyChanged)
        busyChanged();
}

// What somebody receives already can't wait for its turn.
RequestInfoPtr DownloadManager::nextTask() const {
    const auto coming = std::ranges::find_if(
        tasks_, [](const RequestInfoPtr &task) { return task->incoming != nullptr; });
    if (coming != tasks_.end())
        return *coming;
    if (countComing() >= mostAtOnce_)
        return nullptr;
    QStringList silent;
    for (const auto &[identity, transfer] : transfers_)
        if (!transfer.patience.isActive())
            silent.append(transfer.writer->url.authority());
    // The smallest rank wins, and the earlier task on a tie. Say A has 1 try, B has none but a
    // silent server, and C has none and another server: (false, 1, false), (false, 0, true) and
    // (false, 0, false), so C begins.
    const auto rank = [&](const RequestInfoPtr &task) {
        return std::tuple(task->state != Waiting || resting_.contains(task), task->tries,
                          !silent.isEmpty() && silent.contains(task->server()));
    };
    const auto next = std::ranges::min_element(tasks_, {}, rank);
    // If even the best is barred by its first element, all are, and nothing begins.
    return next == tasks_.end() || std::get<0>(rank(*next)) ? nullptr : *next;
}

// The pause grows with the silence: after 2 seconds without anything it lasts 5, after 40 it lasts
// 40, after 10 minutes it lasts one minute. Tasks that come while it runs join it and are freed
// together with the others.
void DownloadManager::rest(const QList<RequestInfoPtr> &tasks, Milliseconds least) {
    resting_.unite({tasks.begin(), tasks.end()});
    if (!pause_.isActive())
        pause_ = RunLoop::after(
            std::clamp(std::max(RunLoop::now() - lastCame_, least), ShortestPause, LongestPause), [this] {
                resting_.clear();
                beginNext();
            });
}

void DownloadManager::stop() {
    const auto self = shared_from_this();
    for (const auto all = tasks_; const auto &task : all)
        remove(task);
}

void DownloadManager::remove(const RequestInfoPtr &task) {
    // The request goes first, as it writes the partial file that is removed next.
    cancelRequest(*task);
    DownloadedFiles::remove(tempDownloadingFold(task->fileName()));
    removeFromList(task, Removed);
}

bool DownloadManager::cancelRequest(const RequestInfo &task) {
    // Taken out before cancel(), so that during the call the task no longer counts as running. The
    // patience timer goes with the entry.
    const auto transfer = transfers_.extract(task.requestInfoID());
    if (transfer)
        transfer.mapped().writer->cancel();
    return !transfer.empty();
}

void DownloadManager::removeFromList(const RequestInfoPtr &task, DownloadState state) {
    task->state = state;
    tasksByIdentity_.remove(task->requestInfoID());
    tasks_.removeOne(task);
    settleSoon();
    // Comes last: the task is out of the list by now, and a delegate may release the manager.
    updateDownloadProgress(state == Finished ? archivedWhileHeld(*task) : task->copy());
}

void DownloadManager::setDownloadState(const RequestInfoPtr &task, DownloadState state) {
    task->state = state;
    if (state == Started || state == Receiving)
        archiveLater();
    else
        settleSoon();
    updateDownloadProgress(task);
}

// Keeps a finished task in the archive until the last delegate lets go of it. `archived` stays in
// unstored_, apart from the copy handed out, so changes to that copy don't reach the archive. The
// returned pointer's deleter holds the copy alive and, from whatever thread it runs on, has the
// main thread drop the entry and store the list again.
RequestInfoPtr DownloadManager::archivedWhileHeld(const RequestInfo &task) {
    const auto archived = task.copy();
    unstored_.append(archived);
    const Deferred<> letGo(weak(this), [this, archived] {
        unstored_.removeOne(archived);
        settleSoon();
    });
    const auto copy = task.copy();
    return {copy.get(), [copy, letGo](RequestInfo *) { RunLoop::onMain(letGo); }};
}

void DownloadManager::updateDownloadProgress(RequestInfoPtr task) {
    const auto self = shared_from_this();
    // Read once, so that all delegates hear of the same change even if one of them alters the
    // task.
    const DownloadState state = task->state;
    for (const auto all = delegates_; const auto &held : all) {
        const auto delegate = held.lock();
        if (!delegate)
            continue;
        delegate->updateProgress(task);
        if (state == Finished)
            delegate->downloadFinished(task, destDownloadingFold(task->fileName()));
        else if (state == Failed)
            delegate->downloadFailed(task, destDownloadingFold(task->fileName()));
    }
}

// The folder may be the user's own: only what is named like our partial songs, or those that gave way to
// them, is ours to clear away. Nobody waits for its disk.
void DownloadManager::removeInvalidDownloadingTask() {
    const auto songOf = [](const QString &name) {
        const bool isOurs = name.endsWith(TemporaryEnding) || name.endsWith(DownloadedFiles::OlderEnding);
        // Cuts both endings by the length of the first, so OlderEnding has to be as long:
        // `12.mp3tmp` gives `12.mp3`.
        return isOurs ? name.chopped(TemporaryEnding.size()) : QString();
    };
    const auto find = [folder = currentDownloadingDirectory(), songOf] {
        QStringList names = directoryEntries(folder, EntryKind::Files);
        names.removeIf([&](const QString &name) {
            const QString song = songOf(name);
            return onlineSongIdBeginOfFileName(song) <= 0 || song.startsWith(u'0') ||
                   !isSupportedMusicFile(song);
        });
        return names;
    };
    // Asks for the listed names only after the search, so the partial file of a task added
    // meanwhile stays. The search itself holds the folder by value and doesn't touch the manager.
    const auto remove = [this, songOf](const QStringList &names) {
        for (const QString &name : names) {
            if (name.endsWith(DownloadedFiles::OlderEnding))
                DownloadedFiles::endMoveOfKilledProgram(destDownloadingFold(songOf(name)));
            else if (!isFileNameInDownloadRequest(songOf(name)))
                DownloadedFiles::remove(destDownloadingFold(name));
        }
    };
    DispatchQueue::global().async(find, {weak(this), remove});
}

QString DownloadManager::requestKeyWithDownloadPriority() const {
    return QStringLiteral("RequestInfo_%1").arg(priority_);
}

// Copies the tasks now, on the caller's thread, so the returned work can run on the archive queue
// while the tasks go on changing. A store that archiveLater() had planned is covered by this one
// and cancelled.
DispatchQueue::Work DownloadManager::archiving() {
    archiveTimer_.cancel();
    if (priority_ == NoPriority)
        return [] {};
    QVariantList copies;
    for (const auto &task : unstored_ + tasks_)
        copies.append(QVariant::fromValue(task->copy()));
    return [copies, key = requestKeyWithDownloadPriority()] { RaSerialization::addObject(copies, key); };
}

void DownloadManager::archiveToFile() {
    // Waits behind the writes queued earlier, so none of them can replace this newer list
    // afterwards.
    archiveQueue_.sync(archiving());
    RaSerialization::synchronize();
}

// One at a time: those of a long list would fill the memory while it changes quickly.
void DownloadManager::asynToArchiveToFile() {
    // While a write runs, further calls only mark it as old: three of them lead to one more write
    // at its end, with the list as it is then.
    isArchiveOld_ = std::exchange(isArchiving_, true);
    if (isArchiveOld_)
        return;
    const Deferred<> archived(weak(this), [this] {
        isArchiving_ = false;
        if (isArchiveOld_)
            asynToArchiveToFile();
    });
    archiveQueue_.async([archive = archiving(), archived] {
        archive();
        RunLoop::onMain(archived);
    });
}

// Once for a batch of changes: it is stored, and what has its turn now begins.
void DownloadManager::settleSoon() {
    if (!std::exchange(isSettlingDue_, true))
        RunLoop::onMain({weak(this), [this] {
                             // Cleared before the work, so a change that beginNext() causes gets a
                             // settling of its own.
                             isSettlingDue_ = false;
                             asynToArchiveToFile();
                             beginNext();
                         }});
}

void DownloadManager::archiveLater() {
    // A running timer isn't set back: with steady progress the list is still stored about every
    // ten seconds.
    if (!archiveTimer_.isActive())
        archiveTimer_ = RunLoop::after(
            BetweenArchives, [this] { asynToArchiveToFile(); });
}

// Worked out anew at each call, so setDownloadDirectory() also changes the paths of tasks that are
// listed already.
QString DownloadManager::currentDownloadingDirectory() const {
    return folder_.isEmpty() ? Home::library() : folder_;
}

QString DownloadManager::destDownloadingFold(const QString &fileName) const {
    return currentDownloadingDirectory() + u'/' + fileName;
}

QString DownloadManager::tempDownloadingFold(const QString &fileName) const {
    return destDownloadingFold(fileName).append(TemporaryEnding);
}
