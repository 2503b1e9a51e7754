/*
 * Keeps the account of whoever is logged in, and lets the same class serve as a plain record of
 * another user. Values come in through updateWithDictionary, whose fields lead to the setters; for
 * the current user these also tell Session and the two favourites objects, and the result is
 * saved. logIn, logout and reset mark the bounds of a session: reset replaces session_, to which
 * the waiting replies are tied, so an answer for an earlier user is dropped.
 */
#include "account/RaUser.h"

#include "account/AccountServices.h"
#include "account/Session.h"
#include "account/favourites/RaUserFavourites.h"
#include "account/favourites/RaUserSongLists.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"
#include "platform/core/Values.h"
#include "playback/PlaybackServices.h"

RaUser &RaUser::currentActiveUser() {
    return Singleton<RaUser>::get([] {
        auto *user = new RaUser;
        user->initCurrentActiveUser();
        return user;
    });
}

RaUser::RaUser()
    : favourites_(std::make_shared<RaUserFavourites>()), songLists_(std::make_shared<RaUserSongLists>()) {}

RaUser::~RaUser() = default;

void RaUser::initCurrentActiveUser() {
    // Set before the stored record is applied, since the setters tell Session and the favourites
    // only for the current user, and saveUserInfo saves no other.
    isCurrent_ = true;
    accountError_ = Notices::NotificationRaUserAccountError.observe([this] { didReceiveAccountError(); });
    const QVariantMap stored = Session::load({session_, [this](const QVariantMap &late) { logIn(late); }});
    if (!stored.isEmpty())
        updateWithDictionary(stored);
}

QString RaUser::lastLoggedUserName() {
    return Session::lastLoggedUserName();
}

bool RaUser::isSelf() const {
    return isCurrent_ || ruid() == currentActiveUser().ruid();
}

void RaUser::setAccess_token(const QString &token) {
    // The exchange stands before isCurrent_, so a plain record keeps its token too. A null token
    // changes nothing, whereas an empty one that is not null clears the old. An unchanged token
    // ends here.
    if (token.isNull() || std::exchange(accessToken_, token) == token || !isCurrent_)
        return;
    // Token and ruid may come in either order: with ruid 7 and no token yet Session hears 0, and 7
    // once the token is there.
    Session::setUserId(isLoggedIn() ? ruid() : 0);
    if (!token.isEmpty()) {
        favourites_->setAccessToken(token);
        songLists_->setAccessToken(token);
    }
}

void RaUser::setRuid(qint64 userId) {
    // Compared before the base class stores the new id; afterwards the two would be equal.
    const bool isOther = userId != ruid();
    RaUserAbs::setRuid(userId);
    if (!isCurrent_)
        return;
    Session::setUserId(isLoggedIn() ? userId : 0);
    if (isOther && userId != 0) {
        favourites_->setRuid(userId);
        RunLoop::onMain({session_, [this] { fetchFansAndFollowings(); }});
    }
}

void RaUser::setServer_time(qint64 secondsSince1970) {
    serverTime_ = secondsSince1970;
    // Zero leaves the old difference as it is. With our clock at 1000.5 s and the service's at
    // 1000 the result is 0.5.
    if (secondsSince1970 != 0)
        timeDelta_ = static_cast<double>(RunLoop::date().toMSecsSinceEpoch()) / 1000 -
                     static_cast<double>(secondsSince1970);
}

void RaUser::requestUserFavorite() {
    if (!isLoggedIn())
        return;
    favourites_->syncWithStateAndNotification();
    songLists_->syncListsWithStateAndNotification();
}

void RaUser::fetchFansAndFollowings() {
    fetchUserIds(QStringLiteral("/friends/followers/by_ids/"), &RaUser::setFollowers,
                 Notices::NotificationRaUserFollowersUpdated);
    fetchUserIds(QStringLiteral("/friends/followings/by_ids/"), &RaUser::setFollowings,
                 Notices::NotificationRaUserFollowingsUpdated);
}

void RaUser::fetchUserIds(const QString &path, void (RaUserAbs::*take)(const QVariant &), Notice<> fetched) {
    const auto request =
        RaUserRequest::create(ServiceAddress::url(Service::Social, path + QString::number(ruid())));
    request->setHttpMethod("GET");
    // Tied to session_: after a log-out the answer is neither stored nor announced.
    request->startWithSuccessBlock(
        Deferred<const QVariantMap &>(session_, [this, take, fetched](const QVariantMap &result) {
            if (RaUserRequest::isSuccess(result))
                (this->*take)(result.value("data"));
            fetched.post();
        }));
}

void RaUser::updateCurrentUserInfo() {
    RaUser &user = currentActiveUser();
    if (user.accessToken_.isEmpty())
        return;
    Notices::RaUserInfoUpdating.post();
    RaUserRequest::create(ServiceAddress::secureUrl(Service::Account, QStringLiteral("/raus/user")),
                          QVariantMap{{"access_token", user.accessToken_}, {"method", "show"}})
        ->startWithSuccessBlock(
            Deferred<const QVariantMap &>(user.session_, [&user](const QVariantMap &result) {
                if (!RaUserRequest::isSuccess(result))
                    return;
                // Whose session this is was settled by the log-in.
                QVariantMap profile = result.value("data").toMap();
                profile.remove("ruid");
                // An empty token would pass through setAccess_token and leave the user logged out,
                // so without a new one the old one stays.
                if (Values::text(profile.value("access_token")).isEmpty())
                    profile.remove("access_token");
                Session::wasAccepted();
                user.updateWithDictionary(profile);
                Notices::RaUserInfoUpdated.post();
            }));
}

bool RaUser::logIn(const QVariant &record, const KeySet &limitKeySet) {
    const QVariantMap values = record.toMap();
    if (Values::integer(values.value("ruid")) == 0 || Values::text(values.value("access_token")).isEmpty())
        return false;
    // Another user is logged out first, so that observers hear RaUserLogout for the old one before
    // LoginSucceed for the new. The same ruid logging in again skips this, and with nobody logged
    // in logout does nothing.
    if (Values::integer(values.value("ruid")) != ruid())
        logout();
    updateWithDictionary(record, limitKeySet, true);
    Notices::LoginSucceed.post();
    return true;
}

void RaUser::logout() {
    if (!isLoggedIn() || !isCurrent_)
        return;
    // Takes the ruid before reset empties the user. The notice comes last, so its observers
    // already find nobody logged in.
    Session::end(ruid());
    reset();
    Notices::RaUserLogout.post();
}

void RaUser::didReceiveAccountError() {
    // Several requests may report the same error; the first report logs the user out, and the rest
    // end here without asking again.
    if (!isLoggedIn())
        return;
    logout();
    playbackServices().ask({.title = {},
                            .message = Bundle::text(QStringLiteral("your accout error,login again")),
                            .no = Bundle::text(QStringLiteral("Cancel")),
                            .yes = Bundle::text(QStringLiteral("login immediately"))},
                           [](bool yes) {
                               if (yes)
                                   accountServices().popLoginController();
                           });
}

void RaUser::saveUserInfo() const {
    if (isCurrent_ && isLoggedIn())
        Session::save(ruid(), toDictionary());
}

RaModel::Fields RaUser::fields() {
    // Lets only a true list through: a missing, null or text value leaves the favourites as they
    // are.
    const auto ifList = [](auto take) {
        return [take](const QVariant &list) {
            if (list.typeId() == QMetaType::QVariantList)
                take(list);
        };
    };
    Fields all = RaUserAbs::fields();
    all.insert(all.end(),
               {{"access_token", [this](const QVariant &token) { setAccess_token(Values::text(token)); }},
                {"user_name", user_name},
                {"sex", sex},
                {"birthday", birthday},
                {"expires_at", expires_at},
                {"expires_in", expires_in},
                {"via", via},
                {"is_local_bind", is_local_bind},
                {"old_name", old_name},
                {"server_time", [this](const QVariant &time) { setServer_time(Values::integer(time)); }},
                {"favourites", ifList([this](const QVariant &ids) { favourites_->setBackupData(ids); })},
                {"songLists", ifList([this](const QVariant &ids) { songLists_->setBackupData(ids); })}});
    return all;
}

void RaUser::reset() {
    RaUserAbs::reset();
    accessToken_.clear();
    followingChanged = false;
    favourites_ = std::make_shared<RaUserFavourites>();
    songLists_ = std::make_shared<RaUserSongLists>();
    // Drops the replies still under way. The new number below lets requests that are not tied to
    // session_, such as those of RaUserAPI, see that the session has changed.
    session_ = {};
    if (isCurrent_)
        Session::renumber();
}

void RaUser::updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet, bool needReset) {
    RaUserAbs::updateWithDictionary(dictionary, limitKeySet, needReset);
    saveUserInfo();
}

QVariantMap RaUser::toDictionary() const {
    const QList<int> &songs = favourites_->favSongs();
    QVariantMap dictionary = RaUserAbs::toDictionary();
    // These keys match those in fields(), so that a saved record can be read back; a field added
    // to one place belongs in the other too.
    dictionary.insert({{"access_token", accessToken_},
                       {"user_name", user_name},
                       {"sex", sex},
                       {"birthday", birthday},
                       {"expires_at", expires_at},
                       {"expires_in", expires_in},
                       {"via", via},
                       {"is_local_bind", is_local_bind},
                       {"old_name", old_name},
                       {"server_time", serverTime_},
                       {"favourites", QVariantList(songs.begin(), songs.end())},
                       {"songLists", ListId::toList(songLists_->songLists())}});
    return dictionary;
}
