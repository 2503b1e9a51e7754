#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

namespace effects {

// Lets another thread destroy objects that the audio thread uses, without blocking the audio thread (as RCU
// does): it unpublishes the object first and then waits for the end of the block that may still use it.
class RenderGate {
public:
    // Around the processing of one block. Only a second audio thread has to wait here.
    void enter() noexcept {
        auto outside = passes_.load() & ~1U;
        while (!passes_.compare_exchange_weak(outside, outside + 1))
            outside &= ~1U;
    }
    void leave() noexcept { passes_.fetch_add(1); }

    void waitForBlock() const noexcept {
        const auto seen = passes_.load();
        while ((seen & 1U) != 0 && passes_.load() == seen)
            std::this_thread::yield();
    }

private:
    std::atomic<std::uint32_t> passes_ = 0; // odd while a block is being processed
};

} // namespace effects
