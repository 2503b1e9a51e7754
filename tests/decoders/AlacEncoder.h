#pragma once

#include "support/BitWriter.h"

#include <cstdint>
#include <span>
#include <vector>

// Writes ALAC packets of kinds that the samples don't have.

struct AlacEncoding {
    int bitDepth = 16;
    int channels = 2;
    std::size_t order = 8; // number of coefficients, or 31
    int mode = 0;
    int shift = 9;
    int bytesShifted = 0;
    int mixRes = 0; // in quarters
};

std::vector<std::uint8_t> alacCookie(const AlacEncoding &encoding, std::uint32_t frameLength);

// One element with all of the interleaved samples. It has to be followed by others or by the end.
void alacWriteElement(BitWriter &packet, const AlacEncoding &encoding, std::span<const std::int32_t> samples);
void alacWriteEnd(BitWriter &packet);
