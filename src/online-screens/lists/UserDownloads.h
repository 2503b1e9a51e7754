#pragma once

#include "downloads/RequestInfo.h"
#include "library/records/OnlineMusicInfoModel.h"

// From a choice on the screen to the queue of the user's own downloads. The origin is the title of the list
// that the songs come from. An older copy of a song stays until the new one is whole. Where downloads have to
// wait for Wi-Fi, the user is told so.
namespace UserDownloads {

// False when nothing has begun: the song was in the queue already, or has to wait.
bool start(const OnlineMusicUrlInfoModel &file, const OnlineMusicInfoModel &song, const QString &origin);

struct Batch {
    QList<RequestInfoPtr> tasks;
    double megabytes = 0;
};
// Each song in that quality or the nearest that it has; one without an address is left out.
[[nodiscard]] Batch batchOf(const QList<OnlineMusicInfoModel> &songs, int qualityType, const QString &origin);
void start(const QList<RequestInfoPtr> &tasks);

// A file in a menu of qualities: "标准音质 3.42M (mp3 128kbps)".
[[nodiscard]] QString titleOf(const OnlineMusicUrlInfoModel &file,
                              const QString &beforeBracket = QStringLiteral(" "));

} // namespace UserDownloads
