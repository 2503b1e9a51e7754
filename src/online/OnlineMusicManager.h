#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "online/OnlineNotices.h"

class OnlineAnnouncer;
class OrvanOnlineMusicSDK;

// The one way to ask the music service. Answers come as the notices of OnlineNotices.h: from the cache before
// the call returns, else later. Without a service every request fails in the loop's next turn. Main thread.
class OnlineMusicManager : public RaBaseSingleton<OnlineMusicManager> {
    friend RaBaseSingleton;

public:
    static OnlineMusicManager &getInstance() { return shared(); } // asks for the service's configuration
    ~OnlineMusicManager();

    // Whether the service serves this place. Until it has answered, this asks it again and says yes.
    [[nodiscard]] bool isIPValid();
    void checkIP();
    [[nodiscard]] bool canDownload() const;
    [[nodiscard]] bool isTalentShowEnable() const { return isTalentShowEnable_; }
    void setIsTalentShowEnable(bool enabled) { isTalentShowEnable_ = enabled; }

    void cancelOneRequestByType(RequestType type);    // all of that type; they get no answer
    void cancelRequest(const OnlineRequest &request); // one alone: others may have asked the same

    void requestIndexList();
    // These two are true when the answer is yet to come.
    // The charts are answered from the cache and once more.
    bool requestSubSongListById(int listId);
    bool requestFMChannelList(const OnlineListInfoModel &list);
    void requestSingerListByType(int category, int page);
    void requestFMRadioList(int listId);
    void requestFMRadioSongs(int channelId);
    void requestMVListById(int listId, int page);
    void requestSplashWithVersion(int version);

    void requestPlaza();
    void requestPlazaWithVersion(int version, int page);
    [[nodiscard]] std::optional<PlazaAnswer> cachedPlaza() const; // today's first page

    // Song lists, singers, radio channels and albums; for other lists nothing happens. Pages begin with 1. A
    // list whose count is 0 learns it. Without the service a collected list's songs are those of an earlier
    // day.
    void requestOnlineListSongs(const OnlineListPtr &list, int page, bool readCache = true);
    // Keeps a list that the user collects on the disk: its first page at once, the others as they come.
    void saveSongListTypeToDisk(const OnlineListInfoModel &list);
    void removeSongListTypeFromDisk(const OnlineListInfoModel &list);

    void searchSongsWithParam(const SearchParameters &search);
    void searchAlbum(const QString &text, int page);
    void requestSearchAssociativeWords(const QString &text);
    void requestHotwords(); // the stored ones at once, fresh ones later
    [[nodiscard]] bool isHotwordsCacheExpired() const;

    // Answered by OMMessage_GetUrlListBySongId; without a network before the call returns.
    void requestDownloadUrl(int songId, bool readCache = false);
    void requestDownloadUrlBySongIds(const QList<int> &songIds); // in place of an earlier one
    [[nodiscard]] QList<OnlineMusicUrlInfoModel> getUrlsFromCacheBySongId(int songId) const;

private:
    OnlineMusicManager();

    const std::unique_ptr<OnlineAnnouncer> announcer_;
    const std::unique_ptr<OrvanOnlineMusicSDK> onlinemusicSDK_;
    bool isTalentShowEnable_ = false;
};
