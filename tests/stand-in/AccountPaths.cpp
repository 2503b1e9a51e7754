/*
 * Plays the account side of a web service from memory: log-ins, profiles, pictures, friends,
 * favourites and lists. A static initialiser registers a handler for each path, and each call
 * hands its handler the Accounts object kept as the service's state, so the next request sees what
 * the last one changed. Logging in, by password, registration or an outside network, gives out a
 * token. Handlers that change an existing account find its owner by that token and refuse when it
 * is unknown, while reads by user id need none.
 */
#include "stand-in/AccountPaths.h"

#include "stand-in/Catalogue.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

#include <QJsonDocument>

namespace stand_in {

Accounts::Accounts() {
    add("anna@example.org", "secret-anna", "安娜");
    add("ben@example.org", "secret-ben", "小本");
}

Account &Accounts::add(const QString &userName, const QString &password, const QString &nickName) {
    // Ids count up from 42: the first account gets 42 + 0, the second 43, the next to register 44.
    // So the constructor must add Anna before Ben, and no account may be removed, or a later id
    // could fall on one still in use.
    const qint64 id = Anna + users.size();
    return users[id] = {password,
                        {{"ruid", id},
                         {"user_name", userName},
                         {"nick_name", nickName},
                         {"sex", 0},
                         {"via", "local"}}};
}

// Gives a new token at each log-in, such as "token+42=1 ?" for the very first if it is Anna's.
// Earlier tokens of the same user stay valid. The token goes into a copy of the profile, not into
// the account. The user has to exist, as users[userId] would otherwise add an empty account.
QVariantMap Accounts::logIn(qint64 userId) {
    // With characters that an address has to escape.
    const QString token = QString("token+%1=%2 ?").arg(userId).arg(++tokensGiven);
    tokens.insert(token, userId);
    QVariantMap session = users[userId].profile;
    session["access_token"] = token;
    return session;
}

Account *Accounts::withToken(const QString &token) {
    // The test comes first because operator[] would add an entry for an unknown token.
    return tokens.contains(token) ? &users[tokens[token]] : nullptr;
}

namespace {

// Compares as text, so an id sent as "42" finds the number 42. An argument that wasn't sent is
// invalid and matches nobody.
Account *userWith(Accounts &accounts, const char *key, const QVariant &value) {
    for (Account &account : accounts.users)
        if (value.isValid() && account.profile.value(key).toString() == value.toString())
            return &account;
    return nullptr;
}

Answer tokenRefused() {
    return refusal(TokenRefused, "登录已失效");
}

Answer user(Accounts &accounts, Call &call) {
    call.expectMethod("POST");
    const QString method = call.json().value("method").toString();
    const QVariantMap args = call.json().value("args").toMap();
    Account *const self = accounts.withToken(call.json().value("access_token").toString());
    Account *const named = userWith(accounts, "user_name", args["user_name"]);
    Account *const nicknamed = userWith(accounts, "nick_name", args["nick_name"]);
    // When both names are taken, the nick name's code wins.
    const Answer taken = refusal(nicknamed ? NickNameTaken : NameTaken, "这个名字已被使用");
    const Answer unknown = refusal(UnknownUser, "用户不存在");
    const Answer wrong = refusal(WrongPassword, "密码错误");

    if (method == "checkname")
        return named || nicknamed ? taken : success({});
    if (method == "register") {
        if (named || nicknamed)
            return taken;
        const Account &made = accounts.add(args["user_name"].toString(), args["password"].toString(),
                                           args["nick_name"].toString());
        return success(accounts.logIn(made.profile["ruid"].toLongLong()));
    }
    if (method == "login")
        return !named ? unknown
               : named->password != args["password"]
                   ? wrong
                   : success(accounts.logIn(named->profile["ruid"].toLongLong()));
    if (method == "find_pwd")
        return named ? success({}) : unknown;
    if (method == "search")
        return success(nicknamed ? QVariantList{nicknamed->profile} : QVariantList());
    if (method == "info") {
        const Account *asked = userWith(accounts, "ruid", args["ruid"]);
        return asked ? success(asked->profile) : unknown;
    }

    // The methods above work without a token; those below act on the token's owner. An unknown
    // method without a valid token ends here, too.
    if (!self)
        return tokenRefused();
    if (method == "alter") {
        // Sending one's own present name again is no clash.
        if ((named && named != self) || (nicknamed && nicknamed != self))
            return taken;
        // Overwrites the fields that were sent and leaves the others as they are.
        self->profile.insert(args);
    } else if (method == "alter_pwd") {
        if (self->password != args["old_password"])
            return wrong;
        self->password = args["password"].toString();
    } else if (method != "show") {
        call.complain("unknown method " + method);
    }
    return success(self->profile);
}

Answer upload(Accounts &accounts, Call &call) {
    // "/raus/user/alter_image/avatar" gives "avatar", which the JSON field "method" has to repeat.
    const QString kind = call.path.section('/', -1);
    const QVariantMap fields = QJsonDocument::fromJson(call.text("json_data").toUtf8()).toVariant().toMap();
    if (fields["method"] != kind || call.files.value("image").isEmpty())
        call.complain("no picture of that kind");
    Account *const self = accounts.withToken(fields["access_token"].toString());
    if (!self)
        return tokenRefused();
    self->pictures[kind] = call.files.value("image");
    // The hash follows the content, so a new picture gets a new address. uploaded() looks only at
    // the user and the kind, and sends the latest picture for older addresses as well.
    const QString url = call.url(QString("/uploads/%1/%2/%3.jpg")
                                     .arg(self->profile["ruid"].toString(), kind)
                                     .arg(qHash(self->pictures[kind])));
    self->profile[kind == "avatar" ? "pic" : "cover_url"] = url;
    return success({}, {{"url", url}});
}

Answer uploaded(Accounts &accounts, Call &call) {
    const QByteArray picture = accounts.users.value(call.path.section('/', 2, 2).toLongLong())
                                   .pictures.value(call.path.section('/', 3, 3));
    return picture.isEmpty() ? notFound() : bytes(picture, "image/jpeg");
}

// The values are read just for the complaints when they are missing; whoever asks is logged in as
// Anna.
Answer networkLogIn(Accounts &accounts, Call &call) {
    call.expectMethod("POST");
    call.text("access_token");
    call.text("openid");
    if (call.path.endsWith("sina")) {
        call.text("client_id");
        call.integer("expires_in");
    }
    return success(accounts.logIn(Accounts::Anna));
}

// One handler does for followers and followings, as the two users follow each other: 42 gives
// [43], 43 gives [42], another id an empty list.
Answer friends(Accounts &, Call &call) {
    call.expectMethod("GET");
    const qint64 id = call.path.section('/', -1).toLongLong();
    return success(id == Accounts::Anna  ? QVariantList{Accounts::Ben}
                   : id == Accounts::Ben ? QVariantList{Accounts::Anna}
                                         : QVariantList());
}

// To be called after the change is made: with losesAnswers set, the client gets 502 although the
// account has changed. Sending the same request again ends in the same order, since ids are
// removed before they are put in front.
Answer changed(const Accounts &accounts) {
    return accounts.losesAnswers ? Answer{.status = 502} : success({});
}

// "/favorites/create/TOKEN/3_2_1"
Answer changeFavourites(Accounts &accounts, Call &call) {
    constexpr qsizetype LongestTarget = 8190; // as web servers have it
    call.expectMethod("GET");
    // Measures the target as it was sent, so an escaped space counts as three characters.
    if (call.target.size() > LongestTarget)
        return {.status = 414, .body = "<html>too long</html>"};
    Account *const self = accounts.withToken(call.path.section('/', 3, 3));
    if (!self)
        return tokenRefused();
    // All ids are checked before the first is applied, so a refused request changes nothing.
    for (const QString &id : call.path.section('/', 4).split('_'))
        if (accounts.lostSongs.contains(id.toInt()))
            return refusal(404, "没有这首歌");
    // Goes from the last id to the first, as each is put in front: "3_2_1" handles 1, 2, 3 and
    // leaves 3, 2, 1 at the top. An id already there moves instead of appearing twice.
    for (QStringList ids = call.path.section('/', 4).split('_'); !ids.isEmpty();) {
        const int id = ids.takeLast().toInt();
        // Text that isn't a number becomes 0 and is caught here, as is an empty list of ids, which
        // splits into one empty text.
        if (id <= 0)
            call.complain("no song id");
        self->favourites.removeAll(id);
        if (call.path.startsWith("/favorites/create/"))
            self->favourites.prepend(id);
    }
    return changed(accounts);
}

Answer favourites(Accounts &accounts, Call &call) {
    call.expectMethod("GET");
    // For an unknown user, value() gives an empty account without storing it, so song_ids is
    // empty.
    const QList<int> ids = accounts.users.value(call.path.section('/', -1).toLongLong()).favourites;
    return success(QVariantList{QVariantMap{{"song_ids", QVariantList(ids.begin(), ids.end())}}});
}

// "/songlists/TOKEN", "/songlists/create/TOKEN"
Answer songLists(Accounts &accounts, Call &call) {
    Account *const self = accounts.withToken(call.path.section('/', -1));
    if (!self)
        return tokenRefused();
    // "/songlists/TOKEN" has two slashes and reads; "/songlists/create/TOKEN" has three and
    // changes.
    if (call.path.count('/') == 2)
        return success(self->lists);
    call.expectMethod("POST");
    const QVariantList ids = QJsonDocument::fromJson(call.body).toVariant().toList();
    if (ids.isEmpty())
        call.complain("no lists");
    // Goes from first to last, unlike the favourites: [1, 2] puts 1 in front, then 2, and leaves
    // 2, 1.
    for (const QVariant &id : ids) {
        self->lists.removeAll(id);
        if (call.path.startsWith("/songlists/create/"))
            self->lists.prepend(id);
    }
    return changed(accounts);
}

// Every second one comes as JSON text.
Answer listDetails(Accounts &, Call &call) {
    constexpr int SingerType = 2;
    call.expect("a", "getIOSList");
    const QVariantMap asked = QJsonDocument::fromJson(call.text("json_data").toUtf8()).toVariant().toMap();
    QVariantList details;
    // An id that is neither a singer nor a list is left out, so the answer can be shorter than the
    // request.
    for (const QVariant &wanted : asked["favourites"].toList()) {
        QVariantMap entry = wanted.toMap();
        const int id = entry["id"].toInt();
        const auto singer = std::ranges::find(singers(), id, &Singer::id);
        if (entry["type"] == SingerType && singer != singers().end())
            entry.insert({{"title", singer->name}, {"pic_url", call.url(portraitPath(id))}});
        else if (const List *list = listWithId(id))
            entry = listEntry(*list, call);
        else
            continue;
        // A list's entry has replaced the one that was sent, so the type is put back from the
        // request.
        entry["type"] = wanted.toMap()["type"];
        // Counts the entries given so far, not those asked for: the first goes as an object, the
        // second as text, even if one between them was left out.
        details.append(details.size() % 2 ? QString(QJsonDocument::fromVariant(entry).toJson())
                                          : QVariant(entry));
    }
    return success(details);
}

// The constant exists for its initialiser, which registers the paths at start-up.
const bool AreAccountPathsAdded = StandInService::addPaths([](StandInService &service) {
    const std::pair<const char *, Answer (*)(Accounts &, Call &)> paths[] = {
        {"/raus/user", user},
        {"/raus/user/alter_image/", upload},
        {"/uploads/", uploaded},
        {"/third/login/", networkLogIn},
        {"/friends/followers/by_ids/", friends},
        {"/friends/followings/by_ids/", friends},
        {"/favorites/create/", changeFavourites},
        {"/favorites/destroy/", changeFavourites},
        {"/favorites/song_ids/by_user/", favourites},
        {"/songlists/", songLists},
        {"/orvan.php", listDetails},
    };
    // The function pointer is copied into the handler, since the array is gone when a call comes.
    // The service is held by reference and has to outlive the handler.
    for (const auto &path : paths)
        service.serve(path.first, [&service, answer = path.second](Call &call) {
            return answer(service.state<Accounts>(), call);
        });
});

} // namespace
} // namespace stand_in
