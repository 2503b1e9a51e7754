#pragma once

#include <cstdint>
#include <span>

// Moves up to 128 levels, each from 0 to 100, one frame towards the spectrum: they rise at once, fall slowly
// and are smoothed along the frequencies. False, with nothing changed, when the spectrum is too short.
bool computeSpectrumLevels(std::span<int> levels, std::span<const std::int16_t> spectrum);

[[nodiscard]] double energyOfLevels(std::span<const int> levels);
