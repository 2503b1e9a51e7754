#pragma once

#include "decoders/BitReader.h"
#include "decoders/alac/AlacDecoder.h"

#include <array>
#include <cstdint>
#include <span>

// How one channel of a compressed packet is predicted. The coefficients stand for the newest sample first.
struct AlacPredictor {
    // In place of a number of coefficients: every sample is predicted to be the one before it.
    static constexpr std::size_t LastSample = 31;

    int mode = 0; // other than 0: the residuals are themselves differences of residuals
    int shift = 0;
    std::uint32_t historyFactor = 0; // in quarters
    std::size_t order = 0;
    std::array<std::int16_t, 31> coefficients{};

    void read(decoders::BitReader &bits);
};

// Reads a channel whose samples have `width` bits. Returns false when it can't be right.
bool alacDecodeChannel(decoders::BitReader &bits, std::span<std::int32_t> samples, const AlacConfig &config,
                       const AlacPredictor &predictor, int width);
