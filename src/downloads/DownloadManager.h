#pragma once

#include "downloads/RequestInfo.h"
#include "platform/core/DispatchQueue.h"
#include "platform/net/HttpQueue.h"

#include <QHash>
#include <QSet>

// Follows downloads, on the main thread. It may change the list, or end the manager, while it is told. A task
// that has left its list comes as a copy. Should the program end while somebody still holds that of a
// finished one, the next start tells of it again.
class DownloadManagerDelegate {
public:
    virtual ~DownloadManagerDelegate() = default;
    virtual void updateProgress(const RequestInfoPtr &) {}     // each change, and before the two below
    virtual void staysWithoutAnswer(const RequestInfoPtr &) {} // for some seconds: others go on beside it
    virtual void downloadFinished(const RequestInfoPtr &, const QString & /*path*/) {}
    virtual void downloadFailed(const RequestInfoPtr &, const QString & /*path*/) {}
};
using DownloadDelegate = std::weak_ptr<DownloadManagerDelegate>;

// Runs one list of downloads, in order. A file grows beside its final place, goes on from there after an
// interruption, and takes that place only when it is whole. Its disk may be asleep or far away: nobody waits
// for it. Tasks are found by their identity, so a copy stands for the task itself. Main thread; held by a
// shared pointer.
class DownloadManager : public std::enable_shared_from_this<DownloadManager> {
public:
    static constexpr int NoPriority = -1; // such a list ends with the program; the others are stored

    DownloadManager(int priority, const QString &folder);

    Deferred<> requestQueueDidFinished; // nothing is under way any more, but for what has no answer
    // Several tasks in a row got no answer. All at that server wait for a file to come, or a call of
    // resumeWhatWaits.
    Deferred<> tasksWaitForService;

    void setDownloadDirectory(const QString &folder) { folder_ = folder; }
    void setMaxConcurrentDownloadTask(int count) { downloadQueue_.setMaxConcurrentOperationCount(count); }
    void setProgressDelegate(const DownloadDelegate &delegate) { delegates_.append(delegate); }
    void resetProgressDelegate(const DownloadManagerDelegate *delegate);

    [[nodiscard]] const QList<RequestInfoPtr> &requestInfoArray() const { return tasks_; }
    [[nodiscard]] RequestInfoPtr requestInfoWithID(const QString &identity) const;
    [[nodiscard]] bool isFileNameInDownloadRequest(const QString &name) const;
    [[nodiscard]] bool isPausedByUserInThisQueue() const; // no task waits for the network or the service
    [[nodiscard]] bool isLeftBehind(const RequestInfo &task) const; // it gets no answer, but others do

    // One task. False when the list has it already.
    bool addRequest(const RequestInfoPtr &task, bool startToDownloadRightNow = true);
    void pauseRequest(const RequestInfo &task);      // also while it waits for the network
    void letWaitForNetwork(const RequestInfo &task); // whatever it did before
    // False while it runs, and when it isn't listed.
    bool resumeRequest(const RequestInfo &task, bool isNext = false);
    void stopRequest(const QString &identity);        // with its partial file
    void requestOpration(const RequestInfoPtr &task); // pauses what is under way, resumes what is not

    // All tasks. Requests wait until the manager is started; false when there is nothing to run.
    bool start();
    void pause();
    bool resume();
    void stop();                         // empties the list
    void pauseAllRequestForNetChanged(); // also what has failed for want of an answer
    bool resumeAllRequestForNetChanged();
    bool resumeWhatWaits(); // for the network or an answer; the rest goes on as it is

    // After a launch: on with all that was not paused. False when the list is empty.
    bool addRequestFirstBecomeActive();
    void removeInvalidDownloadingTask(); // partial songs in its folder whose task is gone

    // What comes and goes is stored by itself, at once, and so is what the user does; the progress of a task
    // after a quiet while.
    void archiveToFile(); // on the disk when this returns
    void asynToArchiveToFile();

    [[nodiscard]] QString currentDownloadingDirectory() const;
    [[nodiscard]] QString destDownloadingFold(const QString &fileName) const;
    [[nodiscard]] QString tempDownloadingFold(const QString &fileName) const;

private:
    // By value: a delegate may take the task out of the list.
    void updateDownloadProgress(RequestInfoPtr task);
    void setDownloadState(const RequestInfoPtr &task, DownloadState state);
    [[nodiscard]] bool needsFreeName(const RequestInfo &task) const;
    void takeFreeName(RequestInfo &task) const;
    void pauseWhere(const std::function<bool(const RequestInfo &)> &isMeant, DownloadState reason);
    void resumeWhere(const std::function<bool(const RequestInfo &)> &isWanted);
    bool cancelRequest(const RequestInfo &task);
    void removeFromList(const RequestInfoPtr &task, DownloadState state);
    [[nodiscard]] RequestInfoPtr archivedWhileHeld(const RequestInfo &task);
    void tellWhenIdle();

    // From a task's request to its file: DownloadManagerTransfer.cpp.
    void newRequest(const RequestInfoPtr &task, bool isNext = false);
    void requestStarted(const RequestInfoPtr &task, HttpRequest &request);
    void letOthersBegin();
    void didReceiveResponseHeaders(const RequestInfoPtr &task, HttpRequest &request);
    void didReceiveBytes(const RequestInfoPtr &task, HttpRequest &request);
    [[nodiscard]] bool holdsUpOthers(const RequestInfo &task);
    void requestFinished(const RequestInfoPtr &task, HttpRequest &request);
    void requestFailed(const RequestInfoPtr &task, HttpRequest &request);
    void lookThrough(const RequestInfoPtr &task, HttpRequest &request);
    void putInPlace(const RequestInfoPtr &task, HttpRequest &request);
    void fileMoved(const RequestInfoPtr &task, const std::shared_ptr<HttpRequest> &writer,
                   const QString &place);
    void fail(const RequestInfoPtr &task, DownloadFailure failure = DownloadFailure::Other);
    void goOn(const RequestInfoPtr &task, bool isNext = false);
    void resumeAfterAnswer();
    void discardPartialFile(RequestInfo &task) const;

    [[nodiscard]] QString requestKeyWithDownloadPriority() const;
    [[nodiscard]] DispatchQueue::Work archiving();
    void archiveSoon();
    void archiveLater();

    const int priority_;
    QString folder_;
    QList<RequestInfoPtr> tasks_;
    QList<RequestInfoPtr> unstored_; // whole, but a delegate has yet to store that
    QHash<QString, RequestInfoPtr> tasksByIdentity_;
    QHash<QString, std::shared_ptr<HttpRequest>> requests_; // by identity, so that a file has one writer
    Timer silence_;            // until those that have no answer let others begin
    QSet<QString> unanswered_; // the tasks that got no answer since a file last came
    QSet<QString> leftBehind_; // files have come since these got none; until the service is away again
    QHash<QString, qint64> brokenOffAt_; // the furthest
    struct Pace {
        Milliseconds judged{};
        qint64 bytes = 0; // that were there then
    };
    QHash<QString, Pace> paces_;
    static constexpr Milliseconds LeastPatience = std::chrono::seconds(30);
    Milliseconds patience_ = LeastPatience; // with a slow one, while others wait
    HttpQueue downloadQueue_{1};
    QList<DownloadDelegate> delegates_;

    const DispatchQueue archiveQueue_ = DispatchQueue::serial(QStringLiteral("downloads"));
    Timer archiveTimer_;
    bool isArchiveDue_ = false;
};
