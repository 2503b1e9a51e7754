/*
 * Plays nothing but records: a thread of its own asks the player's callback for one block after
 * another, without pacing, and adds what it gets to a record in the Speaker. The record, the
 * counters and the format belong to the Speaker, so they outlast any single Output. Of its two
 * locks, taking_ covers a block's whole way and lock_ just the record, and code that needs both
 * takes taking_ first.
 */
#include "support/Speaker.h"

#include "support/AllocationWatch.h"

class Speaker::Output final : public AudioOutput {
public:
    explicit Output(Speaker &target) : speaker_(target) {}
    ~Output() override { stop(); }

    RaResult open(AudioFormat format, RenderCallback callback) override {
        // The thread uses render_ and block_, so it must have ended before either is replaced.
        stop();
        render_ = std::move(callback);
        // 512 frames, which is 1024 samples for two channels.
        block_.resize(Fade / 2 * static_cast<std::size_t>(format.channels));
        const std::lock_guard guard(speaker_.lock_);
        speaker_.current_ = format;
        return RaKErrNone;
    }
    RaResult start() override {
        if (speaker_.broken)
            return RaKErrAccessFailed;
        // Assigning to a std::thread that is still joinable would end the program.
        stop();
        running_ = true;
        thread_ = std::thread([this] { run(); });
        return RaKErrNone;
    }
    // Once this returns, the callback is no longer running. It joins the thread, so the callback
    // itself must not call it.
    void stop() override {
        running_ = false;
        if (thread_.joinable())
            thread_.join();
    }
    void setVolume(float volume) override { volume_ = volume; }
    void setPan(float) override {}
    [[nodiscard]] std::chrono::milliseconds latency() const override { return {}; }

private:
    void run() {
        while (running_)
            if (takeBlock() == 0)
                std::this_thread::yield();
    }

    std::size_t takeBlock() {
        const std::lock_guard taking(speaker_.taking_);
        std::size_t count = 0;
        // Looked at before a block, not within it: with a limit of 1000 and blocks of 1024, one
        // whole block is taken.
        if (speaker_.taken_ < speaker_.limit) {
            const AllocationWatch watch;
            count = render_(block_);
        }
        speaker_.taken_ += count;
        const std::lock_guard guard(speaker_.lock_);
        // Stays set once the volume was exactly 1, so a later fade adds nothing to softSamples
        // until forget().
        speaker_.isLoud_ = speaker_.isLoud_ || volume_ == 1;
        speaker_.softSamples += speaker_.isLoud_ ? 0 : count;
        speaker_.samples_.insert(speaker_.samples_.end(), block_.begin(),
                                 block_.begin() + static_cast<std::ptrdiff_t>(count));
        return count;
    }

    Speaker &speaker_;
    RenderCallback render_;
    std::vector<std::int16_t> block_;
    std::atomic<bool> running_ = false;
    std::atomic<float> volume_ = 0;
    std::thread thread_;
};

AudioOutputFactory Speaker::factory() {
    return [this] { return std::make_unique<Output>(*this); };
}

std::vector<std::int16_t> Speaker::heard() const {
    const std::lock_guard guard(lock_);
    return samples_;
}

std::vector<std::int16_t> Speaker::stereo(const std::vector<std::int16_t> &samples, int channels) {
    if (channels == 2)
        return samples;
    std::vector<std::int16_t> both;
    for (const std::int16_t sample : samples)
        both.insert(both.end(), 2, sample);
    return both;
}

void Speaker::forget() {
    // Waits for the block on its way, which would otherwise be added after the clearing.
    const std::lock_guard taking(taking_);
    const std::lock_guard guard(lock_);
    samples_.clear();
    // An output that had reached its limit takes blocks again from here.
    taken_ = 0;
    softSamples = 0;
    isLoud_ = false;
}

AudioFormat Speaker::format() const {
    const std::lock_guard guard(lock_);
    return current_;
}
