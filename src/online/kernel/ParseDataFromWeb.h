#pragma once

#include "online/kernel/RaApiKernel.h"

// A poster of the online home.
struct MusicCirclePoster {
    static constexpr int WebPage = 3;

    int posterType = 0; // any other than WebPage opens a post
    QString pictureUrlString;
    QString descriptionString; // the page's address, or the post's message id

    [[nodiscard]] QString description() const;
};

// A new song, as the music circle's message that presents it.
struct MusicCircleRecommendSingleSong {
    QString messageID;
    QString title;
    bool isFirstPublic = false;
    QString pictureUrlString;

    [[nodiscard]] QString description() const;
};

// The new songs of one week.
struct MusicCircleRecommendSongList {
    int year = 0;
    int week = 0;
    QList<MusicCircleRecommendSingleSong> singSongs = {};

    [[nodiscard]] QString description() const;
};

// Reads the answers to RequestWebData: each takes RaApiAnswer::object, and gives nothing for a failure.
namespace ParseDataFromWeb {

struct MoreNewSongs {
    QList<MusicCircleRecommendSingleSong> singleSongs;
    QList<MusicCircleRecommendSongList> albums; // in the order of their first songs
    std::optional<int> pages;
};

[[nodiscard]] bool resultForDataFromWeb(const QVariant &reply); // its "code" is the number 1

[[nodiscard]] std::optional<QList<MusicCirclePoster>> dataForPoster(const QVariant &reply);
[[nodiscard]] std::optional<QList<MusicCircleRecommendSingleSong>> dataForNewSongs(const QVariant &reply);
[[nodiscard]] std::optional<MoreNewSongs> dataForMoreNewSongs(const QVariant &reply);
// Fills the record from the reply's first post. False after a failure, and when there is no post.
bool dataForOnePost(const QVariant &reply, RaModel &post);

[[nodiscard]] QStringList
idsForInputParameters(const RaApiAnswer &answer); // the messages that were asked about
// As the music circle keeps a favourite message; empty when a text is null.
[[nodiscard]] QVariantMap constructOneFavoriteMessage(const QString &messageId, const QString &timestamp);

} // namespace ParseDataFromWeb
