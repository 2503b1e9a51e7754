#pragma once

#include "platform/ui/views/SceneView.h"

class BeatDetector;

// The view of the seven visual effects, which follow the playing sound. It opens on the one chosen last,
// paused; an effect fills whatever frame the view is given, and ends with the view. It takes no touches.
class VisualEffectHost : public SceneView {
public:
    VisualEffectHost();
    ~VisualEffectHost() override;
    void init() override;

    unsigned visualEffectIndex() const { return visualEffectIndex_; }
    void setVisualEffect(unsigned index); // modulo their number
    void switchNextVisual();              // and remembers it

    // Whether the user wants the effect rather than the song's picture; kept in the settings. Changing it
    // resumes or pauses the effect. Fading the two is left to whoever shows them.
    bool visualShowing() const { return visualShowing_; }
    void setVisualShowing(bool showing);
    void startVisualEffect(); // resumes it, if it is wanted

    void resumeScene();
    void pauseScene();

private:
    void initVisualEffect();

    std::shared_ptr<BeatDetector> beatDetect_;
    unsigned visualEffectIndex_ = 0;
    bool visualShowing_ = false;
};
