#include "foundation/storage/GeneralCache.h"

#include "foundation/files/RaFileManager.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/FileNames.h"
#include "platform/core/Home.h"
#include "platform/core/WholeFile.h"

#include <QDirIterator>

namespace {

// Stands in for the system's memory pressure, which never comes here.
constexpr qsizetype MostInMemory = 64 << 20;

QString pathOf(const QString &key, const QString &folder) {
    return folder.isEmpty() || folder.endsWith(u'/') ? folder + key : folder + u'/' + key;
}

} // namespace

GeneralCache::GeneralCache() : defaultCachePath_(Home::caches() + QStringLiteral("/CacheName")) {
    memory_.setMaxCost(MostInMemory);
    ensureDirectoryExists(defaultCachePath_);
    for (const auto &notice : {Notices::DidEnterBackground, Notices::DidReceiveMemoryWarning})
        notices_.push_back(notice.observe([this] { clearMemory(); }));
    notices_.push_back(Notices::WillTerminate.observe([this] { cleanDisk(); }));
}

GeneralCache::~GeneralCache() {
    notices_.clear();
    storeQueue_.sync([] {});
    loadQueue_.sync([] {});
}

void GeneralCache::storeData(const QByteArray &data, const QString &key, const QString &folder) {
    if (data.isNull() || !isFileName(key))
        return;
    const auto path = pathOf(key, folder);
    {
        const std::lock_guard guard(lock_);
        remember(path, data);
        if (folder.isEmpty())
            return;
        unwritten_.insert(path, data);
    }
    storeQueue_.async([this, path] { write(path); });
}

void GeneralCache::write(const QString &path) {
    const std::lock_guard writing(files_);
    QByteArray data;
    {
        const std::lock_guard guard(lock_);
        data = unwritten_.value(path);
    }
    if (data.isNull())
        return; // given up, or written by an earlier turn
    ensureDirectoryExists(QFileInfo(path).path());
    (void)writeAtomically(path, data);
    const std::lock_guard guard(lock_);
    if (unwritten_.value(path).constData() == data.constData())
        unwritten_.remove(path);
}

void GeneralCache::remember(const QString &path, const QByteArray &data) {
    ++changes_;
    memory_.insert(path, new QByteArray(data), data.size());
}

QByteArray GeneralCache::remembered(const QString &path) const {
    const std::lock_guard guard(lock_);
    const auto *data = memory_.object(path);
    return data ? *data : unwritten_.value(path);
}

QByteArray GeneralCache::dataWithKey(const QString &key, const QString &folder) const {
    if (!isFileName(key))
        return {};
    const auto path = pathOf(key, folder);
    const auto data = remembered(path);
    return data.isNull() && !folder.isEmpty() ? readWhole(path) : data;
}

void GeneralCache::queryDiskDataWithKey(const QString &path, const QVariant &info,
                                        const CompleteHandler &handler) {
    const auto data = remembered(path);
    if (path.isNull() || !data.isNull())
        return handler(!data.isNull(), path, data, info);
    loadQueue_.async([this, path, info, handler] {
        const auto before = [this] {
            const std::lock_guard guard(lock_);
            return changes_;
        }();
        const auto loaded = readWhole(path);
        if (!loaded.isNull()) {
            const std::lock_guard guard(lock_);
            if (changes_ == before) // else it may be out of date already
                remember(path, loaded);
        }
        handler(!loaded.isNull(), path, loaded, info);
    });
}

void GeneralCache::removeDataWithKey(const QString &key, const QString &folder) {
    if (!isFileName(key))
        return;
    const auto path = pathOf(key, folder);
    const std::lock_guard writing(files_);
    if (!folder.isEmpty())
        QFile::remove(path);
    const std::lock_guard guard(lock_);
    ++changes_;
    memory_.remove(path);
    unwritten_.remove(path);
}

void GeneralCache::clearMemory() {
    const std::lock_guard guard(lock_);
    ++changes_;
    unwritten_.clear();
    memory_.clear();
}

void GeneralCache::clearDisk(const QString &folder) {
    {
        const std::lock_guard guard(lock_);
        unwritten_.clear();
    }
    const std::lock_guard writing(files_);
    RaFileManager::removeFold(folder);
    ensureDirectoryExists(folder);
}

void GeneralCache::cleanDisk(const QString &folder) const {
    const auto expiry = QDateTime::currentDateTime().addSecs(-maxCacheAge_);
    QStringList oldFolders;
    for (QDirIterator entry(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                            QDirIterator::Subdirectories);
         entry.hasNext();) {
        const auto info = entry.nextFileInfo();
        if (info.lastModified() > expiry)
            continue;
        if (info.isDir() && !info.isSymLink())
            oldFolders.prepend(info.filePath());
        else
            QFile::remove(info.filePath());
    }
    for (const auto &path : oldFolders)
        QDir().rmdir(path); // only an empty one
}

int GeneralCache::diskCacheCount(const QString &folder) {
    int count = 0;
    for (QDirIterator entry(folder, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
         entry.hasNext(); entry.next())
        ++count;
    return count;
}

QString GeneralCache::defaultCachePath() const {
    const std::lock_guard guard(lock_);
    return defaultCachePath_;
}

void GeneralCache::setDefaultCachePath(const QString &folder) {
    {
        const std::lock_guard guard(lock_);
        defaultCachePath_ = folder;
    }
    ensureDirectoryExists(folder);
}
