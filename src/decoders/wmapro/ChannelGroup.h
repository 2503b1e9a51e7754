#pragma once

#include "decoders/wma/WmaTables.h"
#include "decoders/wmapro/WmaProConfig.h"

namespace decoders::wmapro {

// Channels of a subframe that are coded as mixtures of each other, as mid and side are of left and right.
class ChannelGroup {
public:
    // Takes its channels out of those that are in no group yet, a bit for each. False when it is damaged.
    [[nodiscard]] bool read(BitReader &bits, unsigned &ungrouped, const WmaProConfig &config,
                            const WmaProConfig::SubframeSize &size, const WmaTables &tables);
    // The inverse channel transform, on the lines of all the stream's channels.
    void unmix(std::span<std::vector<float>> lines, const WmaProConfig::SubframeSize &size) const noexcept;

private:
    static constexpr int Most = WmaProConfig::MostChannels;

    [[nodiscard]] bool readMatrix(BitReader &bits, bool isStereo, const WmaTables &tables);
    void readRotations(BitReader &bits);

    int count_ = 0;
    std::array<int, Most> channels_{};
    bool isMixed_ = false;
    std::uint32_t mixedBands_ = 0;            // a bit for each
    std::array<float, Most * Most> matrix_{}; // count_ rows of count_, one for each channel that comes out
};

} // namespace decoders::wmapro
