#include "effects/bundle/BundleEffect.h"

#include "effects/dsp/SampleRate.h"

BundleEffect::BundleEffect(std::shared_ptr<BundleSession> session, BundleEffectType type)
    : m_session(std::move(session)), m_type(type) {}

BundleEffect::~BundleEffect() {
    state() = {};
    m_session->apply();
}

int BundleEffect::setSampleRate(int sampleRate) {
    if (!effects::sampleRateIndex(sampleRate))
        return effects::invalidArgument;
    m_session->sampleRate = sampleRate;
    m_session->apply();
    return effects::ok;
}

int BundleEffect::setEnabled(bool enabled) {
    if (state().enabled == enabled)
        return effects::invalidArgument;
    state().enabled = enabled;
    m_session->apply();
    return effects::ok;
}

void BundleEffect::render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    m_session->core.Process(input, output, frames);
}
