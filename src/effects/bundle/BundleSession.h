#pragma once

#include "effects/bundle/BundleCore.h"
#include "effects/bundle/EqualizerPresets.h"

enum class BundleEffectType { BassBoost, TrebleBoost, Virtualizer, Equalizer, Volume, Count };

// What the effects are set to, and the one sound processing that they share.
class BundleSession {
public:
    struct EffectState {
        bool enabled = false;
        bool heldOff = false; // the sound goes where this effect must not play
        int strength = 0;     // in thousandths
    };
    EffectState &effect(BundleEffectType type) { return effects_[static_cast<std::size_t>(type)]; }

    int sampleRate = 44100;
    bool limiting = false;
    int preset = 0;
    GraphicEqualizer::Gains gains = EqualizerPresets[0].gains;
    int balance = 0; // dB

    // Hands the settings to the sound.
    void apply();

    BundleCore core;

private:
    std::array<EffectState, static_cast<std::size_t>(BundleEffectType::Count)> effects_;
};
