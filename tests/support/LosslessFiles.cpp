/*
 * Takes FLAC, APE and ALAC files apart into the parameters of the stream and its still encoded
 * frames or packets; nothing is decoded. Each constructor walks the headers of its format by the
 * sizes they state. ALAC comes in two containers, so its constructor looks at the first bytes and
 * either walks the CAF chunks here or takes the result of M4aFile.
 */
#include "LosslessFiles.h"

#include "M4aFile.h"

#include <utility>

namespace {

std::uint32_t littleEndian(Bytes bytes, std::uint64_t offset, std::uint64_t size) {
    std::uint32_t value = 0;
    const auto field = part(bytes, offset, size);
    // Goes from the last byte to the first, so 0x34 0x12 gives 0x1234.
    for (auto i = field.size(); i-- > 0;)
        value = value << 8 | field[i];
    return value;
}

void openCaf(AlacFile &result, Bytes file) {
    // Both are only noted during the walk and combined after it, so the chunks may come in either
    // order.
    Bytes sound, sizes;
    for (std::uint64_t at = 8; at + 12 <= file.size();) {
        // A chunk has a type of 4 bytes and a size of 8, of which the lower half is read.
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
        // Seven bits a byte, highest first; a set top bit says that more follow. 0x81 0x00 is a
        // packet of 128 bytes.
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
            // From the top: 20 bits of sample rate, 3 of channels less one, 5 of bits per sample
            // less one, and 36 of total samples. Stored 1 and 15 mean stereo at 16 bits.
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
        // Set anew after each block, so it ends up behind the last one.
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
        // Data is handed over from a multiple of four bytes after the first frame. With the first
        // at 100, a frame at 206 has skip 2, so its data begins at 204 and the number beside it is
        // 1.
        const auto skip = (start - first) % 4;
        frames.push_back({part(file, start - skip), 3 - static_cast<int>(skip),
                          i + 1 == stream.totalFrames ? stream.finalFrameBlocks : stream.blocksPerFrame});
    }
}

AlacFile::AlacFile(Bytes file) {
    if (begins(file, "caff")) {
        openCaf(*this, file);
    } else {
        M4aFile m4a(file);
        cookie = m4a.config;
        packets = std::move(m4a.packets);
    }
}
