/*
 * Sends changes of a user's favourite songs to the service, fetches song details, and pulls the
 * ids that it holds. favList_ joins the two directions: confirmed changes go into it at once, and
 * a pull's reply is corrected by those confirmed since it began. updateTime_ holds back pulls that
 * follow a reply too closely. A new user id starts a pull, whose start and success are posted as
 * notices.
 */
#include "account/favourites/RaUserFavourites.h"

#include "foundation/network/ReplyEntry.h"
#include "online/ServiceAddress.h"

#include <algorithm>

namespace {

constexpr Milliseconds BetweenPulls{100};

QStringList textsOf(const QList<int> &ids) {
    QStringList texts;
    for (const int id : ids)
        texts.append(QString::number(id));
    return texts;
}

bool isList(const QVariant &value) {
    // Asked because toList turns a value of another kind into an empty list, which would look like
    // a user without favourites.
    return value.typeId() == QMetaType::QVariantList;
}

} // namespace

QList<int> RaUserFavourites::songIdsOf(const QVariant &list) {
    QList<int> ids;
    for (const QVariant &id : list.toList())
        ids.append(ReplyEntry::integerOf(id));
    // Ids are positive, so entries that come out as 0 or less are dropped. Callers can tell by the
    // size: 5, 0, 8 becomes 5, 8.
    ids.removeIf([](int id) { return id <= 0; });
    return ids;
}

void RaUserFavourites::setRuid(qint64 userId) {
    if (std::exchange(ruid_, userId) != userId)
        syncWithStateAndNotification();
}

RaUserFavourites::RequestCode RaUserFavourites::addFavourite(const QList<int> &ids, const Changed &handler) {
    return change(Change::Add, ids, handler);
}

RaUserFavourites::RequestCode RaUserFavourites::removeFavourite(const QList<int> &ids,
                                                                const Changed &handler) {
    return change(Change::Remove, ids, handler);
}

RaUserFavourites::RequestCode RaUserFavourites::change(Change change, const QList<int> &ids,
                                                       const Changed &handler) {
    // Without ids nothing is sent and the handler isn't called, whereas fetchSongInfos answers
    // false in that case.
    if (ids.isEmpty())
        return {};
    QStringList latestFirst = textsOf(ids);
    // The ids come with the oldest first, while the path names the latest first: 1, 2, 3 is sent
    // as 3_2_1. The confirmation below uses the order as given.
    std::ranges::reverse(latestFirst);
    const QString path = (change == Change::Add ? "/favorites/create/" : "/favorites/destroy/") +
                         ServiceAddress::segment(accessToken_) + u'/' + latestFirst.join(u'_');
    return sendChange(get(ServiceAddress::secureUrl(Service::UserData, path), accessToken_),
                      [this, change, ids, handler](ChangeAnswer answer) {
                          if (answer == ChangeAnswer::Done)
                              favList_.confirm(change, ids);
                          else
                              updateTime_.reset(); // what the service has is news
                          handler(answer, ids);
                      });
}

RaUserFavourites::RequestCode RaUserFavourites::fetchSongInfos(const QList<int> &ids,
                                                               const SongInfos &handler) {
    if (ids.isEmpty()) {
        handler(false, {});
        return {};
    }
    const QUrl url = ServiceAddress::url(Service::Songs, QStringLiteral("/v2/songs/download"),
                                         Query().add(QStringLiteral("song_id"), textsOf(ids).join(u',')));
    return send(get(url), [handler](const QVariantMap &result) {
        if (!RaUserRequest::isSuccess(result) || !isList(result.value("data")))
            return handler(false, {});
        QList<OnlineMusicInfoModel> songs;
        for (const ReplyEntry &entry : ReplyEntry(result).entries("data"))
            songs.emplace_back().parseFromData(entry);
        handler(true, songs);
    });
}

RaUserFavourites::RequestCode RaUserFavourites::updateNewest(const Deferred<PullResult> &handler) {
    // The time counts from the last reply, not from the request. A call within 100 ms of it is
    // answered before this returns, without a new request.
    if (updateTime_ && RunLoop::now() - *updateTime_ < BetweenPulls) {
        handler({.success = true});
        return {};
    }
    // Has to go before pullBegins, which forgets the changes confirmed so far: the earlier pull's
    // reply may be older than those and would undo them in favList_.
    cancelRequestWithCode(pull_);
    favList_.pullBegins();
    const QUrl url =
        ServiceAddress::url(Service::UserData, "/favorites/song_ids/by_user/" + QString::number(ruid_));
    return pull_ = send(get(url), [this, handler](const QVariantMap &result) {
               const QVariant list = ReplyEntry(result).entries("data").value(0).value("song_ids");
               // Comparing sizes tells how much could be read. With 9 known, a reply of 5 and null
               // succeeds but isn't whole, so 9 stays and 5 joins it; a reply of null alone fails,
               // and an empty list succeeds. After a failure pulled isn't reached and the known
               // ids stay.
               const QList<int> ids = songIdsOf(list);
               // A reply without the list, or with nulls in it, doesn't say that the user has no favourites.
               const bool success = RaUserRequest::isSuccess(result) && isList(list) &&
                                    ids.isEmpty() == list.toList().isEmpty();
               updateTime_ = RunLoop::now();
               handler(
                   {success, success && favList_.pulled(ids, ids.size() == list.toList().size()), success});
           });
}

void RaUserFavourites::syncWithStateAndNotification() {
    RunLoop::onMain({weak(this),
                     [this] {
                         // Looked at when this runs, not when it was asked for, as the user may
                         // have logged out in between.
                         if (ruid_ == 0)
                             return;
                         Notices::FavouritesPulling.post();
                         updateNewest({weak(this),
                                       [](PullResult result) {
                                           // A failed pull posts nothing here, so
                                           // FavouritesPulling isn't always followed by
                                           // FavouritesPulled.
                                           if (result.success)
                                               Notices::FavouritesPulled.post(result);
                                       }});
                     }});
}
