#pragma once

#include "effect-settings/AudioEffect.h"
#include "effect-settings/EqualizerLevels.h"

// The ten-band equalizer. It saves nothing: TAEqualizerPresetsManager keeps its levels.
class EqualizerAudioEffect final : public AudioEffect {
public:
    static constexpr QStringView Key = u"Equalizer";
    static constexpr auto Type = AudioEffectType::Equalizer;
    using AudioEffect::AudioEffect;

    // Anything but ten levels changes nothing. Flat ones switch the equalizer off.
    void setAudioEffectWithArray(const EqualizerLevels &levels);
    [[nodiscard]] const EqualizerLevels &lastSavedArray() const { return lastSavedArray_; }

    [[nodiscard]] static bool isEqualizerActive(const EqualizerLevels &levels);

private:
    EqualizerLevels lastSavedArray_ = flatLevels();
};
