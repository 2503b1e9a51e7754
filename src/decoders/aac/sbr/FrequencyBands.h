#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace decoders::aac {

constexpr int MostSbrBands = 48;
constexpr int MostNoiseBands = 5;
constexpr int MostPatches = 4;

// Where the replicated range lies and how it is cut up, in the codes of the stream.
struct SbrRange {
    int start = 0;
    int stop = 0;
    int crossover = 0;  // bands at the lower end that the core still has
    int scale = 2;      // 0 for bands of equal width, else fewer and fewer of them in an octave
    bool isWide = true; // wider bands in the upper part
    int noiseBands = 2; // in an octave

    bool operator==(const SbrRange &) const = default;
};

// Band b covers the QMF subbands from start[b] to start[b + 1].
struct BandBorders {
    int count = 0;
    std::array<std::uint8_t, MostSbrBands + 1> start{};

    void add(int border) noexcept { start[++count] = static_cast<std::uint8_t>(border); }
};

// A patch: a run of core bands that is copied upwards.
struct Patch {
    int source;
    int count;
};

// The replicated range, `count` QMF subbands from `first` on.
struct FrequencyBands {
    int first = 0;
    int count = 0;
    std::array<BandBorders, 2> envelope; // of low and of high resolution
    BandBorders noise;
    BandBorders limiter;
    int patchCount = 0;
    std::array<Patch, MostPatches> patches{}; // they fill the range from below
};

// Nothing when the codes don't go together. `limiterBands` is a code too.
std::optional<FrequencyBands> makeFrequencyBands(const SbrRange &range, int limiterBands, int outputRate);

} // namespace decoders::aac
