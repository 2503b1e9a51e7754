#pragma once

#include "online/ListPages.h"
#include "online/OnlineNotices.h"
#include "platform/core/RetryDelay.h"

// Brings all songs of an online list, page after page. It asks on Wi-Fi only and, where the service doesn't
// answer, again. It ends with its handle.
class WholeList {
public:
    // Later than the constructor, once for each page. It may end this with the last.
    using TakePage = std::function<void(const QList<OnlineMusicInfoModel> &songs, bool isLast)>;

    WholeList(const OnlineListInfoModel &list, TakePage takePage);

private:
    void askIn(Milliseconds delay);
    void ask();
    void take(const SongsAnswer &answer);

    const OnlineListPtr list_; // a copy of its own, by which it knows its answers
    const TakePage takePage_;
    ListPages pages_;
    bool isAwaiting_ = false;
    RetryDelay retryDelay_;
    Timer next_;
    std::vector<Observation> observations_;
};
