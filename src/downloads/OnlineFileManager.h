#pragma once

#include "downloads/GeneralDownloader.h"
#include "foundation/base/RaBaseSingleton.h"

#include <map>

// Delivers the contents of a file, which it first downloads into its folder if it isn't there. All who ask
// for one file share one download. Main thread.
class OnlineFileManager : public RaBaseSingleton<OnlineFileManager>, private DownloadManagerDelegate {
public:
    using Success = Deferred<const RequestInfoPtr &, const QByteArray &>;
    using Failure = Deferred<const RequestInfoPtr &>;

    void downloadFileWithRequestInfo(const RequestInfoPtr &task, const QString &folder,
                                     const Success &success, const Failure &failure);
    void downloadFileWithRequestInfos(const QList<RequestInfoPtr> &tasks, const QString &folder,
                                      const Success &success, const Failure &failure);

    // Nobody hears of the file any more. Its download goes on, for whoever asks next.
    void cancelRequestInfo(const RequestInfo &task, const QString &folder);
    void cancelRequestInfos(const QList<RequestInfoPtr> &tasks, const QString &folder);
    void cancelAllDownloadTask();

private:
    struct Caller {
        RequestInfoPtr task;
        Success success;
        Failure failure;
    };
    struct Fetch {
        QList<Caller> callers;
        std::unique_ptr<GeneralDownloader> downloader;
    };

    void downloadFinished(const RequestInfoPtr &task, const QString &path) override;
    void downloadFailed(const RequestInfoPtr &task, const QString &path) override;
    void read(const QString &path, const Deferred<> &whenMissing);
    void deliver(const QString &path, const QByteArray &data);

    std::map<QString, Fetch> fetches_; // by the file's path
    const std::shared_ptr<DownloadManagerDelegate> self_{static_cast<DownloadManagerDelegate *>(this),
                                                         [](auto *) {}};
};
