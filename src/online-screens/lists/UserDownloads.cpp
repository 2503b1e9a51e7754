/*
 * Puts the user's chosen songs into the shared download queue at User priority and sets it going.
 * One song is added directly; for several, batchOf builds the requests and adds up their sizes
 * first, without touching the queue, and the caller then hands the tasks to start.
 */
#include "online-screens/lists/UserDownloads.h"

#include "downloads/DownloadQueue.h"
#include "platform/core/Values.h"
#include "screen-framework/SharedScreens.h"

namespace {

// The alert is called whether or not the queue runs; only the queue's own answer is returned.
bool startUserQueue() {
    const bool runs = DownloadQueue::sharedDownloadQueue().startQueue(DownloadPriority::User);
    sharedScreens().meteredNetworkAlert();
    return runs;
}

} // namespace

bool UserDownloads::start(const OnlineMusicUrlInfoModel &file, const OnlineMusicInfoModel &song,
                          const QString &origin) {
    const bool isNew = DownloadQueue::sharedDownloadQueue().addRequest(
        DownloadingMusicRequestInfo::create(file, song, origin), DownloadPriority::User);
    // startUserQueue stands first so that && can't skip it: a song that is already queued still
    // sets the queue going.
    return startUserQueue() && isNew;
}

UserDownloads::Batch UserDownloads::batchOf(const QList<OnlineMusicInfoModel> &songs, int qualityType,
                                            const QString &origin) {
    Batch batch;
    for (const auto &song : songs) {
        // A song with no file or an empty url adds neither a task nor megabytes.
        if (const auto *file = song.getUrlInfoByQualityType(qualityType); file && !file->url.isEmpty()) {
            batch.tasks.append(DownloadingMusicRequestInfo::create(*file, song, origin));
            batch.megabytes += Values::real(file->size);
        }
    }
    return batch;
}

void UserDownloads::start(const QList<RequestInfoPtr> &tasks) {
    // With nothing to add, neither the queue nor the alert is called.
    if (tasks.isEmpty())
        return;
    DownloadQueue::sharedDownloadQueue().addArrayRequest(tasks, DownloadPriority::User);
    startUserQueue();
}

QString UserDownloads::titleOf(const OnlineMusicUrlInfoModel &file, const QString &beforeBracket) {
    return QStringLiteral("%1 %2%3(%4 %5kbps)")
        .arg(file.type_description(), file.size, beforeBracket, file.format, QString::number(file.bitrate));
}
