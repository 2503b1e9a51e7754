#pragma once

#include "engine/AudioOutput.h"
#include "platform/audio/RenderThread.h"

#include <vector>

// For machines without sound: takes it at the pace at which it would play.
class SilentOutput final : public AudioOutput {
public:
    RaResult open(AudioFormat format, RenderCallback render) override;
    RaResult start() override;
    void stop() override { thread_.stop(); }
    void setVolume(float) override {}
    void setPan(float) override {}
    std::chrono::milliseconds latency() const override { return {}; }

private:
    RenderCallback render_;
    std::vector<std::int16_t> block_;
    RenderThread thread_;
};
