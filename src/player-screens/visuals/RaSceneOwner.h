#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <memory>

class Scene;
class SceneView;

// Runs the one scene that the application shows at a time, and holds it still while the window is away.
class RaSceneOwner : public RaBaseSingleton<RaSceneOwner> {
public:
    std::shared_ptr<SceneView> currentDisplayView() const { return view_.lock(); }
    void setCurrentDisplayView(const std::shared_ptr<SceneView> &view); // ends the scene of the last one
    Scene *currentRunningScene() const;
    void setCurrentRunningScene(std::unique_ptr<Scene> scene); // a first one starts paused
    bool hasScene() const { return currentRunningScene() != nullptr; }
    bool animating() const;

    void pauseScene();
    void resumeScene();
    void endScene();

    // A scene that was paused stays so when the window comes back.
    void onEnterBackground();
    void onEnterForground();

private:
    friend RaBaseSingleton;
    RaSceneOwner() = default;
    void apply();

    std::weak_ptr<SceneView> view_;
    bool isPaused_ = true;
    bool isInBackground_ = false;
};
