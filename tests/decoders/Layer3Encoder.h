#pragma once

#include <cstdint>
#include <vector>

// Writes Layer III streams that use just those parts of the format that a test asks for. Good enough for a
// few tones, which come back with little noise.
struct Layer3Recipe {
    struct Block {
        int type = 0; // 0 long, 1 start, 2 short, 3 stop
        bool mixed = false;
    };

    bool lowSampleRate = false;       // 22050 Hz, not 44100
    std::vector<Block> blocks = {{}}; // of the granules, over and over
    bool midSide = false;
    // Only the first channel's sound is sent, and each band of it with this position between left and right.
    bool intensity = false;
    int position = 0;
    bool coarsePositions = false;
};

std::vector<std::uint8_t> encodeLayer3(const std::vector<std::vector<double>> &channels,
                                       const Layer3Recipe &recipe);
