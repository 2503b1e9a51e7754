/*
 * Moves a scene by a timer and paints it by way of a canvas. Each tick that can be seen advances
 * the scene, clears isDrawn_ and asks for a repaint; paintContent() draws the scene anew only then
 * or at another scale, and otherwise reuses the image.
 */
#include "platform/ui/views/SceneView.h"

#include "platform/ui/window/UIWindow.h"

#include <QPainter>

namespace {

constexpr Milliseconds SceneFrameTime{16};
constexpr Milliseconds LongestSceneStep{100}; // after a hold-up the scene goes on instead of leaping
constexpr double MostSoftPixels = 1.3e6;

} // namespace

void SceneView::init() {
    UIView::init();
    setBackground(Qt::black);
}

void SceneView::setScene(std::unique_ptr<Scene> scene) {
    scene_ = std::move(scene);
    sceneChanged();
}

void SceneView::setFrame(const QRectF &frame) {
    UIView::setFrame(frame);
    sceneChanged();
}

void SceneView::sceneChanged() {
    if (scene_)
        scene_->updateViewSize(bounds().size());
    isDrawn_ = false;
    contentChanged();
}

void SceneView::resume() {
    if (!isPaused())
        return;
    // Or the time spent paused would count as part of the first step.
    lastFrame_ = RunLoop::now();
    frames_ = RunLoop::every(SceneFrameTime, [this] { onFrame(); });
}

bool SceneView::canBeSeen() const {
    for (const UIView *view = this; view; view = view->superview())
        if (view->hidden() || view->alpha() == 0)
            return false;
    return window() != nullptr;
}

void SceneView::onFrame() {
    const auto now = RunLoop::now();
    // The clock moves on even while nothing can be seen, so a scene that reappears does not catch
    // up. A hold-up of 400 ms counts as 100.
    const auto step = std::min(now - std::exchange(lastFrame_, now), LongestSceneStep);
    if (!scene_ || !canBeSeen())
        return;
    scene_->update(std::chrono::duration<double>(step).count());
    isDrawn_ = false;
    contentChanged();
}

void SceneView::paintContent(QPainter &painter) {
    if (!scene_)
        return;
    const auto size = bounds().size();
    const double full = window() ? window()->scale() : 1;
    const double pixels = size.width() * size.height() * full * full;
    // A soft scene is drawn at a whole fraction of the full scale: 1024 x 768 at scale 2 has 3.1
    // million pixels, the root of 2.42 is rounded up to 2, and the scale becomes 1.
    const double scale =
        scene_->isSoft() ? full / std::max(1.0, std::ceil(std::sqrt(pixels / MostSoftPixels))) : full;
    if (!std::exchange(isDrawn_, true) || canvas_.scale() != scale) {
        canvas_.clear(size, scale);
        scene_->draw(canvas_);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(bounds(), canvas_.image(), QRectF({}, size * scale));
}
