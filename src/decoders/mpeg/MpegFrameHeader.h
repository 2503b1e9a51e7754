#pragma once

#include <cstdint>
#include <span>

enum class MpegVersion { Mpeg1, Mpeg2, Mpeg25 };
enum class MpegChannelMode { Single, Dual, JointStereo, Stereo };

// What the four bytes at the start of an MPEG audio frame say, and the CRC that may follow them.
struct MpegFrameHeader {
    MpegVersion version = MpegVersion::Mpeg1;
    int layer = 0;
    bool crcPresent = false;
    // Bits a second. A free-format header doesn't tell it: it is 0 until the distance of two frames does.
    bool freeFormat = false;
    int bitRate = 0;
    int sampleRate = 0;
    MpegChannelMode mode = MpegChannelMode::Stereo;
    int modeExtension = 0;
    int padding = 0;
    int channels = 0;
    int sampleRateIndex = 0;       // 0 to 8, three a version
    std::uint16_t crcComputed = 0; // over the header's own part
    std::uint16_t crcStored = 0;
    int headerLength = 0;
    int frameLength = 0; // in bytes, header and padding included

    [[nodiscard]] constexpr bool lowSampleRate() const noexcept { return version != MpegVersion::Mpeg1; }
    [[nodiscard]] bool jointStereo() const noexcept { return mode == MpegChannelMode::JointStereo; }
    // Frames that belong to one stream never differ in these.
    [[nodiscard]] bool sameStream(const MpegFrameHeader &other) const noexcept {
        return layer == other.layer && sampleRate == other.sampleRate && channels == other.channels;
    }
    [[nodiscard]] int paddingBytes() const noexcept { return layer == 1 ? 4 * padding : padding; }
    // The bit rate at which a frame is as long.
    [[nodiscard]] int bitRateOf(int length) const noexcept;
};

// How many bytes mp3ParseHeader looks at.
constexpr std::size_t MpegHeaderReach = 6;

// The length of the header with its CRC, or -1 when the bytes are no header.
int mp3ParseHeader(std::span<const std::uint8_t> bytes, MpegFrameHeader &header) noexcept;

// The CRC-16 of ISO/IEC 11172-3, continued from `crc` over the first `bits` of the bytes.
std::uint16_t mpegCrc16(std::uint16_t crc, std::span<const std::uint8_t> bytes, std::size_t bits) noexcept;
