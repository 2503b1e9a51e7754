#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"
#include "support/SoundComparison.h"
#include "support/wma/TestTables.h"

#include <random>

// What the tests' two WMA encoders share. They don't try to be good: where the format leaves a choice, they
// throw dice, so that every way gets taken.
namespace wmatest {

using Sound = std::vector<std::vector<double>>; // channel by channel, full scale being 1

struct Stream {
    struct Payload {
        std::vector<std::uint8_t> bytes;
        int framesBegun = 0;
    };
    AsfAudioStreamRecord record;
    int frameLength = 0;
    std::int64_t samples = 0;
    std::vector<Payload> payloads = {};
};

// Another stretch of the music in each channel, after a moment of silence. For a while the first two are the
// same, then opposite. It keeps to this share of the spectrum: not all lines can be coded.
inline Sound music(int channels, int samples, double lowest = 0, double highest = 0.8) {
    constexpr int Silence = 2048;
    constexpr int Length = 1 << 17;
    const auto original = channelOf(readWav(testAudioPath("music-44100-mono.wav")), 0);
    std::vector<std::complex<double>> mono(original.begin(), original.begin() + Length);
    fourierTransform(mono);
    for (int i = 0; i < Length; ++i)
        mono[i] = i > lowest * Length / 2 && i < highest * Length / 2
                      ? std::conj(mono[i]) * 2. / double{Length}
                      : 0;
    fourierTransform(mono);
    Sound sound(channels, std::vector<double>(samples));
    for (int channel = 0; channel < channels; ++channel) {
        for (int i = Silence; i < samples; ++i) {
            const int sixth = channel == 1 ? i * 6 / samples : 0;
            sound[channel][i] = sixth == 2   ? sound[0][i]
                                : sixth == 4 ? -sound[0][i]
                                             : mono[(i + 30'000 * channel) % mono.size()].real() * 0.7;
        }
    }
    return sound;
}

class Dice {
public:
    explicit Dice(unsigned seed) : random_(seed + 1) {}
    int below(int limit) { return static_cast<int>((random_() >> 8) % limit); }
    bool oneIn(int chances) { return below(chances) == 0; }

    // The lengths of a frame's blocks.
    std::vector<int> cut(int length, int shortest) {
        if (length == shortest || oneIn(2))
            return {length};
        auto lengths = cut(length / 2, shortest);
        for (const int more : cut(length / 2, shortest))
            lengths.push_back(more);
        return lengths;
    }

private:
    std::minstd_rand random_;
};

// The MDCT, not normalised, of the block from `start` on; it overlaps each neighbour by the shorter length.
inline std::vector<double> analyse(const std::vector<double> &sound, int start, int previous, int length,
                                   int next) {
    constexpr double Pi = std::numbers::pi;
    const auto slope = [&](double inside, int neighbour) {
        return std::sin(Pi / 2 * std::clamp(0.5 + inside / std::min(length, neighbour), 0., 1.));
    };
    std::vector<std::complex<double>> values(2 * length);
    for (int n = 0; n < 2 * length; ++n) {
        const int inside = n - length / 2;
        if (const int at = start + inside; at >= 0 && at < std::ssize(sound)) {
            values[n] = sound[at] * slope(inside + 0.5, previous) * slope(length - inside - 0.5, next) *
                        std::polar(1., -Pi * n / (2 * length));
        }
    }
    fourierTransform(values);
    std::vector<double> lines(length);
    for (int k = 0; k < length; ++k)
        lines[k] = (values[k] * std::polar(1., -Pi * (length + 1) * (k + 0.5) / (2 * length))).real();
    return lines;
}

inline void copyBits(const BitWriter &from, std::size_t first, std::size_t end, BitWriter &to) {
    for (std::size_t i = first; i < end; ++i)
        to.write(from.bytes()[i / 8] >> (7 - i % 8) & 1, 1);
}

inline std::vector<std::uint8_t> padded(const BitWriter &bits, std::size_t size) {
    auto bytes = bits.bytes();
    bytes.resize(size);
    return bytes;
}

} // namespace wmatest
