#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace engine {

// The upper 16 bits of samples that have `width` bytes each, little-endian. Single bytes are unsigned.
void toSixteenBits(std::span<const std::uint8_t> pcm, std::size_t width, std::vector<std::int16_t> &samples);

} // namespace engine
