/*
 * Carries recommended applications between the service's JSON reply, the structs that the list
 * shows, and an archive on disk. RecommendCache reads and writes the archive whole, with its items
 * wrapped as shared pointers to a registered record type.
 */
#include "shell/settings/RecommendAppItem.h"

#include "foundation/network/ReplyEntry.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/KeyedArchive.h"

namespace {

// Initialised for its effect: the type is registered as the program loads, before a screen can
// read or write the list.
const bool AreRecommendedAppsArchived = KeyedArchive::addRecord<RecommendAppItem>("RecommendAppItem");

QString recommendCacheFolder() {
    return dataFolderPath() + "/Cache/recomm";
}

} // namespace

QList<RecommendAppItem> RecommendAppItem::fromReply(const QByteArray &json) {
    const auto reply = ReplyEntry::fromJson(json);
    QList<RecommendAppItem> items;
    // Unreadable JSON and a code other than 1 both give an empty list, just as a reply without
    // entries does.
    if (reply && reply->integer("code") == 1)
        for (const auto &entry : reply->entries("data"))
            items.append({entry.integer("id"), entry.integer("adid"), entry.name("title"),
                          entry.text("description"), entry.webAddress("logo"), entry.webAddress("url"),
                          entry.text("source")});
    return items;
}

// These keys must match those in fromArchive(). They differ from the reply's: "title" there is
// "appName" here. Addresses are stored as strings.
QVariantMap RecommendAppItem::archiveFields() const {
    return {{"id", itemId},
            {"adid", adid},
            {"appName", appName},
            {"appIntro", appIntro},
            {"iconURL", iconURL.toString()},
            {"appURL", appURL.toString()},
            {"source", source}};
}

std::shared_ptr<RecommendAppItem> RecommendAppItem::fromArchive(const QVariantMap &fields) {
    const ReplyEntry stored(fields);
    // The values are matched to the fields by position, so their order must follow the struct's
    // declaration.
    return std::make_shared<RecommendAppItem>(RecommendAppItem{
        stored.integer("id"), stored.integer("adid"), stored.text("appName"), stored.text("appIntro"),
        stored.webAddress("iconURL"), stored.webAddress("appURL"), stored.text("source")});
}

RecommendCache RecommendCache::read() {
    // What isn't a map becomes an empty one, which yields an empty version and no items.
    const auto stored = KeyedArchive::read(recommendCacheFolder() + "/cache.xml").toMap();
    RecommendCache cache{stored.value("version").toString(), {}};
    // Records that are null or of another type are passed over, and the rest still load.
    for (const auto &record : stored.value("softArray").toList())
        if (const auto item = record.value<std::shared_ptr<RecommendAppItem>>())
            cache.items.append(*item);
    return cache;
}

void RecommendCache::write() const {
    QVariantList records;
    for (const auto &item : items)
        records.append(QVariant::fromValue(std::make_shared<RecommendAppItem>(item)));
    QVariantMap stored{{"softArray", records}};
    // An absent key reads back as an empty version, so leaving it out loses nothing.
    if (!version.isEmpty())
        stored["version"] = version;
    // The folder has to exist before the file can be written. The result of writing is ignored, as
    // the list in memory doesn't depend on it.
    ensureDirectoryExists(recommendCacheFolder());
    (void)KeyedArchive::write(recommendCacheFolder() + "/cache.xml", stored);
}
