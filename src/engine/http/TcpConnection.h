#pragma once

#include "engine/http/Connection.h"

#include <atomic>
#include <mutex>
#include <netinet/in.h>

namespace engine {

// A plain connection. It is used by one thread; another one may interrupt it.
class TcpConnection final : public Connection {
public:
    ~TcpConnection() override { close(); }

    // Answers 0, or the system's number of what went wrong.
    [[nodiscard]] int open(in_addr server, int port, std::chrono::milliseconds longestWait);
    [[nodiscard]] bool send(std::string_view bytes) override;
    [[nodiscard]] std::int64_t receive(std::span<std::uint8_t> destination,
                                       std::chrono::milliseconds longestWait) override;
    [[nodiscard]] int socket() const { return descriptor_; } // -1 when closed
    void close();

    // Any thread: whatever waits for the server ends at once, as if it had hung up, and nothing opens any
    // more until that is allowed again.
    void interrupt();
    void allow() { interrupted_ = false; }
    [[nodiscard]] bool isInterrupted() const { return interrupted_; }

private:
    [[nodiscard]] int waitFor(short event, std::chrono::milliseconds longestWait) const;

    std::atomic<bool> interrupted_ = false;
    std::mutex lock_; // guards changes of the descriptor against the interruption
    int descriptor_ = -1;
};

} // namespace engine
