#pragma once

#include <cstdint>
#include <span>

namespace engine {

// The spectrum of sound for the eye: half as many magnitudes as there are frames of two channels in the wave,
// which has 256 to 1024 of them. Whole numbers of 16 bits all the way.
void computeSpectrum(std::span<std::int16_t> spectrum, std::span<const std::int16_t> wave);

} // namespace engine
