#pragma once

#include "downloads/DownloadManager.h"

// Downloads files other than songs into one folder, outside the download queue's priorities and network
// rules. Its tasks end with it. Main thread.
class GeneralDownloader {
public:
    static GeneralDownloader &sharedDownloader();

    // Without a folder, into the Library.
    explicit GeneralDownloader(const QString &folder = {}, const DownloadDelegate &delegate = {});
    GeneralDownloader(const GeneralDownloader &) = delete;
    GeneralDownloader &operator=(const GeneralDownloader &) = delete;

    void addDelegate(const DownloadDelegate &delegate) { downloader_->setProgressDelegate(delegate); }
    void removeDelegate(const DownloadManagerDelegate *delegate) {
        downloader_->resetProgressDelegate(delegate);
    }
    void setMaxDownloadTask(int count) { downloader_->setMaxConcurrentDownloadTask(count); }
    void setDownloadDirectory(const QString &folder) { downloader_->setDownloadDirectory(folder); }

    // It runs once the downloader is started. False when a task has the same identity or the same file; one
    // that has failed stays listed until it is stopped.
    bool addRequest(const RequestInfoPtr &task);
    void addArrayRequest(const QList<RequestInfoPtr> &tasks);
    void pauseRequest(const RequestInfo &task) { downloader_->pauseRequest(task); }
    void pauseArrayRequest(const QList<RequestInfoPtr> &tasks);

    void stopRequest(const RequestInfo &task) { stopRequestWithRequestInfoID(task.requestInfoID()); }
    void stopArrayRequest(const QList<RequestInfoPtr> &tasks);
    void stopRequestWithRequestInfoID(const QString &identity) { downloader_->stopRequest(identity); }
    void stopArrayRequestWithRequestInfoID(const QStringList &identities);
    void stopRequestWithURLString(const QString &url); // the task without an id that has this address
    void stopRequestWithURLStrings(const QStringList &urls);

    bool start() { return downloader_->start(); }
    void stop() { downloader_->stop(); }
    void pause() { downloader_->pause(); }
    bool resume() { return downloader_->resume(); }

private:
    const std::shared_ptr<DownloadManager> downloader_;
};
