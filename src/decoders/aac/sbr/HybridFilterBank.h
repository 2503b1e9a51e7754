#pragma once

#include "decoders/aac/sbr/QmfFilterBank.h"

namespace decoders::aac {

// The hybrid filter bank of parametric stereo: splits the lowest three QMF subbands further; the others stay.
constexpr int SplitBands = 3;
constexpr int SplitParts = 10;
constexpr int HybridBands = SplitParts + QmfBands - SplitBands;

struct HybridSlot {
    alignas(16) std::array<float, HybridBands + 1> real{}; // one more, to make it even
    alignas(16) std::array<float, HybridBands + 1> imaginary{};
};

// The parts are taken from `core`, of which six slots before and after this one are looked at.
void splitSlot(const QmfSlot *core, const QmfSlot &spectrum, HybridSlot &result) noexcept;
void joinSlot(const HybridSlot &slot, QmfSlot &result) noexcept;

} // namespace decoders::aac
