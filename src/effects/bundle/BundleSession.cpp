/*
 * Gathers the states of the separate effects into one BundleSettings and posts it to the core. A
 * disabled or held-off effect counts as absent or 0, though its stored strength stays.
 */
#include "effects/bundle/BundleSession.h"

void BundleSession::apply() {
    const auto plays = [this](BundleEffectType type) {
        return effect(type).enabled && !effect(type).heldOff;
    };
    const auto strength = [&](BundleEffectType type) { return plays(type) ? effect(type).strength : 0; };

    BundleSettings settings;
    settings.sampleRate = sampleRate;
    settings.limiting = limiting;
    if (plays(BundleEffectType::Virtualizer))
        settings.widening = effect(BundleEffectType::Virtualizer).strength / 1000.0;
    if (plays(BundleEffectType::Equalizer))
        settings.equalizer = gains;
    // Multiplied before dividing, since strength / 1000 alone would be 0 below full strength. A
    // strength of 500 gives 7.
    settings.bass = strength(BundleEffectType::BassBoost) * 15 / 1000;
    settings.treble = strength(BundleEffectType::TrebleBoost) * 20 / 1000;
    settings.balance = balance;
    core.apply(settings);
}
