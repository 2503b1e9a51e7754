#pragma once

#include "decoders/aac/sbr/FrequencyBands.h"

#include <cstdint>
#include <optional>
#include <vector>

// A frame's data for spectral band replication: a header, and one envelope that all bands have in common.
struct SbrPayload {
    struct Code {
        std::uint32_t bits;
        int length;
    };
    struct StereoImage {
        std::uint32_t levelMode, coherenceMode;
        Code level, coherence; // of the first band; the others don't differ from it
    };

    std::uint32_t level = 0;                // in steps of 1.5 dB
    std::optional<std::uint32_t> balance{}; // makes it a coupled pair; 12 is the middle, 24 the left
    int tone = -1;                          // the band that has one
    std::uint32_t inverseFiltering = 0;     // from 0, none, to 3
    std::optional<StereoImage> stereo{};
    bool hasChecksum = false;

    static decoders::aac::FrequencyBands bands(int coreRate);
    [[nodiscard]] std::vector<std::uint8_t> write(int coreRate) const;
};
