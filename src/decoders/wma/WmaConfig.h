#pragma once

#include "decoders/wma/AsfAudioStreamRecord.h"

#include <optional>

// All that follows from the header of a stream of version 1 or 2.
struct WmaConfig {
    // None for another format, or for figures that no such stream has.
    [[nodiscard]] static std::optional<WmaConfig> of(const AsfAudioStreamRecord &stream);

    struct Band {
        int begin, end; // lines
        bool operator==(const Band &) const = default;
    };
    struct BlockSize {
        int length;
        std::vector<Band> envelopeBands; // cover all lines; in version 1 some may be empty
        int noiseStart;
        int codedEnd;
        std::vector<Band> noiseBands; // the envelope's, as far as they lie between these two
    };

    int version = 0;
    int channels = 0;
    int frameSamples = 0;         // of each channel
    bool huffmanEnvelope = false; // else line spectral pairs
    bool reservoirMode = false;   // frames run on from one payload into the next
    bool variableBlocks = false;
    bool noiseFill = false;
    int offsetFieldBits = 0; // 3 fewer than a payload has to tell where its first own frame begins
    int coefficientPair = 0; // which of the three
    int codedStart = 0;
    std::vector<BlockSize> blockSizes; // the whole frame, its half, and so on
};
