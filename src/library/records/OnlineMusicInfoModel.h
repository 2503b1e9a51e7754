#pragma once

#include "library/records/OnlineMusicUrlInfoModel.h"

// A song as the online service describes it.
struct OnlineMusicInfoModel {
    int song_id = 0;
    QString song_name;
    int pick_count = 0; // how often it was picked
    QString singer_name;
    QString album_name;
    int singer_id = 0;
    QList<OnlineMusicUrlInfoModel> url_info; // to download
    QList<OnlineMusicUrlInfoModel> mv_list;
    QList<OnlineMusicUrlInfoModel> audition_list; // to listen to

    // The wanted quality, else the nearest lower one. Nothing for type 0.
    [[nodiscard]] const OnlineMusicUrlInfoModel *getAuditionUrlInfoByQualityType(int type) const;
    [[nodiscard]] int getMaxBitrate() const; // of the downloads
};
