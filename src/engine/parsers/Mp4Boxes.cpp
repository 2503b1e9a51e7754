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

} // namespace engine
