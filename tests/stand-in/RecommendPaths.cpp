// The online home's posters and new songs, and the music circle's messages.
#include "stand-in/RecommendPaths.h"

#include "stand-in/Catalogue.h"
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

#include <QDate>
#include <QJsonDocument>

namespace stand_in {
namespace {

// Refusal code for a token that the circle does not know; a missing token gets 2 instead.
constexpr int NotLoggedIn = 30305;

Answer posters(Call &call) {
    call.expectCommonParameters();
    QVariantList entries;
    // The type follows from how many entries there already are, which gives 3, 1, 3, 1, 3.
    for (const Album &album : albums().mid(0, 5))
        entries.append(QVariantMap{{"type", entries.size() % 2 == 0 ? 3 : 1},
                                   {"pic", call.url(coverPath(album.id, {960, 400}))},
                                   {"url", call.url(QString("/pages/albums/%1").arg(album.id))},
                                   {"msg_id", album.id}});
    return success(entries);
}

// Filling all places in one arg() call keeps a "%2" inside a title from being taken for a place of
// its own.
Answer albumPage(Call &call) {
    for (const Album &album : albums())
        if (call.path.section('/', -1).toInt() == album.id)
            return bytes(
                QString("<html><head><title>%1</title></head><body><h1>%1</h1><p>%2 · %3</p>"
                        "<img src=\"%4\"></body></html>")
                    .arg(album.title, album.singer.name, album.published, call.url(coverPath(album.id)))
                    .toUtf8(),
                "text/html; charset=utf-8");
    return notFound();
}

// Four come out each week.
QVariantList releases(const Call &call, int from, int count) {
    QVariantList entries;
    for (const Album &album : albums().mid(from, count)) {
        // Weeks are counted back from 2 February 2015 by id, so an album keeps its week on
        // whatever page it appears. An id 9 above the first gives 9 / 4 = 2 weeks: 19 January,
        // week 4. The year comes from weekNumber() because it can differ from the date's: 29
        // December 2014 lies in week 1 of 2015.
        int year = 0;
        const int week =
            QDate(2015, 2, 2).addDays(-7 * ((album.id - albums().first().id) / 4)).weekNumber(&year);
        entries.append(QVariantMap{{"title", QString(album.singer.name + " - " + album.title)},
                                   {"pic", call.url(coverPath(album.id))},
                                   {"starting", album.id % 3 == 0},
                                   {"msg_id", album.id},
                                   {"year", year},
                                   {"week", week}});
    }
    return entries;
}

Answer pageOfReleases(Call &call, int page) {
    // Counted from 0, page 1 holds albums 4 to 11 and page 2 albums 12 to 15; any other page is
    // empty but still succeeds. The singles are the first four on every page.
    const QVariantList weekly = page == 1   ? releases(call, 4, 8)
                                : page == 2 ? releases(call, 12, 4)
                                            : QVariantList();
    return success(weekly, {{"singles", releases(call, 0, 4)}, {"pages", 2}});
}

QStringList messageIds(Call &call) {
    // The field holds a JSON array as text. Numbers and strings both end up as strings, and text
    // that cannot be parsed gives an empty list.
    const QStringList ids = QJsonDocument::fromJson(call.text("msg_ids").toUtf8()).toVariant().toStringList();
    if (ids.isEmpty())
        call.complain("no list of ids");
    return ids;
}

// Answers in catalogue order, not in the order asked; unknown ids are left out.
Answer posts(Call &call, Circle &) {
    const QStringList ids = messageIds(call);
    QVariantList entries;
    for (const Album &album : albums())
        if (ids.contains(QString::number(album.id)))
            entries.append(QVariantMap{{"msg_id", album.id}, {"tweet", album.title}});
    return success(entries);
}

const bool AreRecommendPathsAdded = StandInService::addPaths([](StandInService &service) {
    // The inner lambda copies the handler, since it runs long after this function has returned.
    const auto got = [&](const char *path, Answer (*handler)(Call &)) {
        service.serve(path, [handler](Call &call) {
            call.expectMethod("GET");
            return handler(call);
        });
    };
    got("/recommend/poster", posters);
    got("/pages/albums/", albumPage);
    got("/recommend/new_songs", [](Call &call) { return success(releases(call, 0, 8)); });
    got("/recommend/new_songs_more", [](Call &call) { return pageOfReleases(call, 1); });
    got("/recomm/new_songs_more", [](Call &call) {
        call.expect("size", "30");
        return pageOfReleases(call, call.integer("page"));
    });

    // The token is checked before the handler runs, so handlers can rely on a known one. The
    // circle is looked up on each request, so the service has to outlive its paths.
    const auto posted = [&](const char *path, Answer (*handler)(Call &, Circle &)) {
        service.serve(path, [&service, handler](Call &call) {
            call.expectMethod("POST");
            auto &circle = service.state<Circle>();
            if (!call.form.contains("access_token"))
                return refusal(2, "no token");
            return circle.tokens.contains(call.form["access_token"]) ? handler(call, circle)
                                                                     : refusal(NotLoggedIn);
        });
    };
    posted("/share/user_timeline", posts);
    posted("/collect/add_msg", [](Call &call, Circle &circle) {
        for (const QString &id : messageIds(call))
            circle.favouriteMessages.insert(id);
        return success({});
    });
    posted("/collect/cancel_msg", [](Call &call, Circle &circle) {
        // Removing an id that is not there changes nothing, so the request can be repeated.
        for (const QString &id : messageIds(call))
            circle.favouriteMessages.remove(id);
        return success({});
    });
    posted("/collect/get_msg_ids",
           [](Call &, Circle &circle) { return success(circle.favouriteMessages.values()); });
});

} // namespace
} // namespace stand_in
