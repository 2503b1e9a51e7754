#include "account/favourites/RaUserRequestQueue.h"

#include "platform/core/Deferred.h"

RaUserRequestQueue::RequestCode RaUserRequestQueue::send(const RaUserRequest::Pointer &request,
                                                         const RaUserRequest::SuccessBlock &answered) {
    const RequestCode code = QString::number(operationCount_++);
    running_.insert(code, request);
    request->startWithSuccessBlock(
        Deferred<const QVariantMap &>(weak(this), [this, code, answered](const QVariantMap &result) {
            if (running_.remove(code))
                answered(result);
        }));
    return code;
}

RaUserRequest::Pointer RaUserRequestQueue::get(const QUrl &url, const QString &secret) {
    const auto request = RaUserRequest::create(url);
    request->setHttpMethod("GET");
    request->setSecret(secret);
    return request;
}
