#pragma once

#include "engine/parsers/Mp4Boxes.h"

#include <vector>

// The NAL unit that tells how the pictures after it are coded.
struct H264Sequence {
    static constexpr int UnitType = 7;

    std::vector<std::uint8_t> unit; // changed, so that the decoder hands out every picture at once

    [[nodiscard]] static H264Sequence read(engine::Bytes unit);
};
