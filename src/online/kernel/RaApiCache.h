#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/base/RaCollector.h"
#include "online/kernel/RaApiKernel.h"
#include "platform/core/Observation.h"

// A policy for calls whose answers are kept. This one keeps nothing. All of this file is for the main thread.
class RaApiCache {
public:
    using Uid = RaCollector::Uid;

    virtual ~RaApiCache() = default;

    // The number of the call that was made for it; RaCollector::None when there is none.
    Uid requestCacheWithApiKernel(const RaApiKernel &kernel);

    [[nodiscard]] virtual bool needRefresh(const RaApiKernel &) const { return true; }
    [[nodiscard]] virtual bool cacheEnough(const RaApiKernel &) const { return true; }
    [[nodiscard]] virtual QVariant getCache(const RaApiKernel &) const { return {}; }
    [[nodiscard]] virtual QVariantMap buildUserInfoWithInput(const RaApiKernel &) const { return {}; }
    virtual Uid requestNew(const RaApiKernel &) { return RaCollector::None; }
    virtual Uid requestMore(const RaApiKernel &) { return RaCollector::None; }
    virtual void clear() {}

    static void sendResult(const RaApiAnswer &answer, const QString &notification);
};

// Keeps the last answer of each distinct call, in memory and on the disk.
class RaApiSnapshotCache : public RaApiCache {
public:
    RaApiSnapshotCache();

    [[nodiscard]] static QString hashFromKernel(const RaApiKernel &kernel);

    bool cacheEnough(const RaApiKernel &kernel) const override;
    QVariant getCache(const RaApiKernel &kernel) const override;
    QVariantMap buildUserInfoWithInput(const RaApiKernel &kernel) const override;
    Uid requestNew(const RaApiKernel &kernel) override;
    void clear() override { snapshots_.clear(); }

private:
    QVariantMap snapshots_;
    Observation answers_;
};

// One cache for each chain of keys, for the whole process.
class RaApiCacheFactory : public RaBaseSingleton<RaApiCacheFactory> {
public:
    using Cache = std::shared_ptr<RaApiCache>;

    [[nodiscard]] Cache cacheWithType(int type);
    [[nodiscard]] Cache cacheWithKeyChain(const QStringList &chain, const std::function<Cache()> &make);
    void clearCacheWithKeyChain(const QStringList &chain); // and all below it

private:
    std::map<QStringList, Cache> caches_;
};

// The snapshots' files. A value that is no dictionary is saved as one, under RootKey.
namespace RaApiCacheSerialize {

inline constexpr auto RootKey = "RaApiCacheRootKey";

void saveResource(const QVariant &value, const QString &key);
[[nodiscard]] bool resourceExistsWithKey(const QString &key);
[[nodiscard]] QVariant resourceWithKey(const QString &key); // invalid when there is none

} // namespace RaApiCacheSerialize
