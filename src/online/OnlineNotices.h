#pragma once

#include "library/records/OnlineMusicInfoModel.h"
#include "online/OnlineRequest.h"
#include "online/models/MVItemModel.h"
#include "online/models/OnlineHotwordsModel.h"
#include "online/models/SplashItemModel.h"
#include "platform/core/Notice.h"

// An answer of the music service. The list, category or channel that it is about is userinfo.tag, its page
// userinfo.page, and the list whose songs it brings userinfo.onlinelist.
template <class Model>
struct OnlineAnswer {
    OnlineRequest userinfo;
    bool succeeded = false;
    QList<Model> data = {};
    std::optional<int> allpage = {};  // of the whole result, where the service tells
    std::optional<int> allcount = {}; // likewise
};

using SongsAnswer = OnlineAnswer<OnlineMusicInfoModel>;
using ListsAnswer = OnlineAnswer<OnlineListPtr>;
using AlbumsAnswer = OnlineAnswer<std::shared_ptr<OnlineAlbumInfoModel>>;
using VideosAnswer = OnlineAnswer<MVItemModel>;

struct PlazaAnswer : SongsAnswer {
    int curr_page = 0;
    int version = 0;
    int ttl = 0; // seconds until there is a newer one
};

struct SearchAnswer : SongsAnswer {
    QList<OnlineListPtr> singer = {}; // the singers that were found
};

struct SplashAnswer {
    QList<SplashItemModel> data;
    int version = 0;
};

// What OnlineMusicManager posts, on the main thread. A request that isn't cancelled ends in one of these; one
// without a "...Failed" of its own tells of a failure by `succeeded`.
// OMMessage_GetUrlListBySongId stands in PlaybackServices.h.
namespace Notices {
inline constexpr Notice<PlazaAnswer> OMMessage_GetPlaza{u"OMMessage_GetPlaza"};
inline constexpr Notice<OnlineRequest> OMMessage_GetPlazaFailed{u"OMMessage_GetPlazaFailed"};

// The service's refusal comes as the first, a failed request as the second.
inline constexpr Notice<ListsAnswer> OMMessage_GetSubSongListById{u"OMMessage_GetSubSongListById"};
inline constexpr Notice<OnlineRequest> OMMessage_GetSubSongListByIdFailed{
    u"OMMessage_GetSubSongListByIdFailed"};

inline constexpr Notice<ListsAnswer> OMMessage_GetIndexList{u"OMMessage_GetIndexList"};
inline constexpr Notice<SongsAnswer> OMMessage_GetOnlineListSongsResult{
    u"OMMessage_GetOnlineListSongsResult"};

inline constexpr Notice<ListsAnswer> OMMessage_GetSingerListByType{u"OMMessage_GetSingerListByType"};
inline constexpr Notice<OnlineRequest> OMMessage_GetSingerListByTypeFailed{
    u"OMMessage_GetSingerListByTypeFailed"};

inline constexpr Notice<ListsAnswer> OMMessage_GetFMRadioList{u"OMMessage_GetFMRadioList"};
inline constexpr Notice<OnlineRequest> OMMessage_GetFMRadioListFailed{u"OMMessage_GetFMRadioListFailed"};
inline constexpr Notice<SongsAnswer> OMMessage_GetFMRadioSongs{u"OMMessage_GetFMRadioSongs"};
inline constexpr Notice<ListsAnswer> OMMessage_GetFMChannelList{u"OMMessage_GetFMChannelList"};

inline constexpr Notice<SearchAnswer> OMMessage_GetSearchResult{u"OMMessage_GetSearchResult"};
inline constexpr Notice<OnlineRequest> OMMessage_GetSearchResultNotFound{
    u"OMMessage_GetSearchResultNotFound"};
inline constexpr Notice<AlbumsAnswer> OMMessage_GetSearchAlbumResult{u"OMMessage_GetSearchAlbumResult"};
inline constexpr Notice<QStringList> MMGetAssociativeWord{u"MMGetAssociativeWord"}; // empty after a failure

// Never empty: a reply without words counts as failed, and those that are shown stay.
inline constexpr Notice<QList<OnlineHotwordsModel>> OMMessage_GetHotwords{u"OMMessage_GetHotwords"};
inline constexpr Notice<OnlineRequest> OMMessage_GetHotwordsFailed{u"OMMessage_GetHotwordsFailed"};

// By song id. After a failure, which is told first, it is empty.
inline constexpr Notice<OnlineRequest> OMMessage_GetUrlListBySongIdsFailed{
    u"OMMessage_GetUrlListBySongIdsFailed"};
inline constexpr Notice<QMap<int, OnlineMusicInfoModel>> OMMessage_GetUrlListBySongIds{
    u"OMMessage_GetUrlListBySongIds"};

inline constexpr Notice<SplashAnswer> OMMessage_GetSplash{u"OMMessage_GetSplash"};
inline constexpr Notice<OnlineRequest> OMMessage_GetSplashFailed{u"OMMessage_GetSplashFailed"};

inline constexpr Notice<VideosAnswer> OMMessage_GetMVListByListId{u"OMMessage_GetMVListByListId"};
inline constexpr Notice<OnlineRequest> OMMessage_GetMVListByListIdFailed{
    u"OMMessage_GetMVListByListIdFailed"};

// In place of the answer. Only those who wait for songs' addresses
// or a radio's songs get their failure first.
inline constexpr Notice<OnlineRequest> OMMessage_OnlyWIFIModeWithoutWIFI{
    u"OMMessage_OnlyWIFIModeWithoutWIFI"};
// The service doesn't serve the place where the device is.
inline constexpr Notice<OnlineRequest> OMMessage_InvalidIP{u"OMMessage_InvalidIP"};
} // namespace Notices
