#pragma once

#include "decoders/ape/ApeRangeDecoder.h"

#include <cstdint>
#include <span>

// How large one channel's residuals, the differences between its samples and what was predicted, have been of
// late. The next one is written accordingly.
struct ApeResidualSize {
    std::uint32_t sum = 16384; // the mean times 32
    int width = 10;            // what file versions before 3990 take for the width of the sum, less 4 bits
};

// Reads the residuals of both channels, sample by sample; `right` is empty for one channel. Returns false
// when the data can't be right.
bool apeReadResiduals(ApeRangeDecoder &range, int version, std::span<std::int32_t> left,
                      ApeResidualSize &leftSize, std::span<std::int32_t> right, ApeResidualSize &rightSize);
