#pragma once

#include "decoders/mpeg/Subbands.h"

#include <cstdint>

// The filter bank that turns the subbands of one channel into sound: 32 samples a time slot.
class MpegSynthesis {
public:
    // In place: afterwards a slot has its 32 samples in the order of time.
    void run(SubbandSlot *slots, int count) noexcept;

private:
    // A sample is made of what this and the 15 slots before it put in.
    static constexpr std::size_t EarlierSlots = 15;
    struct alignas(16) Turned {
        std::array<float, 64> values;
    };
    std::array<Turned, EarlierSlots + MostSubbandSlots> m_history{};
};

// As 16-bit numbers, the channels interleaved.
void writeSamples(const SubbandFrame &sound, int channels, int slots, std::int16_t *samples) noexcept;
