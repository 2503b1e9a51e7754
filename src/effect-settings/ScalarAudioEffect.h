#pragma once

#include "effect-settings/AudioEffect.h"

#include <QString>

// An effect that is set by one number, which the settings keep.
class ScalarAudioEffect : public AudioEffect {
public:
    // The saved value.
    virtual std::int16_t getAudioEffect();
    // A value outside the effect's range is saved, but leaves the sound as it is.
    void setAudioEffect(int value);
    void setAudioEffectWithLastValue() final { setAudioEffect(getAudioEffect()); }

protected:
    struct Description {
        QStringView key;
        int parameter = 0;
        int lowest = 0;
        int highest = 0;
        int initial = 0;
    };
    ScalarAudioEffect(AppleCRaAudioEffect handle, const Description &description)
        : AudioEffect(std::move(handle)), description_(description) {}

    // 0 switches the effect off.
    virtual void apply(std::int16_t value);

private:
    const Description description_;
};

// A strength of 0 to 1000. While a knob turns, only the first value of each hundred reaches the sound;
// setAudioEffectWithLastValue sends the exact one.
class StrengthAudioEffect : public ScalarAudioEffect {
public:
    static constexpr int Strongest = 1000;

    std::int16_t getAudioEffect() final;

protected:
    StrengthAudioEffect(AppleCRaAudioEffect handle, QStringView key)
        : ScalarAudioEffect(std::move(handle), {.key = key, .parameter = 1, .highest = Strongest}) {}

    void apply(std::int16_t value) final;

private:
    std::optional<int> sentStep_ = 0; // absent: the next value is sent, whatever it is
};

class VirtualizerAudioEffect final : public StrengthAudioEffect {
public:
    static constexpr QStringView Key = u"virtualizer";
    static constexpr auto Type = AudioEffectType::Virtualizer;
    explicit VirtualizerAudioEffect(AppleCRaAudioEffect handle)
        : StrengthAudioEffect(std::move(handle), Key) {}
};

class BassBoostAudioEffect final : public StrengthAudioEffect {
public:
    static constexpr QStringView Key = u"bassBoost";
    static constexpr auto Type = AudioEffectType::BassBoost;
    explicit BassBoostAudioEffect(AppleCRaAudioEffect handle) : StrengthAudioEffect(std::move(handle), Key) {}
};

class TrebleBoostAudioEffect final : public StrengthAudioEffect {
public:
    static constexpr QStringView Key = u"trebleBoost";
    static constexpr auto Type = AudioEffectType::TrebleBoost;
    explicit TrebleBoostAudioEffect(AppleCRaAudioEffect handle)
        : StrengthAudioEffect(std::move(handle), Key) {}
};

// The number of a room, 1 to 11, or 0 for none.
class ReverbAudioEffect final : public ScalarAudioEffect {
public:
    static constexpr QStringView Key = u"Reverb";
    static constexpr auto Type = AudioEffectType::Reverb;
    static constexpr int LastRoom = 11;
    explicit ReverbAudioEffect(AppleCRaAudioEffect handle)
        : ScalarAudioEffect(std::move(handle), {.key = Key, .highest = LastRoom}) {}
};

// The limiter: on until the user sets 0.
class PreventingSonicBoomAudioEffect final : public ScalarAudioEffect {
public:
    static constexpr QStringView Key = u"PreventingSonicBoom";
    static constexpr auto Type = AudioEffectType::Volume;
    explicit PreventingSonicBoomAudioEffect(AppleCRaAudioEffect handle)
        : ScalarAudioEffect(
              std::move(handle),
              {.key = Key, .parameter = 5, .highest = std::numeric_limits<int>::max(), .initial = 1}) {}
};

// -1000, all left, to 1000, all right.
class ChannelBalanceAudioEffect final : public ScalarAudioEffect {
public:
    static constexpr QStringView Key = u"ChannelBalance";
    static constexpr auto Type = AudioEffectType::ChannelBalance;
    explicit ChannelBalanceAudioEffect(AppleCRaAudioEffect handle)
        : ScalarAudioEffect(std::move(handle), {.key = Key, .lowest = -1000, .highest = 1000}) {}
};
