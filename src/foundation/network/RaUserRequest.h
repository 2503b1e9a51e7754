#pragma once

#include "foundation/base/RaCollector.h"
#include "platform/core/Notice.h"

#include <QUrl>
#include <QVariantMap>
#include <atomic>

class HttpRequest;

namespace Notices {
// The service's reply, when it no longer accepts the account.
inline constexpr Notice<QVariantMap> NotificationRaUserAccountError{u"NotificationRaUserAccountError"};
} // namespace Notices

// One exchange with a service that answers in JSON. Whatever happens, its caller hears of it once, as a
// dictionary with a "code": what the service answered, or why there is no answer.
class RaUserRequest : public RaElement, public std::enable_shared_from_this<RaUserRequest> {
public:
    using SuccessBlock = std::function<void(const QVariantMap &result)>;

    // Posts the dictionary as JSON.
    static std::shared_ptr<RaUserRequest> create(const QUrl &url, const QVariantMap &body);

    // The block runs on the main thread. A request that may not use the network now has ended before this
    // returns there.
    void startWithSuccessBlock(SuccessBlock block);
    void cancel(); // nobody hears of it any more
    void destroy() override { cancel(); }

private:
    explicit RaUserRequest(std::shared_ptr<HttpRequest> request) : request_(std::move(request)) {}

    const std::shared_ptr<HttpRequest> request_;
    std::atomic<bool> cancelled_ = false;
};
