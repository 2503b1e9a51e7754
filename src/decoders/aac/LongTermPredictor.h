#pragma once

#include "decoders/aac/FilterBank.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

// Long-term prediction (LTP): predicts a frame's spectrum from the output of up to a frame and a half before.
class LongTermPredictor {
public:
    void process(const ChannelStream &channel, WindowShape previousShape, int objectType,
                 FilterBank &filterBank, Samples &spectrum) noexcept;
    // Takes in the frame that was just made.
    void update(const Samples &output, const Samples &overlap) noexcept;

private:
    // The last two frames, and the overlap that the next one begins with.
    std::array<float, 3 * FrameLength> history_{};
};

} // namespace decoders::aac
