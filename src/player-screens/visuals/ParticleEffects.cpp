/*
 * Lets the sound steer particle emitters. follow() calls steer() before the update, so particles
 * born in this frame already get the new speed and size. draw() scales the emitter's lengths by
 * zoom().
 */
#include "player-screens/visuals/ParticleEffects.h"

#include "player-screens/visuals/SpectrumLevels.h"

void ParticleEffect::follow(const HeardSound &sound, double seconds) {
    steer(emitter_, sound);
    emitter_.update(seconds);
}

void ParticleEffect::draw(SceneCanvas &canvas) const {
    emitter_.draw(canvas, {place_.x() * size().width(), place_.y() * size().height()}, zoom());
}

double ParticleEffect::zoom() const {
    return std::max(1.0, size().height()) / 768;
}

// levels_ keeps the last frame's levels, from which the new ones fall, so a second call in a frame
// would make them sink too fast.
double ParticleEffect::energyOf(const HeardSound &sound) {
    computeSpectrumLevels(levels_, sound.spectrum);
    return energyOfLevels(levels_);
}

void VisualEffectFountain::steer(ParticleSystem &emitter, const HeardSound &sound) {
    emitter.speed = 5 * energyOf(sound);
    // Gravity grows with speed, so a straight jet rises by speed / 2.13 and takes the same time at
    // any loudness: an energy of 100 gives speed 500 and a rise of about 235.
    emitter.gravity.setY(-1.065 * emitter.speed);
}

void VisualEffectEyeCandy::steer(ParticleSystem &emitter, const HeardSound &sound) {
    emitter.speed = 2 * energyOf(sound) + 85;
    emitter.startSize = 20 * beatsOf(sound).loudest() + 10;
}

void VisualEffectComet::steer(ParticleSystem &emitter, const HeardSound &sound) {
    emitter.startSize = 20 * beatsOf(sound).loudest() + 40;
}

void VisualEffectAirLove::steer(ParticleSystem &emitter, const HeardSound &sound) {
    emitter.startSize = 80 * beatsOf(sound).loudest() + 60;
    // Dividing by zoom() cancels the factor that draw() applies, so the spread follows the view's
    // width and not its height.
    emitter.positionVariance = {size().width() / 2 / zoom(), 0};
}
