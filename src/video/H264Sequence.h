#pragma once

#include "decoders/video/VideoPlanes.h"
#include "engine/parsers/Mp4Boxes.h"

#include <vector>

// The NAL unit that tells how the pictures after it are coded and which colours they have.
struct H264Sequence {
    static constexpr int UnitType = 7, PictureType = 1, KeyPictureType = 5;

    decoders::VideoColors colors = {};
    bool isBlackAndWhite = false;
    std::vector<std::uint8_t> unit = {}; // changed, so that the decoder hands out every picture at once

    // What pictures tell of the order in which they are shown.
    struct Numbering {
        int frameDigits = 0;
        int digits = 0; // none when they are coded in that order
        bool hasHalves = false;
        std::size_t mostReordered = 0;
    };
    Numbering numbering = {};

    [[nodiscard]] static H264Sequence read(engine::Bytes unit);
    // Of a picture's first unit, in so many digits.
    [[nodiscard]] std::uint32_t numberOf(engine::Bytes picture) const;
};
