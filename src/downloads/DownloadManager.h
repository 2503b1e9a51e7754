#pragma once

#include "downloads/RequestInfo.h"
#include "platform/core/DispatchQueue.h"
#include "platform/net/HttpQueue.h"

#include <QHash>
#include <QSet>
#include <map>

// Follows downloads, on the main thread. It may change the list, or end the manager, while it is told. A task
// that has left its list comes as a copy. Should the program end while somebody still holds that of a
// finished one, the next start tells of it again.
class DownloadManagerDelegate {
public:
    virtual ~DownloadManagerDelegate() = default;
    virtual void updateProgress(const RequestInfoPtr &) {} // each change, and before the others
    virtual void didNotCome(const RequestInfoPtr &) {}     // this time; it is asked for again
    virtual void downloadFinished(const RequestInfoPtr &, const QString & /*path*/) {}
    virtual void downloadFailed(const RequestInfoPtr &, const QString & /*path*/) {}
};
using DownloadDelegate = std::weak_ptr<DownloadManagerDelegate>;

// Runs one list of downloads. A file grows beside its final place, goes on from there after an interruption,
// and takes that place only when it is whole. Its disk may be asleep or far away: nobody waits for it. Tasks
// are found by their identity, so a copy stands for the task itself. Main thread; held by a shared pointer.
//
// They come one after the other, in order; while nothing comes of one, another begins beside it, first one of
// another server. What gives no answer, or gets no further, is asked for again after all others and a pause,
// and fails once nothing has come of any for five minutes; while the service is silent, too, it waits. What
// isn't there fails at once, and on a full disk all do. The user, a fresh address, another network or the
// next start begin it anew.
class DownloadManager : public std::enable_shared_from_this<DownloadManager> {
public:
    // Such a list ends with the program, and somebody waits for it: what doesn't come is asked for twice
    // more, at once. The others are stored.
    static constexpr int NoPriority = -1;

    DownloadManager(int priority, const QString &folder);

    Deferred<> busyChanged;

    void setDownloadDirectory(const QString &folder) { folder_ = folder; }
    void setMaxConcurrentDownloadTask(int count) { mostAtOnce_ = count; }
    void setProgressDelegate(const DownloadDelegate &delegate) { delegates_.append(delegate); }
    void resetProgressDelegate(const DownloadManagerDelegate *delegate);

    [[nodiscard]] const QList<RequestInfoPtr> &requestInfoArray() const { return tasks_; }
    [[nodiscard]] RequestInfoPtr requestInfoWithID(const QString &identity) const;
    [[nodiscard]] bool isFileNameInDownloadRequest(const QString &name) const;
    [[nodiscard]] bool isBusy() const; // with a file that comes, or may well do so soon

    // One task. It begins in its turn, once the list runs.
    bool addRequest(const RequestInfoPtr &task); // false when the list has it already
    void pauseRequest(const RequestInfo &task);
    bool resumeRequest(const RequestInfo &task);      // false while it runs, and when it isn't listed
    void stopRequest(const QString &identity);        // with its partial file
    void requestOpration(const RequestInfoPtr &task); // pauses what is under way, resumes what is not
    void moveRequest(const RequestInfoPtr &task, const RequestInfo &fresh); // it is at that address now
    void waitForLine(const RequestInfoPtr &task); // the service doesn't answer either: it may be the line

    // All tasks.
    bool start();   // whether it is busy then
    void suspend(); // what runs, and what would, waits until the next start
    void giveWay(); // the same for a moment, but for what somebody else receives: it may not come again
    void pause();
    bool resume();                        // the same as start
    void stop();                          // empties the list
    void resumeAllRequestForNetChanged(); // but for those that are paused

    void addRequestFirstBecomeActive();  // the same after a launch
    void removeInvalidDownloadingTask(); // partial songs in its folder whose task is gone

    // What comes and goes is stored by itself, at once, and so is what the user does; the progress of a task
    // a little later.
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
    void wait(const RequestInfoPtr &task);
    void beginAnew(const RequestInfoPtr &task);
    bool cancelRequest(const RequestInfo &task);
    void remove(const RequestInfoPtr &task);
    void removeFromList(const RequestInfoPtr &task, DownloadState state);
    [[nodiscard]] RequestInfoPtr archivedWhileHeld(const RequestInfo &task);

    void beginNext();
    [[nodiscard]] int countComing() const;
    [[nodiscard]] RequestInfoPtr nextTask() const;
    void rest(const QList<RequestInfoPtr> &tasks, Milliseconds least = {});

    // From a task's request to its file: DownloadManagerTransfer.cpp.
    void begin(const RequestInfoPtr &task);
    [[nodiscard]] Timer patience();
    void didReceiveResponseHeaders(const RequestInfoPtr &task, HttpRequest &request);
    void didReceiveBytes(const RequestInfoPtr &task, HttpRequest &request);
    void requestFinished(const RequestInfoPtr &task, HttpRequest &request);
    void requestFailed(const RequestInfoPtr &task, HttpRequest &request);
    void lookThrough(const RequestInfoPtr &task, HttpRequest &request);
    void putInPlace(const RequestInfoPtr &task, HttpRequest &request);
    void fileMoved(const RequestInfoPtr &task, const QString &place);
    void askAgain(const RequestInfoPtr &task);
    void fail(const RequestInfoPtr &task, DownloadFailure failure = DownloadFailure::Other);
    void failForWantOfRoom(const RequestInfoPtr &task, bool wasBegun);
    void discardPartialFile(RequestInfo &task) const;

    [[nodiscard]] QString requestKeyWithDownloadPriority() const;
    [[nodiscard]] DispatchQueue::Work archiving();
    void settleSoon();
    void archiveLater();

    const int priority_;
    QString folder_;
    QList<RequestInfoPtr> tasks_;
    QList<RequestInfoPtr> unstored_; // whole, but a delegate has yet to store that
    QHash<QString, RequestInfoPtr> tasksByIdentity_;
    struct Transfer {
        std::shared_ptr<HttpRequest> writer; // the only one of its file, until that is in its place
        Timer patience;                      // of the others, since something last came of it
        bool isTakenOver;                    // from somebody who received it
    };
    std::map<QString, Transfer> transfers_; // by identity
    QSet<RequestInfoPtr> resting_;          // until the pause ends, since they didn't come
    Timer pause_;
    Milliseconds lastCame_{}; // when something new last came, or began
    int mostAtOnce_ = 1;
    bool runs_ = false, wasBusy_ = false;
    HttpQueue downloadQueue_{std::numeric_limits<int>::max()}; // whose turn it is was decided before
    QList<DownloadDelegate> delegates_;

    const DispatchQueue archiveQueue_ = DispatchQueue::serial(QStringLiteral("downloads"));
    Timer archiveTimer_;
    bool isSettlingDue_ = false, isArchiving_ = false, isArchiveOld_ = false;
};
