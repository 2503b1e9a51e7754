#pragma once

#include "decoders/aac/sbr/EnvelopeAdjuster.h"
#include "decoders/aac/sbr/HighBandGenerator.h"
#include "decoders/aac/sbr/QmfFilterBank.h"

namespace decoders::aac {

// SBR for one channel: from the core's PCM to the QMF subbands of the doubled rate. The frame that comes out
// lies six slots behind the one that went in, since envelopes may reach that far into the next.
class SbrChannel {
public:
    static constexpr int Delay = 6;

    // Takes the next frame of the core. One of the two below has to follow.
    void analyze(const float *samples) noexcept;
    // Rebuilds the high band.
    void replicate(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
                   const SbrLevels &levels) noexcept;
    // Leaves the core as it is.
    void pass() noexcept;

    void restart() noexcept { adjuster_.restart(); }

    // FrameSlots slots.
    [[nodiscard]] const QmfSlot *spectrum() const noexcept { return spectrum_.data(); }
    // The core alone at the same time, and `Delay` slots more on both sides.
    [[nodiscard]] const QmfSlot *core() const noexcept { return &core_[Delay]; }

private:
    void takeCore(int firstSlot, int lastSlot, int bands) noexcept;

    QmfAnalysis analysis_;
    HighBandGenerator generator_;
    EnvelopeAdjuster adjuster_;
    std::array<QmfSlot, Delay + FrameSlots + Delay> core_;
    std::array<QmfSlot, FrameSlots + Delay> spectrum_;
    int made_ = 0; // so many slots of the next frame are already there
};

} // namespace decoders::aac
