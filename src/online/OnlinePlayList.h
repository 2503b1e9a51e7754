#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "online/OnlineNotices.h"
#include "platform/core/RetryDelay.h"
#include "playback/queue/SongsOfList.h"

// The online list that plays. The library doesn't have it, so it is kept for the next start; and the service
// gives it page by page, so the next page is fetched when the queue's end comes near. Main thread.
class OnlinePlayList : public RaBaseSingleton<OnlinePlayList> {
public:
    [[nodiscard]] static bool isSearch(const OnlineListInfoModel &list); // for its title
    // How a page of the list's songs is asked for; nothing where the service has no pages.
    [[nodiscard]] static std::optional<OnlineRequest> requestForPage(const OnlineListPtr &list, int page);

    // The songs that are there, from that one on, and then those of the further pages; 0: there are none.
    void play(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info, int first = 0,
              int nextPage = 0);
    // The queue has come to its end: whether there are further pages, and the next is being fetched.
    [[nodiscard]] bool fetchMoreSongs();
    ListWithSongs restore(); // after a restart; without a list when none was played

private:
    friend RaBaseSingleton;
    OnlinePlayList();

    void begin(const QList<OnlineMusicInfoModel> &songs, const OnlineListInfoModel &info, int nextPage);
    void keep(const ListTypeNormal *playing) const; // unless that is the same already
    [[nodiscard]] bool isPlaying() const;
    void fetchIfDue();
    [[nodiscard]] bool isEndNear() const;
    void take(const SongsAnswer &answer);
    void tryAgain(const OnlineRequest &failed);

    ListPtr list_; // as the player has it
    OnlineListPtr info_;
    QList<OnlineMusicInfoModel> songs_;
    int nextPage_ = 0;
    std::optional<OnlineRequest> awaited_;
    RetryDelay retryDelay_;
    Timer retry_;
    std::vector<Observation> observations_;
};
