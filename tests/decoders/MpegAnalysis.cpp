/*
 * Splits sound into 32 subbands as an encoder does: the latest 512 samples are weighted with the
 * decoder's window, folded into 64 sums and multiplied by cosines from a shared table.
 */
#include "MpegAnalysis.h"

#include "decoders/mpeg/SynthesisWindow.h"

#include <algorithm>
#include <cmath>
#include <numbers>

std::array<double, 32> analyseSubbands(const std::vector<double> &samples, std::size_t slot) {
    std::array<double, 64> sums{};
    const auto end = 32 * (slot + 1);
    // The newest sample comes first. Samples before the beginning or after the end count as 0.
    for (std::size_t i = 0; i < std::min<std::size_t>(end, 512); ++i)
        if (end - 1 - i < samples.size())
            sums[i % 64] += decoders::synthesisWindow(static_cast<int>(i)) / 32 * samples[end - 1 - i];
    std::array<double, 32> subbands{};
    // The phase is i - 16; the added 128 steps are a full turn and keep the unsigned number from
    // going below 0.
    for (std::size_t band = 0; band < 32; ++band)
        for (std::size_t i = 0; i < sums.size(); ++i)
            subbands[band] += sums[i] * cosineOfSteps((2 * band + 1) * (i + 128 - 16), 64);
    return subbands;
}

double cosineOfSteps(std::size_t steps, std::size_t halfTurn) {
    constexpr std::size_t Fine = 576;
    static const auto cosines = [] {
        std::array<double, 2 * Fine> result;
        for (std::size_t i = 0; i < result.size(); ++i)
            result[i] = std::cos(std::numbers::pi * static_cast<double>(i) / Fine);
        return result;
    }();
    // halfTurn must divide 576: for 64, each step is 9 entries of the table.
    return cosines[steps * (Fine / halfTurn) % cosines.size()];
}
