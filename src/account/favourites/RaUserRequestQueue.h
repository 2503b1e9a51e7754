#pragma once

#include "account/favourites/IdsAtService.h"
#include "foundation/network/RaUserRequest.h"

#include <QHash>

// The running requests of one service object, each under a code by which its caller can call it off. They end
// with the object. Main thread; held by a shared pointer.
class RaUserRequestQueue : public std::enable_shared_from_this<RaUserRequestQueue> {
public:
    using RequestCode = QString; // null: nothing was sent

    RaUserRequestQueue() = default;
    RaUserRequestQueue(const RaUserRequestQueue &) = delete;
    RaUserRequestQueue &operator=(const RaUserRequestQueue &) = delete;

    void cancelRequestWithCode(const RequestCode &code) { running_.remove(code); } // its answer is ignored
    [[nodiscard]] bool requestIsCancelled(const RequestCode &code) const { return !running_.contains(code); }

protected:
    ~RaUserRequestQueue() = default;

    // A refusal is answered before this returns.
    RequestCode send(const RaUserRequest::Pointer &request, const RaUserRequest::SuccessBlock &answered);
    RequestCode sendChange(const RaUserRequest::Pointer &request,
                           const std::function<void(ChangeAnswer)> &answered);
    [[nodiscard]] static RaUserRequest::Pointer get(const QUrl &url, const QString &secret = {});

private:
    QHash<RequestCode, RaUserRequest::Pointer> running_;
    int operationCount_ = 0;
};

// How a pull ended.
struct PullResult {
    bool success = false;
    bool updated = false; // the service has other ids than it had
    bool isFresh = false; // the service has answered: the pull was not skipped for coming too soon
};
