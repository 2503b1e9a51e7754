#pragma once

#include "account/RaUserAbs.h"
#include "platform/core/Deferred.h"
#include "platform/core/Notice.h"

class RaUserFavourites;
class RaUserSongLists;

namespace Notices {
inline constexpr Notice<> LoginSucceed{u"LoginSucceed"};
inline constexpr Notice<> RaUserLogout{u"RaUserLogout"};
// The profile is being read again; it has been read or changed.
inline constexpr Notice<> RaUserInfoUpdating{u"RaUserInfoUpdating"};
inline constexpr Notice<> RaUserInfoUpdated{u"RaUserInfoUpdated"};
// The service has been asked for the fans, or the followed users, whatever it answered.
inline constexpr Notice<> NotificationRaUserFollowersUpdated{u"NotificationRaUserFollowersUpdated"};
inline constexpr Notice<> NotificationRaUserFollowingsUpdated{u"NotificationRaUserFollowingsUpdated"};
} // namespace Notices

// An account. The current user is the one who is logged in, or nobody; the session outlives the program, and
// no reply to an earlier session reaches it. Any other is a plain record. The password is kept nowhere. Main
// thread; others ask Session.
class RaUser : public RaUserAbs {
public:
    static RaUser &currentActiveUser();
    [[nodiscard]] static QString lastLoggedUserName();
    static void logoutCurrentUser() { currentActiveUser().logout(); }
    static void updateCurrentUserInfo(); // from the service, while somebody is logged in

    RaUser();
    ~RaUser() override;
    RaUser(const RaUser &) = delete;
    RaUser &operator=(const RaUser &) = delete;

    QString user_name;
    int sex = 0;
    qint64 birthday = 0; // seconds since 1970
    qint64 expires_at = 0;
    qint64 expires_in = 0;
    QString via;
    QString is_local_bind;
    QString old_name;
    bool followingChanged = false; // the music circle's own mark

    [[nodiscard]] bool isLoggedIn() const { return ruid() != 0 && !accessToken_.isEmpty(); }
    [[nodiscard]] bool isSelf() const override;
    [[nodiscard]] const QString &access_token() const { return accessToken_; } // empty for nobody
    void setAccess_token(const QString &token);
    void setRuid(qint64 userId) override;

    [[nodiscard]] qint64 server_time() const { return serverTime_; }
    void setServer_time(qint64 secondsSince1970);
    [[nodiscard]] double timeDelta() const { return timeDelta_; } // seconds that our clock is ahead of it

    // Each session has its own: don't keep them.
    [[nodiscard]] RaUserFavourites &favourites() const { return *favourites_; }
    [[nodiscard]] RaUserSongLists &songLists() const { return *songLists_; }
    void requestUserFavorite(); // pulls both, while somebody is logged in

    void fetchFansAndFollowings();

    // Begins the session that the service has described; false, and no change, when it names none.
    bool logIn(const QVariant &record, const KeySet &limitKeySet = {});
    void logout();
    void saveUserInfo() const;

    void reset() override;
    // The current user is saved afterwards.
    void updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet = {},
                              bool needReset = false) override;
    [[nodiscard]] QVariantMap toDictionary() const override;

protected:
    Fields fields() override;
    [[nodiscard]] bool isCurrentUser() const override { return isCurrent_; }

private:
    void initCurrentActiveUser();
    void didReceiveAccountError();
    void fetchUserIds(const QString &path, void (RaUserAbs::*take)(const QVariant &), Notice<> fetched);

    QString accessToken_;
    qint64 serverTime_ = 0;
    double timeDelta_ = 0;
    bool isCurrent_ = false;
    std::shared_ptr<RaUserFavourites> favourites_;
    std::shared_ptr<RaUserSongLists> songLists_;
    Observation accountError_;
    Lifetime session_;
};
