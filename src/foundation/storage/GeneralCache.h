#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Observation.h"

#include <QByteArray>
#include <QCache>
#include <QHash>
#include <QVariant>
#include <atomic>
#include <mutex>
#include <vector>

// A two-level cache: memory in front of the files of one folder. A key is the name of the file; one that
// leads out of the folder is refused. Any thread may use it.
class GeneralCache : public RaBaseSingleton<GeneralCache> {
public:
    using CompleteHandler =
        std::function<void(bool found, const QString &key, const QByteArray &data, const QVariant &info)>;

    static GeneralCache &sharedGeneralCache() { return shared(); }
    GeneralCache();
    ~GeneralCache();

    // Reaches the disk soon; without a folder it stays in the memory.
    void storeData(const QByteArray &data, const QString &key, const QString &folder);
    void storeData(const QByteArray &data, const QString &key) { storeData(data, key, defaultCachePath()); }

    // Null when there is none. Waits for the disk.
    QByteArray dataWithKey(const QString &key, const QString &folder) const;
    QByteArray dataWithKey(const QString &key) const { return dataWithKey(key, defaultCachePath()); }

    // The same by the file's whole path, without waiting:
    // the handler runs once, at once or on another thread.
    void queryDiskDataWithKey(const QString &path, const QVariant &info, const CompleteHandler &handler);

    void removeDataWithKey(const QString &key, const QString &folder);
    void removeDataWithKey(const QString &key) { removeDataWithKey(key, defaultCachePath()); }

    // What has not reached the disk yet is given up by these two.
    void clearMemory(); // also when the application goes into the background or the memory runs short
    void clearDisk(const QString &folder);
    void clearDisk() { clearDisk(defaultCachePath()); }

    // Deletes what is older than the greatest age; also when the application ends.
    void cleanDisk(const QString &folder) const;
    void cleanDisk() const { cleanDisk(defaultCachePath()); }
    void setMaxCacheAge(int seconds) { maxCacheAge_ = seconds; }

    static int diskCacheCount(const QString &folder); // its size: directorySizeInBytes

    QString defaultCachePath() const;
    void setDefaultCachePath(const QString &folder);

private:
    QByteArray remembered(const QString &path) const;
    void remember(const QString &path, const QByteArray &data);
    void write(const QString &path);

    const DispatchQueue storeQueue_ = DispatchQueue::serial(QStringLiteral("cache, storing"));
    const DispatchQueue loadQueue_ = DispatchQueue::serial(QStringLiteral("cache, loading"));
    std::atomic<int> maxCacheAge_ = 7 * 24 * 60 * 60; // seconds
    std::mutex files_;                                // held while files are written or removed

    mutable std::mutex lock_; // guards what follows
    QString defaultCachePath_;
    QCache<QString, QByteArray> memory_; // by path, like the next
    QHash<QString, QByteArray> unwritten_;
    int changes_ = 0; // so far

    std::vector<Observation> notices_;
};
