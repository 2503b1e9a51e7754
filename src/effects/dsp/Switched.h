#pragma once

#include "effects/dsp/Frame.h"
#include "effects/dsp/Glide.h"

#include <algorithm>

namespace effects {

// A stage that is blended into the sound and out of it again, so that switching it makes no click.
template <typename Stage>
class Switched {
public:
    explicit Switched(Stage initial = {}) : stage(std::move(initial)) {}

    Stage stage;

    bool idle() const { return !m_on && !m_share.moving(); }

    void switchTo(bool on, int fadeFrames) {
        if (on == m_on)
            return;
        if (on && idle()) {
            stage.Reset();
            m_warmUp = blockFrames;
        }
        m_on = on;
        m_share.moveTo(on ? 1 : 0, fadeFrames);
    }

    // At most blockFrames at a time.
    void Process(std::span<Frame> frames) {
        if (idle())
            return;
        if (!m_share.moving()) {
            stage.Process(frames);
            return;
        }
        Block dry;
        std::ranges::copy(frames, dry.begin());
        stage.Process(frames);
        for (std::size_t i = 0; i < frames.size(); ++i) {
            const double way = m_warmUp > 0 ? (--m_warmUp, m_share.value()) : m_share.next();
            const double share = way * way * (3 - 2 * way); // starts and ends without a bend
            frames[i] = dry[i] + (frames[i] - dry[i]) * share;
        }
    }

private:
    bool m_on = false;
    std::size_t m_warmUp = 0; // frames for which the stage runs unheard, until its look-ahead is filled
    Glide<double> m_share;
};

} // namespace effects
