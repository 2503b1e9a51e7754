/*
 * Works out how strongly each line of a block counts, either from one coded exponent per band or
 * from ten numbers that describe a filter, both scaled against their peak. The values stay
 * together with the block length they were read for, and a later block of another length gets them
 * stretched or thinned out.
 */
#include "decoders/wma/Envelope.h"

#include "decoders/wma/CriticalBands.h"

#include <cmath>

namespace decoders::wma {

void Envelope::readExponents(BitReader &bits, const CodeTable &table, const WmaConfig::BlockSize &size,
                             int version) {
    // Only their distances count, so the first one of version 1 is as good as any.
    constexpr int NoDifference = 60;
    const auto &bands = size.envelopeBands;
    std::array<int, CriticalBandEdges.size() + 1> exponents{};
    if (version == 1)
        bits.skip(5);
    else
        table.code.read(bits);
    for (std::size_t i = 1; i < bands.size(); ++i)
        exponents[i] = exponents[i - 1] + table.code.read(bits) - NoDifference;

    // The first exponent and the unused tail of the array are both 0, so the tail can't raise the
    // peak. A band 16 below the peak gets 0.1.
    const int peak = std::ranges::max(exponents);
    for (std::size_t i = 0; i < bands.size(); ++i) {
        std::fill(values_.begin() + bands[i].begin, values_.begin() + bands[i].end,
                  std::pow(10.f, static_cast<float>(exponents[i] - peak) / 16));
    }
    length_ = size.length;
}

void Envelope::readLsp(BitReader &bits, const std::vector<std::vector<float>> &codebook,
                       std::span<const float> cosines) {
    constexpr float LeastPower = 1e-20f; // where two of the pairs' frequencies meet on a line
    std::array<float, 10> lsp;
    for (std::size_t i = 0; i < lsp.size(); ++i)
        lsp[i] = codebook[i][bits.read(std::countr_zero(codebook[i].size()))];

    // The filter's power at each line; the envelope is the inverse of its fourth root.
    const auto powers = std::span(values_).first(cosines.size());
    for (std::size_t i = 0; i < powers.size(); ++i) {
        const float w = cosines[i];
        float p = 0.5f, q = 0.5f;
        for (std::size_t k = 0; k < lsp.size(); k += 2) {
            q *= w - lsp[k];
            p *= w - lsp[k + 1];
        }
        powers[i] = std::max(q * q * (2 + w) + p * p * (2 - w), LeastPower);
    }
    const float least = std::ranges::min(powers);
    // The line with the least power gets 1; one with 16 times that power gets 0.5.
    for (float &value : powers)
        value = std::sqrt(std::sqrt(least / value));
    length_ = static_cast<int>(cosines.size());
}

std::span<const float> Envelope::forBlockOf(int length) {
    if (length == length_)
        return std::span(values_).first(length);
    const int shift = std::countr_zero(static_cast<unsigned>(length));
    for (int i = 0; i < length; ++i)
        stretched_[i] = values_[i * length_ >> shift];
    return std::span(stretched_).first(length);
}

} // namespace decoders::wma
