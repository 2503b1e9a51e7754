#pragma once

#include "engine/core/CRaActive.h"
#include "engine/core/RaResult.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>

// What the play thread can be told to do, and what a network source reports to it.
enum class RaMsgCode {
    Quit = 0,
    Open = 1,
    Play = 2,
    Pause = 3,
    Resume = 4,
    Stop = 5,
    SetPosition = 8,
    SetPlayRange = 18,

    StartDataCached = 22,
    DownloadStarted = 23,
    CacheCompleted = 24,
    BufferingDone = 26,
};

struct RaMsg {
    RaMsgCode code;
    std::int64_t first = 0; // milliseconds, or an error's number
    std::int64_t second = 0;
    std::string text = {}; // an address or a path
};

class IRaMsgHandle {
public:
    virtual void HandleMsg(const RaMsg &message) = 0;

protected:
    ~IRaMsgHandle() = default;
};

// Hands messages to the thread that binds it, one at each of its turns. Any other thread may send them.
class RRaMsgQueue final : private CRaActive {
public:
    RRaMsgQueue() = default;
    ~RRaMsgQueue();

    void SendMsg(RaMsg message); // overtakes those posted, and returns when it has been handled
    void PostMsg(RaMsg message); // in order, without waiting
    void Flush();                // forgets what still waits; senders return

    // On the consumer's thread. Whatever was sent before waits until then.
    void Bind(IRaMsgHandle &messageHandler);
    void Unbind(); // from now on every message is dropped

private:
    struct Entry {
        RaMsg message;
        bool *handled; // of the sender that waits, or null
    };
    void Run() override;
    void dropAll(); // with the lock held

    std::mutex lock_; // guards everything below
    std::condition_variable someHandled_;
    std::deque<Entry> pending_;
    IRaMsgHandle *handler_ = nullptr;
    bool closed_ = false;
};
