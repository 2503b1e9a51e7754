#pragma once

#include "engine/core/EngineSettings.h"
#include "engine/http/HttpAddress.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace engine {

// Bytes to and from a server. It is used by the thread that has made it; another one may interrupt it.
class Connection {
public:
    virtual ~Connection() = default;

    struct Opening {
        int error = 0;           // 0, or an HttpErrorDetail
        std::string server = {}; // its address in numbers, or that of the proxy
        // Set when a proxy asks the server for us, and so wants the whole address. With what it is to be told
        // about us in the header of this name, if anything.
        std::optional<std::string> proxyAuthorization = {};
    };
    // Once, before all else. For https the server's certificate must be valid, made for this host, and issued
    // by somebody whom this machine trusts.
    [[nodiscard]] virtual Opening open(const HttpAddress &address, std::chrono::milliseconds longestWait,
                                       const std::function<void()> &hostIsFound) = 0;
    [[nodiscard]] virtual bool send(std::string_view bytes) = 0;
    // How many bytes came, one at least; else the negative RaResult: RaKErrConnectionClosed,
    // RaKErrHttpTimedOut or RaKErrReceiveFailed.
    [[nodiscard]] virtual std::int64_t receive(std::span<std::uint8_t> destination,
                                               std::chrono::milliseconds longestWait) = 0;

    // Any thread: whatever waits for the server fails at once, now and from now on.
    virtual void interrupt() = 0;
};

// How this machine reaches servers. Without it, nothing comes from the network.
using ConnectionFactory = std::function<std::unique_ptr<Connection>()>;
inline GuardedSetting<ConnectionFactory> Connections;

} // namespace engine
