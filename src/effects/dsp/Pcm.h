#pragma once

#include "effects/dsp/Frame.h"

#include <algorithm>
#include <cmath>

namespace effects {

// Runs `work` over interleaved 16-bit samples, a block at a time. Input and output may be the same.
template <typename Work>
void processPcm(const std::int16_t *input, std::int16_t *output, std::size_t frames, Work work) {
    Block block;
    while (frames > 0) {
        const std::span now(block.data(), std::min(frames, block.size()));
        for (auto &frame : now) {
            frame = Frame{static_cast<double>(input[0]), static_cast<double>(input[1])};
            input += 2;
        }
        work(now);
        for (const auto frame : now) {
            const Frame heard = clipped(frame);
            *output++ = static_cast<std::int16_t>(std::lrint(heard[0]));
            *output++ = static_cast<std::int16_t>(std::lrint(heard[1]));
        }
        frames -= now.size();
    }
}

inline void copyPcm(const std::int16_t *input, std::int16_t *output, std::size_t frames) {
    if (input != output)
        std::copy_n(input, 2 * frames, output);
}

} // namespace effects
