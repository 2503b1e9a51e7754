#pragma once

#include "engine/core/RaResult.h"
#include "engine/parsers/Mp4Boxes.h"

#include <functional>

namespace engine {

// The rows of a box that begins with version, flags and their number.
struct Mp4Rows {
    Bytes bytes;
    std::size_t width;
    std::size_t count;

    Mp4Rows(Bytes box, std::size_t headerBytes, std::size_t rowBytes);
    [[nodiscard]] std::uint32_t at(std::size_t row, std::size_t field = 0) const;
};

using Mp4SampleFound = std::function<void(std::int64_t position, std::uint32_t size)>;

// Tells where each frame of an MP4 track lies, in order. The boxes that say so stand in any order. What lies
// beyond the end of the file is left out.
void forEachMp4Sample(Bytes boxes, std::int64_t fileSize, std::size_t most, const Mp4SampleFound &found);

// The same for a song, whose table must be fit to play it while it loads.
RaResult readMp4SampleTable(Bytes boxes, std::int64_t fileSize, const Mp4SampleFound &found);

} // namespace engine
