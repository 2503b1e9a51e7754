/*
 * Fetches a song over HTTP from a given offset: it connects, sends a GET, follows redirects and
 * then hands out the body block by block. Connect leaves the range of the body in part_ and the
 * bytes that came early in received_; ReadBlock empties received_ before it asks the connection,
 * and moves part_.begin along. server_ is replaced under the lock, since Interrupt may reach for
 * it during a wait.
 */
#include "engine/http/CRaHttpClient.h"

#include "engine/core/Trace.h"
#include "engine/http/AnswerOnTheWay.h"

#include <algorithm>
#include <utility>

using namespace engine;

namespace {

constexpr int MostRedirects = 10;
constexpr std::size_t LongestHead = 65536;

bool isRedirect(int status) {
    return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

// The whole comes instead of a part when the server has another version by now. What is asked for again
// wasn't whole, and a cache on the way may have kept it so.
std::string requestFor(const HttpAddress &address, const std::optional<std::string> &proxyAuthorization,
                       std::int64_t offset, const std::string &version, bool isAskedAgain) {
    const auto host = address.host + ':' + std::to_string(address.port);
    // A proxy needs the whole address in the request line. proxyAuthorization may be set but
    // empty: then there is a proxy, but no authorization is sent to it.
    auto request = "GET " + (proxyAuthorization ? "http://" + host : "") + address.path +
                   " HTTP/1.1\r\nHost: " + host + "\r\n";
    if (!proxyAuthorization.value_or("").empty())
        request += "Proxy-Authorization: " + *proxyAuthorization + "\r\n";
    // Open at its end, so the answer runs to the end of the song. From 0 there is no range, and
    // the whole is asked for.
    if (offset > 0)
        request += "Range: bytes=" + std::to_string(offset) + "-\r\n";
    request += version.empty() ? "" : "If-Range: " + version + "\r\n";
    request += isAskedAgain ? "Cache-Control: no-cache\r\n" : "";
    return request + "Connection: keep-alive\r\n\r\n";
}

// As the server names it; empty when it has no name fit for a request.
std::string versionOf(const HttpHead &head) {
    const auto tag = head.header("ETag");
    // A weak tag such as W/"a1" doesn't begin with a quote and is refused, as If-Range needs a
    // strong one. Control characters are refused because the tag is copied into a header line.
    const bool usable = tag.starts_with('"') && std::ranges::all_of(tag, [](char c) { return c >= ' '; });
    return std::string(usable ? tag : "");
}

} // namespace

RaResult CRaHttpClient::Connect(const std::string &url, std::int64_t offset,
                                const std::function<void(Step)> &reached) {
    // This stays the answer when the address can't be parsed, since the loop then doesn't run at
    // all.
    errorDetail_ = HostNotNumeric;
    opening_ = {};
    // version_ belongs to the address of the last call. For another one it must go, or the server
    // would compare a stranger's tag.
    const bool isAskedAgain = std::exchange(asked_, url) == url;
    if (!isAskedAgain)
        version_.clear();
    auto address = ParseUrl(url);
    // Up to 11 requests: the first and ten redirects. If the eleventh answer is a redirect too, or
    // a Location can't be used, the loop ends with that status in errorDetail_.
    for (int redirects = 0; address && redirects <= MostRedirects; ++redirects) {
        std::optional<HttpHead> head;
        errorDetail_ = connectServer(*address, reached);
        if (errorDetail_ == 0)
            errorDetail_ = server_->send(requestFor(*address, opening_.proxyAuthorization, offset, version_,
                                                    isAskedAgain))
                               ? receiveHead(head)
                               : SendFailed;
        if (errorDetail_ != 0)
            break;
        reached(&IRaHttpConnectionObserver::OnResponseReceived);
        errorDetail_ = head->status();
        if (isRedirect(head->status())) {
            address = redirectedFrom(*address, head->header("Location"));
            continue;
        }
        if (head->status() != 200 && head->status() != 206)
            break;
        const auto brought = head->part();
        // Asked from 5000, a body from 0 is accepted, and part_.begin shows the caller's place in
        // it; one from 6000 would leave a gap.
        if (!brought || brought->begin > offset) {
            errorDetail_ = BadContentLength;
            break;
        }
        part_ = *brought;
        // Only the very beginning tells a song from a page of text, so a later part isn't tested.
        errorDetail_ = part_.begin == 0 ? receiveBeginning() : 0;
        if (errorDetail_ != 0)
            break;
        version_ = versionOf(*head);
        return RaKErrNone;
    }
    trace("CRaHttpClient::Connect failed: %d", errorDetail_);
    Disconnect();
    return IsInterrupted() ? RaKErrCancelled : RaKErrNetwork;
}

int CRaHttpClient::connectServer(const HttpAddress &address, const std::function<void(Step)> &reached) {
    // Also drops what the previous answer left in received_, which would otherwise be taken for
    // this body.
    Disconnect();
    const auto create = Connections.get();
    if (!create)
        return ConnectFailed;
    // Stored before it is opened, so that Interrupt can end a slow connection attempt as well.
    use(create());
    opening_ = server_->open(address, httpPatience.connection,
                             [&] { reached(&IRaHttpConnectionObserver::OnDnsResolved); });
    if (opening_.error == 0)
        reached(&IRaHttpConnectionObserver::OnConnected);
    return opening_.error;
}

// Null: none.
void CRaHttpClient::use(std::unique_ptr<Connection> connection) {
    const std::lock_guard guard(lock_);
    // The old connection is destroyed with the lock held, so Interrupt can't meet it half gone.
    server_ = std::move(connection);
    // Catches an Interrupt that came between two connections, during a redirect for example.
    if (server_ && interrupted_)
        server_->interrupt();
}

void CRaHttpClient::Interrupt() {
    const std::lock_guard guard(lock_);
    interrupted_ = true;
    if (server_)
        server_->interrupt();
}

int CRaHttpClient::receiveHead(std::optional<HttpHead> &head) {
    constexpr std::string_view End = "\r\n\r\n";
    // One deadline for the whole head, interim responses included: a server that sends a byte now
    // and then can't stretch it.
    const auto deadline = std::chrono::steady_clock::now() + httpPatience.answer;
    std::string text;
    std::vector<std::uint8_t> block(4096);
    do {
        // After an interim response, the next head may already be in text, so it is searched
        // before more is received.
        auto end = text.find(End);
        while (end == std::string::npos) {
            const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(
                deadline - std::chrono::steady_clock::now());
            if (left.count() <= 0)
                return AnswerTimedOut;
            const auto count = server_->receive(block, left);
            if (count <= 0) {
                return count == static_cast<std::int64_t>(RaKErrHttpTimedOut) ? AnswerTimedOut
                                                                              : ReceiveFailed;
            }
            // The end mark may be split between two blocks, so the last three characters are
            // searched again: with 10 there, the search starts at 7.
            const auto searchedTo = text.size() - std::min(text.size(), End.size() - 1);
            text.append(block.begin(), block.begin() + count);
            end = text.find(End, searchedTo);
            if (end == std::string::npos && text.size() > LongestHead)
                return BadAnswer;
        }
        end += End.size();
        head = HttpHead::parse(text.substr(0, end));
        text.erase(0, end);
        if (!head)
            return BadAnswer;
    } while (head->status() < 200); // an interim response
    // What follows the head is already body, and is kept for ReadBlock.
    received_.assign(text.begin(), text.end());
    return 0;
}

// Of the body, to see that it is none of somebody else.
int CRaHttpClient::receiveBeginning() {
    if (received_.empty()) {
        received_.resize(4096);
        const auto count = server_->receive(received_, httpPatience.nextBytes);
        // An error leaves received_ empty, which counts as a failure below. Bytes that did come
        // stay there, so the test takes nothing from ReadBlock.
        received_.resize(static_cast<std::size_t>(std::max<std::int64_t>(count, 0)));
    }
    if (received_.empty())
        return ReceiveFailed;
    const std::string beginning(received_.begin(), received_.end());
    return isTextInPlaceOfSong(beginning) ? BadAnswer : 0;
}

std::int64_t CRaHttpClient::ReadBlock(std::span<std::uint8_t> block) {
    // The connection is kept alive, so a read past the end of the part could wait for bytes that
    // don't come. With 100 left, a block of 4096 is cut to 100; with none left, the answer is
    // RaKErrConnectionClosed.
    block = block.first(static_cast<std::size_t>(std::min(std::ssize(block), part_.end - part_.begin)));
    if (!server_ || block.empty())
        return static_cast<std::int64_t>(RaKErrConnectionClosed);
    std::int64_t count = 0;
    if (received_.empty()) {
        count = server_->receive(block, httpPatience.nextBytes);
    } else {
        count = std::min(std::ssize(block), std::ssize(received_));
        std::copy_n(received_.begin(), count, block.begin());
        received_.erase(received_.begin(), received_.begin() + count);
    }
    // An error is passed on as it is and doesn't move the position.
    part_.begin += std::max<std::int64_t>(count, 0);
    return count;
}

void CRaHttpClient::Disconnect() {
    use(nullptr);
    received_.clear();
    // Nothing is left to read now, but begin still tells how far the reading got.
    part_.end = part_.begin;
}
