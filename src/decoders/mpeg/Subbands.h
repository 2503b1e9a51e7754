#pragma once

#include <array>

constexpr int Subbands = 32;

// The subband samples of one time slot and channel, full scale being 1. What every layer is decoded into.
struct alignas(16) SubbandSlot {
    std::array<float, Subbands> bands;
};

constexpr int MostSubbandSlots = 36;
using SubbandFrame = std::array<std::array<SubbandSlot, MostSubbandSlots>, 2>; // by channel
