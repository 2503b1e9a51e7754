#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "foundation/base/RaCollector.h"
#include "online/kernel/RaApi.h"

// Runs the calls that a RaApi describes, and delivers each answer once. A call that can't be sent is answered
// before it returns; so is one whose access token would travel unencrypted. Main thread.
class RaApiService : public RaBaseSingleton<RaApiService> {
public:
    using Uid = RaCollector::Uid;

    // Answers the call's number, or RaCollector::None for an unknown output type. A call that asks no service
    // answers its result.
    Uid requestApiAsynchronous(const std::shared_ptr<RaApi> &api);
    QVariant requestApiSynchronous(const std::shared_ptr<RaApi> &api); // the same: it doesn't wait
    Uid requestApiWithKernel(const RaApiKernel &kernel);
    bool cancelAPI(Uid uid) { return tasks_.removeElementWithUid(uid); } // false when it has ended

    [[nodiscard]] static bool hasCache(const RaApi &api);
    [[nodiscard]] static QVariant requestCache(const RaApi &api);

private:
    RaCollector tasks_;
};
