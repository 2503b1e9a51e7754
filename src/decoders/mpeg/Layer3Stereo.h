#pragma once

#include "decoders/mpeg/Layer3Spectrum.h"

// One granule of a joint-stereo frame: what both channels have in common.
struct Layer3StereoGranule {
    const MpegFrameHeader &header;
    const Layer3Bands &bands;
    const Layer3ScaleFactors &positions; // the right channel's scale factors
    bool coarsePositions;                // the wider steps of MPEG-2
    int rightLines;                      // how many of its lines may differ from 0
};

// Turns the channels as they are sent into left and right.
void layer3Stereo(const Layer3StereoGranule &granule, Layer3Spectrum &left, Layer3Spectrum &right) noexcept;
