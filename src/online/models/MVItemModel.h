/*
 * Holds one music video and fills it from a reply; ModelArchive writes the same six keys, so the
 * same parse also reads a video back.
 */
#pragma once

#include "foundation/network/ReplyEntry.h"

// A music video, in two qualities.
struct MVItemModel {
    int item_id = 0;
    QString mv_name;
    QString singer;
    QString pic_url;
    QString url_low;
    QString url_high;

    // Each field is assigned, so nothing of an earlier parse stays.
    void parseFromData(const ReplyEntry &data) {
        item_id = data.integer("id");
        mv_name = data.name("mv_name");
        singer = data.name("singer");
        pic_url = data.webAddress("pic_url");
        url_low = data.webAddress("url_low");
        url_high = data.webAddress("url_high");
    }

    bool operator==(const MVItemModel &) const = default;
};
