#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"

#include <bit>

enum WmaProError : int { WmaProInvalid = -22, WmaProNotSupported = -95 };

// All that follows from the header of a WMA Pro stream.
struct WmaProConfig {
    static constexpr int MostChannels = 8;
    static constexpr int MostBands = 29;

    // Returns 0 or a WmaProError.
    [[nodiscard]] int read(const AsfAudioStreamRecord &stream);

    struct SubframeSize {
        int length;
        std::vector<int> bandOffsets; // from 0 to the length
        int lowFrequencyCutoff;       // the LFE channel has no lines from here on

        [[nodiscard]] int bandCount() const noexcept { return static_cast<int>(bandOffsets.size()) - 1; }
        // The band that holds the middle of another size's band.
        [[nodiscard]] int bandAt(const SubframeSize &other, int band) const noexcept;
    };
    [[nodiscard]] const SubframeSize &sizeOf(int length) const noexcept {
        return sizes[std::countr_zero(static_cast<unsigned>(frameLength / length))];
    }

    int channels = 0;
    int lowFrequencyChannel = -1;
    int bitsPerSample = 0;
    int blockAlign = 0;
    int frameLength = 0;    // samples of each channel
    int frameFieldBits = 0; // of the fields that count a frame's bits
    bool levelControl = false;
    std::vector<SubframeSize> sizes; // the whole frame, its half, and so on
};
