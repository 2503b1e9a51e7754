/*
 * Starts, waits for and cancels a request, and reads its answer. start checks that the network
 * reaches the address and adds the request to a queue; startSynchronous passes the queue by, goes
 * straight to HttpTransfer and waits on a promise. Progress lives in the State that HttpTransfer
 * fills in, and its live flag settles whether an end or a cancellation came first.
 */
#include "platform/net/HttpRequest.h"

#include "platform/core/RunLoop.h"
#include "platform/core/TextEncoding.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/HttpTransfer.h"
#include "platform/net/Reachability.h"

#include <algorithm>
#include <array>
#include <future>

// The constructor is private, so make_shared can't be used. start and cancel call
// shared_from_this, which needs a request that is held this way.
std::shared_ptr<HttpRequest> HttpRequest::create(const QUrl &url) {
    return std::shared_ptr<HttpRequest>(new HttpRequest(url));
}

HttpRequest::HttpRequest(const QUrl &address) : url(address), state_(std::make_unique<State>()) {}

HttpRequest::~HttpRequest() = default;

bool HttpRequest::start() {
    return start(HttpQueue::shared());
}

bool HttpRequest::start(HttpQueue &queue) {
    const auto self = shared_from_this();
    if (!Reachability::reaches(url)) {
        Notices::NotificationNetUnReachable.post(self);
        return false;
    }
    queue.add(self);
    return true;
}

bool HttpRequest::startSynchronous() {
    // A request that is cancelled forgets the promise, which ends the waiting too.
    auto promise = std::make_shared<std::promise<void>>();
    const auto ended = promise->get_future();
    HttpTransfer::begin(shared_from_this(), [promise](HttpRequest &) { promise->set_value(); });
    // From here only the callback holds the promise. If this copy stayed, a cancellation that
    // drops the callback would never make the future ready.
    promise.reset();
    if (RunLoop::isMain())
        RunLoop::runUntil([&] { return ended.wait_for(Milliseconds(0)) == std::future_status::ready; });
    else
        ended.wait();
    return state_->finished;
}

void HttpRequest::cancel() {
    if (!state_->live.exchange(false))
        return;
    const auto self = shared_from_this();
    HttpTransfer::abort(self);
    if (RunLoop::isMain())
        forgetCallbacks();
    else
        RunLoop::onMain({Unowned, [self] { self->forgetCallbacks(); }});
    if (state_->leaveQueue)
        state_->leaveQueue();
}

// They often hold the request itself.
void HttpRequest::forgetCallbacks() {
    state_->timeOut.cancel();
    state_->incoming = nullptr;
    started = headersReceived = bytesReceived = finished = failed = nullptr;
}

bool HttpRequest::Answer::isRefusal() const {
    constexpr std::array Statuses = {400, 404, 410, 413, 414, 422};
    return std::ranges::find(Statuses, status) != Statuses.end();
}

const HttpRequest::Answer &HttpRequest::answer() const {
    return state_->answer;
}

QByteArray HttpRequest::header(const QByteArray &name) const {
    return headerIn(state_->answer.headers, name);
}

QString HttpRequest::text() const {
    constexpr char Mark[] = "charset=";
    const auto type = header("Content-Type").toLower();
    const auto at = type.indexOf(Mark);
    if (at >= 0) {
        // sizeof counts the closing zero, hence the minus one: from text/html; charset="utf-8";
        // a=b this takes the part after the mark up to the semicolon, and the quotes go below.
        const auto set = type.mid(at + static_cast<qsizetype>(sizeof Mark) - 1).split(';')[0].trimmed();
        const auto text = decodedText(answer().body, QByteArray(set).replace('"', ""));
        if (!text.isNull())
            return text;
    }
    return QString::fromUtf8(answer().body);
}
