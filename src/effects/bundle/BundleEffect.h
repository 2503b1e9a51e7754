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

    void forget() noexcept final { session_->core.forget(); }

protected:
    int setSampleRate(int sampleRate) final;
    int setEnabled(bool enabled) final;
    void render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept final;

    BundleSession &session() const { return *session_; }
    BundleSession::EffectState &state() const { return session_->effect(type_); }
    BundleEffectType type() const { return type_; }

private:
    const std::shared_ptr<BundleSession> session_;
    const BundleEffectType type_;
};
