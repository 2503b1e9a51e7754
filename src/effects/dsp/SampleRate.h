#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>

namespace effects {

constexpr std::array SampleRates = {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000};

// Where a sample rate stands in the tables that have a row for each; absent when the effects don't know it.
constexpr std::optional<std::size_t> sampleRateIndex(int sampleRate) {
    const auto *const found = std::ranges::find(SampleRates, sampleRate);
    return found == SampleRates.end() ? std::nullopt
                                      : std::optional<std::size_t>(found - SampleRates.begin());
}

// How long a changed setting takes to ramp to its new value.
constexpr int settlingFrames(int sampleRate) {
    return sampleRate / 50;
}

} // namespace effects
