#include "downloads/DownloadManager.h"
#include "platform/core/AtomicFile.h"
#include "platform/net/DownloadedFiles.h"

#include <QFileInfo>
#include <QUrl>

using enum DownloadState;

namespace {

constexpr int RetriesOnTimeOut = 2;
constexpr qint64 LeastFile = 10241;     // bytes; any song or picture has more
constexpr qsizetype TasksUntilAway = 3; // a few dead addresses are no dead service
constexpr qint64 WorthGoingOn = 64 << 10;
constexpr qint64 UsualFile = 16 << 20; // while nobody tells its size

constexpr auto LongSilence = std::chrono::seconds(3);
constexpr auto MostSilent = 5;                         // after a hole in the line all answer together
constexpr auto LongestWait = std::chrono::minutes(10); // for one file, while others could come

enum HttpStatus { Whole = 200, Part = 206, Expired = 403, NothingLeft = 416 };

DownloadFailure reasonOf(const HttpRequest::Answer &answer) {
    switch (answer.error) {
    case HttpError::AuthenticationNeeded:
        return DownloadFailure::AuthenticationNeeded;
    case HttpError::File:
        return DownloadFailure::NotWritten;
    case HttpError::Connection:
    case HttpError::TimedOut:
        return DownloadFailure::NoAnswer; // or one that has broken off
    case HttpError::NotDownloaded:        // the server may have the file all the same
        return answer.isRefusal() || answer.status == Expired ? DownloadFailure::Other
                                                              : DownloadFailure::NoAnswer;
    default:
        return DownloadFailure::Other;
    }
}

// In the middle of the file.
bool hasBrokenOff(const HttpRequest::Answer &answer) {
    return (answer.error == HttpError::Connection || answer.error == HttpError::TimedOut) &&
           (answer.status == Whole || answer.status == Part) && answer.bytesRead > 0;
}

// If-Range takes no weak ETag.
QByteArray validatorOf(const HttpRequest &request) {
    const QByteArray tag = request.header("ETag");
    return tag.isEmpty() || tag.startsWith("W/") ? request.header("Last-Modified") : tag;
}

// Of the whole file; 0 when the answer doesn't tell.
qint64 sizeOf(const HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.status == Whole)
        return answer.contentLength;
    const qint64 stated = request.header("Content-Range").split('/').last().toLongLong();
    if (stated > 0)
        return stated;
    return answer.contentLength > 0 ? answer.partialSize + answer.contentLength : 0;
}

// Not every server heeds If-Range.
bool continuesSameVersion(const RequestInfo &task, const HttpRequest &request) {
    const QByteArray validator = validatorOf(request);
    const qint64 size = sizeOf(request);
    const bool hasValidators = !validator.isEmpty() && !task.validator.isEmpty();
    const bool hasSizes = size > 0 && task.fileSize > 0;
    return (hasValidators || hasSizes) && (!hasValidators || validator == task.validator) &&
           (!hasSizes || size == task.fileSize);
}

void setProgress(RequestInfo &task, qint64 bytes) {
    constexpr double Megabyte = 1 << 20;
    task.downloadedFileSize = bytes;
    task.downProgress = QString::asprintf("%.2fM/%.2fM", static_cast<double>(bytes) / Megabyte,
                                          static_cast<double>(task.fileSize) / Megabyte);
}

bool isOnDisk(const QString &path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) && reachesTheDisk(file);
}

} // namespace

void DownloadManager::newRequest(const RequestInfoPtr &task, bool isNext) {
    // The request only fills the partial file: an older copy must not give way before the new one is checked.
    const auto request = HttpRequest::create(QUrl(task->urlString));
    request->destination = request->temporaryFile = tempDownloadingFold(task->fileName());
    request->retriesOnTimeOut = RetriesOnTimeOut;
    request->leastBytes = LeastFile;
    request->mostBytes = task->mostBytes();
    request->isErrorPage = [task](const QByteArray &beginning) { return task->isErrorPage(beginning); };
    if (!task->validator.isEmpty())
        request->headers["If-Range"] = task->validator;
    request->headers["Cache-Control"] = "no-cache"; // one on the way may have kept a broken-off answer

    const auto callback = [&](void (DownloadManager::*step)(const RequestInfoPtr &, HttpRequest &)) {
        return HttpRequest::Callback(weak(this), std::bind_front(step, this, task));
    };
    request->started = callback(&DownloadManager::requestStarted);
    request->headersReceived = callback(&DownloadManager::didReceiveResponseHeaders);
    request->bytesReceived = callback(&DownloadManager::didReceiveBytes);
    request->finished = callback(&DownloadManager::requestFinished);
    request->failed = callback(&DownloadManager::requestFailed);

    task->state = Waiting;
    requests_.insert(task->requestInfoID(), request);
    downloadQueue_.add(request, isNext);
}

void DownloadManager::requestStarted(const RequestInfoPtr &task, HttpRequest &) {
    if (task->state == Waiting)
        setDownloadState(task, Started);
    silence_ = RunLoop::after(LongSilence, [this] { letOthersBegin(); });
}

// A server may be slow to answer, or never do.
void DownloadManager::letOthersBegin() {
    const auto self = shared_from_this();
    for (const auto all = tasks_; const auto &task : all) {
        const auto request = requests_.value(task->requestInfoID());
        if (task->state != Started || request->letsOthersBegin)
            continue;
        request->letsOthersBegin =
            std::ranges::count_if(requests_, &HttpRequest::letsOthersBegin) < MostSilent;
        for (const auto delegates = delegates_; const auto &held : delegates)
            if (const auto delegate = held.lock())
                delegate->staysWithoutAnswer(task);
    }
    downloadQueue_.setSuspended(false);
    tellWhenIdle();
}

void DownloadManager::didReceiveResponseHeaders(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    request.letsOthersBegin = false;
    if (answer.status != Whole && answer.status != Part && answer.status != NothingLeft)
        return;
    if (answer.partialSize == 0) {
        task->validator = validatorOf(request);
        task->fileSize = sizeOf(request);
        archiveSoon();
    } else if (!continuesSameVersion(*task, request)) {
        downloadQueue_.setSuspended(true); // or another would begin
        cancelRequest(*task);
        discardPartialFile(*task);
        newRequest(task, true);
        downloadQueue_.setSuspended(false);
        return;
    }
    setProgress(*task, answer.partialSize);
    paces_[task->requestInfoID()] = {RunLoop::now(), answer.partialSize};
    setDownloadState(task, Receiving);
}

void DownloadManager::didReceiveBytes(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.status != Whole && answer.status != Part)
        return;
    setProgress(*task, answer.partialSize + answer.bytesRead);
    if (!holdsUpOthers(*task))
        return updateDownloadProgress(task);
    cancelRequest(*task);
    goOn(task);
}

// A slow one lets others go first. Where they are slow, too, it may be the line: each has twice the time of
// the one before, and so they come to their ends.
bool DownloadManager::holdsUpOthers(const RequestInfo &task) {
    Pace &pace = paces_[task.requestInfoID()];
    const Milliseconds now = RunLoop::now(), time = now - pace.judged;
    if (time < patience_)
        return false;
    const qint64 size = task.fileSize > 0 ? task.fileSize : std::max(UsualFile, 2 * task.downloadedFileSize);
    const qint64 bytes = std::max<qint64>(task.downloadedFileSize - pace.bytes, 1);
    const Milliseconds left = time * std::max<qint64>(size - task.downloadedFileSize, 0) / bytes;
    pace = {now, task.downloadedFileSize};
    if (left <= LongestWait || std::ranges::none_of(tasks_, [&](const RequestInfoPtr &other) {
            return other->state == Waiting && requests_.contains(other->requestInfoID());
        }))
        return false;
    patience_ *= 2;
    return true;
}

void DownloadManager::requestFinished(const RequestInfoPtr &task, HttpRequest &request) {
    const qint64 size = request.answer().fileSize;
    setProgress(*task, size);
    if (size < task->fileSize)
        return fail(task);
    if (task->fileSize > 0 && size > task->fileSize) {
        discardPartialFile(*task);
        return fail(task);
    }
    lookThrough(task, request);
}

// An answer can be whole without the file being so: a doubt costs one more try, which brings what is still
// missing, if anything. Until the file is in its place, the request counts as its writer.
void DownloadManager::lookThrough(const RequestInfoPtr &task, HttpRequest &request) {
    const QString place = needsFreeName(*task) ? QString() : destDownloadingFold(task->fileName());
    const auto look = [copy = task->copy(), file = request.temporaryFile, place] {
        return !isOnDisk(file)               ? std::optional(DownloadFailure::NotWritten)
               : !copy->isWhole(file, place) ? std::optional(DownloadFailure::Other)
                                             : std::nullopt;
    };
    const auto looked = [this, task, writer = request.shared_from_this()](auto failure) {
        if (requests_.value(task->requestInfoID()) != writer)
            return; // it was paused, begun anew or deleted meanwhile
        if (!failure)
            return putInPlace(task, *writer);
        if (failure == DownloadFailure::Other) {
            const qint64 size = task->downloadedFileSize;
            const qint64 before = std::exchange(task->doubtedFileSize, size);
            if (size > before)
                return goOn(task, before == 0); // who gives a bit more each time holds nobody up
            if (size < before)
                failure = DownloadFailure::NoAnswer; // it breaks off without a word
        }
        discardPartialFile(*task);
        fail(task, *failure);
    };
    DispatchQueue::global().async(look, {weak(this), looked});
}

void DownloadManager::putInPlace(const RequestInfoPtr &task, HttpRequest &request) {
    const QString name = task->fileName();
    const auto moved = [this, task, writer = request.shared_from_this()](const QString &place) {
        fileMoved(task, writer, place);
    };
    if (!needsFreeName(*task))
        return DownloadedFiles::move(request.temporaryFile, destDownloadingFold(name), {weak(this), moved});
    const auto otherPlace = [folder = currentDownloadingDirectory(), name, copy = task->copy()](int number) {
        copy->setFileName(name, number);
        return folder + u'/' + copy->fileName();
    };
    DownloadedFiles::moveToFreePlace(request.temporaryFile, destDownloadingFold(name), otherPlace,
                                     {weak(this), moved});
}

void DownloadManager::fileMoved(const RequestInfoPtr &task, const std::shared_ptr<HttpRequest> &writer,
                                const QString &place) {
    const bool isWriter = requests_.value(task->requestInfoID()) == writer;
    const bool isDeleted = requestInfoWithID(task->requestInfoID()) != task;
    if (isDeleted && !place.isNull())
        return needsFreeName(*task) ? DownloadedFiles::remove(place) : DownloadedFiles::takeBack(place);
    if (isDeleted || (place.isNull() && !isWriter))
        return; // it was paused or begun anew meanwhile
    if (place.isNull())
        return fail(task, DownloadFailure::NotWritten);
    cancelRequest(*task);
    if (!isWriter)
        DownloadedFiles::remove(writer->temporaryFile);
    task->setFileName(QFileInfo(place).fileName());
    patience_ = LeastPatience;
    removeFromList(task, Finished);
    if (isWriter) // else this list was paused meanwhile, and who has done so lets it go on
        resumeAfterAnswer();
    tellWhenIdle();
}

// Files come: what waits goes on. Those without an answer may have failed in the service's last moments away,
// or have dead addresses: they have one more try.
void DownloadManager::resumeAfterAnswer() {
    unanswered_.clear();
    resumeWhere([this](const RequestInfo &task) {
        if (task.errorCodeForFail() != DownloadFailure::NoAnswer)
            return task.state == PausedForNetwork;
        const bool isTried = isLeftBehind(task);
        leftBehind_.insert(task.requestInfoID());
        return !isTried && (task.state == PausedForNetwork || task.state == Failed);
    });
}

void DownloadManager::requestFailed(const RequestInfoPtr &task, HttpRequest &request) {
    DownloadFailure failure = reasonOf(request.answer());
    const qint64 size = request.answer().fileSize;
    if (size >= 0)
        setProgress(*task, size);
    // On a full disk the library and the settings need the room more.
    if (failure == DownloadFailure::AuthenticationNeeded || failure == DownloadFailure::NotWritten)
        discardPartialFile(*task);
    if (hasBrokenOff(request.answer())) {
        const QString identity = task->requestInfoID();
        const qint64 before = brokenOffAt_.value(identity, request.answer().partialSize);
        brokenOffAt_[identity] = std::max(before, size);
        if (size >= before + WorthGoingOn)
            return goOn(task);
        if (size == before)
            failure = DownloadFailure::Other; // it never gives more
    }
    fail(task, failure);
}

// At once, but after the others unless it is next.
void DownloadManager::goOn(const RequestInfoPtr &task, bool isNext) {
    requests_.remove(task->requestInfoID());
    leftBehind_.remove(task->requestInfoID());
    task->setFailure(DownloadFailure::Other);
    newRequest(task, isNext);
    setDownloadState(task, Waiting);
}

void DownloadManager::fail(const RequestInfoPtr &task, DownloadFailure failure) {
    requests_.remove(task->requestInfoID());
    task->setFailure(failure);
    if (failure == DownloadFailure::NoAnswer && !isLeftBehind(*task))
        unanswered_.insert(task->requestInfoID());
    setDownloadState(task, Failed);
    if (unanswered_.size() >= TasksUntilAway && tasksWaitForService) {
        // All there wait, in place of failing one after the other.
        unanswered_.clear();
        leftBehind_.clear();
        const auto isThere = [server = task->server()](const RequestInfo &other) {
            return (other.isUnderWay() || other.hasNoAnswer()) && other.server() == server;
        };
        pauseWhere(isThere, PausedForNetwork);
        tasksWaitForService();
    }
    tellWhenIdle();
}

void DownloadManager::discardPartialFile(RequestInfo &task) const {
    DownloadedFiles::remove(tempDownloadingFold(task.fileName()));
    task.validator.clear();
    task.fileSize = 0;
    setProgress(task, 0);
}
