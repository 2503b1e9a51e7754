#pragma once

#include "effects/dsp/Frame.h"

// A DC blocker, slow enough to leave the deepest bass alone.
class OffsetRemover {
public:
    void Process(std::span<effects::Frame> frames) {
        constexpr effects::Frame Step = {1.0 / 128, 1.0 / 128};
        for (auto &frame : frames) {
            frame -= offset_;
            offset_ += frame >= effects::Frame{} ? Step : -Step;
        }
    }
    void Reset() { offset_ = effects::Frame{}; }

private:
    effects::Frame offset_{};
};
