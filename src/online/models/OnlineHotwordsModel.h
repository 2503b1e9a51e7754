/*
 * Keeps a search word and its picture's address, under the keys that ModelArchive writes as well.
 */
#pragma once

#include "foundation/network/ReplyEntry.h"

// Something that many people search for.
struct OnlineHotwordsModel {
    QString word;
    QString pic;

    void parseFromData(const ReplyEntry &data) {
        word = data.name("word");
        pic = data.webAddress("pic");
    }

    bool operator==(const OnlineHotwordsModel &) const = default;
};
