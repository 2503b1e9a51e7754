#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

namespace engine {

// Bytes to and from a server.
class Connection {
public:
    virtual ~Connection() = default;
    [[nodiscard]] virtual bool send(std::string_view bytes) = 0;
    // How many bytes came, one at least; else the negative RaResult: RaKErrConnectionClosed,
    // RaKErrHttpTimedOut, RaKErrConnectionTimedOut when the network is gone, or RaKErrReceiveFailed.
    [[nodiscard]] virtual std::int64_t receive(std::span<std::uint8_t> destination,
                                               std::chrono::milliseconds longestWait) = 0;
};

// TLS over a connected socket, which stays its owner's and may be shut down meanwhile. Null
// unless the server's certificate is valid for this host.
using SecureConnectionFactory = std::function<std::unique_ptr<Connection>(
    int socket, const std::string &host, std::chrono::milliseconds longestWait)>;

// Set once, when the application starts. Without it, https addresses can't be reached.
[[nodiscard]] inline SecureConnectionFactory &secureConnections() {
    static SecureConnectionFactory factory;
    return factory;
}

} // namespace engine
