#pragma once

#include "foundation/network/ReplyEntry.h"

// A picture for the start of the program on certain days, perhaps with a sound.
struct SplashItemModel {
    QString date; // ranges of days
    QString large_pic_url;
    QString middle_pic_url;
    QString small_pic_url;
    QString audio_url;
    QString label;

    void parseFromData(const ReplyEntry &data) {
        date = data.text("date");
        large_pic_url = data.webAddress("ios_large_pic_url");
        middle_pic_url = data.webAddress("ios_middle_pic_url");
        small_pic_url = data.webAddress("ios_small_pic_url");
        audio_url = data.webAddress("audio");
        label = data.text("label");
    }

    bool operator==(const SplashItemModel &) const = default;
};
