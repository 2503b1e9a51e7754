#pragma once

#include "effects/BuiltInEffect.h"
#include "effects/bundle/BundleSession.h"

#include <memory>

// One of the bundle's effects. They all work on their session's settings, and any of them renders the sound
// of all.
class BundleEffect : public BuiltInEffect {
public:
    BundleEffect(std::shared_ptr<BundleSession> session, BundleEffectType type);
    ~BundleEffect() override;

protected:
    int setSampleRate(int sampleRate) final;
    void reset() final { m_session->reset(); }
    int setEnabled(bool enabled) final;
    void render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept final;

    BundleSession &session() const { return *m_session; }
    BundleSession::EffectState &state() const { return m_session->effect(m_type); }
    BundleEffectType type() const { return m_type; }

private:
    const std::shared_ptr<BundleSession> m_session;
    const BundleEffectType m_type;
};
