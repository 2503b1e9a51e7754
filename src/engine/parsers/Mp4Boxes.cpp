/*
 * Cuts MP4 data into boxes without copying: every result is a view, so the caller's bytes must
 * outlive it.
 */
#include "engine/parsers/Mp4Boxes.h"

#include "engine/parsers/Bytes.h"

namespace engine {

bool Mp4Box::is(std::string_view name) const {
    return beginsWith(type, name);
}

std::optional<Mp4Box> takeMp4Box(Bytes &boxes) {
    constexpr std::size_t HeaderBytes = 8;
    if (boxes.size() < HeaderBytes)
        return {};
    const std::size_t size = bigEndian32(boxes.data());
    // Sizes 0 and 1 are refused here too, and the caller's bytes stay as they were. A size of 16
    // leaves 8 bytes of content.
    if (size < HeaderBytes || size > boxes.size())
        return {};
    const auto box = boxes.first(size);
    boxes = boxes.subspan(size);
    return Mp4Box{box.subspan(4, 4), box.subspan(HeaderBytes)};
}

Bytes findMp4Box(Bytes boxes, std::string_view type) {
    while (const auto box = takeMp4Box(boxes))
        if (box->is(type))
            return box->content;
    return {};
}

Bytes boxesOfMp4Sound(Bytes entry) {
    constexpr std::size_t Version = 8, Fields = 28;
    // Films (.mov) have further fields here, and may put the boxes into one of their own.
    const int version = entry.size() < Fields ? 0 : bigEndian16(&entry[Version]);
    // Version 1 skips 44 bytes in all, version 2 skips 64; an entry that is too short leaves
    // nothing.
    const auto boxes = skipBytes(entry, Fields + (version == 1 ? 16 : version == 2 ? 36 : 0));
    const auto inner = findMp4Box(boxes, "wave");
    return inner.empty() ? boxes : inner;
}

} // namespace engine
