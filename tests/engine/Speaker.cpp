/*
 * Stands in for the sound device in tests: a thread of its own pulls samples from the render
 * callback without keeping real time, and appends them to a buffer under the Speaker's lock, from
 * which a test takes a copy. The global operator new and delete are replaced too, so that memory
 * requested or released on a thread while it is inside the callback is counted. Opening and
 * starting both end an earlier run first, and limit lets a test hold the sound back at a chosen
 * sample.
 */
#include "Speaker.h"

#include <cstdlib>
#include <new>

namespace {
std::atomic<int> allocations = 0;
thread_local bool inCallback = false;
} // namespace

// The flag is per thread and adds 0 or 1, so allocations that other threads make during a callback
// don't count.
void *operator new(std::size_t size) {
    allocations += inCallback;
    if (void *memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void *memory) noexcept {
    allocations += inCallback;
    std::free(memory);
}
void operator delete(void *memory, std::size_t) noexcept {
    operator delete(memory);
}

int Speaker::allocationsInCallbacks() {
    return allocations;
}

class Speaker::Output final : public AudioOutput {
public:
    explicit Output(Speaker &target) : speaker(target) {}
    ~Output() override { stop(); }

    RaResult open(AudioFormat format, RenderCallback callback) override {
        // The thread uses both render and block, so it has to be gone before they are replaced.
        stop();
        render = std::move(callback);
        block.resize(fade / 2 * static_cast<std::size_t>(format.channels));
        const std::lock_guard guard(speaker.lock);
        speaker.current = format;
        return RaKErrNone;
    }
    RaResult start() override {
        if (speaker.broken)
            return RaKErrAccessFailed;
        // Assigning to a std::thread that is still joinable would terminate the program.
        stop();
        running = true;
        thread = std::thread([this] { run(); });
        return RaKErrNone;
    }
    void stop() override {
        // Cleared before joining, or the loop in run() would not end. The callback must not call
        // this, as a thread can't join itself.
        running = false;
        if (thread.joinable())
            thread.join();
    }
    void setVolume(float) override {}
    void setPan(float) override {}
    [[nodiscard]] std::chrono::milliseconds latency() const override { return {}; }

private:
    void run() {
        while (running) {
            inCallback = true;
            // The limit is looked at between blocks, so taken may pass it by part of a block. From
            // then on the callback isn't asked until forget() or a higher limit.
            const std::size_t count = speaker.taken < speaker.limit ? render(block) : 0;
            inCallback = false;
            speaker.taken += count;
            if (count == 0)
                std::this_thread::yield();
            // Growing the samples allocates, which is why it happens after inCallback is reset.
            const std::lock_guard guard(speaker.lock);
            speaker.samples.insert(speaker.samples.end(), block.begin(),
                                   block.begin() + static_cast<std::ptrdiff_t>(count));
        }
    }

    Speaker &speaker;
    RenderCallback render;
    std::vector<std::int16_t> block;
    std::atomic<bool> running = false;
    std::thread thread;
};

AudioOutputFactory Speaker::factory() {
    // The outputs keep a reference to this Speaker, so it has to outlive them.
    return [this] { return std::make_unique<Output>(*this); };
}

std::vector<std::int16_t> Speaker::heard() const {
    const std::lock_guard guard(lock);
    return samples;
}

void Speaker::forget() {
    const std::lock_guard guard(lock);
    samples.clear();
    taken = 0;
}

AudioFormat Speaker::format() const {
    const std::lock_guard guard(lock);
    return current;
}
