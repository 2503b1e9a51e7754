#include "ui-kit/controls/TVJellyButton.h"

// Only the picture changes its size: the button keeps its frame, and takes the next tap at once.

namespace {
const QString JellyKey = QStringLiteral("jelly");
}

bool TVJellyButton::beginTracking(const UITouch &) {
    addAnimation(JellyKey, {.kind = LayerAnimation::Scale,
                            .values = {1, scale_},
                            .duration = pressSeconds_,
                            .curve = Curve::EaseInOut,
                            .holdEnd = true});
    return true;
}

void TVJellyButton::showUnhighlight() {
    addAnimation(JellyKey, {.kind = LayerAnimation::Scale,
                            .values = {scale_, 1.07, 0.97, 1},
                            .duration = releaseSeconds_,
                            .keyTimes = {0, 0.8, 0.93, 1}});
}
