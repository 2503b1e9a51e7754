/*
 * Answers requests for a file's contents from disk, or downloads the file first. The first request
 * for a path makes an entry in fetches_ and reads; later ones only add a caller to it. If the file
 * is missing, a GeneralDownloader fetches it, and its end leads back through read to deliver. The
 * entry lasts until deliver takes it out, so the steps between may look it up with at().
 */
#include "downloads/OnlineFileManager.h"

#include "foundation/storage/GeneralCache.h"

namespace {

// This is the key of fetches_. The downloader's reports are looked up by their own path, so the
// two must be spelt alike.
QString pathOf(const RequestInfo &task, const QString &folder) {
    return folder + u'/' + task.fileName();
}

} // namespace

void OnlineFileManager::downloadFileWithRequestInfo(const RequestInfoPtr &task, const QString &folder,
                                                    const Success &success, const Failure &failure) {
    // Neither success nor failure is called in this case.
    if (!task || folder.isEmpty())
        return;
    const QString path = pathOf(*task, folder);
    const auto [fetch, isNew] = fetches_.try_emplace(path);
    fetch->second.callers.append({task, success, failure});
    if (!isNew)
        return;
    read(path, {self_, [this, task, folder, path] {
                    auto &downloader = fetches_.at(path).downloader;
                    downloader = std::make_unique<GeneralDownloader>(folder, self_);
                    downloader->addRequest(task);
                    downloader->start();
                }});
}

void OnlineFileManager::downloadFileWithRequestInfos(const QList<RequestInfoPtr> &tasks,
                                                     const QString &folder, const Success &success,
                                                     const Failure &failure) {
    for (const auto &task : tasks)
        downloadFileWithRequestInfo(task, folder, success, failure);
}

void OnlineFileManager::cancelRequestInfo(const RequestInfo &task, const QString &folder) {
    // Only the callers go. Without the entry, at() would throw when the running download reports
    // back.
    if (const auto fetch = fetches_.find(pathOf(task, folder)); fetch != fetches_.end())
        fetch->second.callers.clear();
}

void OnlineFileManager::cancelRequestInfos(const QList<RequestInfoPtr> &tasks, const QString &folder) {
    for (const auto &task : tasks)
        cancelRequestInfo(*task, folder);
}

void OnlineFileManager::cancelAllDownloadTask() {
    for (auto &[path, fetch] : fetches_)
        fetch.callers.clear();
}

void OnlineFileManager::downloadFinished(const RequestInfoPtr &, const QString &path) {
    // If the file can't be read even now, empty data makes deliver report a failure.
    read(path, {self_, [this, path] { deliver(path, {}); }});
}

void OnlineFileManager::downloadFailed(const RequestInfoPtr &task, const QString &path) {
    fetches_.at(path).downloader->stopRequest(*task);
    deliver(path, {});
}

void OnlineFileManager::read(const QString &path, const Deferred<> &whenMissing) {
    GeneralCache::sharedGeneralCache().queryDiskDataWithKey(
        path, {},
        [this, owner = Owner(self_), whenMissing](bool found, const QString &key, const QByteArray &data,
                                                  const QVariant &) {
            RunLoop::onMain(found ? Deferred<>(
                                        owner, [this, key, data] { deliver(key, data); })
                                  : whenMissing);
        });
}

void OnlineFileManager::deliver(const QString &path, const QByteArray &data) {
    // Taken out before anyone is told, so a caller that asks for the same path again starts a new
    // fetch instead of joining one that is over. Empty data means failure, and so does a file that
    // is there but empty.
    const auto ended = fetches_.extract(path);
    for (const Caller &caller : std::as_const(ended.mapped().callers))
        if (data.isEmpty())
            caller.failure(caller.task);
        else
            caller.success(caller.task, data);
}
