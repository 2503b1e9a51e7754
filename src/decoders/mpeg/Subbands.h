#pragma once

#include <array>

// The 32 subband samples of one time slot and channel, full scale being 1. What every layer is decoded into.
struct alignas(16) SubbandSlot {
    std::array<float, 32> bands;
};

constexpr int MostSubbandSlots = 36;
using SubbandFrame = std::array<std::array<SubbandSlot, MostSubbandSlots>, 2>; // by channel
