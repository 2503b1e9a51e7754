#pragma once

#include "online/models/OnlineListInfoModel.h"

enum class RequestType {
    Configuration = 1,
    Plaza = 2,
    SubLists = 6,
    SingerList = 8,
    RadioList = 9,
    RadioSongs = 10,
    ChannelList = 11,
    SongSearch = 12,
    AlbumSearch = 13,
    UrlList = 15,
    UrlLists = 16,
    Suggestions = 17,
    HotWords = 18,
    IndexList = 20,
    Splash = 21,
    MVList = 22,
    ListSongs = 23,
};

// What was asked of the music service. It comes back with the answer.
struct OnlineRequest {
    RequestType requestType;
    int tag = 0; // the subject: a list's or song's id, a category, a version; of a search its page
    int page = 1;
    bool notification = true; // false: only to refresh the cache
    QString search = {};
    OnlineListPtr onlinelist = {}; // whose songs are wanted

    bool operator==(const OnlineRequest &) const = default;
};

struct SearchParameters {
    enum Type { Songs = 0, Albums = 1 };

    QString searchString;
    int page = 1;
    Type type = Songs;
    QString sugg = {}; // what had been typed when a suggestion was chosen
};
