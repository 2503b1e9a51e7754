#include "effect-settings/EqualizerAudioEffect.h"

#include <algorithm>

void EqualizerAudioEffect::setAudioEffectWithArray(const EqualizerLevels &levels) {
    if (levels.size() != EqualizerBandCount)
        return;
    lastSavedArray_ = levels;
    constexpr int BandLevel = 2;
    for (int band = 0; band < EqualizerBandCount; ++band) {
        // The engine would refuse more, and leave the band as the last preset had it.
        const int level = std::clamp(levels[band], -HighestBandLevel, HighestBandLevel);
        audioEffect_.SetBandLevel(BandLevel, band, static_cast<std::int16_t>(level));
    }
    audioEffect_.SetEnable(isEqualizerActive(levels));
}

bool EqualizerAudioEffect::isEqualizerActive(const EqualizerLevels &levels) {
    return levels.size() == EqualizerBandCount && levels != flatLevels();
}
