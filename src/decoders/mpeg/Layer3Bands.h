#pragma once

#include "decoders/mpeg/Layer3SideInfo.h"

#include <array>
#include <cstdint>

// The scale-factor bands of a granule in the order in which its lines are sent: first the long bands, then
// the short ones, each with its three windows one after the other.
struct Layer3Bands {
    static constexpr int Most = 39;

    int count = 0;
    int longCount = 0;
    std::array<std::uint16_t, Most> ends{}; // the line after the band's last one

    [[nodiscard]] constexpr int start(int band) const noexcept {
        return band == 0 ? 0 : ends[static_cast<std::size_t>(band - 1)];
    }
    [[nodiscard]] constexpr int end(int band) const noexcept { return ends[static_cast<std::size_t>(band)]; }
};

constexpr int Layer3Lines = 576;
constexpr int MixedLongLines = 36; // the long part of a mixed block: two subbands

const Layer3Bands &layer3Bands(int sampleRateIndex, const Mp3GranuleInfo &info) noexcept;

struct Layer3ScaleFactors {
    std::array<std::uint8_t, Layer3Bands::Most> values{};
    // The channel that carries intensity positions: the bands that have none.
    std::array<bool, Layer3Bands::Most> noPosition{};
};

// `earlier` has the factors of the frame's first granule when `selection`
// says that some are taken from there.
Layer3ScaleFactors readMpeg1ScaleFactors(decoders::BitReader &bits, const Mp3GranuleInfo &info,
                                         const std::array<bool, 4> *selection,
                                         const Layer3ScaleFactors &earlier) noexcept;
// Sets the granule's preflag too.
Layer3ScaleFactors readMpeg2ScaleFactors(decoders::BitReader &bits, Mp3GranuleInfo &info,
                                         bool intensityChannel) noexcept;

// The factor of each band's lines.
std::array<float, Layer3Bands::Most> layer3Gains(const Mp3GranuleInfo &info, const Layer3Bands &bands,
                                                 const Layer3ScaleFactors &factors) noexcept;
