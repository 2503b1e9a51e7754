#include "online-screens/lists/UserDownloads.h"

#include "downloads/DownloadQueue.h"
#include "platform/core/Values.h"
#include "screen-framework/SharedScreens.h"

namespace {

void startUserQueue() {
    DownloadQueue::sharedDownloadQueue().startQueue(DownloadPriority::User);
    sharedScreens().meteredNetworkAlert();
}

} // namespace

void UserDownloads::start(const OnlineMusicUrlInfoModel &file, const OnlineMusicInfoModel &song,
                          const QString &origin) {
    DownloadQueue::sharedDownloadQueue().addRequest(DownloadingMusicRequestInfo::create(file, song, origin),
                                                    DownloadPriority::User);
    startUserQueue();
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
    DownloadQueue::sharedDownloadQueue().addArrayRequest(tasks, DownloadPriority::User);
    startUserQueue();
}

QString UserDownloads::titleOf(const OnlineMusicUrlInfoModel &file, const QString &beforeBracket) {
    return QStringLiteral("%1 %2%3(%4 %5kbps)")
        .arg(file.type_description(), file.size, beforeBracket, file.format, QString::number(file.bitrate));
}
