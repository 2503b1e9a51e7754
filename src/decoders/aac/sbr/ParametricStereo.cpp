/*
 * Spreads a mono sound over two sides, slot by slot. `run` splits the frame into hybrid slots
 * behind those kept from the last frame, then goes through the envelopes and moves matrix_ in even
 * steps towards the shares that ShareTable holds for their parameters. For each slot `mix` gets a
 * decorrelated sound, weights it and the mono one by matrix_, and joins the bands. Matrix,
 * decorrelator and kept slots carry over, so frames have to come in order.
 */
#include "decoders/aac/sbr/ParametricStereo.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

namespace decoders::aac {

namespace {

// Left and right of the mono sound, left and right of the decorrelated one.
using Shares = std::array<float, 4>;

// `ratio` is left to right in amplitude, and the squares of left and right add up to 2. At ratio 1
// both are 1 and turn is 0: coherence 1 then gives {1, 1, 0, 0}, the mono sound on both sides, and
// coherence -1 gives {0, 0, 1, -1}, the decorrelated one with opposite signs.
Shares byAngles(double ratio, double coherence) {
    const double right = std::sqrt(2 / (1 + ratio * ratio)), left = ratio * right;
    const double width = std::acos(coherence) / 2, turn = width * (right - left) / std::numbers::sqrt2;
    return {static_cast<float>(left * std::cos(turn + width)),
            static_cast<float>(right * std::cos(turn - width)),
            static_cast<float>(left * std::sin(turn + width)),
            static_cast<float>(right * std::sin(turn - width))};
}

Shares byRotation(double ratio, double coherence) {
    // Above 0 the arctangent below has the sign of ratio - 1, by which a louder right side is told
    // and its axis moved up by a quarter turn. At 0 that sign would be lost. The table's 0, -0.589
    // and -1 all come out as 0.05.
    coherence = std::max(coherence, 0.05);
    double axis = std::numbers::pi / 4;
    // At 1 the fraction would divide by zero; its limit is the axis halfway between left and
    // right.
    if (ratio != 1)
        axis = std::atan(2 * ratio * coherence / (ratio * ratio - 1)) / 2;
    if (axis < 0)
        axis += std::numbers::pi / 2;
    const double sum = ratio + 1 / ratio;
    const double shape = std::sqrt(1 + (4 * coherence * coherence - 4) / (sum * sum));
    const double width = std::atan(std::sqrt((1 - shape) / (1 + shape)));
    constexpr double Both = std::numbers::sqrt2;
    return {static_cast<float>(Both * std::cos(axis) * std::cos(width)),
            static_cast<float>(Both * std::sin(axis) * std::cos(width)),
            static_cast<float>(-Both * std::sin(axis) * std::sin(width)),
            static_cast<float>(Both * std::cos(axis) * std::sin(width))};
}

// For all codes.
class ShareTable {
public:
    ShareTable() {
        constexpr std::uint8_t Steps[] = {0, 2, 4, 7, 10, 14, 18, 25}; // in dB
        constexpr std::uint8_t FineSteps[] = {0, 2, 4, 6, 8, 10, 13, 16, 19, 22, 25, 30, 35, 40, 45, 50};
        for (const bool rotates : {false, true}) {
            fill(shares_[rotates][0], Steps, rotates);
            fill(shares_[rotates][1], FineSteps, rotates);
        }
    }
    [[nodiscard]] const Shares &find(const StereoData &data, int level, int coherence) const noexcept {
        // Levels that were held may come from before the steps changed.
        const int most = data.hasFineLevels() ? MostFineLevel : MostLevel;
        // A level of 12 held from the fine steps becomes 7 with the coarse ones, which is row 14.
        return shares_[data.mixesByRotation()][data.hasFineLevels()][std::clamp(level, -most, most) + most]
                      [coherence];
    }

private:
    static constexpr int MostLevel = 7, MostFineLevel = 15, Coherences = 8;
    using Levels = std::array<std::array<Shares, Coherences>, 2 * MostFineLevel + 1>;

    static void fill(Levels &levels, std::span<const std::uint8_t> steps, bool rotates) {
        constexpr double Values[Coherences] = {1, 0.937, 0.84118, 0.60092, 0.36764, 0, -0.589, -1};
        const int most = static_cast<int>(steps.size()) - 1;
        for (int level = -most; level <= most; ++level) {
            // Negative levels mirror the positive ones: coarse level -3 is -7 dB, a ratio of
            // 0.447, and goes to row 4.
            const double ratio = std::pow(10, (level < 0 ? -steps[-level] : steps[level]) / 20.0);
            for (int i = 0; i < Coherences; ++i)
                levels[level + most][i] = rotates ? byRotation(ratio, Values[i]) : byAngles(ratio, Values[i]);
        }
    }

    Levels shares_[2][2];
};

} // namespace

// Until now both sides had the same sound.
ParametricStereo::ParametricStereo() {
    matrix_[0].fill(1);
    matrix_[1].fill(1);
}

const std::array<ParametricStereo::Side, 2> &
ParametricStereo::run(const QmfSlot *core, const QmfSlot *spectrum, const StereoData &data) noexcept {
    static const ShareTable table;
    constexpr int Earlier = Decorrelator::Earlier;
    std::copy_n(mono_.end() - Earlier, Earlier, mono_.begin());
    for (int slot = 0; slot < FrameSlots; ++slot)
        splitSlot(core + slot, spectrum[slot], mono_[Earlier + slot]);

    for (int i = 0, slot = 0; i < data.envelopeCount(); ++i) {
        const auto &envelope = data.envelope(i);
        // The image moves evenly from one to the next.
        const float perSlot = 1 / static_cast<float>(envelope.end - slot);
        // A share that goes from 1 to 0.5 over 8 slots changes by -0.0625 a slot. The step is
        // added before the slot is mixed, so the envelope's last slot reaches the target, and the
        // next envelope or frame starts from there.
        Matrix steps{};
        for (int band = 0; band < HybridBands; ++band) {
            const int parameter = StereoBandOf[band];
            const auto &shares = table.find(data, envelope.levels[parameter], envelope.coherences[parameter]);
            for (std::size_t j = 0; j < shares.size(); ++j)
                steps[j][band] = (shares[j] - matrix_[j][band]) * perSlot;
        }
        for (; slot < envelope.end; ++slot) {
            for (std::size_t j = 0; j < steps.size(); ++j)
                for (std::size_t band = 0; band < steps[j].size(); ++band)
                    matrix_[j][band] += steps[j][band];
            mix(slot);
        }
    }
    return sides_;
}

void ParametricStereo::mix(int slot) noexcept {
    const auto &mono = mono_[Decorrelator::Earlier + slot];
    HybridSlot other;
    // Run once a slot, outside the loop: both sides use the same decorrelated sound with different
    // weights.
    decorrelator_.run(&mono, other);
    for (int side = 0; side < 2; ++side) {
        const auto &ofMono = matrix_[side], &ofOther = matrix_[2 + side];
        HybridSlot result;
        for (int band = 0; band < HybridBands; ++band) {
            result.real[band] = ofMono[band] * mono.real[band] + ofOther[band] * other.real[band];
            result.imaginary[band] =
                ofMono[band] * mono.imaginary[band] + ofOther[band] * other.imaginary[band];
        }
        joinSlot(result, sides_[side][slot]);
    }
}

} // namespace decoders::aac
