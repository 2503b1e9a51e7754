#include "engine/parsers/Mp4SampleTable.h"

#include "engine/parsers/Bytes.h"

#include <algorithm>

namespace engine {
namespace {

constexpr std::size_t FewestChunks = 3;
constexpr std::int64_t MostChunkBytes = 2 * 1024 * 1024; // on average

// The rows of a box that begins with version, flags and their number.
struct Rows {
    Bytes bytes;
    std::size_t width;
    std::size_t count;

    Rows(Bytes box, std::size_t headerBytes, std::size_t rowBytes)
        : bytes(box.subspan(std::min(headerBytes, box.size()))),
          width(rowBytes),
          count(box.size() < headerBytes
                    ? 0
                    : std::min<std::size_t>(bigEndian32(&box[headerBytes - 4]), bytes.size() / rowBytes)) {}

    [[nodiscard]] std::uint32_t at(std::size_t row, std::size_t field = 0) const {
        return bigEndian32(&bytes[row * width + 4 * field]);
    }
};

} // namespace

RaResult readMp4SampleTable(Bytes boxes, std::int64_t fileSize,
                            const std::function<void(std::int64_t, std::uint32_t)> &found) {
    const auto sizeBox = findMp4Box(boxes, "stsz");
    const Rows sizes(sizeBox, 12, 4);
    const Rows runs(findMp4Box(boxes, "stsc"), 8, 12); // first chunk, from 1 on; samples in each; description
    const Rows chunks(findMp4Box(boxes, "stco"), 8, 4);
    if (chunks.count < FewestChunks || fileSize / static_cast<std::int64_t>(chunks.count) > MostChunkBytes)
        return RaKErrBadSampleTable;
    if (sizeBox.size() < 12 || runs.count == 0)
        return RaKErrBadContainer;
    const auto sharedSize = bigEndian32(&sizeBox[4]); // 0: each has its own
    const auto count = sharedSize > 0 ? std::min<std::size_t>(bigEndian32(&sizeBox[8]),
                                                              static_cast<std::size_t>(fileSize) / sharedSize)
                                      : sizes.count;
    std::size_t sample = 0;
    std::size_t run = 0;
    for (std::size_t chunk = 0; chunk < chunks.count; ++chunk) {
        while (run + 1 < runs.count && runs.at(run + 1) <= chunk + 1)
            ++run;
        std::int64_t position = chunks.at(chunk);
        for (auto left = runs.at(run, 1); left > 0 && sample < count; --left, ++sample) {
            const auto size = sharedSize > 0 ? sharedSize : sizes.at(sample);
            if (position + size > fileSize)
                return RaKErrNone;
            found(position, size);
            position += size;
        }
    }
    return RaKErrNone;
}

} // namespace engine
