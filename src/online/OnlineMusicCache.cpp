/*
 * Keeps service answers in a hash, and on request in one file per key. An entry is a map with the
 * content and, if it can expire, the time it was stored. Reading tries the memory first and then
 * the file, without loading the file's entry into memory. Expiry and memory warnings clear only
 * the memory, so that an old file can still serve queryOnlineMusicOfAnyDay.
 */
#include "online/OnlineMusicCache.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"

#include <QFileInfo>

namespace {

const QString InfoKey = QStringLiteral("info");
const QString DateKey = QStringLiteral("date");

QString folder() {
    return dataFolderPath() + QStringLiteral("/Cache/songlist45");
}

// An entry without a date never expires here: an invalid time is not expired and sorts before
// every valid one.
bool isExpired(const QVariantMap &entry) {
    const auto date = entry.value(DateKey).toDateTime();
    return OnlineMusicCache::isDateExpired(date) || date > RunLoop::date(); // from a clock that was ahead
}

} // namespace

OnlineMusicCache::OnlineMusicCache()
    : memoryWarning_(Notices::DidReceiveMemoryWarning.observe([this] { clearMemory(); })) {
    ensureDirectoryExists(folder());
}

void OnlineMusicCache::storeOnlineMusicDict(const QVariantMap &dictionary, const QString &key,
                                            bool persistence) {
    if (!dictionary.isEmpty())
        store(dictionary, key, persistence, true);
}

void OnlineMusicCache::storeOnlineMusicArray(const QVariantList &array, const QString &key, bool persistence,
                                             bool canExpired) {
    if (!array.isEmpty())
        store(array, key, persistence, canExpired);
}

// Replaces the whole entry, its old date included. Without persistence an older file stays, hidden
// by the memory until that is cleared.
void OnlineMusicCache::store(const QVariant &info, const QString &key, bool persistence, bool canExpired) {
    if (key.isNull())
        return;
    QVariantMap &entry = memCache_[key] = {{InfoKey, info}};
    if (canExpired)
        entry.insert(DateKey, RunLoop::date());
    if (persistence)
        saveCacheToDiskForKey(key);
}

QVariantMap OnlineMusicCache::entryForKey(const QString &key) const {
    return memCache_.contains(key) ? memCache_[key] : KeyedArchive::read(cachePathForKey(key)).toMap();
}

// One outdated entry makes it sweep all outdated ones from memory.
QVariant OnlineMusicCache::queryOnlineMusicForKey(const QString &key) {
    const QVariantMap entry = entryForKey(key);
    if (!isExpired(entry))
        return entry.value(InfoKey);
    cleanAllExpiredCache();
    return {};
}

QVariant OnlineMusicCache::queryOnlineMusicOfAnyDay(const QString &key) const {
    return entryForKey(key).value(InfoKey);
}

// Dated entries give false, as the query checks those itself. Undated ones go by the file's time,
// and without a file they count as expired.
bool OnlineMusicCache::isCacheExpiredForKey(const QString &key) const {
    const QVariantMap entry = entryForKey(key);
    if (key.isNull() || entry.contains(DateKey))
        return false;
    const QDateTime written = QFileInfo(cachePathForKey(key)).lastModified();
    return entry.isEmpty() || !written.isValid() || isDateExpired(written);
}

// Compares calendar days at today's offset, not hours. Monday 23:30 at UTC+1 is Tuesday 01:30 at
// UTC+3, so there it holds through Tuesday.
bool OnlineMusicCache::isDateExpired(const QDateTime &date) {
    const QDateTime now = RunLoop::date().toLocalTime();
    return date.isValid() && date.toOffsetFromUtc(now.offsetFromUtc()).date() < now.date();
}

void OnlineMusicCache::saveCacheToDiskForKey(const QString &key) const {
    // The user may have cleared the caches since the start.
    if (memCache_.contains(key) && ensureDirectoryExists(folder()))
        (void)KeyedArchive::write(cachePathForKey(key), memCache_[key]);
}

// With fromDisk false the file remains, and the next query reads it again.
void OnlineMusicCache::removeCacheForKey(const QString &key, bool fromDisk) {
    memCache_.remove(key);
    if (fromDisk)
        removeCacheOnlyFromDiskForKey(key);
}

void OnlineMusicCache::removeCacheOnlyFromDiskForKey(const QString &key) {
    QFile::remove(cachePathForKey(key));
}

bool OnlineMusicCache::isCacheInDiskForKey(const QString &key) {
    return QFileInfo(cachePathForKey(key)).isFile();
}

QString OnlineMusicCache::cachePathForKey(const QString &key) {
    return folder() + u'/' + stringWithLegalFilePathFormat(key) + QStringLiteral(".cache");
}

void OnlineMusicCache::cleanAllExpiredCache() {
    memCache_.removeIf([](QHash<QString, QVariantMap>::iterator entry) { return isExpired(*entry); });
}
