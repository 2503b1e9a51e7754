/*
 * Remembers the latest samples in a ring, so that takeBack() can step back and the next add()
 * blends over the old ones. keep() must first give the ring a size above 0, since takeBack()
 * divides by it.
 */
#include "platform/audio/SoundAhead.h"

#include <algorithm>

namespace {
constexpr std::size_t Channels = 2;
constexpr int LongestFade = 512 * Channels;
} // namespace

void SoundAhead::keep(std::size_t frames) {
    samples_.assign(Channels * frames, 0);
    next_ = 0;
    fading_ = 0;
}

void SoundAhead::takeBack(std::size_t frames) {
    const std::size_t count = std::min(Channels * frames, samples_.size());
    next_ = (next_ + samples_.size() - count) % samples_.size();
    fade_ = fading_ = static_cast<int>(std::min<std::size_t>(LongestFade, count));
}

void SoundAhead::add(std::span<std::int16_t> stereo) {
    for (std::int16_t &sample : stereo) {
        std::int16_t &kept = samples_[next_];
        if (fading_ > 0) {
            // With fade_ at 4, the old sound's share falls from 4/4 over 3/4 and 2/4 to 1/4.
            sample = static_cast<std::int16_t>((kept * fading_ + sample * (fade_ - fading_)) / fade_);
            --fading_;
        }
        kept = sample;
        next_ = next_ + 1 == samples_.size() ? 0 : next_ + 1;
    }
}
