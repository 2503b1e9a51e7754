#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace engine {

using Bytes = std::span<const std::uint8_t>;

inline Bytes skipBytes(Bytes bytes, std::size_t count) {
    return bytes.subspan(std::min(count, bytes.size()));
}

// A piece of an MP4 file: a size, a type of four letters, and a content that may consist of boxes again.
struct Mp4Box {
    Bytes type;
    Bytes content;

    [[nodiscard]] bool is(std::string_view name) const;
};

// Takes the first box off the bytes. Nothing when they hold no whole one.
std::optional<Mp4Box> takeMp4Box(Bytes &boxes);

// The content of the first box of this type; empty when there is none.
Bytes findMp4Box(Bytes boxes, std::string_view type);

// What describes the decoder, in a sound track's entry of the "stsd" box.
Bytes boxesOfMp4Sound(Bytes entry);

} // namespace engine
