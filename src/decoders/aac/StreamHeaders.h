#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/AacDecoder.h"
#include "decoders/aac/StreamFormat.h"

#include <span>

namespace decoders::aac {

// The headers that describe a whole stream. The format only changes if they succeed; whether all of the
// header was there, the caller sees at bits.overrun().

// What MP4 files and LATM multiplexes have.
AacResult readAudioSpecificConfig(BitReader &bits, StreamFormat &format);

[[nodiscard]] bool beginsAdif(std::span<const std::uint8_t> bytes) noexcept;
AacResult readAdifHeader(BitReader &bits, StreamFormat &format);

} // namespace decoders::aac
