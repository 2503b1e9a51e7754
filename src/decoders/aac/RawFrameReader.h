#pragma once

#include "decoders/BitReader.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

// Reads a raw data block. It changes nothing but the frame and the format, so a block that turns out to be
// cut short can be read again when there is more of it: whether all was there, the caller sees at
// bits.overrun(). False when the frame is damaged, or uses coupling channels or gain control. The format's
// rate has to be one of the rate tables.
[[nodiscard]] bool readRawFrame(BitReader &bits, StreamFormat &format, RawFrame &frame);

} // namespace decoders::aac
