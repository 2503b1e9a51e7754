/*
 * Scales a block into stereo, each side gliding from the volume that the last block reached; a
 * mono block is read once for either side.
 */
#include "platform/audio/GlidingVolume.h"

#include <algorithm>
#include <cmath>
#include <utility>

void GlidingVolume::apply(std::span<const std::int16_t> block, int channels, std::int16_t *stereo) {
    const auto step = static_cast<std::size_t>(channels);
    const std::size_t frames = block.size() / step;
    const float pan = pan_;
    // The balance only lowers one side: volume 0.8 and pan 0.5 give 0.4 left and 0.8 right.
    const std::array<float, 2> wanted{volume_ * std::min(1.0F, 1 - pan), volume_ * std::min(1.0F, 1 + pan)};
    if (std::exchange(jumps_, false))
        reached_ = wanted;
    for (std::size_t side = 0; side < 2; ++side) {
        const float from = reached_[side];
        const float change = (wanted[side] - from) / static_cast<float>(std::max<std::size_t>(frames, 1));
        const std::int16_t *in = block.data() + (channels == 2 ? side : 0);
        std::int16_t *out = stereo + side;
        for (std::size_t i = 0; i < frames; ++i, in += step, out += 2) {
            // Counted from 1, so that the last frame arrives at the wanted volume.
            const float volume = change == 0 ? from : from + change * static_cast<float>(i + 1);
            *out = static_cast<std::int16_t>(std::lrint(static_cast<float>(*in) * volume));
        }
        reached_[side] = wanted[side];
    }
}
