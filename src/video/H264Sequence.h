#pragma once

#include "decoders/video/VideoPlanes.h"
#include "engine/parsers/Mp4Boxes.h"

#include <vector>

// The NAL unit that tells how the pictures after it are coded and which colours they have.
struct H264Sequence {
    static constexpr int UnitType = 7;

    decoders::VideoColors colors = {};
    bool isBlackAndWhite = false;
    std::vector<std::uint8_t> unit; // changed, so that the decoder hands out every picture at once

    [[nodiscard]] static H264Sequence read(engine::Bytes unit);
};
