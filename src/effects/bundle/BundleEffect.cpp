/*
 * Turns calls on one effect into changes of the shared session, then has the session send its
 * settings to the sound.
 */
#include "effects/bundle/BundleEffect.h"

#include "effects/dsp/SampleRate.h"

BundleEffect::BundleEffect(std::shared_ptr<BundleSession> session, BundleEffectType type)
    : session_(std::move(session)), type_(type) {}

BundleEffect::~BundleEffect() {
    // The session may live on through other effects, so this one's entry must go back to disabled
    // first.
    state() = {};
    session_->apply();
}

int BundleEffect::setSampleRate(int sampleRate) {
    if (!effects::sampleRateIndex(sampleRate))
        return effects::InvalidArgument;
    session_->sampleRate = sampleRate;
    session_->apply();
    return effects::Ok;
}

int BundleEffect::setEnabled(bool enabled) {
    // Asking for the state already in force is an error here.
    if (state().enabled == enabled)
        return effects::InvalidArgument;
    state().enabled = enabled;
    session_->apply();
    return effects::Ok;
}

void BundleEffect::render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    session_->core.Process(input, output, frames);
}
