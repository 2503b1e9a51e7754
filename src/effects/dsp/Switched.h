#pragma once

#include "effects/dsp/Frame.h"
#include "effects/dsp/Glide.h"

#include <algorithm>

namespace effects {

// A stage that is crossfaded in and out, so that switching it makes no click.
template <typename Stage>
class Switched {
public:
    explicit Switched(Stage initial = {}) : stage(std::move(initial)) {}

    Stage stage;

    bool idle() const { return !on_ && !share_.moving(); }

    void switchTo(bool on, int fadeFrames) {
        if (on == on_)
            return;
        if (on && idle()) {
            stage.Reset();
            warmUp_ = BlockFrames;
        }
        on_ = on;
        share_.moveTo(on ? 1 : 0, fadeFrames);
    }

    // At most BlockFrames at a time.
    void Process(std::span<Frame> frames) {
        if (idle())
            return;
        if (!share_.moving()) {
            stage.Process(frames);
            return;
        }
        Block dry;
        std::ranges::copy(frames, dry.begin());
        const std::size_t unheard = std::min(warmUp_, frames.size());
        for (std::size_t i = 0; i < unheard; ++i)
            frames[i] *= eased(1 - static_cast<double>(warmUp_ - i) / BlockFrames);
        warmUp_ -= unheard;

        stage.Process(frames);
        std::copy_n(dry.begin(), unheard, frames.begin());
        for (std::size_t i = unheard; i < frames.size(); ++i)
            frames[i] = dry[i] + (frames[i] - dry[i]) * eased(share_.next());
    }

private:
    // Smoothstep: from 0 to 1, flat at both ends.
    static double eased(double way) { return way * way * (3 - 2 * way); }

    bool on_ = false;
    // Frames for which the stage still runs unheard. Its sound begins softly there, for a sudden start would
    // ring in filters and rooms.
    std::size_t warmUp_ = 0;
    Glide<double> share_;
};

} // namespace effects
