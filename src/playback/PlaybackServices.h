#pragma once

#include "library/records/OnlineMusicInfoModel.h"
#include "platform/core/Notice.h"
#include "playback/queue/SongsOfList.h"

#include <QString>
#include <functional>

struct UrlListAnswer {
    int onlineSongId = 0;
    std::optional<OnlineMusicInfoModel> song =
        {}; // none: the request failed, or the cache has the files alone
    QList<OnlineMusicUrlInfoModel> url_list = {}; // to download
    bool isFromCache = false;
    bool isUnanswered = false; // the service couldn't be asked ...
    int statusOnTheWay = 0;    // ... for something else has answered: ProxyWantsLogIn, NetworkWantsLogIn
};

// What the floors above tell the player.
namespace Notices {
inline constexpr Notice<UrlListAnswer> OMMessage_GetUrlListBySongId{u"OMMessage_GetUrlListBySongId"};
inline constexpr Notice<> SongsCollectionChanged{u"SongsCollectionChanged"};
} // namespace Notices

// What the player asks of parts that it doesn't know. Set once, when the application starts.
struct PlaybackServices {
    // Before a song begins: the effects start anew.
    std::function<void()> resetAudioEffects = [] {};

    // The start-up sound is over: on with the list and the song played last, if there are any.
    std::function<void()> gotoSongsListPlayedRecently = [] {};

    // Asks the user; the answer comes on the main thread.
    struct Question {
        QString title;
        QString message;
        QString no;
        QString yes;
    };
    std::function<void(const Question &, std::function<void(bool yes)>)> ask =
        [](const Question &, const std::function<void(bool)> &answered) { answered(false); };

    // The lyric outside the program's window, and a word on the song
    // that begins while it is in the background.
    std::function<void(bool shown)> showLockedScreenLyric = [](bool) {};
    std::function<void(bool shown)> showControlCenterLyric = [](bool) {};
    std::function<void(const QString &text)> whenAppInBackgroundShowPlayingMusic = [](const QString &) {};

    // Asks the online service where the song can be heard. The answer is the notification
    // OMMessage_GetUrlListBySongId; without the service it knows nothing.
    std::function<void(int onlineSongId)> requestDownloadUrl = answerNothing;
    // The online list that was played last, with its songs.
    std::function<ListWithSongs()> lastOnlineList = [] { return ListWithSongs(); };
    // Asks for more of its songs, which join the queue as soon as they are there. False when that has all.
    std::function<bool()> fetchMoreSongs = [] { return false; };
    // The file of a song that was downloaded to be heard offline; null without one.
    std::function<QString(int onlineSongId)> offlinePath = [](int) { return QString(); };
    // It has new addresses, which the library notes if it has the song.
    std::function<void(const OnlineMusicInfoModel &)> updateFavoriteOnlineSong =
        [](const OnlineMusicInfoModel &) {};

private:
    static void answerNothing(int onlineSongId);
};

[[nodiscard]] PlaybackServices &playbackServices();
