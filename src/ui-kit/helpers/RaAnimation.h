#pragma once

#include "platform/ui/views/UIView.h"

class UIImageView;

// Fading and scaling.
namespace RaAnimation {

// For use inside UIView::animate.
inline void fadeIn(UIView &view) {
    view.setAlpha(1);
}
inline void fadeOut(UIView &view) {
    view.setAlpha(0);
}
inline bool isMinValue(const UIView &view) {
    return view.alpha() == 0;
}
inline bool isMaxValue(const UIView &view) {
    return view.alpha() == 1;
}

// Of the picture alone: afterwards the view has its own size again.
void scaleView(UIView &view, double from, double to, double seconds, Deferred<bool> stopped = {});

} // namespace RaAnimation

namespace RaCustomAnimation {

// Rolls a view out or in from one height to the other and leaves it so, once it is added to it.
[[nodiscard]] LayerAnimation scrollingDisplay(double from, double to, double seconds);

} // namespace RaCustomAnimation

// The view grows by the factor while it vanishes.
void spreadFadeOut(UIView &view, double scale, double seconds, Deferred<bool> done = {});

// The old picture fades out, the new one in, filling the view. Nothing happens on a screen that is not shown.
void fadeInOneAndFadeOutAnother(UIImageView &view, const UIImage &image);

// One short bounce up and down.
void shakeAlongY(UIView &view);
