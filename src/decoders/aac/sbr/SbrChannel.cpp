#include "decoders/aac/sbr/SbrChannel.h"

#include <algorithm>

namespace decoders::aac {

void SbrChannel::analyze(const float *samples) noexcept {
    constexpr int Earlier = 2 * Delay;
    std::copy_n(m_core.end() - Earlier, Earlier, m_core.begin());
    std::copy_n(m_spectrum.end() - Delay, Delay, m_spectrum.begin());
    m_analysis.run(samples, &m_core[Earlier]);
}

void SbrChannel::replicate(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
                           const SbrLevels &levels) noexcept {
    const int first = data.grid.first(), last = data.grid.last();
    takeCore(m_made, first, CoreBands); // Only damaged streams leave anything there.
    takeCore(first, last, bands.first);
    m_generator.run(core(), bands, data, m_spectrum.data());
    m_adjuster.run(header, bands, data, levels, m_spectrum.data());
    m_made = last - FrameSlots;
}

void SbrChannel::pass() noexcept {
    takeCore(m_made, FrameSlots, CoreBands);
    m_made = 0;
}

// The bands above are silent.
void SbrChannel::takeCore(int firstSlot, int lastSlot, int bands) noexcept {
    for (int slot = firstSlot; slot < lastSlot; ++slot) {
        const auto &from = core()[slot];
        auto &to = m_spectrum[slot];
        to = {};
        std::copy_n(from.real.begin(), bands, to.real.begin());
        std::copy_n(from.imaginary.begin(), bands, to.imaginary.begin());
    }
}

} // namespace decoders::aac
