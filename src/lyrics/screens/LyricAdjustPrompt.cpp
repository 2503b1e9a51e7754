/*
 * Plays a short animation by steps of a timer, each of which sets size and opacity from step_.
 */
#include "lyrics/screens/LyricAdjustPrompt.h"

#include "platform/core/RunLoop.h"

namespace {

constexpr int Steps = 11;
constexpr Milliseconds StepTime{50};

} // namespace

void LyricAdjustPrompt::setPrompt(const QString &text) {
    setText(text);
    setTextColor(Qt::white);
    setAlignment(Alignment::Center);
    step_ = 0;
    showNextStep();
    timer_ = RunLoop::every(StepTime, [this] { showNextStep(); });
}

void LyricAdjustPrompt::showNextStep() {
    // Steps 0 to 11 take the font from 12 to 100 and the opacity from 1 to 0; the twelfth tick, at
    // 600 milliseconds, ends it.
    if (step_ > Steps) {
        timer_.cancel();
        return removeFromSuperview();
    }
    setFont(systemFont(12 + 8 * step_));
    setAlpha(1 - static_cast<double>(step_) / Steps);
    ++step_;
}
