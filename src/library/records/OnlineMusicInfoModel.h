#pragma once

#include "library/records/OnlineMusicUrlInfoModel.h"

class MediaItem;

// A song as the online service describes it.
struct OnlineMusicInfoModel {
    int song_id = 0;
    QString song_name;
    int pick_count = 0; // how often it was picked
    QString singer_name;
    QString publish; // in no reply; archives keep it
    QString album_name;
    int singer_id = 0;
    QList<OnlineMusicUrlInfoModel> url_info; // to download
    QList<OnlineMusicUrlInfoModel> mv_list;
    QList<OnlineMusicUrlInfoModel> audition_list; // to listen to

    [[nodiscard]] static OnlineMusicInfoModel withSongId(int id);
    // Nothing unless the record is an online song.
    [[nodiscard]] static std::optional<OnlineMusicInfoModel>
    onlineMusicInfoWithMediaItem(const MediaItem &item);

    void parseFromData(const ReplyEntry &data); // its files come after those that the song has
    [[nodiscard]] QVariantMap toDictionary() const;
    [[nodiscard]] bool isEqual(const OnlineMusicInfoModel &other) const { return song_id == other.song_id; }

    // The choices of a file point into the song's lists, and are null when nothing fits. Of two files of one
    // quality the later wins.

    // To download: the wanted quality, else the nearest lower one, else the highest.
    [[nodiscard]] const OnlineMusicUrlInfoModel *getUrlInfoByQualityType(int type) const;
    [[nodiscard]] QString getUrlByQualityType(int type) const;
    // The last download of at most that bit rate; above 320 every one counts.
    [[nodiscard]] const OnlineMusicUrlInfoModel *getUrlInfoByBitrate(int bitrate) const;
    // The best of the small downloads: up to type 1 for network 0, up to type 2 for network 1.
    [[nodiscard]] QString getUrlByNetworkType(int network) const;
    [[nodiscard]] int getMaxBitrate() const; // of the downloads

    // To listen to: the wanted quality, else the nearest lower one. Nothing for type 0.
    [[nodiscard]] const OnlineMusicUrlInfoModel *getAuditionUrlInfoByQualityType(int type) const {
        return getUrlInfoFromArray(audition_list, type);
    }
    [[nodiscard]] static const OnlineMusicUrlInfoModel *
    getUrlInfoFromArray(const QList<OnlineMusicUrlInfoModel> &files, int type);

    [[nodiscard]] bool haveMV() const { return !mv_list.isEmpty(); }
    [[nodiscard]] QList<OnlineMusicUrlInfoModel> getDownloadUrlInfo() const { return url_info; }

    bool operator==(const OnlineMusicInfoModel &) const = default;
};
