#pragma once

#include "decoders/mpeg/Subbands.h"

#include <cstdint>

// What the polyphase synthesis filter bank remembers of a channel: 64 values for each time slot, the latest
// slot last.
struct Mp3SynthState {
    // A sample is made of its own slot and the 15 before it.
    static constexpr std::size_t EarlierSlots = 15;
    struct alignas(16) Slot {
        std::array<float, 64> values;
    };
    std::array<Slot, EarlierSlots + MostSubbandSlots> history{};
};

// Turns the subbands of a frame into sound, 32 samples a time slot: 16-bit numbers, the channels interleaved.
void mp3Synthesize(const SubbandFrame &subbands, std::array<Mp3SynthState, 2> &states, int channels,
                   int slots, std::int16_t *samples) noexcept;
