#include "downloads/DownloadManager.h"

#include "foundation/files/Directories.h"
#include "foundation/storage/RaSerialization.h"
#include "foundation/text/Text.h"
#include "library/synchronization/SongFiles.h"
#include "platform/core/Home.h"
#include "platform/net/DownloadedFiles.h"

#include <algorithm>

using enum DownloadState;

namespace {

constexpr QStringView TemporaryEnding = u"tmp";
constexpr auto QuietBeforeArchiving = std::chrono::seconds(10);

// For the network or an answer: it goes on by itself.
bool isWaiting(const RequestInfo &task) {
    return task.state == PausedForNetwork || task.hasNoAnswer();
}

} // namespace

DownloadManager::DownloadManager(int priority, const QString &folder) : priority_(priority), folder_(folder) {
    if (priority == NoPriority)
        return;
    for (const QVariant &stored : RaSerialization::objectForKey(requestKeyWithDownloadPriority()).toList()) {
        const auto task = stored.value<RequestInfoPtr>();
        if (!task || requestInfoWithID(task->requestInfoID()))
            continue;
        task->priority = priority;
        if (task->isUnderWay())
            task->state = Waiting;
        tasks_.append(task);
        tasksByIdentity_.insert(task->requestInfoID(), task);
    }
}

void DownloadManager::resetProgressDelegate(const DownloadManagerDelegate *delegate) {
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

bool DownloadManager::isPausedByUserInThisQueue() const {
    return std::ranges::none_of(
        tasks_, [](const RequestInfoPtr &task) { return isWaiting(*task); });
}

bool DownloadManager::isLeftBehind(const RequestInfo &task) const {
    return leftBehind_.contains(task.requestInfoID());
}

bool DownloadManager::addRequest(const RequestInfoPtr &task, bool startToDownloadRightNow) {
    if (requestInfoWithID(task->requestInfoID()))
        return false;
    if (needsFreeName(*task))
        takeFreeName(*task);
    task->priority = priority_;
    patience_ = LeastPatience;
    tasks_.append(task);
    tasksByIdentity_.insert(task->requestInfoID(), task);
    if (startToDownloadRightNow)
        newRequest(task);
    archiveSoon();
    return true;
}

// A song's id keeps its file apart from all others.
bool DownloadManager::needsFreeName(const RequestInfo &task) const {
    return priority_ != NoPriority && task.songId() <= 0;
}

// Among those that are under way. What has the name on the disk is known once the file is to get there.
void DownloadManager::takeFreeName(RequestInfo &task) const {
    const QString wanted = task.fileName();
    for (int number = 2; isFileNameInDownloadRequest(task.fileName()); ++number)
        task.setFileName(wanted, number);
}

void DownloadManager::pauseRequest(const RequestInfo &task) {
    const auto self = shared_from_this();
    const auto stored = requestInfoWithID(task.requestInfoID());
    if (!stored || stored->state == Paused)
        return;
    cancelRequest(*stored);
    setDownloadState(stored, Paused);
    tellWhenIdle();
}

void DownloadManager::letWaitForNetwork(const RequestInfo &task) {
    const auto stored = requestInfoWithID(task.requestInfoID());
    if (!stored || stored->state == PausedForNetwork)
        return;
    cancelRequest(*stored);
    setDownloadState(stored, PausedForNetwork);
}

bool DownloadManager::resumeRequest(const RequestInfo &task, bool isNext) {
    const auto stored = requestInfoWithID(task.requestInfoID());
    if (!stored)
        return false;
    const auto request = requests_.value(stored->requestInfoID());
    if (request && request->url == QUrl(stored->urlString))
        return stored->state == Waiting;
    cancelRequest(*stored); // the song has moved
    newRequest(stored, isNext);
    setDownloadState(stored, Waiting);
    return true;
}

void DownloadManager::stopRequest(const QString &identity) {
    const auto self = shared_from_this();
    const auto stored = requestInfoWithID(identity);
    if (!stored)
        return;
    const bool wasUnderWay = cancelRequest(*stored);
    DownloadedFiles::remove(tempDownloadingFold(stored->fileName()));
    removeFromList(stored, Removed);
    if (wasUnderWay || tasks_.isEmpty())
        tellWhenIdle();
}

void DownloadManager::requestOpration(const RequestInfoPtr &task) {
    const auto self = shared_from_this();
    if (!requestInfoWithID(task->requestInfoID()))
        setDownloadState(task, Failed);
    else if (requests_.contains(task->requestInfoID()))
        pauseRequest(*task);
    else if (resumeRequest(*task))
        start();
}

bool DownloadManager::start() {
    if (requests_.isEmpty()) {
        tellWhenIdle();
        return false;
    }
    downloadQueue_.setSuspended(false);
    return true;
}

void DownloadManager::pause() {
    pauseWhere([](const RequestInfo &task) { return task.isUnderWay(); }, Paused);
}

void DownloadManager::pauseAllRequestForNetChanged() {
    pauseWhere([](const RequestInfo &task) { return task.isUnderWay() || task.hasNoAnswer(); },
               PausedForNetwork);
}

void DownloadManager::pauseWhere(const std::function<bool(const RequestInfo &)> &isMeant,
                                 DownloadState reason) {
    const auto self = shared_from_this();
    const bool wasUnderWay = !requests_.isEmpty();
    downloadQueue_.setSuspended(true);
    for (const auto all = tasks_; const auto &task : all) {
        if (isMeant(*task)) {
            cancelRequest(*task);
            setDownloadState(task, reason);
        }
    }
    if (wasUnderWay)
        start(); // the others
}

bool DownloadManager::resume() {
    const auto self = shared_from_this();
    resumeWhere([](const RequestInfo &) { return true; });
    return start();
}

// Connections of the old network may hang for long: what runs begins anew too.
bool DownloadManager::resumeAllRequestForNetChanged() {
    const auto self = shared_from_this();
    downloadQueue_.setSuspended(true);
    patience_ = LeastPatience;
    for (const auto &task : std::as_const(tasks_))
        if (cancelRequest(*task))
            task->state = Waiting;
    resumeWhere([](const RequestInfo &task) { return task.isUnderWay() || isWaiting(task); });
    return start();
}

bool DownloadManager::resumeWhatWaits() {
    const auto self = shared_from_this();
    resumeWhere(isWaiting);
    return start();
}

bool DownloadManager::addRequestFirstBecomeActive() {
    for (const auto all = tasks_; const auto &task : all)
        if (task->state == Finished) // the program was killed before a delegate had stored that
            removeFromList(task, Finished);
    resumeWhere(
        [](const RequestInfo &task) { return task.state != Paused && task.state != PausedForNetwork; });
    return !tasks_.isEmpty();
}

// Those that got no answer go last: dead addresses must not hold up the others.
void DownloadManager::resumeWhere(const std::function<bool(const RequestInfo &)> &isWanted) {
    auto all = tasks_;
    std::stable_partition(all.begin(), all.end(), [](const RequestInfoPtr &task) {
        return task->errorCodeForFail() != DownloadFailure::NoAnswer;
    });
    for (const auto &task : std::as_const(all))
        if (isWanted(*task))
            resumeRequest(*task);
}

// From the last, or the end of each would begin the next.
void DownloadManager::stop() {
    const auto self = shared_from_this();
    const auto all = tasks_;
    for (auto task = all.rbegin(); task != all.rend(); ++task)
        stopRequest((*task)->requestInfoID());
}

bool DownloadManager::cancelRequest(const RequestInfo &task) {
    const auto request = requests_.take(task.requestInfoID());
    if (request)
        request->cancel();
    return request != nullptr;
}

void DownloadManager::removeFromList(const RequestInfoPtr &task, DownloadState state) {
    task->state = state;
    tasksByIdentity_.remove(task->requestInfoID());
    unanswered_.remove(task->requestInfoID());
    leftBehind_.remove(task->requestInfoID());
    brokenOffAt_.remove(task->requestInfoID());
    paces_.remove(task->requestInfoID());
    tasks_.removeOne(task);
    archiveSoon();
    updateDownloadProgress(state == Finished ? archivedWhileHeld(*task) : task->copy());
}

void DownloadManager::setDownloadState(const RequestInfoPtr &task, DownloadState state) {
    task->state = state;
    if (state == Started || state == Receiving)
        archiveLater();
    else
        archiveSoon();
    updateDownloadProgress(task);
}

RequestInfoPtr DownloadManager::archivedWhileHeld(const RequestInfo &task) {
    const auto archived = task.copy();
    unstored_.append(archived);
    const Deferred<> letGo(weak(this), [this, archived] {
        unstored_.removeOne(archived);
        archiveSoon();
    });
    const auto copy = task.copy();
    return {copy.get(), [copy, letGo](RequestInfo *) { RunLoop::onMain(letGo); }};
}

void DownloadManager::updateDownloadProgress(RequestInfoPtr task) {
    const auto self = shared_from_this();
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

void DownloadManager::tellWhenIdle() {
    if (!std::ranges::all_of(requests_, &HttpRequest::letsOthersBegin) || !requestQueueDidFinished)
        return;
    downloadQueue_.setSuspended(requests_.isEmpty());
    requestQueueDidFinished();
}

// The folder may be the user's own: only what is named like our partial songs, or those that gave way to
// them, is ours to clear away. Nobody waits for its disk.
void DownloadManager::removeInvalidDownloadingTask() {
    const auto songOf = [](const QString &name) {
        const bool isOurs = name.endsWith(TemporaryEnding) || name.endsWith(DownloadedFiles::OlderEnding);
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

DispatchQueue::Work DownloadManager::archiving() {
    archiveTimer_.cancel();
    isArchiveDue_ = false;
    if (priority_ == NoPriority)
        return [] {};
    QVariantList copies;
    for (const auto &task : unstored_ + tasks_)
        copies.append(QVariant::fromValue(task->copy()));
    return [copies, key = requestKeyWithDownloadPriority()] { RaSerialization::addObject(copies, key); };
}

void DownloadManager::archiveToFile() {
    archiveQueue_.sync(archiving());
    RaSerialization::synchronize();
}

void DownloadManager::asynToArchiveToFile() {
    archiveQueue_.async(archiving());
}

// A batch of changes is stored once.
void DownloadManager::archiveSoon() {
    if (!std::exchange(isArchiveDue_, true))
        RunLoop::onMain({weak(this), [this] { asynToArchiveToFile(); }});
}

void DownloadManager::archiveLater() {
    archiveTimer_ = RunLoop::after(
        QuietBeforeArchiving, [this] { asynToArchiveToFile(); });
}

QString DownloadManager::currentDownloadingDirectory() const {
    return folder_.isEmpty() ? Home::library() : folder_;
}

QString DownloadManager::destDownloadingFold(const QString &fileName) const {
    return currentDownloadingDirectory() + u'/' + fileName;
}

QString DownloadManager::tempDownloadingFold(const QString &fileName) const {
    return destDownloadingFold(fileName).append(TemporaryEnding);
}
