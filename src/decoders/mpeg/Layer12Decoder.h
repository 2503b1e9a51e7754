#pragma once

#include "decoders/mpeg/MpegFrame.h"
#include "decoders/mpeg/Subbands.h"

// Layers I and II: 12 and 36 time slots a frame. False when the frame is damaged.
[[nodiscard]] bool mp3DecodeLayer1(const MpegFrame &frame, SubbandFrame &subbands) noexcept;
[[nodiscard]] bool mp3DecodeLayer2(const MpegFrame &frame, SubbandFrame &subbands) noexcept;
