#include "downloads/DownloadManager.h"
#include "platform/core/AtomicFile.h"
#include "platform/net/DownloadedFiles.h"
#include "platform/net/IncomingFile.h"

#include <QFileInfo>
#include <QUrl>

using enum DownloadState;

namespace {

constexpr qint64 LeastFile = 10241; // bytes; any song or picture has more

constexpr auto BetweenLooks = std::chrono::seconds(3);
constexpr qint64 WorthGoingOn = 64 << 10; // of new bytes, for all that time or in one go

// Until what didn't come is asked for again.
constexpr Milliseconds ShortestRest = std::chrono::seconds(5);
constexpr Milliseconds LongestRest = std::chrono::minutes(5);

enum HttpStatus { Whole = 200, Part = 206, NothingLeft = 416 };

// It may give the file all the same, later on. Any other status that brings none is a refusal.
bool isOutOfOrder(int status) {
    constexpr int FirstServerError = 500;
    return status >= FirstServerError || status == 407 || status == 408 || status == 429;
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

void DownloadManager::begin(const RequestInfoPtr &task) {
    // The request only fills the partial file: an older copy must not give way before the new one is checked.
    const auto request = HttpRequest::create(QUrl(task->urlString));
    request->destination = request->temporaryFile = tempDownloadingFold(task->fileName());
    request->leastBytes = LeastFile;
    request->mostBytes = task->mostBytes();
    request->isErrorPage = [task](const QByteArray &beginning) { return task->isErrorPage(beginning); };
    if (!task->validator.isEmpty())
        request->headers["If-Range"] = task->validator;
    request->headers["Cache-Control"] = "no-cache"; // one on the way may have kept a broken-off answer

    const auto callback = [&](void (DownloadManager::*step)(const RequestInfoPtr &, HttpRequest &)) {
        return HttpRequest::Callback(weak(this), std::bind_front(step, this, task));
    };
    request->headersReceived = callback(&DownloadManager::didReceiveResponseHeaders);
    request->bytesReceived = callback(&DownloadManager::didReceiveBytes);
    request->finished = callback(&DownloadManager::requestFinished);
    request->failed = callback(&DownloadManager::requestFailed);

    const auto look = [this, task] { lookAfter(task); };
    const bool isDoubtful = servers_.contains(task->server());
    transfers_[task->requestInfoID()] = {request, RunLoop::every(BetweenLooks, look),
                                         task->downloadedFileSize, isDoubtful};
    if (const auto file = std::exchange(task->incoming, nullptr))
        receive(request, file);
    else if (!request->start(downloadQueue_))
        return waitForServer(task);
    setDownloadState(task, Started);
    if (isDoubtful)
        tellOfSilence(task);
}

// One from which next to nothing comes lets others begin beside it, for as long as that is so.
void DownloadManager::lookAfter(const RequestInfoPtr &task) {
    const auto self = shared_from_this();
    Transfer &transfer = transfers_.at(task->requestInfoID());
    const qint64 before = std::exchange(transfer.bytes, task->downloadedFileSize);
    const bool isSilent = transfer.bytes < before + WorthGoingOn;
    if (!std::exchange(transfer.letsOthersBegin, isSilent) && task->state == Started)
        tellOfSilence(task);
    beginNext();
}

void DownloadManager::tellOfSilence(const RequestInfoPtr &task) {
    for (const auto all = delegates_; const auto &held : all)
        if (const auto delegate = held.lock())
            delegate->staysWithoutAnswer(task);
}

void DownloadManager::didReceiveResponseHeaders(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.status != Whole && answer.status != Part && answer.status != NothingLeft)
        return;
    if (answer.partialSize == 0) {
        task->validator = validatorOf(request);
        task->fileSize = sizeOf(request);
    } else if (!continuesSameVersion(*task, request)) {
        cancelRequest(*task);
        discardPartialFile(*task);
        return begin(task);
    }
    setProgress(*task, answer.partialSize);
    setDownloadState(task, Receiving);
}

void DownloadManager::didReceiveBytes(const RequestInfoPtr &task, HttpRequest &request) {
    setProgress(*task, request.answer().partialSize + request.answer().bytesRead);
    updateDownloadProgress(task);
}

void DownloadManager::requestFinished(const RequestInfoPtr &task, HttpRequest &request) {
    setProgress(*task, request.answer().fileSize);
    if (task->downloadedFileSize >= task->fileSize)
        lookThrough(task, request);
    else
        waitForServer(task);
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
        const auto transfer = transfers_.find(task->requestInfoID());
        if (transfer == transfers_.end() || transfer->second.writer != writer)
            return; // it was paused, begun anew or deleted meanwhile
        if (!failure)
            return putInPlace(task, *writer);
        if (task->downloadedFileSize != task->doubtedFileSize) {
            waitForServer(task);
        } else {
            discardPartialFile(*task);
            fail(task, *failure);
        }
    };
    DispatchQueue::global().async(look, {weak(this), looked});
}

void DownloadManager::putInPlace(const RequestInfoPtr &task, HttpRequest &request) {
    const QString name = task->fileName();
    const auto moved = [this, task](const QString &place) { fileMoved(task, place); };
    if (!needsFreeName(*task))
        return DownloadedFiles::move(request.temporaryFile, destDownloadingFold(name), {weak(this), moved});
    const auto otherPlace = [folder = currentDownloadingDirectory(), name, copy = task->copy()](int number) {
        copy->setFileName(name, number);
        return folder + u'/' + copy->fileName();
    };
    DownloadedFiles::moveToFreePlace(request.temporaryFile, destDownloadingFold(name), otherPlace,
                                     {weak(this), moved});
}

void DownloadManager::fileMoved(const RequestInfoPtr &task, const QString &place) {
    const bool isDeleted = requestInfoWithID(task->requestInfoID()) != task;
    if (isDeleted && !place.isNull())
        return needsFreeName(*task) ? DownloadedFiles::remove(place) : DownloadedFiles::takeBack(place);
    if (isDeleted)
        return;
    if (place.isNull())
        return fail(task, DownloadFailure::NotWritten);
    cancelRequest(*task);
    DownloadedFiles::remove(tempDownloadingFold(task->fileName())); // it may have been begun anew meanwhile
    task->setFileName(QFileInfo(place).fileName());
    servers_.erase(task->server());
    removeFromList(task, Finished);
}

void DownloadManager::requestFailed(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.fileSize >= 0)
        setProgress(*task, answer.fileSize);
    switch (answer.error) {
    case HttpError::Connection:
    case HttpError::TimedOut:
        waitForServer(task);
        break;
    case HttpError::File: // on a full disk the library and the settings need the room more
    case HttpError::AuthenticationNeeded:
        discardPartialFile(*task);
        fail(task, answer.error == HttpError::File ? DownloadFailure::NotWritten
                                                   : DownloadFailure::AuthenticationNeeded);
        break;
    default:
        if (isOutOfOrder(answer.status))
            waitForServer(task);
        else
            fail(task);
    }
}

// It waits until its server is asked again. What has come further than the last time goes on at once.
void DownloadManager::waitForServer(const RequestInfoPtr &task) {
    transfers_.erase(task->requestInfoID());
    const qint64 size = task->downloadedFileSize, before = std::exchange(task->doubtedFileSize, size);
    if (size > before && (before == 0 || size >= before + WorthGoingOn))
        return wait(task);
    if (priority_ == NoPriority)
        return fail(task);
    ++task->tries;
    Server &server = servers_[task->server()];
    ++server.silences;
    if (!server.rest.isActive()) {
        server.delay = std::clamp(2 * server.delay, ShortestRest, LongestRest);
        server.rest = RunLoop::after(server.delay, [this, &server] {
            server.silences = 0;
            beginNext();
        });
    }
    wait(task);
    tellOfSilence(task);
}

void DownloadManager::fail(const RequestInfoPtr &task, DownloadFailure failure) {
    cancelRequest(*task);
    task->setFailure(failure);
    setDownloadState(task, Failed);
}

void DownloadManager::discardPartialFile(RequestInfo &task) const {
    DownloadedFiles::remove(tempDownloadingFold(task.fileName()));
    task.validator.clear();
    task.fileSize = 0;
    setProgress(task, 0);
}
