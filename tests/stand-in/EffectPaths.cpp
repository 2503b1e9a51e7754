/*
 * Keeps effects, likes, bindings and points in a CloudEffects state and answers the requests that
 * read or change them. Three public paths look effects up by song id, by names or by effect id.
 * Four user paths carry a token in the address, which is turned into an account before their
 * handler runs. All handlers work on the same state of one service, so an effect shared or liked
 * in one request shows in the next.
 */
#include "stand-in/EffectPaths.h"

#include "stand-in/AccountPaths.h"
#include "stand-in/Catalogue.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

#include <QJsonDocument>
#include <cmath>

// The sound effects that users share, like and bind.
namespace stand_in {
namespace {

constexpr int EffectLikedAlready = 20001;
constexpr int PointsForSharing = 10;

// Everything follows from song and rank, so an effect is the same in each run. Song 1001 at rank 0
// has seed 1001, which gives bass 370, treble 230 and reverb 5.
QVariantMap madeUpEffect(int songId, int rank) {
    static const QStringList authors = {
        "低音炮", "午后的猫", "调音师老周", "Mira", "山间回声", "一只爱听黑胶唱片的北极熊", "小满"};
    const int seed = songId + rank;
    QVariantList levels;
    // The ten levels are multiples of 50 between -600 and 1000, since the rounded value runs from
    // 4 - 16 to 4 + 16.
    for (int band = 0; band < 10; ++band)
        levels.append(50 * qRound(4 + 16 * std::sin(0.7 * band + seed)));
    // Likes halve with each rank, 1500, 750, 375 and so on, down to 0 from rank 11, so effects
    // made in order of rank are already sorted by likes. The experience starts anew every eight
    // ranks.
    return {{"_id", QString("effect-%1-%2").arg(songId).arg(rank)},
            {"audio_effect", QVariantMap{{"eq", levels},
                                         {"bass", seed * 370 % 1000},
                                         {"treble", seed * 230 % 1000},
                                         {"virtualizer", seed * 610 % 1000},
                                         {"reverb", seed % 12},
                                         {"balance", 0},
                                         {"islimit", true}}},
            {"style", 1000},
            {"user_id", 900 + rank},
            {"nick_name", authors[rank % authors.size()]},
            {"exp", QVariantMap{{"total", 6000 >> (rank % 8)}}},
            {"pick_count", rank < 12 ? 1500 >> rank : 0}};
}

// Pages count from 1. A size below 1 is taken as 1, which keeps the division for all_page valid:
// 26 effects at 20 a page give 45 / 20 = 2 pages, and none give 0.
Answer pageOfEffects(Call &call, const QList<QVariantMap> &effects) {
    const int size = std::max(1, call.integer("size"));
    QVariantList entries;
    // Each effect is copied on purpose: the picture's address is made for this call and must not
    // end up in the stored effect.
    for (QVariantMap effect : effects.mid(qsizetype{call.integer("page") - 1} * size, size)) {
        effect["pic"] = call.url(portraitPath(effect["user_id"].toInt(), {96, 96}));
        entries.append(effect);
    }
    return success(entries, {{"all_page", (effects.size() + size - 1) / size}});
}

// The key for songs without an online id. Sharing and searching both use it, so they meet at the
// same entry.
QString songByNames(Call &call) {
    return call.text("song_name") + u'|' + call.text("singer_name");
}

// Points into the stored lists, so that a caller can change the effect in place. Don't keep the
// pointer after an effect is added, as the list may move.
QVariantMap *effectWithId(CloudEffects &cloud, const QString &id) {
    for (auto &effects : cloud.ofSong)
        for (QVariantMap &effect : effects)
            if (effect["_id"] == id)
                return &effect;
    return nullptr;
}

// "/ae/pick/TOKEN/ID": the token is the third.
QString segmentOfTarget(const Call &call, int index) {
    // Splits first and decodes after, so an escaped slash stays within its segment. The empty
    // piece before the first slash is 0, so the ID is 4.
    return QUrl::fromPercentEncoding(call.target.section('/', index, index).toUtf8());
}

Answer standingOfUser(Call &call, CloudEffects &cloud, const QVariantMap &user) {
    call.expectMethod("GET");
    const qint64 id = user["ruid"].toLongLong();
    // Asking for the points of a user not seen before enters them with 0.
    return success(QVariantMap{{"_id", id},
                               {"allow_add", !cloud.mayNotShare.contains(id)},
                               {"nick_name", user["nick_name"]},
                               {"exp", QVariantMap{{"total", cloud.points[id]}}}});
}

Answer createEffect(Call &call, CloudEffects &cloud, const QVariantMap &user) {
    call.expectMethod("POST");
    const qint64 id = user["ruid"].toLongLong();
    // Text that isn't a JSON object ends as an empty map, which the check for ten levels then
    // catches.
    const auto values = QJsonDocument::fromJson(call.text("audio_effect").toUtf8()).toVariant().toMap();
    if (values["eq"].toList().size() != 10 || call.integer("style") < 1000)
        call.complain("no effect to share");
    if (cloud.mayNotShare.contains(id))
        return refusal(0);
    // A song_id of 0 means that the song isn't known online, and it goes by its names.
    const QString song = call.integer("song_id") != 0 ? call.text("song_id") : songByNames(call);
    // Added before the effect is stored, so that the effect shows the new total: Anna's first one
    // has 160.
    cloud.points[id] += PointsForSharing;
    cloud.ofSong[song].append({{"_id", call.text("_id")},
                               {"audio_effect", values},
                               {"style", call.integer("style")},
                               {"output", call.integer("output")},
                               {"user_id", id},
                               {"nick_name", user["nick_name"]},
                               {"exp", QVariantMap{{"total", cloud.points[id]}}},
                               {"pick_count", 0}});
    return success({});
}

Answer pickEffect(Call &call, CloudEffects &cloud, const QVariantMap &user) {
    call.expectMethod("GET");
    const QString id = segmentOfTarget(call, 4);
    auto &liked = cloud.liked[user["ruid"].toLongLong()];
    auto *effect = effectWithId(cloud, id);
    // Both refusals come before any change, so a second like by the same user neither counts nor
    // alters the set. An unknown effect gets 0, a repeated like its own code.
    if (!effect || liked.contains(id))
        return refusal(effect ? EffectLikedAlready : 0);
    liked.insert(id);
    effect->insert("pick_count", effect->value("pick_count").toInt() + 1);
    return success({});
}

Answer noteBinding(Call &call, CloudEffects &cloud, const QVariantMap &user) {
    call.expectMethod("GET");
    // Kept in order of arrival, repeats included, and without looking whether the effect exists.
    cloud.bound[user["ruid"].toLongLong()].append(segmentOfTarget(call, 4));
    return success({});
}

// The flag is there for its initialiser, which registers the paths before main() does its work.
const bool AreEffectPathsAdded = StandInService::addPaths([](StandInService &service) {
    service.serve("/public/query_by_song_id", [&service](Call &call) {
        return pageOfEffects(call, service.state<CloudEffects>().ofSong.value(call.text("song_id")));
    });
    service.serve("/public/query_by_song_info", [&service](Call &call) {
        return pageOfEffects(call, service.state<CloudEffects>().ofSong.value(songByNames(call)));
    });
    service.serve("/public/query_by_ae_id", [&service](Call &call) {
        // Answers with a list of one effect or none, and without the picture that pages add.
        const auto *effect = effectWithId(service.state<CloudEffects>(), call.text("_id"));
        return success(effect ? QVariantList{*effect} : QVariantList());
    });

    const auto forUser = [&](const char *path,
                             Answer (*handler)(Call &, CloudEffects &, const QVariantMap &)) {
        // The handler is captured by value because this lambda outlives the call of forUser. A
        // token without an account is refused here, so handlers can rely on a profile.
        service.serve(path, [&service, handler](Call &call) {
            const Account *account = service.state<Accounts>().withToken(segmentOfTarget(call, 3));
            return account ? handler(call, service.state<CloudEffects>(), account->profile)
                           : refusal(TokenRefused);
        });
    };
    forUser("/user/info/", standingOfUser);
    forUser("/ae/create/", createEffect);
    forUser("/ae/pick/", pickEffect);
    forUser("/ae/bind/", noteBinding);
});

} // namespace

CloudEffects::CloudEffects() : points{{Accounts::Anna, 150}} {
    for (const Song &song : songs()) {
        // The first song gets 26 effects, more than one page of 20. The others get 0 to 4 by their
        // id: 1002 has two, 1005 none.
        const int count = song.id == songs().first().id ? 26 : song.id % 5;
        for (int rank = 0; rank < count; ++rank)
            ofSong[QString::number(song.id)].append(madeUpEffect(song.id, rank));
    }
}

} // namespace stand_in
