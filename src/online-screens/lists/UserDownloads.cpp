#include "online-screens/lists/UserDownloads.h"

#include "downloads/DownloadQueue.h"
#include "platform/core/Values.h"

void UserDownloads::start(const OnlineMusicUrlInfoModel &file, const OnlineMusicInfoModel &song,
                          const QString &origin) {
    auto &queue = DownloadQueue::sharedDownloadQueue();
    queue.addRequest(DownloadingMusicRequestInfo::create(file, song, origin), DownloadPriority::User);
    queue.startQueue(DownloadPriority::User);
}

UserDownloads::Batch UserDownloads::batchOf(const QList<OnlineMusicInfoModel> &songs, int qualityType,
                                            const QString &origin) {
    Batch batch;
    for (const auto &song : songs) {
        if (const auto *file = song.getUrlInfoByQualityType(qualityType); file && !file->url.isEmpty()) {
            batch.tasks.append(DownloadingMusicRequestInfo::create(*file, song, origin));
            batch.megabytes += Values::real(file->size);
        }
    }
    return batch;
}

void UserDownloads::start(const QList<RequestInfoPtr> &tasks) {
    if (tasks.isEmpty())
        return;
    auto &queue = DownloadQueue::sharedDownloadQueue();
    queue.addArrayRequest(tasks, DownloadPriority::User);
    queue.startQueue(DownloadPriority::User);
}

QString UserDownloads::titleOf(const OnlineMusicUrlInfoModel &file, const QString &beforeBracket) {
    return QStringLiteral("%1 %2%3(%4 %5kbps)")
        .arg(file.type_description(), file.size, beforeBracket, file.format, QString::number(file.bitrate));
}
