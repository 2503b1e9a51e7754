#pragma once

#include "effects/dsp/Frame.h"

// Takes a constant offset out of the sound, slowly enough to leave the deepest tones alone.
class OffsetRemover {
public:
    void Process(std::span<effects::Frame> frames) {
        constexpr effects::Frame step = {1.0 / 128, 1.0 / 128};
        for (auto &frame : frames) {
            frame -= offset_;
            offset_ += frame >= effects::Frame{} ? step : -step;
        }
    }
    void Reset() { offset_ = effects::Frame{}; }

private:
    effects::Frame offset_{};
};
