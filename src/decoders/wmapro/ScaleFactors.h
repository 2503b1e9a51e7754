#pragma once

#include "decoders/wma/WmaTables.h"
#include "decoders/wmapro/WmaProConfig.h"

namespace decoders::wmapro {

// How much finer than its channel's step each band is quantised. They are sent once in a frame; later
// subframes fit them to their own bands and may send changes.
class ScaleFactors {
public:
    // False when they are damaged.
    [[nodiscard]] bool read(BitReader &bits, const WmaTables &tables, const WmaProConfig::SubframeSize &size,
                            bool isFirstSubframe);
    [[nodiscard]] int decibelsFiner(int band) const noexcept { return step_ * (peak_ - values_[band]); }

private:
    using Values = std::array<int, WmaProConfig::MostBands>;

    void readWhole(BitReader &bits, const wma::CodeTable &table, int bandCount);
    [[nodiscard]] bool readChanges(BitReader &bits, const wma::CodeTable &table, int bandCount);

    int step_ = 1;
    Values values_{}; // of the present subframe
    int peak_ = 0;
    Values sent_{}; // last, for this size
    const WmaProConfig::SubframeSize *sentFor_ = nullptr;
};

} // namespace decoders::wmapro
