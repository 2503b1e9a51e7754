/*
 * Answers HTTP requests over loopback sockets, with one thread that accepts and one more for each
 * connection. A connection's thread reads a request, records it, picks a handler by path and sends
 * the answer, and repeats this while the connection can stay open. Handlers, recorded requests,
 * open sockets and the two flags are shared under one lock, and a condition variable wakes those
 * who wait for requests or for release. Stopping shuts the sockets down to wake blocked threads,
 * joins them, and keeps the port number for the next start.
 */
#include "support/LocalServer.h"

#include "engine/core/AsciiText.h"

#include <algorithm>
#include <arpa/inet.h>
#include <charconv>
#include <chrono>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sstream>
#include <stdexcept>
#include <string_view>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr auto LongestWait = std::chrono::seconds(30);

std::string lowerCase(std::string text) {
    std::ranges::transform(text, text.begin(), engine::lowerCase);
    return text;
}

// A socket at this port of this machine, or at a free one, and its port.
std::pair<int, int> boundSocket(int port = 0) {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int on = 1;
    // Lets start() bind the same port again after stop(), while old connections may still linger
    // in the system.
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto size = static_cast<socklen_t>(sizeof address);
    auto *plain = reinterpret_cast<sockaddr *>(&address);
    // With port 0 the system picks one, and getsockname writes it into the address.
    if (socket < 0 || bind(socket, plain, size) != 0 || getsockname(socket, plain, &size) != 0)
        throw std::runtime_error("no port for the test server");
    return {socket, ntohs(address.sin_port)};
}

bool sendAll(int socket, std::string_view bytes) {
    while (!bytes.empty()) {
        // Without MSG_NOSIGNAL a client that has gone would end the whole process with SIGPIPE.
        // One call may take only some of the bytes, hence the loop.
        const auto sent = ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent <= 0)
            return false;
        bytes.remove_prefix(static_cast<std::size_t>(sent));
    }
    return true;
}

struct Part {
    std::size_t from = 0;
    std::size_t size = 0;
};

// "bytes=FROM-" or "bytes=FROM-TO"; nothing for other forms, which are answered with the whole.
std::optional<Part> requestedPart(const std::string &range, std::size_t size) {
    const std::string_view text(range);
    if (!text.starts_with("bytes="))
        return std::nullopt;
    const char *end = text.data() + text.size();
    std::size_t from = 0;
    // Stays as it is when no number follows the dash, so "bytes=7-" of 10 bytes gives 3 bytes from
    // 7.
    std::size_t to = size;
    const auto first = std::from_chars(text.data() + 6, end, from);
    if (first.ec != std::errc() || first.ptr == end || *first.ptr != '-')
        return std::nullopt;
    // The last position is inclusive in the header: "bytes=2-5" makes this 6, and the part has 4
    // bytes.
    if (std::from_chars(first.ptr + 1, end, to).ec == std::errc())
        ++to;
    // A start at or beyond the end gives an empty part, which send() turns into a 416.
    return from < size ? Part{from, std::min(to, size) - from} : Part{size, 0};
}

} // namespace

LocalServer::LocalServer(int port) : port_(port) {
    start();
}

LocalServer::~LocalServer() {
    stop();
}

void LocalServer::start() {
    // A joinable thread is the sign that the server runs, here and in stop(), so a second call of
    // either does nothing.
    if (accepting_.joinable())
        return;
    // The port found is written back: a 0 becomes a real port at the first start, and later starts
    // ask for that one again.
    std::tie(listener_, port_) = boundSocket(port_);
    listen(listener_, 64);
    ended_ = false;
    accepting_ = std::thread([this] { accept(); });
}

void LocalServer::stop() {
    if (!accepting_.joinable())
        return;
    {
        // Under the lock, so that accept() either has its new socket in the set already or sees
        // the flag and closes it.
        const std::lock_guard guard(lock_);
        ended_ = true;
        shutdown(listener_, SHUT_RDWR);
        for (const int socket : sockets_)
            shutdown(socket, SHUT_RDWR);
        changed_.notify_all();
    }
    // The accepting thread goes first, as it alone adds connections. The lock is released by now,
    // because serve() needs it to finish.
    accepting_.join();
    for (auto &connection : connections_)
        connection.join();
    connections_.clear();
    close(listener_);
}

std::string LocalServer::url(const std::string &path) const {
    return "http://127.0.0.1:" + std::to_string(port_) + path;
}

std::string LocalServer::refusingUrl() {
    // Bound but never listening, so the system refuses connections to it.
    static const int port = boundSocket().second; // stays bound, so that nobody else listens there
    return "http://127.0.0.1:" + std::to_string(port) + "/";
}

void LocalServer::answer(const std::string &path, Answer answer) {
    setHandler(
        path, [answer = std::move(answer)](const Request &) { return answer; });
}

void LocalServer::setHandler(const std::string &path, Handler handler) {
    const std::lock_guard guard(lock_);
    handlers_[path] = std::move(handler);
}

void LocalServer::answerOthers(Handler handler) {
    const std::lock_guard guard(lock_);
    others_ = std::move(handler);
}

void LocalServer::release() {
    const std::lock_guard guard(lock_);
    // Never set back, so it also outlasts a stop() and start().
    released_ = true;
    changed_.notify_all();
}

std::vector<LocalServer::Request> LocalServer::requests() const {
    const std::lock_guard guard(lock_);
    return requests_;
}

bool LocalServer::waitForRequests(std::size_t count) const {
    std::unique_lock guard(lock_);
    // Counts all requests since construction; stop() does not clear them.
    return changed_.wait_for(guard, LongestWait, [&] { return requests_.size() >= count; });
}

bool LocalServer::waitForRelease() {
    std::unique_lock guard(lock_);
    changed_.wait(guard, [this] { return released_ || ended_; });
    // An ended server gives false even after a release, and send() then drops the connection.
    return !ended_;
}

void LocalServer::accept() {
    while (true) {
        const int socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        const std::lock_guard guard(lock_);
        if (ended_ || socket < 0) {
            // A client that got in just as the server stopped is closed here, since no thread will
            // serve it.
            if (socket >= 0)
                close(socket);
            if (ended_)
                return;
            continue;
        }
        const int on = 1; // small answers would wait for the client's acknowledgement
        setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        sockets_.insert(socket);
        connections_.emplace_back([this, socket] { serve(socket); });
    }
}

void LocalServer::serve(int socket) {
    // Lives as long as the connection: read() may receive the beginning of the next request along
    // with this one and leaves it here.
    std::string buffer;
    while (const auto request = read(socket, buffer)) {
        Handler handler;
        {
            const std::lock_guard guard(lock_);
            requests_.push_back(*request);
            // The handler is copied under the lock but runs without it, so it may take its time or
            // call the server's own methods. Without a '?' the whole path is the key.
            const auto found = handlers_.find(request->path.substr(0, request->path.find('?')));
            handler = found == handlers_.end() ? others_ : found->second;
            changed_.notify_all();
        }
        if (!send(socket, *request, handler(*request)))
            break;
    }
    // Erased and closed under one lock, so stop() cannot shut down a number that the system has
    // already given to another socket.
    const std::lock_guard guard(lock_);
    sockets_.erase(socket);
    close(socket);
}

std::optional<LocalServer::Request> LocalServer::read(int socket, std::string &buffer) const {
    const auto receive = [&] {
        char block[16384];
        const auto size = recv(socket, block, sizeof block, 0);
        if (size > 0)
            buffer.append(block, static_cast<std::size_t>(size));
        return size > 0;
    };
    while (buffer.find("\r\n\r\n") == std::string::npos)
        if (!receive())
            return std::nullopt;

    Request request;
    // The head keeps the line break of its last header, so the loop below finds an end for each
    // line; the erase also takes the empty line.
    const auto head = buffer.substr(0, buffer.find("\r\n\r\n") + 2);
    buffer.erase(0, head.size() + 2);
    std::istringstream(head) >> request.method >> request.path;
    for (auto line = head.find("\r\n") + 2; line < head.size();) {
        const auto end = head.find("\r\n", line);
        // Held to the end of the line, so a line without a colon becomes a name with an empty
        // value.
        const auto colon = std::min(head.find(':', line), end);
        auto value = head.substr(std::min(colon + 1, end), end - std::min(colon + 1, end));
        value.erase(0, value.find_first_not_of(' '));
        request.headers[lowerCase(head.substr(line, colon - line))] = value;
        line = end + 2;
    }

    const auto length = request.headers.find("content-length");
    const std::size_t size = length == request.headers.end() ? 0 : std::stoull(length->second);
    while (buffer.size() < size)
        if (!receive())
            return std::nullopt;
    request.body = buffer.substr(0, size);
    buffer.erase(0, size);
    return request;
}

// False when the connection ends with it.
bool LocalServer::send(int socket, const Request &request, const Answer &answer) {
    if ((answer.silent && !waitForRelease()) || answer.status == 0)
        return false;

    int status = answer.status;
    std::string_view body = answer.body;
    auto headers = answer.headers;
    const auto range = request.headers.find("range");
    if (answer.ranges && status == 200 && range != request.headers.end()) {
        if (const auto part = requestedPart(range->second, body.size())) {
            const auto total = std::to_string(body.size());
            status = part->size > 0 ? 206 : 416;
            headers.emplace_back("Content-Range", part->size > 0
                                                      ? "bytes " + std::to_string(part->from) + "-" +
                                                            std::to_string(part->from + part->size - 1) +
                                                            "/" + total
                                                      : "bytes */" + total);
            body = body.substr(part->from, part->size);
        }
    }
    // Comes after the range is cut out, so the length is that of the part.
    if (answer.length)
        headers.emplace_back("Content-Length", std::to_string(body.size()));
    else
        headers.emplace_back("Connection", "close");

    auto head = "HTTP/1.1 " + std::to_string(status) + " Answer\r\n";
    for (const auto &[name, value] : headers)
        head += (answer.lowerCase ? lowerCase(name) : name) + ": " + value + "\r\n";
    if (answer.head && !sendAll(socket, head + "\r\n"))
        return false;
    // The length is still announced, but no body follows. Without a length the connection ends, as
    // the header has said.
    if (request.method == "HEAD")
        return answer.length;

    // Sends the whole body byte by byte and uses it up, so the limits below are then taken from an
    // empty one.
    for (; answer.drips.count() > 0 && !body.empty(); body.remove_prefix(1)) {
        if (!sendAll(socket, body.substr(0, 1)))
            return false;
        std::this_thread::sleep_for(answer.drips);
    }
    const auto end = std::min(answer.cutAfter.value_or(body.size()), body.size());
    // Never beyond the cut: of 10 bytes with cutAfter 8 and holdAfter 3, 3 go out now, 5 after
    // release, and then the connection ends.
    const auto hold = std::min(answer.holdAfter.value_or(end), end);
    if (!sendAll(socket, body.substr(0, hold)))
        return false;
    if (answer.holdAfter && (!waitForRelease() || !sendAll(socket, body.substr(hold, end - hold))))
        return false;
    if (!answer.endless.empty()) {
        std::string block;
        while (block.size() < 65536)
            block += answer.endless;
        // Ends when sending fails, because the client has closed or stop() has shut the socket
        // down.
        while (sendAll(socket, block)) {
        }
    }
    if (answer.reset) {
        // A linger time of zero makes the close() in serve() send a reset in place of an ordinary
        // end.
        const linger none{.l_onoff = 1, .l_linger = 0};
        setsockopt(socket, SOL_SOCKET, SO_LINGER, &none, sizeof none);
        return false;
    }
    // The connection can serve another request only if the client can tell where this body ended.
    return answer.length && !answer.cutAfter;
}
