/*
 * Gives each request a running number as its code and lets an answer through only while that code
 * is still listed. Changes take the same path, with the reply first reduced to one ChangeAnswer.
 */
#include "account/favourites/RaUserRequestQueue.h"

#include "platform/core/Deferred.h"
#include "platform/net/HttpRequest.h"

RaUserRequestQueue::RequestCode RaUserRequestQueue::send(const RaUserRequest::Pointer &request,
                                                         const RaUserRequest::SuccessBlock &answered) {
    const RequestCode code = QString::number(operationCount_++);
    // Listed before the start, because a refusal is answered before startWithSuccessBlock returns:
    // listed later, that answer would be dropped and the entry would stay.
    running_.insert(code, request);
    request->startWithSuccessBlock(
        Deferred<const QVariantMap &>(weak(this), [this, code, answered](const QVariantMap &result) {
            if (running_.remove(code))
                answered(result);
        }));
    return code;
}

RaUserRequestQueue::RequestCode
RaUserRequestQueue::sendChange(const RaUserRequest::Pointer &request,
                               const std::function<void(ChangeAnswer)> &answered) {
    return send(
        request,
        [request, answered](const QVariantMap &result) {
            const auto &answer = request->req().answer();
            const int code = RaUserRequest::codeOf(result);
            // A whole reply with status 200 and some other readable code is Refused. With status
            // 500 it is None unless isRefusal says otherwise, and so is a reply that broke off.
            const bool isWord = answer.status / 100 == 2 && code != ResultCode::UnreadableReply;
            const bool isWhole = answer.error == HttpError::None; // else it may have meant anything
            answered(code == ResultCode::Success                 ? ChangeAnswer::Done
                     : code == ResultCode::AccountRefused        ? ChangeAnswer::None
                     : isWhole && (isWord || answer.isRefusal()) ? ChangeAnswer::Refused
                                                                 : ChangeAnswer::None);
        });
}

RaUserRequest::Pointer RaUserRequestQueue::get(const QUrl &url, const QString &secret) {
    const auto request = RaUserRequest::create(url);
    request->setHttpMethod("GET");
    request->setSecret(secret);
    return request;
}
