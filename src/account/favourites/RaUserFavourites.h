#pragma once

#include "account/favourites/IdsAtService.h"
#include "account/favourites/RaUserRequestQueue.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "platform/core/RunLoop.h"

namespace Notices {
inline constexpr Notice<> FavouritesPulling{u"FavouritesPulling"};
inline constexpr Notice<PullResult> FavouritesPulled{u"FavouritesPulled"}; // only after a success
} // namespace Notices

// One user's favourite songs at the service, by their online ids. Screens go through SongsCollector.
class RaUserFavourites : public RaUserRequestQueue {
public:
    using Changed = Deferred<ChangeAnswer, const QList<int> &>;
    using SongInfos = Deferred<bool, const QList<OnlineMusicInfoModel> &>;

    void setAccessToken(const QString &token) { accessToken_ = token; }
    void setRuid(qint64 userId); // another one is pulled
    void setBackupData(const QVariant &ids) { favList_.restore(songIdsOf(ids)); }

    [[nodiscard]] const QList<int> &favSongs() const { return favList_.ids(); }

    // Without ids these two do nothing at all.
    RequestCode addFavourite(const QList<int> &ids, const Changed &handler);
    RequestCode removeFavourite(const QList<int> &ids, const Changed &handler);
    RequestCode fetchSongInfos(const QList<int> &ids, const SongInfos &handler);

    // It takes the place of a pull that is still on its way.
    RequestCode updateNewest(const Deferred<PullResult> &handler);
    void syncWithStateAndNotification();

    [[nodiscard]] static QList<int> songIdsOf(const QVariant &list);

private:
    RequestCode change(Change change, const QList<int> &ids, const Changed &handler);

    QString accessToken_;
    qint64 ruid_ = 0;
    IdsAtService<int> favList_;
    RequestCode pull_;
    std::optional<Milliseconds> updateTime_;
};
