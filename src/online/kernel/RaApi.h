#pragma once

#include "online/kernel/RaApiKernel.h"
#include "platform/core/Deferred.h"

class RaApiCache;

// The description of one call, for RaApiService: what to ask, and how the answer is to be delivered.
class RaApi {
public:
    virtual ~RaApi() = default;

    RaApiKernel kernel;
    Deferred<const QVariant &, const RaApiKernel &> apiBlockOutputHandler;
    // Makes the notification's object of the answer, in place of apiHandleResponse.
    std::function<QVariant(const QVariant &, const RaApiKernel &)> apiResponseHandler;

    void setApiCacheType(int type);
    [[nodiscard]] const std::shared_ptr<RaApiCache> &apiCache() const { return apiCache_; } // null until then

    // The result of a call that asks no service.
    virtual QVariant apiProceedMethod(const RaApiKernel &) { return {}; }
    virtual QVariant apiHandleResponse(const QVariant &answer, const RaApiKernel &) { return answer; }
    virtual QVariantMap apiNotificationUserInfo(const QVariant &, const RaApiKernel &) { return {}; }

private:
    std::shared_ptr<RaApiCache> apiCache_;
};
