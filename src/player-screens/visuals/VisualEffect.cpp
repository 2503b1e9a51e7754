/*
 * Makes one of the effects by number and then feeds it sound. On each update() the base class
 * fetches the newest spectrum and wave from the player's engine into its own buffers and passes
 * them to the subclass through follow(). The subclass can turn the same wave into beats with
 * beatsOf().
 */
#include "player-screens/visuals/VisualEffect.h"

#include "playback/player/AuMusicPlayer.h"
#include "player-screens/visuals/DrawnEffects.h"
#include "player-screens/visuals/ParticleEffects.h"

namespace {

template <class Effect>
std::unique_ptr<VisualEffect> newVisualEffect() {
    return std::make_unique<Effect>();
}

// The position in this table is the effect's number, which the host also saves in the settings.
// Reordering entries changes which effect a saved number opens.
constexpr std::array<std::unique_ptr<VisualEffect> (*)(), VisualEffect::Count> AvailableVisualEffects = {
    newVisualEffect<VisualEffectFountain>, newVisualEffect<VisualEffectWaveform>,
    newVisualEffect<VisualEffectEyeCandy>, newVisualEffect<VisualEffectCircle>,
    newVisualEffect<VisualEffectComet>,    newVisualEffect<VisualEffectSpectrum>,
    newVisualEffect<VisualEffectAirLove>,
};

} // namespace

std::unique_ptr<VisualEffect> VisualEffect::nodeWithBeatDetect(unsigned index,
                                                               std::shared_ptr<BeatDetector> beatDetect) {
    // at() throws for a number of Count or more, so the host takes it modulo Count first.
    auto effect = AvailableVisualEffects.at(index)();
    effect->beatDetect_ = std::move(beatDetect);
    return effect;
}

void VisualEffect::update(double seconds) {
    const auto &engine = AuMusicPlayer::sharedMusicPlayer().player();
    sound_.isPlaying =
        engine.getCurFreqAndWave(sound_.spectrum, sound_.wave, BeatDetector::Frames) == RaKErrNone;
    follow(sound_, seconds);
}

const BeatDetector &VisualEffect::beatsOf(const HeardSound &sound) {
    beatDetect_->detect(sound.wave);
    return *beatDetect_;
}
