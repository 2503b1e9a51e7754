#pragma once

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

// Where the frames of an MP4 track lie. The boxes that say so stand in any order.
class Mp4SampleTable {
public:
    explicit Mp4SampleTable(Bytes boxes); // the content of the track's "stbl" box

    // In order, up to so many. What lies beyond the end of the file is left out.
    using Found = std::function<void(std::int64_t position, std::uint32_t size)>;
    void forEachFrame(std::int64_t fileSize, const Found &found, std::size_t most = SIZE_MAX) const;

private:
    [[nodiscard]] std::int64_t positionOf(std::size_t chunk) const;

    Bytes sizeBox_;
    Mp4Rows sizes_;
    Mp4Rows runs_; // of chunks: the first one, from 1 on; samples in each; description
    bool isWide_;  // the chunks' positions have 64 bits
    Mp4Rows chunks_;
};

} // namespace engine
