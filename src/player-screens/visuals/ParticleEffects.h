#pragma once

#include "player-screens/visuals/ParticleSystem.h"
#include "player-screens/visuals/VisualEffect.h"

// An effect that is one emitter, which the sound steers.
class ParticleEffect : public VisualEffect {
public:
    void follow(const HeardSound &sound, double seconds) final;
    void draw(SceneCanvas &canvas) const final;
    bool isSoft() const final { return true; }

protected:
    // The place is in shares of the view's width and height.
    ParticleEffect(const QString &description, QPointF place) : emitter_(description), place_(place) {}
    virtual void steer(ParticleSystem &emitter, const HeardSound &sound) = 0;
    double energyOf(const HeardSound &sound); // once a frame
    double zoom() const;                      // the descriptions are for the height of a lying pad

private:
    ParticleSystem emitter_;
    QPointF place_;
    std::array<int, 32> levels_{};
};

// Rises as high as the music is loud.
class VisualEffectFountain : public ParticleEffect {
public:
    VisualEffectFountain() : ParticleEffect("VisualEffects/Fountain.plist", {0.5, 0.0625}) {}

protected:
    void steer(ParticleSystem &emitter, const HeardSound &sound) override;
};

// Coloured lights fall in from the top: faster when it is loud, larger on a beat.
class VisualEffectEyeCandy : public ParticleEffect {
public:
    VisualEffectEyeCandy() : ParticleEffect("VisualEffects/EyeCandy.plist", {0.833, 1.125}) {}

protected:
    void steer(ParticleSystem &emitter, const HeardSound &sound) override;
};

// Flares on each beat, which then travels down its tail.
class VisualEffectComet : public ParticleEffect {
public:
    VisualEffectComet() : ParticleEffect("VisualEffects/Comet.plist", {0.66667, 0.375}) {}

protected:
    void steer(ParticleSystem &emitter, const HeardSound &sound) override;
};

// Hearts rise from the foot of the view, large ones on a beat.
class VisualEffectAirLove : public ParticleEffect {
public:
    VisualEffectAirLove() : ParticleEffect("VisualEffects/AirLove.plist", {0.5, 0}) {}

protected:
    void steer(ParticleSystem &emitter, const HeardSound &sound) override;
};
