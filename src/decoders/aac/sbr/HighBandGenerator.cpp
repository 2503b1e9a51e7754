/*
 * Fills the replicated range by copying core bands upwards, patch by patch, and flattens each copy
 * with a two-tap complex prediction filter. The filtering strength of each noise band is updated
 * first, then the filters are computed once for the frame, and then every slot is built from the
 * current core slot and the two before it. Strengths and filtering modes are remembered between
 * frames, so run must be called once per frame and in order.
 */
#include "decoders/aac/sbr/HighBandGenerator.h"

#include <algorithm>
#include <complex>

namespace decoders::aac {

namespace {

using Complex = std::complex<double>;

// Second-order linear prediction of a band of the core.
struct Predictor {
    Complex first, second;
};

// The constructor gathers the sums for all core bands in one pass over the slots, and find then
// solves two equations for a single band. The slots aren't copied, so they must outlive the
// object.
class PredictorFinder {
public:
    // `core` begins two slots before the frame and goes on for six more behind it.
    explicit PredictorFinder(const QmfSlot *core) noexcept : core_(core) {
        // Together with the lags this reads slots 0 to Length + 1, so that many must be there.
        for (int slot = 0; slot < Length; ++slot) {
            const auto &now = core[slot], &next = core[slot + 1], &afterNext = core[slot + 2];
            for (int band = 0; band < CoreBands; ++band) {
                const double real = now.real[band], imaginary = now.imaginary[band];
                energy_[band] += real * real + imaginary * imaginary;
                real1_[band] += next.real[band] * real + next.imaginary[band] * imaginary;
                imaginary1_[band] += next.imaginary[band] * real - next.real[band] * imaginary;
                real2_[band] += afterNext.real[band] * real + afterNext.imaginary[band] * imaginary;
                imaginary2_[band] += afterNext.imaginary[band] * real - afterNext.real[band] * imaginary;
            }
        }
    }

    [[nodiscard]] Predictor find(int band) const noexcept {
        const auto at = [&](int slot) {
            return Complex(core_[slot].real[band], core_[slot].imaginary[band]);
        };
        // The same sums again, but from the second slot on.
        const double earlier = energy_[band], energy = earlier - std::norm(at(0)) + std::norm(at(Length));
        const Complex earlierByOne(real1_[band], imaginary1_[band]), byTwo(real2_[band], imaginary2_[band]);
        const Complex byOne =
            earlierByOne - at(1) * std::conj(at(0)) + at(Length + 1) * std::conj(at(Length));

        // For a pure steady tone both products are equal and the determinant would be 0 or, by
        // rounding, negative. Shrinking the second one slightly keeps it above 0.
        constexpr double Relaxation = 1 / (1 + 1e-6);
        constexpr double Largest = 16;
        const double determinant = earlier * energy - std::norm(earlierByOne) * Relaxation;
        Predictor result;
        if (determinant > 0)
            result.second = (byOne * earlierByOne - byTwo * energy) / determinant;
        // Both coefficients have the opposite sign of the prediction, so adding them in run leaves
        // what couldn't be predicted. A constant band gives first = -1 and second = 0, which
        // cancels it at full strength. In a silent band both stay 0.
        if (energy > 0)
            result.first = -(byOne + result.second * std::conj(earlierByOne)) / energy;
        // If either coefficient reaches a magnitude of 4, both are dropped and the band is copied
        // unfiltered.
        if (std::norm(result.first) >= Largest || std::norm(result.second) >= Largest)
            return {};
        return result;
    }

private:
    static constexpr int Length = FrameSlots + 6;
    using Row = std::array<double, CoreBands>;

    const QmfSlot *core_;
    // The autocorrelation of each band at lags 0, 1 and 2.
    Row energy_{}, real1_{}, imaginary1_{}, real2_{}, imaginary2_{};
};

} // namespace

void HighBandGenerator::run(const QmfSlot *core, const FrequencyBands &bands, const SbrChannelData &data,
                            QmfSlot *spectrum) noexcept {
    updateStrengths(data);
    // Needs the strengths just updated. The filters are indexed by target band, since one core
    // band may be copied to several places with different strengths.
    const auto filters = findFilters(core, bands);
    for (int slot = data.grid.first(); slot < data.grid.last(); ++slot) {
        auto &to = spectrum[slot];
        const auto &now = core[slot], &before = core[slot - 1], &beforeThat = core[slot - 2];
        // The target runs on from patch to patch, as the patches adjoin.
        int target = bands.first;
        for (int i = 0; i < bands.patchCount; ++i) {
            const auto [source, count] = bands.patches[i];
            const auto &[real1, imaginary1, real2, imaginary2] = filters;
            for (int from = source; from < source + count; ++from, ++target) {
                to.real[target] = now.real[from] + before.real[from] * real1[target] -
                                  before.imaginary[from] * imaginary1[target] +
                                  beforeThat.real[from] * real2[target] -
                                  beforeThat.imaginary[from] * imaginary2[target];
                to.imaginary[target] = now.imaginary[from] + before.imaginary[from] * real1[target] +
                                       before.real[from] * imaginary1[target] +
                                       beforeThat.imaginary[from] * real2[target] +
                                       beforeThat.real[from] * imaginary2[target];
            }
        }
        // Nothing is there to be copied into the last few bands of some ranges.
        const int end = bands.first + bands.count;
        std::fill(to.real.begin() + target, to.real.begin() + end, 0.0f);
        std::fill(to.imaginary.begin() + target, to.imaginary.begin() + end, 0.0f);
    }
}

HighBandGenerator::Filters HighBandGenerator::findFilters(const QmfSlot *core,
                                                          const FrequencyBands &bands) const noexcept {
    Filters filters;
    // The finder's slot 0 lies two slots before the frame, where the filter's look back begins.
    const PredictorFinder predictors(core - 2);
    int target = bands.first;
    for (int i = 0, noiseBand = 0; i < bands.patchCount; ++i) {
        const auto [source, count] = bands.patches[i];
        for (int from = source; from < source + count; ++from, ++target) {
            // Targets only rise, so the noise band never has to go back. The last one serves all
            // targets that remain.
            while (noiseBand + 1 < bands.noise.count && bands.noise.start[noiseBand + 1] <= target)
                ++noiseBand;
            const double strength = strengths_[noiseBand];
            if (strength == 0)
                continue;
            const auto predictor = predictors.find(from);
            // Using the strength for the first tap and its square for the second weakens the
            // filter evenly: 0.5 leaves 0.5 and 0.25 of them.
            const auto first = strength * predictor.first, second = strength * strength * predictor.second;
            filters.real1[target] = static_cast<float>(first.real());
            filters.imaginary1[target] = static_cast<float>(first.imag());
            filters.real2[target] = static_cast<float>(second.real());
            filters.imaginary2[target] = static_cast<float>(second.imag());
        }
    }
    return filters;
}

void HighBandGenerator::updateStrengths(const SbrChannelData &data) noexcept {
    // By the last frame's filtering and this one's.
    constexpr float Targets[4][4] = {
        {0, 0.6f, 0.9f, 0.98f}, {0.6f, 0.75f, 0.9f, 0.98f}, {0, 0.75f, 0.9f, 0.98f}, {0, 0.75f, 0.9f, 0.98f}};
    constexpr float Least = 0.015625f, Most = 0.99609375f;
    for (int i = 0; i < MostNoiseBands; ++i) {
        // The row is the last mode and the column the new one. Switching from 0 to 1 aims at 0.6,
        // staying at 1 aims at 0.75, and going back to 0 passes through 0.6 again.
        const float target = Targets[filtering_[i]][data.inverseFiltering[i]];
        float &strength = strengths_[i];
        // Strengths rise faster than they fall. From 0 towards 0.9 the first step reaches about
        // 0.816; from 0.9 towards 0 the values are 0.225, 0.056 and then 0, as the third falls
        // below the least strength.
        const float inertia = target < strength ? 0.25f : 0.09375f;
        strength = std::min(target + inertia * (strength - target), Most);
        if (strength < Least)
            strength = 0;
    }
    // Stored only after the loop, which still needs the modes of the last frame.
    filtering_ = data.inverseFiltering;
}

} // namespace decoders::aac
