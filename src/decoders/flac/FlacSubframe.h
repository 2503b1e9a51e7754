#pragma once

#include "decoders/BitReader.h"

#include <cstdint>
#include <span>

// Reads one channel of a frame, whose samples have `width` bits, into `samples`. Returns 0 or a FlacError.
int flacDecodeSubframe(decoders::BitReader &bits, std::span<std::int32_t> samples, int width);

// The steps of a predicted channel; samples[0..order) are there already. Both return 0 or a negative number.
int flacDecodeResidual(decoders::BitReader &bits, std::span<std::int32_t> samples, int order);
int flacDecodeLpc(decoders::BitReader &bits, std::span<std::int32_t> samples, int order);
