/*
 * Keeps the latest 256 frames in a ring and lowers each channel's gain as soon as a peak above the
 * threshold enters it.
 */
#include "effects/dsp/LimiterPair.h"

using effects::Frame;
using effects::larger;
using effects::magnitude;

void LimiterPair::Reset() {
    gain_ = effects::Unity;
    ring_ = {};
    newPeak_ = Frame{};
    oldPeaks_ = {};
    next_ = 0;
}

void LimiterPair::startRound() {
    Frame peak{};
    // Place 0 needs no old peak: when next_ is 0, the whole ring is new.
    for (std::size_t i = Window - 1; i > 0; --i) {
        peak = larger(peak, magnitude(ring_[i]));
        oldPeaks_[i] = peak;
    }
    newPeak_ = Frame{};
}

void LimiterPair::Process(std::span<Frame> frames) {
    constexpr double Attack = 0.1;
    for (auto &frame : frames) {
        ring_[next_] = frame;
        newPeak_ = larger(newPeak_, magnitude(frame));
        next_ = (next_ + 1) % Window;

        const Frame peak = limiting_ ? larger(newPeak_, oldPeaks_[next_]) : Frame{};
        // With the threshold at 31783, a peak of 63566 asks for a gain of 0.5, a quieter one for
        // 1.
        const Frame target = threshold_ / larger(peak, threshold_);
        gain_ += (target - gain_) * Attack;
        frame = ring_[next_] * gain_;

        if (next_ == 0)
            startRound();
    }
}
