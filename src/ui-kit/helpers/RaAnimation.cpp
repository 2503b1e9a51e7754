/*
 * Sets up short view animations: some are layer animations handed to the view or the caller,
 * others change alpha and transform inside UIView::animate. The cross-fade of pictures runs in two
 * halves, with the waiting picture attached to the view between calls.
 */
#include "ui-kit/helpers/RaAnimation.h"

#include "pictures/ImageProcessing.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/helpers/ViewHelpers.h"

namespace {

constexpr double CrossFadeSeconds = 0.2;

// The picture that a view is fading to.
struct CrossFade {
    // Filled while the old picture fades out and emptied when that ends, so it also tells whether
    // a fade-out is running.
    std::optional<UIImage> next;
};

} // namespace

void RaAnimation::scaleView(UIView &view, double from, double to, double seconds, Deferred<bool> stopped) {
    view.addAnimation(QStringLiteral("scale"), {.kind = LayerAnimation::Scale,
                                                .values = {from, to},
                                                .duration = seconds,
                                                .stopped = std::move(stopped)});
}

LayerAnimation RaCustomAnimation::scrollingDisplay(double from, double to, double seconds) {
    return {.kind = LayerAnimation::Height,
            .values = {from, to},
            .duration = seconds,
            .curve = Curve::EaseInOut,
            .holdEnd = true};
}

void spreadFadeOut(UIView &view, double scale, double seconds, Deferred<bool> done) {
    const auto spread = [&] {
        // This replaces any transform the view had. Neither it nor the alpha is set back here, so
        // a view that is used again needs both restored.
        view.setTransform(QTransform::fromScale(scale, scale));
        RaAnimation::fadeOut(view);
    };
    UIView::animate(seconds, spread, std::move(done), Curve::EaseOut);
}

void fadeInOneAndFadeOutAnother(UIImageView &view, const UIImage &image) {
    auto &next = view.attached<CrossFade>().next;
    if (next) { // the fade that is under way ends on the newest picture
        next = image;
        return;
    }
    auto *screen = firstAvailableUIViewController(view);
    if (view.image() == image || !screen || !screen->isViewLoaded() || !screen->view()->window())
        return;
    next = image;
    const auto showNext = [&view, &next](bool) {
        // Emptying next before the fade-in lets a call that comes during it start a new
        // cross-fade.
        displayImageWithAspectFillMode(view, *std::exchange(next, std::nullopt));
        UIView::animate(
            CrossFadeSeconds, [&] { RaAnimation::fadeIn(view); });
    };
    UIView::animate(CrossFadeSeconds, [&] { RaAnimation::fadeOut(view); }, {weak(&view), showNext});
}

void shakeAlongY(UIView &view) {
    // The offsets start at -8, overshoot to 4.17 and end at 0, so the view comes to rest in its
    // own place.
    view.addAnimation(QStringLiteral("TextFieldShake"),
                      {.kind = LayerAnimation::MoveY,
                       .values = {-8, -6.45, -3.85, -0.93, 1.66, 3.43, 4.17, 3.92, 2.91, 1.48, 0},
                       .duration = 0.2});
}
