/*
 * Hands its work on to a DownloadManager of its own, made without priorities. The list forms go
 * through their tasks one by one, so a task that is refused doesn't keep the rest out. Stopping by
 * task or by address comes down to stopping by identity.
 */
#include "downloads/GeneralDownloader.h"

#include "platform/core/Singleton.h"

GeneralDownloader &GeneralDownloader::sharedDownloader() {
    return Singleton<GeneralDownloader>::get();
}

GeneralDownloader::GeneralDownloader(const QString &folder, const DownloadDelegate &delegate)
    : downloader_(std::make_shared<DownloadManager>(DownloadManager::NoPriority, folder)) {
    addDelegate(delegate);
}

// The file name is asked about first: two tasks with different identities could still write to the
// same file.
bool GeneralDownloader::addRequest(const RequestInfoPtr &task) {
    return !downloader_->isFileNameInDownloadRequest(task->fileName()) && downloader_->addRequest(task);
}

void GeneralDownloader::addArrayRequest(const QList<RequestInfoPtr> &tasks) {
    for (const auto &task : tasks)
        addRequest(task);
}

void GeneralDownloader::pauseArrayRequest(const QList<RequestInfoPtr> &tasks) {
    for (const auto &task : tasks)
        pauseRequest(*task);
}

void GeneralDownloader::stopArrayRequest(const QList<RequestInfoPtr> &tasks) {
    for (const auto &task : tasks)
        stopRequest(*task);
}

void GeneralDownloader::stopArrayRequestWithRequestInfoID(const QStringList &identities) {
    for (const QString &identity : identities)
        stopRequestWithRequestInfoID(identity);
}

// RequestInfo works out the identity that a task with only this address would have.
void GeneralDownloader::stopRequestWithURLString(const QString &url) {
    RequestInfo bare;
    bare.urlString = url;
    stopRequest(bare);
}

void GeneralDownloader::stopRequestWithURLStrings(const QStringList &urls) {
    for (const QString &url : urls)
        stopRequestWithURLString(url);
}
