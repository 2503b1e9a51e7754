#include "library/records/OnlineMusicInfoModel.h"

#include <algorithm>

const OnlineMusicUrlInfoModel *OnlineMusicInfoModel::getAuditionUrlInfoByQualityType(int type) const {
    const OnlineMusicUrlInfoModel *nearest = nullptr;
    for (const auto &info : audition_list)
        if (info.type > 0 && info.type <= type && (!nearest || info.type >= nearest->type))
            nearest = &info;
    return nearest;
}

int OnlineMusicInfoModel::getMaxBitrate() const {
    int highest = 0;
    for (const auto &info : url_info)
        highest = std::max(highest, info.bitrate);
    return highest;
}
