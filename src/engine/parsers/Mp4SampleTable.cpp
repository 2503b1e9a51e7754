/*
 * Works out where each MP4 frame lies from the boxes that list sizes, chunks and runs of chunks.
 * The constructor only finds these boxes and keeps views of them, so the caller's bytes must
 * outlive the table. forEachFrame then walks the chunks in order and adds up the sizes from each
 * chunk's start.
 */
#include "engine/parsers/Mp4SampleTable.h"

#include "engine/parsers/Bytes.h"

#include <algorithm>

namespace engine {

// The header's last field states the number of rows, which is cut to those that are there: 1000
// stated, but 40 bytes of width 4, gives 10.
Mp4Rows::Mp4Rows(Bytes box, std::size_t headerBytes, std::size_t rowBytes)
    : bytes(skipBytes(box, headerBytes)),
      width(rowBytes),
      count(box.size() < headerBytes
                ? 0
                : std::min<std::size_t>(bigEndian32(&box[headerBytes - 4]), bytes.size() / rowBytes)) {}

std::uint32_t Mp4Rows::at(std::size_t row, std::size_t field) const {
    return bigEndian32(&bytes[row * width + 4 * field]);
}

Mp4SampleTable::Mp4SampleTable(Bytes boxes)
    : sizeBox_(findMp4Box(boxes, "stsz")),
      sizes_(sizeBox_, 12, 4),
      runs_(findMp4Box(boxes, "stsc"), 8, 12),
      isWide_(!findMp4Box(boxes, "co64").empty()),
      chunks_(isWide_ ? Mp4Rows(findMp4Box(boxes, "co64"), 8, 8) : Mp4Rows(findMp4Box(boxes, "stco"), 8, 4)) {
}

void Mp4SampleTable::forEachFrame(std::int64_t fileSize, const Found &found, std::size_t most) const {
    if (sizeBox_.size() < 12 || runs_.count == 0)
        return;
    const auto sharedSize = bigEndian32(&sizeBox_[4]); // 0: each has its own
    // The file has no room for more, whatever number it states.
    const auto stated = sharedSize > 0
                            ? std::min<std::size_t>(bigEndian32(&sizeBox_[8]),
                                                    static_cast<std::size_t>(fileSize) / sharedSize)
                            : sizes_.count;
    const auto count = std::min(most, stated);
    std::size_t sample = 0;
    std::size_t run = 0;
    for (std::size_t chunk = 0; chunk < chunks_.count; ++chunk) {
        // Chunks count from 0 here and from 1 in the rows: with runs that begin at 1 and 4, chunk
        // 3 moves on to the second. The last run holds for all chunks that remain.
        while (run + 1 < runs_.count && runs_.at(run + 1) <= chunk + 1)
            ++run;
        auto position = positionOf(chunk);
        for (auto left = runs_.at(run, 1); left > 0 && sample < count; --left, ++sample) {
            const auto size = sharedSize > 0 ? sharedSize : sizes_.at(sample);
            // Ends the whole walk, not just this chunk.
            if (position + size > fileSize)
                return;
            found(position, size);
            position += size;
        }
    }
}

std::int64_t Mp4SampleTable::positionOf(std::size_t chunk) const {
    const std::int64_t first = chunks_.at(chunk);
    // Keeps 48 bits, so adding a frame's size can't overflow.
    return isWide_ ? (first & 0xffff) << 32 | chunks_.at(chunk, 1) : first;
}

} // namespace engine
