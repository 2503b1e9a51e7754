#include "engine/http/TcpConnection.h"

#include "engine/core/RaResult.h"

#include <cerrno>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

using namespace std::chrono_literals;

namespace engine {
namespace {

// Keep-alive: a dead peer is noticed within 16 seconds.
void keepAlive(int socket) {
    const auto set = [&](int level, int option, int value) {
        ::setsockopt(socket, level, option, &value, sizeof value);
    };
    set(SOL_SOCKET, SO_KEEPALIVE, 1);
    set(IPPROTO_TCP, TCP_KEEPIDLE, 10);
    set(IPPROTO_TCP, TCP_KEEPINTVL, 2);
    set(IPPROTO_TCP, TCP_KEEPCNT, 3);
}

} // namespace

int TcpConnection::open(in_addr server, int port, std::chrono::milliseconds longestWait) {
    close();
    const int created = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (created < 0)
        return errno;
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr = server;
    address.sin_port = htons(static_cast<std::uint16_t>(port));
    const bool failed = ::connect(created, reinterpret_cast<const sockaddr *>(&address), sizeof address) != 0;
    int error = failed ? errno : 0;
    {
        const std::lock_guard guard(lock_);
        descriptor_ = created;
        if (interrupted_)
            return ECANCELED;
    }
    if (error == EINPROGRESS)
        error = waitFor(POLLOUT, longestWait);
    if (error == 0) {
        socklen_t size = sizeof error;
        ::getsockopt(created, SOL_SOCKET, SO_ERROR, &error, &size);
    }
    keepAlive(created);
    return error;
}

bool TcpConnection::send(std::string_view bytes) {
    while (!bytes.empty()) {
        const auto sent = ::send(descriptor_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        if (sent > 0)
            bytes.remove_prefix(static_cast<std::size_t>(sent));
        else if (errno != EAGAIN || waitFor(POLLOUT, 30s) != 0)
            return false;
    }
    return true;
}

std::int64_t TcpConnection::receive(std::span<std::uint8_t> destination,
                                    std::chrono::milliseconds longestWait) {
    auto result = RaKErrReceiveFailed;
    if (const int error = waitFor(POLLIN, longestWait); error != 0)
        result = error == ETIMEDOUT ? RaKErrHttpTimedOut : RaKErrReceiveFailed;
    else if (const auto received = ::recv(descriptor_, destination.data(), destination.size(), 0);
             received > 0)
        return received;
    else if (received == 0)
        result = RaKErrConnectionClosed;
    else if (errno == ETIMEDOUT)
        result = RaKErrConnectionTimedOut;
    return static_cast<std::int64_t>(result);
}

int TcpConnection::waitFor(short event, std::chrono::milliseconds longestWait) const {
    pollfd waiting{descriptor_, event, 0};
    int ready = 0;
    do {
        ready = ::poll(&waiting, 1, static_cast<int>(longestWait.count()));
    } while (ready < 0 && errno == EINTR);
    return ready > 0 ? 0 : ready == 0 ? ETIMEDOUT : errno;
}

void TcpConnection::close() {
    const std::lock_guard guard(lock_);
    if (const int closed = std::exchange(descriptor_, -1); closed >= 0)
        ::close(closed);
}

void TcpConnection::interrupt() {
    const std::lock_guard guard(lock_);
    interrupted_ = true;
    if (descriptor_ >= 0)
        ::shutdown(descriptor_, SHUT_RDWR);
}

} // namespace engine
