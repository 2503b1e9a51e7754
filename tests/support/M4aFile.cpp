/*
 * Finds the codec's configuration and the packets by walking the nested boxes down to the sample
 * table. Its "stsd" entry leads to the configuration, straight from an "alac" box or else through
 * the descriptors of an "esds" box. Then the tables of chunk offsets, packets per chunk and packet
 * sizes are read side by side, and together they give each packet's place in the file.
 */
#include "M4aFile.h"

namespace {

// The content of the box with the name "moov/trak/...".
Bytes findBox(Bytes boxes, std::string_view path) {
    for (std::uint64_t at = 0; at + 8 <= boxes.size();) {
        // At least 8, the length of a box's header, so that a size of 0 can't keep the loop in one
        // place.
        const auto size = std::max<std::uint64_t>(bigEndian(boxes, at, 4), 8);
        const auto content = part(part(boxes, at, size), 8);
        if (begins(part(boxes, at + 4), path.substr(0, 4)))
            return path.size() == 4 ? content : findBox(content, path.substr(5));
        at += size;
    }
    return {};
}

// The innermost of three nested descriptors.
Bytes findSpecificInfo(Bytes descriptors) {
    constexpr struct { std::uint8_t tag, fieldBytes; } Nested[] = {{3, 3}, {4, 13}, {5, 0}};
    for (const auto &[tag, fieldBytes] : Nested) {
        if (descriptors.empty() || descriptors[0] != tag)
            return {};
        std::uint64_t size = 0, at = 1;
        for (bool isLast = false; !isLast && at < descriptors.size(); ++at) {
            // Seven bits a byte, the top bit telling that more follow: 0x81 0x05 is 1 * 128 + 5 =
            // 133.
            size = size << 7 | (descriptors[at] & 0x7f);
            isLast = (descriptors[at] & 0x80) == 0;
        }
        descriptors = part(part(descriptors, at, size), fieldBytes);
    }
    return descriptors;
}

} // namespace

M4aFile::M4aFile(Bytes file) {
    const auto table = findBox(file, "moov/trak/mdia/minf/stbl");
    // Past the box's own fields, the first entry's header and the fixed fields of a sound entry,
    // to the boxes within it.
    const auto entry = part(findBox(table, "stsd"), 8 + 8 + 28);
    config = part(findBox(entry, "alac"), 4);
    if (config.empty())
        config = findSpecificInfo(part(findBox(entry, "esds"), 4));

    // Packets stand one after another in chunks; the "stsc" rows say from which chunk on how many.
    const auto sizes = findBox(table, "stsz"), chunks = findBox(table, "stco"), rows = findBox(table, "stsc");
    const auto packetCount = bigEndian(sizes, 8, 4);
    const auto rowCount = std::min<std::uint64_t>(bigEndian(rows, 4, 4), rows.size() / 12);
    std::uint64_t packet = 0, row = 0;
    for (std::uint64_t chunk = 0; packet < packetCount && 8 + 4 * chunk < chunks.size(); ++chunk) {
        // Rows count chunks from 1. If the second row begins at chunk 5, it takes over when chunk
        // is 4.
        while (row + 1 < rowCount && bigEndian(rows, 8 + 12 * (row + 1), 4) <= chunk + 1)
            ++row;
        auto offset = bigEndian(chunks, 8 + 4 * chunk, 4);
        for (auto count = bigEndian(rows, 12 + 12 * row, 4); count > 0 && packet < packetCount;
             --count, ++packet) {
            // A size table that is cut short ends the search, and the packets found so far stay.
            if (12 + 4 * packet >= sizes.size())
                return;
            const auto size = bigEndian(sizes, 12 + 4 * packet, 4);
            packets.push_back(part(file, offset, size));
            offset += size;
        }
    }
}
