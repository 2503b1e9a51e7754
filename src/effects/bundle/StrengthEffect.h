/*
 * Declares the effect class whose only setting of its own is a strength.
 */
#pragma once

#include "effects/bundle/BundleEffect.h"

// Bass boost, treble boost and virtualizer: effects with one knob.
class StrengthEffect final : public BundleEffect {
public:
    using BundleEffect::BundleEffect;

    // Full strength; BundleSession::apply() divides by the same 1000.
    static constexpr int Strongest = 1000;

protected:
    // Leaves alone whether the effect is enabled or held off.
    void initialize() override { setStrength(0); }
    int setParameter(effects::Parameter parameter, effects::SentValue value) override;
    int getParameter(effects::Parameter parameter, effects::AskedValue &value) const override;
    void setDevice(std::uint32_t device) override;

private:
    void setStrength(int strength);
};
