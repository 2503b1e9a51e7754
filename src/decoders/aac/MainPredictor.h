#pragma once

#include "decoders/aac/FilterBank.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

// The Main profile's prediction of each spectral line from the two frames before, by an adaptive lattice
// filter. It has to follow every frame, also those that make no use of it.
class MainPredictor {
public:
    MainPredictor() noexcept;
    void process(const ChannelStream &channel, const RateTables &rate, Samples &spectrum) noexcept;

private:
    struct Stage {
        float value = 0;       // of the frame before
        float correlation = 0; // between that and what followed
        float energy = 1;
        void follow(float input, float next) noexcept;
    };
    struct Line {
        Stage first, second; // the second predicts what the first leaves
        void process(float &value, bool isUsed) noexcept;
    };
    void reset(int first, int end, int step = 1) noexcept;

    std::array<Line, FrameLength> lines_;
};

} // namespace decoders::aac
