/*
 * Measures how close a decoded sound comes to its source. channelOf brings each to one channel of
 * doubles, findDelay tells how many samples the decoded one lags behind, and with that delay
 * compare gives one result for the whole sound and compareBands one for each band of frequencies.
 * Both line the sounds up with Overlap and turn sums of squares into decibels with Energies.
 * sharpestBend stands apart: it looks at a single sound and needs no source.
 */
#include "SoundComparison.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <stdexcept>

namespace {

using Complex = std::complex<double>;

struct Energies {
    double source = 0;
    double decoded = 0;
    double difference = 0;

    SoundComparison inDecibels() const {
        // Keeps the divisions and logarithms finite. Equal sounds with an energy of 1 give 200 dB
        // for the first value; if all is silent, both values are 0.
        constexpr double Silence = 1e-20;
        return {10 * std::log10((source + Silence) / (difference + Silence)),
                10 * std::log10((decoded + Silence) / (source + Silence))};
    }
};

// The part that both have, the decoded sound moved back by the delay.
struct Overlap {
    std::span<const double> source;
    std::span<const double> decoded;

    // With a delay of 100, source[0] is paired with decoded[100]; with -100, source[100] with
    // decoded[0]. A delay beyond the end leaves nothing, which throws below.
    Overlap(std::span<const double> from, std::span<const double> to, int delay)
        : source(from.subspan(std::min(from.size(), static_cast<std::size_t>(std::max(-delay, 0))))),
          decoded(to.subspan(std::min(to.size(), static_cast<std::size_t>(std::max(delay, 0))))) {
        const auto size = std::min(source.size(), decoded.size());
        if (size == 0)
            throw std::runtime_error("no sound to compare");
        source = source.first(size);
        decoded = decoded.first(size);
    }
};

} // namespace

// In place, forward and without scaling. The number of values must be a power of two.
void fourierTransform(std::vector<Complex> &values) {
    const auto size = values.size();
    // Sorts the values by their index with its bits reversed; j counts up from the top bit. Of 8
    // values, 1 changes places with 4 and 3 with 6. The test i < j keeps a pair from being swapped
    // back.
    for (std::size_t i = 1, j = 0; i < size; ++i) {
        auto bit = size >> 1;
        for (; j & bit; bit >>= 1)
            j ^= bit;
        j ^= bit;
        if (i < j)
            std::swap(values[i], values[j]);
    }
    // Joins neighbouring transforms of half the length into one, from pairs up to the whole.
    for (std::size_t length = 2; length <= size; length *= 2) {
        const auto step = std::polar(1.0, -2 * std::numbers::pi / static_cast<double>(length));
        Complex turn = 1;
        for (std::size_t k = 0; k < length / 2; ++k, turn *= step) {
            for (std::size_t i = k; i < size; i += length) {
                const auto odd = values[i + length / 2] * turn;
                values[i + length / 2] = values[i] - odd;
                values[i] += odd;
            }
        }
    }
}

std::vector<double> channelOf(const WavSound &sound, int channel) {
    std::vector<double> result;
    // With 16 bits this is 32768, so samples land between -1 and just below 1.
    const double fullScale = std::ldexp(1.0, sound.bits - 1);
    for (auto i = static_cast<std::size_t>(channel); i < sound.samples.size();
         i += static_cast<std::size_t>(sound.channels))
        result.push_back(sound.samples[i] / fullScale);
    return result;
}

std::vector<double> channelOf(std::span<const std::int16_t> interleaved, int channels, int channel) {
    std::vector<double> result;
    for (auto i = static_cast<std::size_t>(channel); i < interleaved.size();
         i += static_cast<std::size_t>(channels))
        result.push_back(interleaved[i] / 32768.0);
    return result;
}

int findDelay(std::span<const double> source, std::span<const double> decoded) {
    // An excerpt of the source out of its middle is looked for in the decoded sound around the same place, by
    // a correlation that the transform computes for all delays at once.
    constexpr int Reach = 16384;
    // Four times the reach, so that nothing wraps round: the excerpt's last index, 2 * Reach - 1,
    // plus the largest shift, 2 * Reach, is still below Size. It is also a power of two, as the
    // transform needs.
    constexpr std::size_t Size = 4 * Reach;
    const auto length = std::min<std::size_t>(source.size(), 2 * Reach);
    const auto start = (source.size() - length) / 2;
    std::vector<Complex> excerpt(Size), around(Size);
    for (std::size_t i = 0; i < length; ++i)
        excerpt[i] = source[start + i];
    for (std::size_t i = 0; i < Size; ++i) {
        const auto at = start + i; // reach samples later than where it is read
        // The indices are unsigned, so the first test must come before the subtraction. Places
        // outside the decoded sound stay 0.
        if (at >= Reach && at - Reach < decoded.size())
            around[i] = decoded[at - Reach];
    }
    fourierTransform(excerpt);
    fourierTransform(around);
    for (std::size_t i = 0; i < Size; ++i)
        around[i] = std::conj(around[i]) * excerpt[i]; // conjugated, a forward transform is the way back
    fourierTransform(around);
    // Index Reach stands for no delay: a peak at 17489 means 1105 samples. Only shifts from 0 to 2
    // * Reach are free of wrapping. If one sound is silent all are equal, the first wins and the
    // answer is -16384.
    const auto best = std::max_element(around.begin(), around.begin() + 2 * Reach + 1,
                                       [](Complex a, Complex b) { return a.real() < b.real(); });
    return static_cast<int>(best - around.begin()) - Reach;
}

// A sound decoded at half its amplitude leaves a quarter of the energy in both the difference and
// the decoded sum, which gives about 6 dB and -6 dB.
SoundComparison compare(std::span<const double> source, std::span<const double> decoded, int delay) {
    const Overlap overlap(source, decoded, delay);
    Energies energies;
    for (std::size_t i = 0; i < overlap.source.size(); ++i) {
        const auto from = overlap.source[i], to = overlap.decoded[i];
        energies.source += from * from;
        energies.decoded += to * to;
        energies.difference += (to - from) * (to - from);
    }
    return energies.inDecibels();
}

std::vector<SoundComparison> compareBands(std::span<const double> source, std::span<const double> decoded,
                                          int delay, int bands) {
    constexpr std::size_t Size = 2048;
    const Overlap overlap(source, decoded, delay);
    std::vector<Energies> energies(static_cast<std::size_t>(bands));
    std::vector<Complex> block(Size);
    // Blocks overlap by half. What doesn't fill a last block is left out, and a sound shorter than
    // one block gives 0 dB everywhere.
    for (std::size_t start = 0; start + Size <= overlap.source.size(); start += Size / 2) {
        // Both real signals in one transform: the source as real part, the decoded sound as imaginary part.
        for (std::size_t i = 0; i < Size; ++i) {
            const double phase = 2 * std::numbers::pi * (static_cast<double>(i) + 0.5) / Size;
            // The window fades each block out at both ends, so that the cut edges don't spread a
            // tone over other bands. It needs no correction, since it weighs both sounds alike and
            // only ratios are used.
            block[i] = (0.5 - 0.5 * std::cos(phase)) *
                       Complex(overlap.source[start + i], overlap.decoded[start + i]);
        }
        fourierTransform(block);
        for (std::size_t line = 1; line < Size / 2; ++line) {
            const auto here = block[line], mirror = std::conj(block[Size - line]);
            // A real signal's spectrum equals its own conjugated mirror, while the one multiplied
            // by i changes sign there. So the sum leaves the source and the difference the decoded
            // sound.
            const auto from = (here + mirror) / 2.0, to = (here - mirror) / Complex(0, 2);
            auto &band = energies[line * energies.size() / (Size / 2)];
            band.source += std::norm(from);
            band.decoded += std::norm(to);
            band.difference += std::norm(to - from);
        }
    }
    std::vector<SoundComparison> result;
    for (const auto &band : energies)
        result.push_back(band.inDecibels());
    return result;
}

int sharpestBend(std::span<const std::int16_t> stereo) {
    int sharpest = 0;
    // Compares three neighbouring samples of one channel, which stand two apart in stereo. An even
    // slope gives 0, while 0, 1000, 0 gives 2000, so a click stands out. Fewer than five values
    // give 0.
    for (std::size_t i = 4; i < stereo.size(); ++i)
        sharpest = std::max(sharpest, std::abs(stereo[i] - 2 * stereo[i - 2] + stereo[i - 4]));
    return sharpest;
}
