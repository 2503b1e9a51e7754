#include "engine/parsers/Mp4SampleTable.h"

#include "engine/parsers/Bytes.h"

#include <algorithm>

namespace engine {
namespace {

constexpr std::size_t FewestChunks = 3;
constexpr std::int64_t MostChunkBytes = 2 * 1024 * 1024; // on average

} // namespace

Mp4Rows::Mp4Rows(Bytes box, std::size_t headerBytes, std::size_t rowBytes)
    : bytes(skipBytes(box, headerBytes)),
      width(rowBytes),
      count(box.size() < headerBytes
                ? 0
                : std::min<std::size_t>(bigEndian32(&box[headerBytes - 4]), bytes.size() / rowBytes)) {}

std::uint32_t Mp4Rows::at(std::size_t row, std::size_t field) const {
    return bigEndian32(&bytes[row * width + 4 * field]);
}

void forEachMp4Sample(Bytes boxes, std::int64_t fileSize, std::size_t most, const Mp4SampleFound &found) {
    const auto sizeBox = findMp4Box(boxes, "stsz");
    const Mp4Rows sizes(sizeBox, 12, 4);
    const Mp4Rows runs(findMp4Box(boxes, "stsc"), 8,
                       12); // first chunk, from 1 on; samples in each; description
    const auto wideBox = findMp4Box(boxes, "co64");
    const auto chunks = wideBox.empty() ? Mp4Rows(findMp4Box(boxes, "stco"), 8, 4) : Mp4Rows(wideBox, 8, 8);
    if (sizeBox.size() < 12 || runs.count == 0)
        return;
    const auto sharedSize = bigEndian32(&sizeBox[4]); // 0: each has its own
    const auto count = std::min(most, sharedSize > 0 ? bigEndian32(&sizeBox[8]) : sizes.count);
    std::size_t sample = 0;
    std::size_t run = 0;
    for (std::size_t chunk = 0; chunk < chunks.count; ++chunk) {
        while (run + 1 < runs.count && runs.at(run + 1) <= chunk + 1)
            ++run;
        std::int64_t position = chunks.at(chunk);
        if (!wideBox.empty())
            position = (position & 0xffff) << 32 | chunks.at(chunk, 1);
        for (auto left = runs.at(run, 1); left > 0 && sample < count; --left, ++sample) {
            const auto size = sharedSize > 0 ? sharedSize : sizes.at(sample);
            if (position + size > fileSize)
                return;
            found(position, size);
            position += size;
        }
    }
}

RaResult readMp4SampleTable(Bytes boxes, std::int64_t fileSize, const Mp4SampleFound &found) {
    const auto sizeBox = findMp4Box(boxes, "stsz");
    const auto chunks = Mp4Rows(findMp4Box(boxes, "stco"), 8, 4).count;
    if (chunks < FewestChunks || fileSize / static_cast<std::int64_t>(chunks) > MostChunkBytes)
        return RaKErrBadSampleTable;
    if (sizeBox.size() < 12 || Mp4Rows(findMp4Box(boxes, "stsc"), 8, 12).count == 0)
        return RaKErrBadContainer;
    const auto sharedSize = std::max(bigEndian32(&sizeBox[4]), 1u);
    forEachMp4Sample(boxes, fileSize, static_cast<std::size_t>(fileSize) / sharedSize, found);
    return RaKErrNone;
}

} // namespace engine
