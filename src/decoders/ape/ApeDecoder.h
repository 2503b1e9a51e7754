#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

// What an APE file's header says of its sound. A block is one sample of every channel.
struct ApeStreamInfo {
    int version = 0;          // 3990 for 3.99; 3970 is the oldest that can be decoded
    int compressionLevel = 0; // 1000, 2000, 3000, 4000 or 5000
    std::uint32_t blocksPerFrame = 0;
    std::uint32_t finalFrameBlocks = 0;
    std::uint32_t totalFrames = 0;
    int bitsPerSample = 0; // 8, 16 or 24
    int channels = 0;      // 1 or 2
    std::uint32_t sampleRate = 0;
};

// Frames are independent of each other. The caller sets frameBlocks after apeDecoderStartFrame, then decodes
// until it has them all.
struct ApeDecoder {
    ApeDecoder();
    explicit ApeDecoder(const ApeStreamInfo &info);
    ApeDecoder(ApeDecoder &&) noexcept;
    ApeDecoder &operator=(ApeDecoder &&) noexcept;
    ~ApeDecoder();

    ApeStreamInfo stream;

    std::uint32_t frameCrc = 0; // 31 bits, to be compared with what apeCrcFinish gives
    std::uint32_t frameFlags = 0;
    std::uint32_t frameBlocks = 0;
    std::uint32_t blocksDone = 0;

    struct Frame; // what decoding has learned from the frame so far
    std::unique_ptr<Frame> frame;
};

// The compressed bytes are read as 32-bit words, each from its last byte to its first. `data` begins at a
// word, `byteIndex` (3, 2, 1 or 0) is the byte of that word which comes next. Both operations report how many
// bytes of `data` are done with, always whole words, and the byte index to go on with there. More bytes
// consumed than `data` has means that it was too short: the sound is not to be trusted then. Both return 0,
// or -1 for data that can't be right.
int apeDecoderStartFrame(ApeDecoder &decoder, std::span<const std::uint8_t> data, int &byteIndex,
                         std::size_t &consumed);

// Decodes the next `count` blocks of the frame into samples of the stream's width;
// `right` is null for one channel.
int apeDecoderDecodeBlocks(ApeDecoder &decoder, std::span<const std::uint8_t> data, int &byteIndex,
                           std::size_t &consumed, std::int32_t *left, std::int32_t *right, int count);

// The CRC of a frame runs over its PCM bytes: 8-bit samples unsigned, wider ones little-endian.
[[nodiscard]] std::uint32_t apeCrcInit() noexcept;
[[nodiscard]] std::uint32_t apeCrcUpdate(const std::uint8_t *bytes, std::size_t length,
                                         std::uint32_t crc) noexcept;
[[nodiscard]] std::uint32_t apeCrcFinish(std::uint32_t crc) noexcept;
