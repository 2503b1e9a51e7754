#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <span>

// Volume and balance of a sound that is handed on block by block. A change is ramped over one block, so that
// it doesn't click; at full volume every sample stays as it is.
class GlidingVolume {
public:
    // Any thread:
    void set(float volume) { volume_ = volume; }
    void setPan(float pan) { pan_ = pan; }

    // The thread that hands the sound on:
    void beginSilent() { reached_ = {}; }
    // The next block has its volume from the first sample on: it doesn't follow the last one, but takes the
    // place of an earlier one and is faded over from that.
    void jump() { jumps_ = true; }
    // Two channels come out, whether one or two go in.
    void apply(std::span<const std::int16_t> block, int channels, std::int16_t *stereo);

private:
    std::atomic<float> volume_ = 0;
    std::atomic<float> pan_ = 0;
    std::array<float, 2> reached_{};
    bool jumps_ = false;
};
