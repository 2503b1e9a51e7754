/*
 * Fills a media item from the description of an online song and, when asked to, stores the song's
 * list of addresses under a key made from its id. The item's own address and duration come from
 * the audition entry for the set audition type; without such an entry both stay as they were.
 */
#include "foundation/settings/RaSetting.h"
#include "library/LibraryServices.h"
#include "library/records/MediaItem.h"
#include "platform/core/Values.h"

MediaItem::MediaItem(const OnlineMusicInfoModel &song, bool cacheUrl) {
    updateMediaItemWithOnlineMusicInfo(song);
    if (!cacheUrl)
        return;
    QVariantList urls;
    for (const auto &info : song.url_info)
        urls.append(info.toDictionary().toVariantMap());
    libraryServices().storeOnlineMusicDict(
        {{QStringLiteral("IdentifierOfMediaItem"), song.song_id}, {QStringLiteral("url_list"), urls}},
        QStringLiteral("requestDownloadUrl%1").arg(song.song_id));
}

void MediaItem::updateMediaItemWithOnlineMusicInfo(const OnlineMusicInfoModel &song) {
    setItemWithId(songId_, LocationType::Online, song.song_name, song.singer_name, song.album_name);
    persistentID_ = song.song_id;
    artistId_ = song.singer_id;
    rating_ = song.pick_count;
    realBitrate_ = song.getMaxBitrate();
    mvUrls_ = song.mv_list;
    downloadUrls_ = song.url_info;
    auditionUrls_ = song.audition_list;
    if (const auto *info = song.getAuditionUrlInfoByQualityType(RaSetting::getAuditionType())) {
        setUrl(QUrl(info->url));
        setDuration(secondsFromString(info->duration));
    }
}

int MediaItem::secondsFromString(const QString &minutesAndSeconds) {
    const auto parts = minutesAndSeconds.split(u':');
    // "3:25" gives 3 * 60 + 25 = 205, while "1:02:03" has three parts and gives 0.
    if (parts.size() != 2)
        return 0;
    constexpr int SecondsInMinute = 60;
    // A negative sum becomes 0, and one too large becomes the largest int.
    return static_cast<int>(
        std::clamp<qint64>(Values::integer(parts[0]) * SecondsInMinute + Values::integer(parts[1]), 0,
                           std::numeric_limits<int>::max()));
}
