/*
 * Joins the two outcomes of a request in one callback that gets the body or nothing.
 */
#include "platform/net/HttpFetch.h"

#include "platform/core/RunLoop.h"

std::shared_ptr<HttpRequest> fetchSmallBody(const QUrl &url, Milliseconds timeOut, qint64 mostBytes,
                                            Deferred<const std::optional<QByteArray> &> done) {
    const auto request = HttpRequest::create(url);
    request->timeOut = timeOut;
    request->shouldIgnoreWIFIWarning = true;
    request->mostBytes = mostBytes;
    request->finished = {Unowned,
                         [=](HttpRequest &answered) {
                             const auto &answer = answered.answer();
                             // 204 gives 2 and passes, 404 gives 4 and reports nothing.
                             done(answer.status / 100 == 2 ? std::optional(answer.body) : std::nullopt);
                         }};
    request->failed = {Unowned, [=](HttpRequest &) { done(std::nullopt); }};
    // A request that can't start fails from the main loop instead, after the caller has its
    // pointer. The captured pointer keeps the request alive until then.
    if (url.isEmpty() || !request->start())
        RunLoop::onMain({Unowned, [request] { request->failed(*request); }});
    return request;
}
