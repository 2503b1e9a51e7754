#pragma once

#include "engine/AudioOutput.h"
#include "platform/audio/GlidingVolume.h"
#include "platform/audio/PulseServer.h"
#include "platform/audio/SilentOutput.h"
#include "platform/audio/SoundAhead.h"

#include <vector>

// Plays through the machine's sound server. While that takes nothing, because it isn't there or hangs, the
// sound runs on unheard.
class PulseOutput final : public AudioOutput {
public:
    explicit PulseOutput(std::shared_ptr<PulseServer> server);
    ~PulseOutput() override;

    RaResult open(AudioFormat format, RenderCallback render) override;
    void setTakeBack(TakeBackCallback takeBack) override;
    void renew() override { renewal_ = true; }
    RaResult start() override;
    void stop() override;
    void setVolume(float volume) override { volume_.set(volume); }
    void setPan(float pan) override {
        volume_.setPan(pan);
        renew();
    }
    std::chrono::milliseconds latency() const override { return latency_.load(); }

private:
    // With the server locked:
    void ensureStream();
    void connectStream();
    void closeStream();
    [[nodiscard]] bool isReady() const;
    void streamChanged();
    void beginToPlay();
    void beginAfter(std::int64_t silence);
    void replaceAhead();
    void catchUp();
    void hold();
    [[nodiscard]] bool isHeld() const;
    void waitForServer();
    void losePatience();
    void write(std::size_t bytes);
    void fillUp(std::int64_t takenBack);
    void handOver(std::int64_t frames, std::int64_t takenBack);
    void measured();
    void playUnheard();
    [[nodiscard]] std::int64_t framesAhead() const; // that the server hasn't taken yet
    [[nodiscard]] std::int64_t framesIn(std::chrono::nanoseconds time) const;
    [[nodiscard]] std::chrono::nanoseconds timeOf(std::int64_t frames) const;

    const std::shared_ptr<PulseServer> server_;
    AudioFormat format_{44100, 2};
    RenderCallback render_;
    TakeBackCallback takeBack_; // empty: the server is given little ahead
    pa_stream *stream_ = nullptr;
    bool running_ = false;
    std::vector<std::int16_t> block_;
    std::vector<std::int16_t> stereo_;
    GlidingVolume volume_;
    SoundAhead sound_;
    std::atomic<bool> renewal_ = false;

    std::chrono::milliseconds lead_{};              // that the server shall have
    std::chrono::steady_clock::time_point emptyAt_; // when it has taken all
    std::chrono::steady_clock::time_point measuredAt_;
    std::chrono::steady_clock::time_point heldUntil_;
    std::chrono::nanoseconds delay_{}; // from there to the ear
    std::atomic<std::chrono::milliseconds> latency_;

    SilentOutput unheard_;
    bool isUnheard_ = false;
    bool hadSecondChance_ = false;
    PulseServer::Alarm patience_{*server_, [this] { losePatience(); }};
    PulseServer::Alarm nextStream_{*server_, [this] { ensureStream(); }};
};
