#pragma once

#include <cstdint>
#include <span>

namespace engine {

// The magnitude spectrum for the visualisers, by a 16-bit fixed-point FFT. The wave has 256 to 1024 stereo
// frames and gives half as many magnitudes.
void computeSpectrum(std::span<std::int16_t> spectrum, std::span<const std::int16_t> wave);

} // namespace engine
