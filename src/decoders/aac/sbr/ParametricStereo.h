#pragma once

#include "decoders/aac/sbr/Decorrelator.h"
#include "decoders/aac/sbr/HybridFilterBank.h"
#include "decoders/aac/sbr/StereoData.h"

namespace decoders::aac {

// Parametric stereo (PS): makes left and right of a mono signal, by the stream's stereo parameters.
class ParametricStereo {
public:
    using Side = std::array<QmfSlot, FrameSlots>;

    ParametricStereo();
    // FrameSlots slots, left and right. `core` is looked at from six slots before to six behind.
    const std::array<Side, 2> &run(const QmfSlot *core, const QmfSlot *spectrum,
                                   const StereoData &data) noexcept;

private:
    // What left and right get of the mono sound, then of the decorrelated one, by band.
    using Matrix = std::array<std::array<float, HybridBands + 1>, 4>;

    void mix(int slot) noexcept;

    std::array<HybridSlot, Decorrelator::Earlier + FrameSlots> mono_{};
    Decorrelator decorrelator_;
    Matrix matrix_{};
    std::array<Side, 2> sides_;
};

} // namespace decoders::aac
