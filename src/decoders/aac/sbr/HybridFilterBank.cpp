/*
 * Turns one slot of QMF bands into a hybrid slot and back. splitSlot cuts bands 0 to 2 of `core`
 * into ten parts with filters centred on the slot, so that they line up in time with the higher
 * bands, which it copies from `spectrum`. Band 0 goes through a table of complex filters, bands 1
 * and 2 through a real half-band filter. joinSlot needs no filter, because the parts of a band add
 * up to the band again.
 */
#include "decoders/aac/sbr/HybridFilterBank.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace decoders::aac {

namespace {

constexpr int Reach = 6;
constexpr int Taps = 2 * Reach + 1;
constexpr int BandZeroParts = 6;

// Band 0 is cut into eight. Of its upper half, which lies in negative frequencies, two parts hold next to
// nothing and are added to those that mirror them. The two lowest frequencies come first.
struct BandZeroFilters {
    using Row = std::array<float, 8>; // of which six are used

    BandZeroFilters() {
        constexpr double Prototype[Reach + 1] = {0.00746082949812,
                                                 0.02270420949825,
                                                 0.04546865930473,
                                                 0.07266113929591,
                                                 0.09885108575264,
                                                 0.11793710567217,
                                                 0.125};
        // The column of each part. Parts 6 and 7 are the negative frequencies next to zero and get
        // columns 0 and 1. Part 5 shares column 4 with part 2, and part 4 shares column 5 with
        // part 3. Columns 6 and 7 stay zero.
        constexpr int Places[] = {2, 3, 4, 5, 5, 4, 0, 1};
        for (int tap = 0; tap < Taps; ++tap) {
            for (int part = 0; part < 8; ++part) {
                const double angle = std::numbers::pi / 4 * (part + 0.5) * (tap - Reach);
                // Summed over the eight parts, the turning factors cancel at every tap but the
                // middle one, where 8 * 0.125 = 1. Parts that nothing has changed therefore add up
                // to the slot's own sample in joinSlot.
                const double weight = Prototype[std::min(tap, Taps - 1 - tap)];
                real[tap][Places[part]] += static_cast<float>(weight * std::cos(angle));
                imaginary[tap][Places[part]] += static_cast<float>(weight * std::sin(angle));
            }
        }
    }
    std::array<Row, Taps> real{}, imaginary{};
};

// What the two halves of a band have in common, and what they have with opposite signs.
struct Halves {
    float common, opposite;
};
// Apart from the middle, a half-band filter has weights at odd distances only, here 1, 3 and 5
// slots. common + opposite passes the lower half (0.5 + 0.504 = 1.004 at frequency zero), common -
// opposite the upper. Their sum is twice common, which is the sample itself.
Halves halve(const QmfSlot *core, std::array<float, QmfBands> QmfSlot::*part, int band) noexcept {
    constexpr float Weights[] = {0.30596630545168f, -0.07293139167538f, 0.01899487526049f};
    Halves result{0.5f * (core->*part)[band], 0};
    for (int i = 0; i < 3; ++i) {
        const int distance = 2 * i + 1;
        result.opposite += Weights[i] * ((core[-distance].*part)[band] + (core[distance].*part)[band]);
    }
    return result;
}

} // namespace

void splitSlot(const QmfSlot *core, const QmfSlot &spectrum, HybridSlot &result) noexcept {
    static const BandZeroFilters filters;
    BandZeroFilters::Row real{}, imaginary{};
    for (int tap = 0; tap < Taps; ++tap) {
        const auto &from = core[Reach - tap];
        const auto &filterReal = filters.real[tap], &filterImaginary = filters.imaginary[tap];
        for (std::size_t i = 0; i < real.size(); ++i) {
            real[i] += filterReal[i] * from.real[0] - filterImaginary[i] * from.imaginary[0];
            imaginary[i] += filterReal[i] * from.imaginary[0] + filterImaginary[i] * from.real[0];
        }
    }
    std::copy_n(real.begin(), BandZeroParts, result.real.begin());
    std::copy_n(imaginary.begin(), BandZeroParts, result.imaginary.begin());

    const auto splitInTwo = [&](std::array<float, QmfBands> QmfSlot::*from, float *to) {
        // In band 1 frequencies run downwards.
        const auto first = halve(core, from, 1), second = halve(core, from, 2);
        to[0] = first.common - first.opposite;
        to[1] = first.common + first.opposite;
        to[2] = second.common + second.opposite;
        to[3] = second.common - second.opposite;
    };
    splitInTwo(&QmfSlot::real, &result.real[BandZeroParts]);
    splitInTwo(&QmfSlot::imaginary, &result.imaginary[BandZeroParts]);

    std::copy(spectrum.real.begin() + SplitBands, spectrum.real.end(), result.real.begin() + SplitParts);
    std::copy(spectrum.imaginary.begin() + SplitBands, spectrum.imaginary.end(),
              result.imaginary.begin() + SplitParts);
}

void joinSlot(const HybridSlot &slot, QmfSlot &result) noexcept {
    const auto join = [](const auto &from, auto &to) {
        to[0] = from[0] + from[1] + from[2] + from[3] + from[4] + from[5];
        to[1] = from[6] + from[7];
        to[2] = from[8] + from[9];
        std::copy_n(from.begin() + SplitParts, QmfBands - SplitBands, to.begin() + SplitBands);
    };
    join(slot.real, result.real);
    join(slot.imaginary, result.imaginary);
}

} // namespace decoders::aac
