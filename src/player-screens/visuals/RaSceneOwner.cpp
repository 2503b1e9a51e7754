/*
 * Decides whether the scene of the current view runs. Pausing and the background are kept as two
 * separate flags, and apply() lets the view run only when both are off. The view is held weakly,
 * so once it is gone these calls reach no scene.
 */
#include "player-screens/visuals/RaSceneOwner.h"

#include "platform/ui/views/SceneView.h"

void RaSceneOwner::setCurrentDisplayView(const std::shared_ptr<SceneView> &view) {
    if (view == view_.lock())
        return;
    // Must come before view_ changes, since endScene() works on the view that is stored.
    endScene();
    view_ = view;
}

Scene *RaSceneOwner::currentRunningScene() const {
    const auto view = view_.lock();
    return view ? view->scene() : nullptr;
}

void RaSceneOwner::setCurrentRunningScene(std::unique_ptr<Scene> scene) {
    // Only a first scene resets the flag; one that replaces another goes on running or paused as
    // before. Without a view the scene is destroyed on return.
    if (!hasScene())
        pauseScene();
    if (const auto view = view_.lock())
        view->setScene(std::move(scene));
}

bool RaSceneOwner::animating() const {
    const auto view = view_.lock();
    return view && !view->isPaused();
}

void RaSceneOwner::pauseScene() {
    isPaused_ = true;
    apply();
}

void RaSceneOwner::resumeScene() {
    // Without a scene there is nothing to run, so the flag stays set and a later first scene
    // doesn't start by itself.
    isPaused_ = !hasScene();
    apply();
}

void RaSceneOwner::endScene() {
    pauseScene();
    if (const auto view = view_.lock())
        view->setScene(nullptr);
}

void RaSceneOwner::onEnterBackground() {
    isInBackground_ = true;
    apply();
}

void RaSceneOwner::onEnterForground() {
    isInBackground_ = false;
    apply();
}

void RaSceneOwner::apply() {
    const auto view = view_.lock();
    if (!view)
        return;
    if (isPaused_ || isInBackground_)
        view->pause();
    else
        view->resume();
}
