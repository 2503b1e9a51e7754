#pragma once

#include "decoders/mpeg/Layer3Spectrum.h"
#include "decoders/mpeg/Subbands.h"

// Brings a granule with short blocks from the order in which it is sent into that of frequency. Returns how
// many of its lines may differ from 0, given how many do so before.
int reorderLayer3Spectrum(Layer3Spectrum &spectrum, const Layer3Bands &bands, int lines) noexcept;

// Alias reduction: the butterflies between neighbouring subbands
// at the first `boundaries` of their 31 borders.
void mp3AliasReduce(Layer3Spectrum &spectrum, int boundaries) noexcept;

// IMDCT and overlap-add: turns the spectra of one channel into subband samples, 18 time slots a granule. A
// granule overlaps with the one before.
class Layer3Hybrid {
public:
    static constexpr int Slots = 18;

    void run(Layer3Spectrum &spectrum, int lines, const Mp3GranuleInfo &info, const Layer3Bands &bands,
             SubbandSlot *slots) noexcept;

private:
    // As the slots, with the signs that those of the next granule need.
    std::array<SubbandSlot, Slots> overlap_{};
    int overlapSubbands_ = 0; // from here on it is 0
};
