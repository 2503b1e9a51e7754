#pragma once

#include "online/OnlineRequest.h"
#include "online/ServiceAddress.h"
#include "online/models/OnlineMusicUrls.h"
#include "platform/net/HttpQueue.h"

#include <list>

// Hears of the end of each request but the configuration's, once,
// and never before the request's call returns.
class OnlineMusicDelegate {
public:
    virtual ~OnlineMusicDelegate() = default;
    virtual void didGetReply(const OnlineRequest &request,
                             const ReplyEntry &reply) = 0; // whatever its "code"
    // No address, no connection, or an error status.
    virtual void didFail(const OnlineRequest &request) = 0;
    virtual void wasRefusedWithoutWifi(const OnlineRequest &request) = 0;
    // Not by the service, but by a proxy or a network that wants a log-in: ProxyWantsLogIn,
    // NetworkWantsLogIn.
    virtual void wasAnsweredOnTheWay(const OnlineRequest &request, int status) = 0;
    virtual void didGetInvalidIP(const OnlineRequest &request) = 0; // from the configuration
};

// The client of the music service: it builds the requests, runs them in a queue of its own and reads the
// replies. Only OnlineMusicManager uses it. Main thread.
class OrvanOnlineMusicSDK {
public:
    enum class IPCheck { NoAnswer = 0, Served = 1, Refused = 2 };

    // Suspended, with the request for the configuration waiting. The delegate outlives it.
    explicit OrvanOnlineMusicSDK(OnlineMusicDelegate &delegate);

    void start() { resume(); }
    void pause() { requestQueue_.setSuspended(true); }
    void resume() { requestQueue_.setSuspended(false); }
    [[nodiscard]] bool isRunning() const { return !requestQueue_.isSuspended(); }
    // Nobody hears of what is cancelled.
    void cancel() {
        requestQueue_.cancelAll();
        readings_.clear();
    }
    void cancelWhere(const std::function<bool(const OnlineRequest &)> &isMeant);

    void requestGlobalInfo();
    void requestPlaza();
    void requestPlazaWithVersion(int version, int page);
    void requestSubSongListById(int listId);
    void requestSingerListByType(int category, int page);
    void requestFMRadioList(int listId);
    void requestFMRadioSongs(int channelId);
    void requestFMChannelList(const OnlineListInfoModel &list);
    void searchSongsWithParam(const SearchParameters &search);
    void requestDownloadUrl(int songId);
    void requestDownloadUrlBySongIds(const QList<int> &songIds);
    void requestSearchAssociativeWords(const QString &text);
    void requestHotwords();
    void requestIndexList();
    void requestSplashWithVersion(int version);
    void requestMVListById(int listId, int page);
    // Nothing is asked for a list that holds no songs.
    void requestOnlineListSongs(const OnlineListPtr &list, int page, bool needNotification);
    [[nodiscard]] static bool holdsSongs(const OnlineListInfoModel &list);

    // What the configuration said.
    [[nodiscard]] IPCheck IPCheckResult() const { return ipCheckResult_; }
    [[nodiscard]] bool canDownloadMusic() const { return canDownloadMusic_; }
    [[nodiscard]] const OnlineMusicUrls &onlinemusicUrls() const { return onlinemusicUrls_; }

private:
    void ask(const OnlineRequest &request, Service service, const QString &path, Query query = {});
    void add(const OnlineRequest &request, const QUrl &url);

    // An answer that is being read, beside the main thread: it may be long.
    struct Reading {
        OnlineRequest request;
        Lifetime lifetime = {};
    };
    void requestFinished(const HttpRequest &http);
    void take(const HttpRequest &http, const ReplyEntry &reply);
    void requestFailed(const HttpRequest &http);
    void readConfiguration(const OnlineRequest &request, const ReplyEntry &reply);

    OnlineMusicDelegate &delegate_;
    OnlineMusicUrls onlinemusicUrls_;
    IPCheck ipCheckResult_ = IPCheck::NoAnswer;
    bool canDownloadMusic_ = true;
    HttpQueue requestQueue_;
    std::list<Reading> readings_;
    Lifetime lifetime_;
};
