#pragma once

#include "decoders/aac/sbr/EnvelopeAdjuster.h"
#include "decoders/aac/sbr/HighBandGenerator.h"
#include "decoders/aac/sbr/QmfFilterBank.h"

namespace decoders::aac {

// One channel's way from the core's sound to the bands of the doubled rate. The frame that comes out lies six
// slots behind the one that went in, since envelopes may reach that far into the next.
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

    void restart() noexcept { m_adjuster.restart(); }

    // FrameSlots slots.
    [[nodiscard]] const QmfSlot *spectrum() const noexcept { return m_spectrum.data(); }
    // The core alone at the same time, and `Delay` slots more on both sides.
    [[nodiscard]] const QmfSlot *core() const noexcept { return &m_core[Delay]; }

private:
    void takeCore(int firstSlot, int lastSlot, int bands) noexcept;

    QmfAnalysis m_analysis;
    HighBandGenerator m_generator;
    EnvelopeAdjuster m_adjuster;
    std::array<QmfSlot, Delay + FrameSlots + Delay> m_core;
    std::array<QmfSlot, FrameSlots + Delay> m_spectrum;
    int m_made = 0; // So many slots of the next frame are already there.
};

} // namespace decoders::aac
