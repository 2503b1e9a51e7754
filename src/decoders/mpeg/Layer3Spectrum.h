#pragma once

#include "decoders/mpeg/Layer3Bands.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

using Layer3Spectrum = std::array<float, Layer3Lines>;

// However damaged a granule is, its spectrum takes fewer bytes than this. So many have to be readable behind
// the main data.
constexpr std::size_t Layer3ReadAhead = 2048;

// Huffman-decodes and requantises the lines of a granule, in the order in which they are sent. The bits stand
// in `data` from `position` to `end`. Returns how many lines may differ from 0,
// or -1 when the data can't be right.
int readLayer3Spectrum(const std::uint8_t *data, std::size_t position, std::size_t end,
                       const Mp3GranuleInfo &info, const Layer3Bands &bands,
                       std::span<const float, Layer3Bands::Most> gains, Layer3Spectrum &spectrum) noexcept;
