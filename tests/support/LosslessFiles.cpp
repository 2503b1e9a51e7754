#include "LosslessFiles.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <utility>

namespace {

using Bytes = std::span<const std::uint8_t>;

// What lies outside is left out.
Bytes part(Bytes bytes, std::uint64_t offset, std::uint64_t size = -1) {
    const auto rest = bytes.subspan(std::min<std::uint64_t>(offset, bytes.size()));
    return rest.first(std::min<std::uint64_t>(size, rest.size()));
}

std::uint64_t bigEndian(Bytes bytes, std::uint64_t offset, std::uint64_t size) {
    std::uint64_t value = 0;
    for (const auto byte : part(bytes, offset, size))
        value = value << 8 | byte;
    return value;
}

std::uint32_t littleEndian(Bytes bytes, std::uint64_t offset, std::uint64_t size) {
    std::uint32_t value = 0;
    const auto field = part(bytes, offset, size);
    for (auto i = field.size(); i-- > 0;)
        value = value << 8 | field[i];
    return value;
}

bool begins(Bytes bytes, std::string_view text) {
    return bytes.size() >= text.size() && std::memcmp(bytes.data(), text.data(), text.size()) == 0;
}

// The content of the box with the name "moov/trak/...".
Bytes findBox(Bytes boxes, std::string_view path) {
    for (std::uint64_t at = 0; at + 8 <= boxes.size();) {
        const auto size = std::max<std::uint64_t>(bigEndian(boxes, at, 4), 8);
        const auto content = part(part(boxes, at, size), 8);
        if (begins(part(boxes, at + 4), path.substr(0, 4)))
            return path.size() == 4 ? content : findBox(content, path.substr(5));
        at += size;
    }
    return {};
}

void openM4a(AlacFile &result, Bytes file) {
    const auto table = findBox(file, "moov/trak/mdia/minf/stbl");
    result.cookie = part(findBox(part(findBox(table, "stsd"), 8 + 8 + 28), "alac"), 4);

    // Packets stand one after another in chunks; the "stsc" rows say from which chunk on how many.
    const auto sizes = findBox(table, "stsz"), chunks = findBox(table, "stco"), rows = findBox(table, "stsc");
    const auto packets = bigEndian(sizes, 8, 4), rowCount = bigEndian(rows, 4, 4);
    std::uint64_t packet = 0, row = 0;
    for (std::uint64_t chunk = 0; packet < packets && 8 + 4 * chunk < chunks.size(); ++chunk) {
        while (row + 1 < rowCount && bigEndian(rows, 8 + 12 * (row + 1), 4) <= chunk + 1)
            ++row;
        auto offset = bigEndian(chunks, 8 + 4 * chunk, 4);
        for (auto count = bigEndian(rows, 12 + 12 * row, 4); count > 0 && packet < packets;
             --count, ++packet) {
            if (12 + 4 * packet >= sizes.size())
                return;
            const auto size = bigEndian(sizes, 12 + 4 * packet, 4);
            result.packets.push_back(part(file, offset, size));
            offset += size;
        }
    }
}

void openCaf(AlacFile &result, Bytes file) {
    Bytes sound, sizes;
    for (std::uint64_t at = 8; at + 12 <= file.size();) {
        const auto size = bigEndian(file, at + 8, 4);
        const auto chunk = part(file, at), content = part(file, at + 12, size);
        if (begins(chunk, "kuki"))
            result.cookie = content;
        else if (begins(chunk, "data"))
            sound = part(content, 4);
        else if (begins(chunk, "pakt"))
            sizes = part(content, 24);
        at += 12 + size;
    }
    std::uint64_t offset = 0, size = 0;
    for (const auto byte : sizes) {
        size = size << 7 | (byte & 0x7f);
        if (byte & 0x80)
            continue;
        result.packets.push_back(part(sound, offset, size));
        offset += std::exchange(size, 0);
    }
}

} // namespace

FlacFile::FlacFile(Bytes file) {
    for (std::uint64_t at = 4; at + 4 <= file.size();) {
        const auto content = at + 4, size = bigEndian(file, at + 1, 3);
        const bool last = (file[at] & 0x80) != 0;
        if ((file[at] & 0x7f) == 0) {
            const auto packed = bigEndian(file, content + 10, 8);
            stream = {static_cast<int>(bigEndian(file, content, 2)),
                      static_cast<int>(bigEndian(file, content + 2, 2)),
                      static_cast<int>(bigEndian(file, content + 4, 3)),
                      static_cast<int>(bigEndian(file, content + 7, 3)),
                      static_cast<int>(packed >> 44),
                      static_cast<int>(packed >> 41 & 7) + 1,
                      static_cast<int>(packed >> 36 & 31) + 1};
            totalSamples = packed & 0xfffffffff;
        }
        at = content + size;
        frames = part(file, at);
        if (last)
            break;
    }
}

ApeFile::ApeFile(Bytes file) {
    const auto descriptor = littleEndian(file, 8, 4);
    const auto header = part(file, descriptor);
    const auto seekTable = part(header, littleEndian(file, 12, 4));
    stream = {static_cast<int>(littleEndian(file, 4, 2)),
              static_cast<int>(littleEndian(header, 0, 2)),
              littleEndian(header, 4, 4),
              littleEndian(header, 8, 4),
              littleEndian(header, 12, 4),
              static_cast<int>(littleEndian(header, 16, 2)),
              static_cast<int>(littleEndian(header, 18, 2)),
              littleEndian(header, 20, 4)};
    const auto first = littleEndian(seekTable, 0, 4);
    for (std::uint32_t i = 0; i < stream.totalFrames && 4 * i < seekTable.size(); ++i) {
        const auto start = littleEndian(seekTable, 4 * i, 4);
        const auto skip = (start - first) % 4;
        frames.push_back({part(file, start - skip), 3 - static_cast<int>(skip),
                          i + 1 == stream.totalFrames ? stream.finalFrameBlocks : stream.blocksPerFrame});
    }
}

AlacFile::AlacFile(Bytes file) {
    if (begins(file, "caff"))
        openCaf(*this, file);
    else
        openM4a(*this, file);
}
