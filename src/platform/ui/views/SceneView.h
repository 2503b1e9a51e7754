#pragma once

#include "platform/ui/drawing/SceneCanvas.h"
#include "platform/ui/views/UIView.h"

// Something that moves in every frame, drawn as light on black. Its origin is at the bottom left.
class Scene {
public:
    virtual ~Scene() = default;
    virtual void updateViewSize(QSizeF size) = 0;
    virtual void update(double seconds) = 0; // since the last frame
    virtual void draw(SceneCanvas &canvas) const = 0;
    virtual bool isSoft() const { return false; } // it has no sharp edges, so fewer pixels will do
};

// Shows a scene, and while it is resumed and can be seen, moves it 60 times a second. It starts paused.
class SceneView : public UIView {
public:
    void init() override;

    Scene *scene() const { return scene_.get(); }
    void setScene(std::unique_ptr<Scene> scene); // null: black
    void pause() { frames_.cancel(); }
    void resume();
    bool isPaused() const { return !frames_.isActive(); }

    void setFrame(const QRectF &frame) override;

protected:
    void paintContent(QPainter &painter) override;

private:
    void onFrame();
    void sceneChanged();
    bool canBeSeen() const;

    std::unique_ptr<Scene> scene_;
    SceneCanvas canvas_;
    bool isDrawn_ = false; // the canvas shows the scene as it is now
    Timer frames_;
    Milliseconds lastFrame_{};
};
