#pragma once

#include "decoders/wma/WmaConfig.h"
#include "decoders/wma/WmaTables.h"

namespace decoders::wma {

// How coarsely each line of a block is quantised, the coarsest being 1. Later blocks of any length may use it
// again; until the first one is read, it is 0 everywhere.
class Envelope {
public:
    explicit Envelope(int frameSamples)
        : values_(frameSamples), stretched_(frameSamples), length_(frameSamples) {}

    // As Huffman-coded exponents, one for each band.
    void readExponents(BitReader &bits, const CodeTable &table, const WmaConfig::BlockSize &size,
                       int version);
    // As the line spectral pairs of a filter; `cosines` has 2 cos(frequency) for each line.
    void readLsp(BitReader &bits, const std::vector<std::vector<float>> &codebook,
                 std::span<const float> cosines);

    [[nodiscard]] std::span<const float> forBlockOf(int length);

private:
    std::vector<float> values_;
    std::vector<float> stretched_;
    int length_; // of the block that it came with
};

} // namespace decoders::wma
