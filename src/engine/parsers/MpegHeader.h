#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace engine {

// The four bytes that begin each frame of MPEG-1, MPEG-2 and MPEG-2.5 audio, Layers II and III.
struct MpegHeader {
    static constexpr std::size_t Bytes = 4;

    bool mpeg1 = true;
    int layer = 3;
    int channels = 2;
    int bitRate = 0; // bit/s
    int sampleRate = 0;
    int samplesPerFrame = 0;
    int frameLength = 0; // bytes, this header included

    // Nothing for other bytes, for Layer I and for free format.
    static std::optional<MpegHeader> decode(std::span<const std::uint8_t> bytes) noexcept;

    // Frames of one stream share what doesn't change from frame to frame.
    [[nodiscard]] bool belongsWith(const MpegHeader &other) const noexcept {
        return mpeg1 == other.mpeg1 && layer == other.layer && sampleRate == other.sampleRate;
    }
    // Bytes between the header and the sound of a Layer III frame: there encoders leave notes in an otherwise
    // silent first frame.
    [[nodiscard]] int sideInformationBytes() const noexcept {
        return mpeg1 ? (channels == 1 ? 17 : 32) : (channels == 1 ? 9 : 17);
    }
};

} // namespace engine
