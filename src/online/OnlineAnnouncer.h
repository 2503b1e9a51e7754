#pragma once

#include "online/OrvanOnlineMusicSDK.h"

// The answering side of OnlineMusicManager: makes models of each reply, posts them under the notice of the
// request's type, and has them kept in the cache.
class OnlineAnnouncer final : public OnlineMusicDelegate {
public:
    void didGetReply(const OnlineRequest &request, const ReplyEntry &reply) override;
    void didFail(const OnlineRequest &request) override;
    void wasRefusedWithoutWifi(const OnlineRequest &request) override;
    void wasAnsweredOnTheWay(const OnlineRequest &request, int status) override;
    void didGetInvalidIP(const OnlineRequest &request) override;
};
