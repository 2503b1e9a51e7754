#pragma once

#include "engine/AudioOutput.h"
#include "platform/audio/GlidingVolume.h"
#include "platform/audio/PulseServer.h"
#include "platform/audio/SilentOutput.h"

#include <vector>

// Plays through the machine's sound server. While that takes nothing, because it isn't there or hangs, the
// sound runs on unheard.
class PulseOutput final : public AudioOutput {
public:
    explicit PulseOutput(std::shared_ptr<PulseServer> server);
    ~PulseOutput() override;

    RaResult open(AudioFormat format, RenderCallback render) override;
    RaResult start() override;
    void stop() override;
    void setVolume(float volume) override { volume_.set(volume); }
    void setPan(float pan) override { volume_.setPan(pan); }
    std::chrono::milliseconds latency() const override { return latency_.load(); }

private:
    // With the server locked:
    void ensureStream();
    void connectStream();
    void closeStream();
    [[nodiscard]] bool isReady() const;
    void streamChanged();
    void write(std::size_t bytes);
    void measureLatency();
    void playUnheard();

    const std::shared_ptr<PulseServer> server_;
    AudioFormat format_{44100, 2};
    RenderCallback render_;
    pa_stream *stream_ = nullptr;
    bool running_ = false;
    std::vector<std::int16_t> block_;
    GlidingVolume volume_;
    std::atomic<std::chrono::milliseconds> latency_;

    SilentOutput unheard_;
    bool isUnheard_ = false;
    PulseServer::Alarm patience_{*server_, [this] { playUnheard(); }};
    PulseServer::Alarm nextStream_{*server_, [this] { ensureStream(); }};
};
