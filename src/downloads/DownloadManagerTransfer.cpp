/*
 * Carries one task from its request to the finished file. begin sets up an HttpRequest whose
 * callbacks report headers, bytes and the end. An answer that seems complete is examined on a
 * background queue and then moved into place, while a broken one goes through askAgain, which
 * starts again, waits or gives up. transfers_ holds the current request of a task under its
 * identity. The marks tries and doubtedFileSize in the task, with lastCame_ in the manager, decide
 * how long it is worth going on.
 */
#include "downloads/DownloadManager.h"
#include "platform/core/AtomicFile.h"
#include "platform/net/DownloadedFiles.h"
#include "platform/net/IncomingFile.h"

#include <QFileInfo>
#include <QUrl>

using enum DownloadState;

namespace {

constexpr qint64 LeastFile = 10241; // bytes; any song or picture has more

constexpr auto Patience = std::chrono::seconds(8);    // with one of which nothing comes
constexpr auto LongestWait = std::chrono::minutes(5); // for anything to come
constexpr int MostRetriesAtOnce = 2;

enum HttpStatus { Whole = 200, Part = 206, NothingLeft = 416 };

// If-Range takes no weak ETag.
QByteArray validatorOf(const HttpRequest &request) {
    const QByteArray tag = request.header("ETag");
    // A weak tag such as W/"a1" is passed over for the date of the last change.
    return tag.isEmpty() || tag.startsWith("W/") ? request.header("Last-Modified") : tag;
}

// Of the whole file; 0 when the answer doesn't tell.
qint64 sizeOf(const HttpRequest &request) {
    const auto &answer = request.answer();
    if (answer.status == Whole)
        return answer.contentLength;
    // "bytes 500-999/1000" gives 1000. An unknown total, written as an asterisk, converts to 0 and
    // falls through to the sum below.
    const qint64 stated = request.header("Content-Range").split('/').last().toLongLong();
    if (stated > 0)
        return stated;
    // The length of a partial answer covers the part only: 400 bytes held and 600 to come make
    // 1000.
    return answer.contentLength > 0 ? answer.partialSize + answer.contentLength : 0;
}

// Not every server heeds If-Range.
bool continuesSameVersion(const RequestInfo &task, const HttpRequest &request) {
    const QByteArray validator = validatorOf(request);
    const qint64 size = sizeOf(request);
    const bool hasValidators = !validator.isEmpty() && !task.validator.isEmpty();
    const bool hasSizes = size > 0 && task.fileSize > 0;
    // At least one pair must be known on both sides, and each known pair must match. Equal
    // validators with no size will do, equal validators with sizes 1000 and 1200 won't, and with
    // nothing to compare the answer is no.
    return (hasValidators || hasSizes) && (!hasValidators || validator == task.validator) &&
           (!hasSizes || size == task.fileSize);
}

void setProgress(RequestInfo &task, qint64 bytes) {
    constexpr double Megabyte = 1 << 20;
    task.downloadedFileSize = bytes;
    // For 1572864 of 3145728 bytes the text is "1.50M/3.00M". It takes in fileSize, so that has to
    // be set before this is called.
    task.downProgress = QString::asprintf("%.2fM/%.2fM", static_cast<double>(bytes) / Megabyte,
                                          static_cast<double>(task.fileSize) / Megabyte);
}

bool isOnDisk(const QString &path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) && reachesTheDisk(file);
}

} // namespace

void DownloadManager::begin(const RequestInfoPtr &task) {
    // Only a first try sets the clock. Retries leave it alone, or the limit in askAgain would
    // never be reached.
    if (task->tries == 0)
        lastCame_ = RunLoop::now();
    if (task->urlString.isEmpty()) // the service is asked for one then
        return fail(task);
    // The request only fills the partial file: an older copy must not give way before the new one is checked.
    const auto request = HttpRequest::create(QUrl(task->urlString));
    request->destination = request->temporaryFile = tempDownloadingFold(task->fileName());
    request->leastBytes = LeastFile;
    request->mostBytes = task->mostBytes();
    request->isErrorPage = [task](const QByteArray &beginning) { return task->isErrorPage(beginning); };
    // By this header a server whose file has changed sends the whole new one instead of the
    // missing part.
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

    // The entry is made before the request can bring anything, because didReceiveBytes looks it up
    // with at(), which throws when there is none. An older entry of the same identity is replaced
    // along with its timer.
    transfers_[task->requestInfoID()] = {request, patience(), task->incoming != nullptr};
    // The file is taken out of the task, so a later try makes an ordinary request.
    if (const auto file = std::exchange(task->incoming, nullptr))
        receive(request, file);
    else if (!request->start(downloadQueue_)) // there is no network
        return askAgain(task);
    setDownloadState(task, Started);
}

Timer DownloadManager::patience() {
    // Each arrival puts a new timer in place of the old one, so this runs after eight seconds of
    // silence. The silent request isn't cancelled here.
    return RunLoop::after(
        Patience, [this] { beginNext(); });
}

void DownloadManager::didReceiveResponseHeaders(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    // After any other status, such as 404, the task doesn't become Receiving, and didReceiveBytes
    // then keeps the body out of the progress.
    if (answer.status != Whole && answer.status != Part && answer.status != NothingLeft)
        return;
    // An answer from the first byte sets the validator and size that later continuations are
    // measured by.
    if (answer.partialSize == 0) {
        task->validator = validatorOf(request);
        task->fileSize = sizeOf(request);
    } else if (!continuesSameVersion(*task, request)) {
        // The request stops writing before its file is removed. As the validator is cleared too,
        // the new request goes out without If-Range.
        cancelRequest(*task);
        discardPartialFile(*task);
        return begin(task);
    }
    setProgress(*task, answer.partialSize);
    setDownloadState(task, Receiving);
}

void DownloadManager::didReceiveBytes(const RequestInfoPtr &task, HttpRequest &request) {
    if (task->state != Receiving) // they tell of an error
        return;
    // With 400 bytes from before and 100 read in this answer, the progress is 500.
    setProgress(*task, request.answer().partialSize + request.answer().bytesRead);
    transfers_.at(task->requestInfoID()).patience = patience();
    // Only bytes beyond the old mark count as success. With a mark of 5000, fetching the same 5000
    // again keeps the count of tries, and byte 5001 clears it.
    if (task->downloadedFileSize > task->doubtedFileSize) {
        task->tries = 0;
        task->hasFreshAddress = false;
    }
    // While retries are being counted, repeated bytes don't put off the end of the longest wait.
    if (task->tries == 0)
        lastCame_ = RunLoop::now();
    updateDownloadProgress(task);
    beginNext(); // it may be busy again
}

void DownloadManager::requestFinished(const RequestInfoPtr &task, HttpRequest &request) {
    setProgress(*task, request.answer().fileSize);
    // An unknown size is 0, so the comparison holds and the check of the contents has to decide.
    // With 900 of 1000 bytes the task is asked for again.
    if (task->downloadedFileSize >= task->fileSize)
        lookThrough(task, request);
    else
        askAgain(task);
}

// An answer can be whole without the file being so: a doubt costs one more try, which brings what is still
// missing, if anything. Until the file is in its place, the request counts as its writer.
void DownloadManager::lookThrough(const RequestInfoPtr &task, HttpRequest &request) {
    const QString place = needsFreeName(*task) ? QString() : destDownloadingFold(task->fileName());
    // The check runs on another thread, so it works on a copy of the task, which goes on changing
    // on this one.
    const auto look = [copy = task->copy(), file = request.temporaryFile, place] {
        return !isOnDisk(file)               ? std::optional(DownloadFailure::NotWritten)
               : !copy->isWhole(file, place) ? std::optional(DownloadFailure::Other)
                                             : std::nullopt;
    };
    // Holding the writer keeps its address from being reused, so the comparison below can tell it
    // from a newer request of the same task.
    const auto looked = [this, task, writer = request.shared_from_this()](auto failure) {
        const auto transfer = transfers_.find(task->requestInfoID());
        if (transfer == transfers_.end() || transfer->second.writer != writer)
            return; // it was paused, begun anew or deleted meanwhile
        if (!failure)
            return putInPlace(task, *writer);
        // The first doubt at 5000 bytes makes askAgain set the mark to 5000. If the next check
        // fails at 5000 again, the file is given up.
        if (task->downloadedFileSize != task->doubtedFileSize)
            return askAgain(task);
        discardPartialFile(*task);
        fail(task, *failure);
    };
    DispatchQueue::global().async(look, {weak(this), looked});
}

void DownloadManager::putInPlace(const RequestInfoPtr &task, HttpRequest &request) {
    const QString name = task->fileName();
    const auto moved = [this, task](const QString &place) { fileMoved(task, place); };
    if (!needsFreeName(*task))
        return DownloadedFiles::move(request.temporaryFile, destDownloadingFold(name), {weak(this), moved});
    // Numbers are tried on a copy, so the task keeps its name, and with it the path of its partial
    // file, until fileMoved.
    const auto otherPlace = [folder = currentDownloadingDirectory(), name, copy = task->copy()](int number) {
        copy->setFileName(name, number);
        return folder + u'/' + copy->fileName();
    };
    DownloadedFiles::moveToFreePlace(request.temporaryFile, destDownloadingFold(name), otherPlace,
                                     {weak(this), moved});
}

void DownloadManager::fileMoved(const RequestInfoPtr &task, const QString &place) {
    // The pointers are compared because another task of the same identity may have taken its place
    // in the list.
    const bool isDeleted = requestInfoWithID(task->requestInfoID()) != task;
    if (isDeleted && !place.isNull())
        return needsFreeName(*task) ? DownloadedFiles::remove(place) : DownloadedFiles::takeBack(place);
    if (isDeleted)
        return;
    if (place.isNull())
        return fail(task, DownloadFailure::NotWritten);
    cancelRequest(*task);
    DownloadedFiles::remove(tempDownloadingFold(task->fileName())); // it may have been begun anew meanwhile
    // This comes after the removal above, which derives the partial file's path from the old name.
    task->setFileName(QFileInfo(place).fileName());
    removeFromList(task, Finished);
}

void DownloadManager::requestFailed(const RequestInfoPtr &task, HttpRequest &request) {
    const auto &answer = request.answer();
    // A negative size tells nothing, and the last progress stands.
    if (answer.fileSize >= 0)
        setProgress(*task, answer.fileSize);
    if (answer.error == HttpError::File) {
        // Bytes that were read show that the file had been begun, which makes the failure one of
        // room for all tasks.
        failForWantOfRoom(task, answer.bytesRead > 0);
    } else if (answer.error == HttpError::AuthenticationNeeded) {
        discardPartialFile(*task);
        fail(task, DownloadFailure::AuthenticationNeeded);
    } else if (answer.error == HttpError::TooLarge || answer.isRefusal()) {
        fail(task);
    } else {
        askAgain(task);
    }
}

// What has got further than ever goes on at once.
void DownloadManager::askAgain(const RequestInfoPtr &task) {
    transfers_.erase(task->requestInfoID());
    const bool hasGotFurther = task->downloadedFileSize > task->doubtedFileSize;
    // With a mark of 5000, a break at 8000 sets tries to 0 and the mark to 8000; another break at
    // 8000 makes tries 1. The comparison has to come before the mark is raised.
    task->tries = hasGotFurther ? 0 : task->tries + 1;
    task->doubtedFileSize = std::max(task->doubtedFileSize, task->downloadedFileSize);
    // Without a priority the first and second fruitless tries begin again at once, and the third
    // fails.
    if (priority_ == NoPriority)
        return task->tries > MostRetriesAtOnce ? fail(task) : begin(task);
    if (hasGotFurther)
        return wait(task);
    // The clock belongs to the manager, so bytes for another of its tasks can prolong this wait
    // too.
    if (RunLoop::now() - lastCame_ > LongestWait)
        return fail(task);
    rest({task});
    wait(task);
    // The list is copied because a delegate may add or remove delegates while it is being told.
    for (const auto all = delegates_; const auto &held : all)
        if (const auto delegate = held.lock())
            delegate->didNotCome(task);
}

void DownloadManager::fail(const RequestInfoPtr &task, DownloadFailure failure) {
    cancelRequest(*task);
    // A failed task thus has at least one try, and beginning it with that count doesn't restart
    // the clock.
    ++task->tries;
    // The reason is set before the state, so it is there for whoever looks at a Failed task.
    task->setFailure(failure);
    setDownloadState(task, Failed);
}

// On a full disk the library and the settings need the room more, and all others would come for nothing. A
// file that can't even be begun says nothing of them.
void DownloadManager::failForWantOfRoom(const RequestInfoPtr &task, bool wasBegun) {
    discardPartialFile(*task);
    // The copy keeps the loop intact if failing a task changes the list. Tasks that aren't under
    // way keep their state.
    for (const auto all = wasBegun ? tasks_ : QList{task}; const auto &other : all)
        if (other->isUnderWay())
            fail(other, DownloadFailure::NotWritten);
}

void DownloadManager::discardPartialFile(RequestInfo &task) const {
    DownloadedFiles::remove(tempDownloadingFold(task.fileName()));
    // Validator and size describe the removed bytes and must go with them. doubtedFileSize stays,
    // so fetching up to the old mark again isn't taken for progress.
    task.validator.clear();
    task.fileSize = 0;
    setProgress(task, 0);
}
