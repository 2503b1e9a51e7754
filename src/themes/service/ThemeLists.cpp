/*
 * Turns the stored lists of the skin service into offers with full addresses. A list is read from
 * its cache, or from the program's resources when the cache yields no entries. Each entry then
 * becomes an offer, and those whose name can't serve as a file name are left out. ThemeRequest
 * writes the caches that are read here.
 */
#include "themes/service/ThemeLists.h"

#include "foundation/network/ReplyEntry.h"
#include "foundation/text/Names.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/PropertyList.h"
#include "themes/ThemeUtil.h"

namespace {

QString defaultListPath(ThemeList list) {
    return Bundle::pathForResource(list == ThemeList::RecommendedSkins ? "DefaultSkinRecommendList"
                                   : list == ThemeList::PopularSkins   ? "DefaultSkinRankList"
                                                                       : "DefaultBackgroundList");
}

QUrl skinServiceUrl(const QString &path, const Query &query = {}) {
    // An entry without a path gets an empty address rather than that of "/skin" itself.
    return path.isEmpty() ? QUrl() : ServiceAddress::url(Service::Skins, "/skin" + path, query);
}

ThemeOffer offerOf(const ReplyEntry &entry, ThemeList list) {
    const auto name = entry.text("recommendName");
    const auto preview = skinServiceUrl(entry.text("recommendPicUrl"));
    // A skin is fetched by its id, a background by the path that its entry gives.
    if (list != ThemeList::Backgrounds)
        return {name, preview, skinServiceUrl("/apiSkin/download", Query().add("id", entry.text("id"))),
                entry.text("size")};
    // "sea" becomes "sea.jpg" and "sea.jpg" stays. The case counts, so "sea.JPG" becomes
    // "sea.JPG.jpg".
    return {
        name.endsWith(u".jpg") ? name : name + ".jpg", preview, skinServiceUrl(entry.text("downUrl")), {}};
}

} // namespace

QString ThemeLists::cachePath(ThemeList list) {
    return list == ThemeList::RecommendedSkins ? ThemeUtil::cachSkinRecommendListPath()
           : list == ThemeList::PopularSkins   ? ThemeUtil::cachSkinRankListPath()
                                               : ThemeUtil::cachBackgroundListPath();
}

QList<ThemeOffer> ThemeLists::offers(ThemeList list) {
    if (!ServiceAddress::isSet(Service::Skins))
        return {};
    auto entries = ReplyEntry::entriesOf(PropertyList::read(cachePath(list)));
    // Decided before the names are checked: a cached list with nothing but unusable names gives no
    // offers, not the default ones.
    if (entries.isEmpty())
        entries = ReplyEntry::entriesOf(PropertyList::read(defaultListPath(list)));
    QList<ThemeOffer> offers;
    for (const auto &entry : std::as_const(entries))
        if (auto offer = offerOf(entry, list); isUsableName(offer.name))
            offers.append(std::move(offer));
    return offers;
}

bool ThemeLists::isUsableName(const QString &name) {
    // A skin's name of 200 bytes grows to 204 with ".zip" and to 205 behind "temp_".
    constexpr qsizetype MostBytes = 200; // with room for what a download and the unpacking add to it
    return isPlainFileName(name, MostBytes);
}
