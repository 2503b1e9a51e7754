#include "playback/queue/SongsOfFiles.h"

#include "foundation/text/Text.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "playback/queue/SplashSound.h"

#include <QFileInfo>

namespace {

MediaItemPtr songOfFile(const QString &path) {
    static int lastId = SplashSoundId;
    const auto item = std::make_shared<MediaItem>();
    item->setItemWithId(--lastId, LocationType::AbsolutePath, fileNameWithNoExtension(path), {}, {});
    item->setFilePath(QFileInfo(path).absoluteFilePath());
    return item;
}

ConcreteMediaItemPtr readTags(const MediaItem &item) {
    return ConcreteMediaItem::concreteMediaItemOfAbsoulteUrlWithPath(item.contentOfURL());
}

void setTags(MediaItem &item, const ConcreteMediaItemPtr &tags) {
    if (!tags)
        return;
    item.setItemWithId(item.songId(), item.locationType(), tags->title(), tags->artist(), tags->album());
    item.setDuration(tags->duration());
    item.setEmbededPicExist(tags->embededPicExist());
}

} // namespace

QList<MediaItemPtr> songsOfFiles(const QStringList &paths) {
    QList<MediaItemPtr> items;
    for (const QString &path : paths)
        items.append(songOfFile(path));
    if (!items.isEmpty())
        setTags(*items.first(), readTags(*items.first()));
    DispatchQueue::global().async([items] {
        for (const MediaItemPtr &item : items.mid(1))
            RunLoop::onMain({Unowned, [item, tags = readTags(*item)] { setTags(*item, tags); }});
    });
    return items;
}
