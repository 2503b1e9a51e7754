/*
 * Keeps a channel's QMF slots across frames. `analyze` moves the tails of both buffers to the
 * front and appends the new slots; `replicate` or `pass` then fills spectrum_ from slot made_ on,
 * since those before it were finished with the last frame.
 */
#include "decoders/aac/sbr/SbrChannel.h"

#include <algorithm>

namespace decoders::aac {

void SbrChannel::analyze(const float *samples) noexcept {
    constexpr int Earlier = 2 * Delay;
    std::copy_n(core_.end() - Earlier, Earlier, core_.begin());
    std::copy_n(spectrum_.end() - Delay, Delay, spectrum_.begin());
    analysis_.run(samples, &core_[Earlier]);
}

void SbrChannel::replicate(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
                           const SbrLevels &levels) noexcept {
    const int first = data.grid.first(), last = data.grid.last();
    takeCore(made_, first, CoreBands); // only damaged streams leave anything there
    // This clears the slots, so it has to come before the generator fills the bands above; the
    // adjuster then works on the result.
    takeCore(first, last, bands.first);
    generator_.run(core(), bands, data, spectrum_.data());
    adjuster_.run(header, bands, data, levels, spectrum_.data());
    // A grid that ends at slot 34 has made 2 slots of the next frame.
    made_ = last - FrameSlots;
}

void SbrChannel::pass() noexcept {
    takeCore(made_, FrameSlots, CoreBands);
    made_ = 0;
}

// The bands above are silent.
void SbrChannel::takeCore(int firstSlot, int lastSlot, int bands) noexcept {
    for (int slot = firstSlot; slot < lastSlot; ++slot) {
        const auto &from = core()[slot];
        auto &to = spectrum_[slot];
        to = {};
        std::copy_n(from.real.begin(), bands, to.real.begin());
        std::copy_n(from.imaginary.begin(), bands, to.imaginary.begin());
    }
}

} // namespace decoders::aac
