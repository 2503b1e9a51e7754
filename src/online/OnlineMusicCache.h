#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Observation.h"

#include <QDateTime>
#include <QHash>
#include <QVariantMap>

// Answers of the music service, in memory and some of them in a file each. They are served until the day
// changes on the user's clock. Models stand in them as ModelArchive makes them. Main thread.
class OnlineMusicCache : public RaBaseSingleton<OnlineMusicCache> {
    friend RaBaseSingleton;

public:
    static OnlineMusicCache &sharedOnlineMusicCache() { return shared(); }

    // An empty one changes nothing.
    void storeOnlineMusicDict(const QVariantMap &dictionary, const QString &key, bool persistence = false);
    void storeOnlineMusicArray(const QVariantList &array, const QString &key, bool persistence = false,
                               bool canExpired = true);
    [[nodiscard]] QVariant queryOnlineMusicForKey(const QString &key); // invalid when there is none for today
    [[nodiscard]] QVariant queryOnlineMusicOfAnyDay(const QString &key) const; // for want of a fresh one

    // For what is served on any day: whether there is none, or its file was written before today.
    [[nodiscard]] bool isCacheExpiredForKey(const QString &key) const;
    [[nodiscard]] static bool isDateExpired(const QDateTime &date);

    void saveCacheToDiskForKey(const QString &key) const; // what the memory has
    void removeCacheForKey(const QString &key, bool fromDisk);
    void unstoreOnlineMusicDict(const QString &key) { removeCacheForKey(key, true); }
    static void removeCacheOnlyFromDiskForKey(const QString &key);
    [[nodiscard]] static bool isCacheInDiskForKey(const QString &key);
    [[nodiscard]] static QString cachePathForKey(const QString &key);

    // The files stay.
    void cleanAllExpiredCache();
    void clearMemory() { memCache_.clear(); }
    [[nodiscard]] qsizetype getMemoryCount() const { return memCache_.size(); }

private:
    OnlineMusicCache();
    void store(const QVariant &info, const QString &key, bool persistence, bool canExpired);
    QVariantMap entryForKey(const QString &key) const;

    QHash<QString, QVariantMap> memCache_;
    Observation memoryWarning_;
};
