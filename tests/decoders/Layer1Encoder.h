#pragma once

#include <cstdint>
#include <vector>

// Writes Layer I streams of two channels at 44100 Hz. In joint stereo the channels share their samples from
// the fifth subband on and differ there only in level.
std::vector<std::uint8_t> encodeLayer1(const std::vector<std::vector<double>> &channels, bool jointStereo);
