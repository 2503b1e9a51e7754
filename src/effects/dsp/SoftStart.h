#pragma once

#include "effects/dsp/Frame.h"

#include <algorithm>

namespace effects {

// Smoothstep: from 0 to 1, flat at both ends.
constexpr double eased(double way) {
    return way * way * (3 - 2 * way);
}

// Lets new sound in softly, over one block: a sudden start would ring in filters and rooms.
class SoftStart {
public:
    void begin() { left_ = BlockFrames; }

    // Answers how many of the frames belong to the start.
    std::size_t Process(std::span<Frame> frames) {
        const std::size_t count = std::min(left_, frames.size());
        for (std::size_t i = 0; i < count; ++i)
            frames[i] *= eased(1 - static_cast<double>(left_ - i) / BlockFrames);
        left_ -= count;
        return count;
    }

private:
    std::size_t left_ = 0;
};

} // namespace effects
