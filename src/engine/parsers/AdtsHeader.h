#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace engine {

// The seven bytes that begin each frame of a raw AAC stream.
struct AdtsHeader {
    static constexpr std::size_t Bytes = 7;

    int sampleRate = 0; // as heard: streams coded at 24 kHz and below carry spectral band replication
    int samplesPerFrame = 0;
    int frameLength = 0; // bytes, this header included

    static std::optional<AdtsHeader> decode(std::span<const std::uint8_t> bytes) noexcept;

    [[nodiscard]] bool belongsWith(const AdtsHeader &other) const noexcept {
        return sampleRate == other.sampleRate && samplesPerFrame == other.samplesPerFrame;
    }
};

} // namespace engine
