#pragma once

#include "effects/dsp/Glide.h"
#include "effects/dsp/SoftStart.h"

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
            warmUp_.begin();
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
        const std::size_t unheard = warmUp_.Process(frames);
        stage.Process(frames);
        std::copy_n(dry.begin(), unheard, frames.begin());
        for (std::size_t i = unheard; i < frames.size(); ++i)
            frames[i] = dry[i] + (frames[i] - dry[i]) * eased(share_.next());
    }

private:
    bool on_ = false;
    SoftStart warmUp_; // the stage still runs unheard
    Glide<double> share_;
};

} // namespace effects
