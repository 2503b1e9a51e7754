#pragma once

#include "account/favourites/IdsAtService.h"
#include "account/favourites/ListId.h"
#include "account/favourites/RaUserRequestQueue.h"
#include "foundation/network/ReplyEntry.h"
#include "platform/core/RunLoop.h"

namespace Notices {
inline constexpr Notice<> RaUserSonglistsUpdating{u"RaUserSonglistsUpdating"};
inline constexpr Notice<PullResult> RaUserSonglistsUpdated{u"RaUserSonglistsUpdated"}; // after a failure too
} // namespace Notices

// One user's collected song lists at the service. Screens go through ListCollector.
class RaUserSongLists : public RaUserRequestQueue {
public:
    using Changed = Deferred<ChangeAnswer, const QList<ListId> &>;
    using Details = Deferred<bool, const QList<ReplyEntry> &>;

    void setAccessToken(const QString &token); // and pulls
    void setBackupData(const QVariant &ids) { songListsData_.restore(ListId::fromList(ids)); }

    [[nodiscard]] const QList<ListId> &songLists() const { return songListsData_.ids(); }

    RequestCode addSongLists(const QList<ListId> &ids, const Changed &handler);
    RequestCode removeSongLists(const QList<ListId> &ids, const Changed &handler);
    RequestCode fetchlistsDetail(const QList<ListId> &ids, const Details &handler);

    // At most one in ten seconds is sent. It takes the place of one that is still on its way.
    RequestCode updatedNewestWithFinishedBlock(const Deferred<PullResult> &handler);
    void syncListsWithStateAndNotification();

private:
    RequestCode change(Change change, const QList<ListId> &ids, const Changed &handler);
    [[nodiscard]] QUrl addressWithToken(const QString &path) const;

    QString accessToken_;
    IdsAtService<ListId> songListsData_;
    RequestCode pull_;
    std::optional<Milliseconds> updateTime_;
};
