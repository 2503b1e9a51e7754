#pragma once

#include "decoders/Dct4.h"
#include "decoders/aac/StreamFormat.h"

#include <array>

namespace decoders::aac {

constexpr int CoreBands = 32; // what the core's sound fills,
constexpr int QmfBands = 64;  // and all of them, up to half the doubled rate
constexpr int FrameSlots = FrameLength / CoreBands;

// One time slot of complex QMF subband samples.
struct QmfSlot {
    alignas(16) std::array<float, QmfBands> real{};
    alignas(16) std::array<float, QmfBands> imaginary{};
};

// QMF analysis: splits the core's PCM into subbands, 32 samples a slot.
class QmfAnalysis {
public:
    // A frame of samples becomes FrameSlots slots. Their upper half isn't touched.
    void run(const float *samples, QmfSlot *slots) noexcept;

private:
    static constexpr int WindowLength = 320;
    static constexpr int Earlier = WindowLength - CoreBands;

    std::array<float, Earlier + FrameLength> samples_{};
    Dct4 transform_{CoreBands};
};

// QMF synthesis: joins the subbands again, 64 samples a slot.
class QmfSynthesis {
public:
    void run(const QmfSlot *slots, float *samples) noexcept;

private:
    static constexpr int Earlier = 9; // slots that still sound

    std::array<std::array<float, 2 * QmfBands>, Earlier + FrameSlots> history_{};
    Dct4 transform_{QmfBands, 1.0f / QmfBands};
};

} // namespace decoders::aac
