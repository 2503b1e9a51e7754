#pragma once

#include <chrono>
#include <cstdint>

namespace engine {

// A point or a length of time in a song. Fine enough to name any single sample at any rate, so that going
// from samples to time and back changes nothing.
using MediaTime = std::chrono::nanoseconds;

constexpr MediaTime samplesToTime(std::int64_t samples, std::int64_t sampleRate) {
    if (sampleRate <= 0)
        return MediaTime::zero();
    constexpr std::int64_t Second = 1'000'000'000;
    return MediaTime(samples / sampleRate * Second + samples % sampleRate * Second / sampleRate);
}

constexpr std::int64_t timeToSamples(MediaTime time, std::int64_t sampleRate) {
    constexpr std::int64_t Second = 1'000'000'000;
    return time.count() / Second * sampleRate + (time.count() % Second * sampleRate + Second / 2) / Second;
}

constexpr std::int64_t toMilliseconds(MediaTime time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
}

} // namespace engine
