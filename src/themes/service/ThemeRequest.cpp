/*
 * Refreshes one cached list at a time in two steps: ask() fetches the stamp, readStamp() compares
 * it with the stored one, and only for a new stamp is the list itself fetched and written by
 * readList(). list_ and done_ belong to the running check, and each step reads them. A check that
 * isn't cancelled comes to finish(), whether it succeeded or not.
 */
#include "themes/service/ThemeRequest.h"

#include "foundation/network/ReplyEntry.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/storage/SettingsDictionary.h"
#include "online/ServiceAddress.h"
#include "platform/core/PropertyList.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Singleton.h"
#include "platform/core/Values.h"
#include "platform/net/HttpFetch.h"
#include "themes/ThemeUtil.h"

#include <QFileInfo>

namespace {

// In bytes, 1048576. It holds for the stamp's document as well as for the list.
constexpr qint64 LargestThemeList = 1 << 20;

// Where a list lies at the service, and the setting that keeps the stamp of the copy last written.
struct ListAtService {
    const char *folder;
    const char *stampKey;
};

ListAtService atService(ThemeList list) {
    switch (list) {
    case ThemeList::RecommendedSkins:
        return {"/skin/recommend_skin/", "kThemeSkinRecommendUpdateTag"};
    case ThemeList::PopularSkins:
        return {"/skin/hot_skin/", "kThemeSkinRankUpdateTag"};
    case ThemeList::Backgrounds:
        return {"/skin/recommend_background/", "kThemeBackgroundUpdateTag"};
    }
    return {};
}

// A property list has no form for a null, and the screens read nothing but texts and numbers.
QVariantList storableEntries(const QVariant &data) {
    QVariantList entries;
    for (const auto &entry : ReplyEntry::entriesOf(data)) {
        // Only the values are dropped. An entry that loses all of them stays as an empty map.
        auto values = entry.values();
        values.removeIf([](QVariantMap::iterator value) { return Values::text(*value).isNull(); });
        entries.append(values);
    }
    return entries;
}

} // namespace

void ThemeRequest::checkUpdate() {
    RunLoop::onMain([] {
        // The second check starts from the end of the first, because check() cancels whatever is
        // still running on the same object.
        Singleton<ThemeRequest>::get().check(
            ThemeList::RecommendedSkins,
            [] { Singleton<ThemeRequest>::get().check(ThemeList::Backgrounds, {}); });
    });
}

void ThemeRequest::check(ThemeList list, Deferred<> done) {
    cancel();
    list_ = list;
    done_ = std::move(done);
    ask("timestamp.json", [this](const QVariant &data) { readStamp(data); });
}

void ThemeRequest::cancel() {
    // The reply and the call queued by finish() are both bound to lifetime_, so a new one cuts off
    // the old check even when its request has already been answered.
    lifetime_ = {};
    if (request_)
        std::exchange(request_, nullptr)->cancel();
}

void ThemeRequest::ask(const QString &document, std::function<void(const QVariant &)> read) {
    const auto url = ServiceAddress::url(Service::Skins, atService(list_).folder + document);
    // Nobody has asked for this, so nobody is warned that it can't be had.
    if (url.isEmpty() || !ServiceAddress::mayBeAsked(Service::Skins))
        return finish();
    const auto answered = [this, read = std::move(read)](const std::optional<QByteArray> &body) {
        const auto reply = body ? ReplyEntry::fromJson(*body) : std::nullopt;
        if (reply && Values::boolean(reply->value("code")))
            read(reply->value("data"));
        else
            finish();
    };
    request_ = fetchSmallBody(url, std::chrono::seconds(20), LargestThemeList, {lifetime_, answered});
}

void ThemeRequest::readStamp(const QVariant &data) {
    const auto stamp = Values::text(data);
    // The stamp alone isn't enough: when the cache file has been deleted, the list is fetched
    // again although its stamp is known.
    const bool isCurrent = sharedSettingsDictionary()->value(atService(list_).stampKey) == stamp &&
                           QFileInfo::exists(ThemeLists::cachePath(list_));
    if (stamp.isEmpty() || isCurrent)
        return finish();
    // The stamp comes from the service and becomes part of a path. For the popular skins, "17"
    // leads to "/skin/hot_skin/list_17.json".
    ask("list_" + ServiceAddress::segment(stamp) + ".json",
        [this, stamp](const QVariant &entries) { readList(entries, stamp); });
}

void ThemeRequest::readList(const QVariant &data, const QString &stamp) {
    const auto entries = storableEntries(data);
    ThemeUtil::checkThemeFoldExist();
    if (!entries.isEmpty() && PropertyList::write(ThemeLists::cachePath(list_), entries)) {
        // Stored only after the list is written. After an empty list or a failed write the old
        // stamp stays, so the next check tries again.
        changeSetting(atService(list_).stampKey, stamp);
        // New backgrounds set both markers, recommended skins only the first, and popular skins
        // none.
        if (list_ != ThemeList::PopularSkins)
            markAsNew(NewMarker::Skins);
        if (list_ == ThemeList::Backgrounds)
            markAsNew(NewMarker::Backgrounds);
    }
    finish();
}

void ThemeRequest::finish() {
    // Queued even on the main thread, so that check() returns first. done_ is emptied before it is
    // called, because the callback may start another check that sets it anew, as checkUpdate()
    // does.
    RunLoop::onMain({lifetime_, [this] { std::exchange(done_, {})(); }});
}
