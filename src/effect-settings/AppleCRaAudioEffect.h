#pragma once

#include "effects/AudioEffectType.h"

#include <limits>
#include <memory>
#include <optional>

class CRaAudioEffect;

// The application's handle on one effect of the engine; handles of the same type share it. The channel
// balance has no effect in the engine: its handle sends the value to the player.
class AppleCRaAudioEffect {
public:
    static constexpr int NoEngineEffect = std::numeric_limits<std::int32_t>::max();

    // Absent when the engine can't make the effect.
    static std::optional<AppleCRaAudioEffect> withAudioEffectType(AudioEffectType type);
    static std::optional<AppleCRaAudioEffect> withEffectUUID(const EffectUuid &uuid);

    static std::optional<EffectUuid> getEffectUUID(AudioEffectType type);
    static std::optional<AudioEffectType> getAudioEffectType(const EffectUuid &uuid);

    [[nodiscard]] AudioEffectType audioEffectType() const { return type_; }
    [[nodiscard]] std::optional<EffectUuid> EffectId() const { return getEffectUUID(type_); }
    [[nodiscard]] CRaAudioEffect *SubItfHandle() const { return effect_.get(); }
    [[nodiscard]] int Status() const;

    // Setting answers with the engine's reply; what the engine doesn't know reads as 0. The balance takes
    // -1000 (left) to 1000 (right) through SetPreset and answers the other three with -1.
    int SetPreset(int parameter, std::int16_t value);
    [[nodiscard]] std::int16_t GetPreset(int parameter) const;
    int SetBandLevel(int parameter, int band, std::int16_t level);
    [[nodiscard]] std::int16_t GetBandLevel(int parameter, int band) const;

    void Enable() { SetEnable(true); }
    void Disable() { SetEnable(false); }
    void SetEnable(bool enabled);
    void Reset();

private:
    AppleCRaAudioEffect(AudioEffectType type, std::shared_ptr<CRaAudioEffect> effect)
        : type_(type), effect_(std::move(effect)) {}

    AudioEffectType type_;
    std::shared_ptr<CRaAudioEffect> effect_; // null for the balance
};
