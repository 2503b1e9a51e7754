/*
 * Decides whether a call is asked anew, and keeps the answers of snapshot calls in memory and in
 * files. requestNew() sends a copy of the call under an inner notification; the observer set up in
 * the constructor stores what comes back under the key that travelled along. Lookups go to memory
 * first and then to the file of the same key. RaApiCacheFactory shares one cache for each chain of
 * keys, so calls of one type see the same snapshots.
 */
#include "online/kernel/RaApiCache.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "online/kernel/RaApiService.h"
#include "platform/core/Notice.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Values.h"

#include <QFileInfo>
#include <QJsonDocument>

namespace {

constexpr Notice<RaApiAnswer> NotificationRaApiInner{u"NotificationRaApiInner"};
// The key travels with the call: the kernel that comes back has lost its token, and would hash to another.
const QString SnapshotKey = QStringLiteral("snapshot");

QString folder() {
    return dataFolderPath() + QStringLiteral("/ApiCache");
}

QString pathOf(const QString &key) {
    // Hashing makes a file name of any key, whatever characters it holds.
    return folder() + u'/' + stringWithMD5Encryption(key);
}

} // namespace

// Neither cache here overrides needRefresh(), so both go straight to requestNew(). The second step
// is for a policy that answers false there.
RaApiCache::Uid RaApiCache::requestCacheWithApiKernel(const RaApiKernel &kernel) {
    if (needRefresh(kernel))
        return requestNew(kernel);
    return cacheEnough(kernel) ? RaCollector::None : requestMore(kernel);
}

void RaApiCache::sendResult(const RaApiAnswer &answer, const QString &notification) {
    Notice<RaApiAnswer>(notification).post(answer);
}

// The hash is the fallback for an answer that carries no key. answers_ is declared after
// snapshots_ and therefore destroyed before it, so the handler's map outlives the observation.
RaApiSnapshotCache::RaApiSnapshotCache()
    : answers_(NotificationRaApiInner.observe([this](const RaApiAnswer &answer) {
          const QString key =
              answer.kernel.userInfo.value(SnapshotKey, hashFromKernel(answer.kernel)).toString();
          snapshots_.insert(key, answer.object);
          RaApiCacheSerialize::saveResource(answer.object, key);
      })) {}

// Maps are written in the order of their keys, so equal inputs give equal hashes however they were
// filled. The access token counts, as part of the input; the notification and userInfo don't.
QString RaApiSnapshotCache::hashFromKernel(const RaApiKernel &kernel) {
    const QByteArray json = QJsonDocument::fromVariant(kernel.toDictionary()).toJson(QJsonDocument::Compact);
    return stringWithMD5Encryption(QString::fromUtf8(json)).toLower();
}

bool RaApiSnapshotCache::cacheEnough(const RaApiKernel &kernel) const {
    const QString key = hashFromKernel(kernel);
    // The file counts too, so an answer is still found after clear(), which empties the memory
    // alone.
    return snapshots_.contains(key) || RaApiCacheSerialize::resourceExistsWithKey(key);
}

QVariant RaApiSnapshotCache::getCache(const RaApiKernel &kernel) const {
    const QString key = hashFromKernel(kernel);
    const QVariant kept =
        snapshots_.contains(key) ? snapshots_[key] : RaApiCacheSerialize::resourceWithKey(key);
    // Unwraps what saveResource() had to wrap: a list comes back from its file as a dictionary
    // with RootKey. Anything without that key is returned as it is.
    return kept.toMap().value(RaApiCacheSerialize::RootKey, kept);
}

QVariantMap RaApiSnapshotCache::buildUserInfoWithInput(const RaApiKernel &kernel) const {
    QVariantMap input = kernel.input;
    input.remove(RaApiKernel::TokenKey);
    return {{QStringLiteral("RaApiUserInfoOriginalInput"), input}};
}

RaApiCache::Uid RaApiSnapshotCache::requestNew(const RaApiKernel &kernel) {
    // The output type is copied unchanged, and it takes Notification for the answer to reach
    // answers_.
    RaApiKernel inner = kernel;
    inner.notification = NotificationRaApiInner.name();
    inner.userInfo.insert(SnapshotKey, hashFromKernel(kernel));
    return RaApiService::shared().requestApiWithKernel(inner);
}

RaApiCacheFactory::Cache RaApiCacheFactory::cacheWithType(int type) {
    return cacheWithKeyChain(
        {QString::number(type)},
        [type] {
            return type == RaApiKernel::SnapshotCache ? std::make_shared<RaApiSnapshotCache>()
                                                      : std::make_shared<RaApiCache>();
        });
}

RaApiCacheFactory::Cache RaApiCacheFactory::cacheWithKeyChain(const QStringList &chain,
                                                              const std::function<Cache()> &make) {
    // An empty chain has no cache, and the answer is null.
    if (chain.isEmpty())
        return nullptr;
    // Makes a null entry for a new chain, which is filled at once. References into a std::map
    // survive other insertions, so make() may add caches of its own.
    Cache &cache = caches_[chain];
    if (!cache)
        cache = make();
    return cache;
}

void RaApiCacheFactory::clearCacheWithKeyChain(const QStringList &chain) {
    // Compares the beginnings: {"a"} removes {"a"} and {"a","b"}, but not {"b","a"}. A RaApi that
    // holds such a cache keeps it alive.
    if (!chain.isEmpty())
        std::erase_if(
            caches_, [&](const auto &entry) { return entry.first.mid(0, chain.size()) == chain; });
}

void RaApiCacheSerialize::saveResource(const QVariant &value, const QString &key) {
    // An absent value leaves an earlier file in place. A failed write is ignored, as the snapshot
    // in memory still serves.
    if (!Values::isAbsent(value) && ensureDirectoryExists(folder()))
        (void)PropertyList::write(
            pathOf(key), value.typeId() == QMetaType::QVariantMap ? value : QVariantMap{{RootKey, value}});
}

bool RaApiCacheSerialize::resourceExistsWithKey(const QString &key) {
    return QFileInfo(pathOf(key)).isFile();
}

QVariant RaApiCacheSerialize::resourceWithKey(const QString &key) {
    const QVariant read = PropertyList::read(pathOf(key));
    // A wrapped value is returned still wrapped; getCache() takes it out.
    return read.typeId() == QMetaType::QVariantMap ? read : QVariant();
}
