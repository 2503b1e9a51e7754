#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace engine {

// The upper 16 bits of samples that have `width` bytes each, little-endian. Single bytes are unsigned.
void toSixteenBits(std::span<const std::uint8_t> pcm, std::size_t width, std::vector<std::int16_t> &samples);
// The same for floating-point samples of 4 or 8 bytes, full scale being 1.
void floatsToSixteenBits(std::span<const std::uint8_t> pcm, std::size_t width,
                         std::vector<std::int16_t> &samples);

} // namespace engine
