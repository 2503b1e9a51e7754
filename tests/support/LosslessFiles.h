#pragma once

#include "decoders/ape/ApeDecoder.h"
#include "decoders/flac/FlacFrameDecoder.h"

#include <cstdint>
#include <span>
#include <vector>

// Open just as much of a lossless file as its decoder must be fed with. They point into the given bytes and
// take damaged files too: what can't be found stays empty.

struct FlacFile {
    FlacStreamInfo stream;
    std::uint64_t totalSamples = 0;
    std::span<const std::uint8_t> frames;

    explicit FlacFile(std::span<const std::uint8_t> file);
};

struct ApeFile {
    struct Frame {
        std::span<const std::uint8_t> data; // begins at a word that holds the frame's first byte
        int byteIndex;                      // where in that word
        std::uint32_t blocks;
    };
    ApeStreamInfo stream;
    std::vector<Frame> frames;

    explicit ApeFile(std::span<const std::uint8_t> file);
};

// An .m4a or .caf file.
struct AlacFile {
    std::span<const std::uint8_t> cookie;
    std::vector<std::span<const std::uint8_t>> packets;

    explicit AlacFile(std::span<const std::uint8_t> file);
};
