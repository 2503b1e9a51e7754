#pragma once

#include "engine/core/RaResult.h"
#include "engine/http/Connection.h"
#include "engine/http/HttpErrorDetail.h"
#include "engine/http/HttpHead.h"
#include "engine/readers/IRaDataReader.h"

#include <atomic>
#include <mutex>
#include <vector>

// The timeouts of a connection.
struct HttpPatience {
    std::chrono::milliseconds connection = std::chrono::seconds(10); // then it may have moved
    std::chrono::milliseconds answer = std::chrono::seconds(30);
    std::chrono::milliseconds nextBytes = std::chrono::seconds(20);
    std::chrono::milliseconds listener = std::chrono::seconds(90); // who hears nothing, until the next song
    std::chrono::milliseconds retry = std::chrono::seconds(2);     // the second time; longer later
};
inline HttpPatience httpPatience;

// Fetches one resource, from any byte offset on. Used by one thread; another one may interrupt it.
class CRaHttpClient {
public:
    using Step = void (IRaHttpConnectionObserver::*)(); // that has been reached on the way

    // Ready to read, or RaKErrNetwork, or RaKErrCancelled. The answer may begin before the offset.
    [[nodiscard]] RaResult Connect(const std::string &url, std::int64_t offset,
                                   const std::function<void(Step)> &reached);
    [[nodiscard]] std::int64_t ContentLength() const { return part_.total; } // of the whole resource
    [[nodiscard]] std::int64_t Position() const { return part_.begin; }      // of the next byte to be read
    // As Connection::receive.
    [[nodiscard]] std::int64_t ReadBlock(std::span<std::uint8_t> block);
    void Disconnect();

    // Any thread: all of the above gives up until it is allowed again.
    void Interrupt();
    void AllowAgain() { interrupted_ = false; }
    [[nodiscard]] bool IsInterrupted() const { return interrupted_; }

    [[nodiscard]] int NetworkErrorDetail() const { return errorDetail_; }              // why Connect failed
    [[nodiscard]] const std::string &ServerAddress() const { return opening_.server; } // numeric

private:
    // Each answers 0 or the detail of what went wrong.
    [[nodiscard]] int connectServer(const HttpAddress &address, const std::function<void(Step)> &reached);
    void use(std::unique_ptr<engine::Connection> connection);
    [[nodiscard]] int receiveHead(std::optional<engine::HttpHead> &head);
    [[nodiscard]] int receiveBeginning();

    std::atomic<bool> interrupted_ = false;
    std::mutex lock_; // guards the connection's coming and going against the interruption
    std::unique_ptr<engine::Connection> server_;
    engine::Connection::Opening opening_;
    std::vector<std::uint8_t> received_; // of the body, together with the head
    engine::HttpHead::Part part_{};      // still to be read
    std::string version_;                // of the resource, when it was begun
    std::string asked_;                  // the address, the last time
    int errorDetail_ = 0;
};
