#include "engine/http/CRaHttpClient.h"

#include "engine/core/Trace.h"
#include "engine/http/HostAddress.h"

#include <algorithm>
#include <arpa/inet.h>

using namespace engine;

namespace {

constexpr int MostRedirects = 10;
constexpr std::size_t LongestHead = 65536;

std::mutex proxyLock; // guards the proxy
std::optional<HttpProxy> configuredProxy;

std::optional<HttpProxy> proxyServer() {
    const std::lock_guard guard(proxyLock);
    return configuredProxy;
}

bool isRedirect(int status) {
    return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

std::string hostAndPort(const HttpAddress &address) {
    return address.host + ':' + std::to_string(address.port);
}

// The whole comes instead of a part when the server has another version by now.
std::string requestFor(const HttpAddress &address, std::int64_t offset, const std::string &version) {
    auto request = "GET " + address.path + " HTTP/1.1\r\nHost: " + hostAndPort(address) + "\r\n";
    if (offset > 0)
        request += "Range: bytes=" + std::to_string(offset) + "-\r\n";
    request += version.empty() ? "" : "If-Range: " + version + "\r\n";
    return request + "Connection: keep-alive\r\n\r\n";
}

// As the server names it; empty when it has no name fit for a request.
std::string versionOf(const HttpHead &head) {
    const auto tag = head.header("ETag");
    const bool usable = tag.starts_with('"') && std::ranges::all_of(tag, [](char c) { return c >= ' '; });
    return std::string(usable ? tag : "");
}

} // namespace

bool SetProxyServerConfig(std::optional<HttpProxy> proxy) {
    if (proxy && (!ParseUrl(proxy->host + ':' + std::to_string(proxy->port)) ||
                  proxy->credentials.find_first_of("\r\n") != std::string::npos))
        return false;
    const std::lock_guard guard(proxyLock);
    configuredProxy = std::move(proxy);
    return true;
}

RaResult CRaHttpClient::Connect(const std::string &url, std::int64_t offset,
                                const std::function<void(Step)> &reached) {
    errorDetail_ = HostNotNumeric;
    serverAddress_.clear();
    auto address = ParseUrl(url);
    for (int redirects = 0; address && redirects <= MostRedirects; ++redirects) {
        std::optional<HttpHead> head;
        errorDetail_ = connectServer(*address, reached);
        if (errorDetail_ == 0)
            errorDetail_ =
                server_->send(requestFor(*address, offset, version_)) ? receiveHead(head) : SendFailed;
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
        if (!brought || brought->begin > offset) {
            errorDetail_ = BadContentLength;
            break;
        }
        part_ = *brought;
        if (offset == 0)
            version_ = versionOf(*head);
        errorDetail_ = 0;
        return RaKErrNone;
    }
    trace("CRaHttpClient::Connect failed: %d", errorDetail_);
    forgetHostAddress(serverName_);
    Disconnect();
    return IsInterrupted() ? RaKErrCancelled : RaKErrNetwork;
}

int CRaHttpClient::connectServer(const HttpAddress &address, const std::function<void(Step)> &reached) {
    Disconnect();
    const auto proxy = proxyServer();
    serverName_ = proxy ? proxy->host : address.host;
    const auto answer = ResolveHostAddress(serverName_, [this] { return IsInterrupted(); });
    if (answer.error != 0)
        return answer.error;
    if (answer.fromNetwork)
        reached(&IRaHttpConnectionObserver::OnDnsResolved);
    char numbers[INET_ADDRSTRLEN];
    serverAddress_ = ::inet_ntop(AF_INET, &answer.address, numbers, sizeof numbers);

    if (const int error =
            socket_.open(answer.address, proxy ? proxy->port : address.port, httpPatience.connection))
        return error == ETIMEDOUT ? ConnectTimedOut : ConnectFailed + error;
    server_ = &socket_;
    if (const int error = proxy ? openTunnel(address, *proxy) : 0)
        return error;
    if (address.secure) {
        if (const auto &secure = secureConnections())
            secured_ = secure(socket_.socket(), address.host, httpPatience.answer);
        if (!secured_)
            return NotSecure;
        server_ = secured_.get();
    }
    reached(&IRaHttpConnectionObserver::OnConnected);
    return 0;
}

int CRaHttpClient::openTunnel(const HttpAddress &address, const HttpProxy &proxy) {
    auto request = "CONNECT " + hostAndPort(address) + " HTTP/1.1\r\nHost: " + hostAndPort(address) + "\r\n";
    if (!proxy.credentials.empty())
        request += "Proxy-Authorization: Basic " + proxy.credentials + "\r\n";
    std::optional<HttpHead> head;
    const int error = server_->send(request + "\r\n") ? receiveHead(head) : SendFailed;
    return error != 0 || head->status() == 200 ? error : head->status();
}

int CRaHttpClient::receiveHead(std::optional<HttpHead> &head) {
    constexpr std::string_view End = "\r\n\r\n";
    const auto deadline = std::chrono::steady_clock::now() + httpPatience.answer;
    std::string text;
    std::vector<std::uint8_t> block(4096);
    do {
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
    received_.assign(text.begin(), text.end());
    return 0;
}

std::int64_t CRaHttpClient::ReadBlock(std::span<std::uint8_t> block) {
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
    part_.begin += std::max<std::int64_t>(count, 0);
    return count;
}

void CRaHttpClient::Disconnect() {
    server_ = nullptr;
    secured_.reset();
    socket_.close();
    received_.clear();
    part_.end = part_.begin;
}
