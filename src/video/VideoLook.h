#pragma once

#include "decoders/video/VideoPlanes.h"

#include <QTransform>
#include <optional>

// What a file says of its pictures beside their stream, and what then holds.
struct VideoLook {
    std::optional<decoders::VideoColors> colors;
    double pixelWidth = 0; // of those that are 1 high; 0 when unknown
    QTransform turn;       // by right angles, perhaps mirrored
    bool hasTimes = true;  // for each picture; else the stream alone tells which comes before which
};
