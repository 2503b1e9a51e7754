#pragma once

#include "effect-settings/EqualizerAudioEffect.h"
#include "effect-settings/ScalarAudioEffect.h"
#include "foundation/base/RaBaseSingleton.h"

#include <map>

// Has the one object of each of the seven effects, made on first use. Main thread, the launch included.
class AudioEffectManager : public RaBaseSingleton<AudioEffectManager> {
public:
    static AudioEffectManager &sharedInstance() { return shared(); }
    ~AudioEffectManager(); // takes the effects out of the sound

    // Makes all effects and applies their saved values, but for the equalizer's.
    void prepareAudioEffectWhenAppLaunched();
    // Before a song begins.
    void resetAll();

    // Null when the engine can't make the effect; the next request tries again.
    static ReverbAudioEffect *createReverbAudioEffect() { return create<ReverbAudioEffect>(); }
    static EqualizerAudioEffect *createEqualizerAudioEffect() { return create<EqualizerAudioEffect>(); }
    static VirtualizerAudioEffect *createVirtualizerAudioEffect() { return create<VirtualizerAudioEffect>(); }
    static BassBoostAudioEffect *createBassBoostAudioEffect() { return create<BassBoostAudioEffect>(); }
    static TrebleBoostAudioEffect *createTrebleBoostAudioEffect() { return create<TrebleBoostAudioEffect>(); }
    static PreventingSonicBoomAudioEffect *createPreventingSonicBoomAudioEffect() {
        return create<PreventingSonicBoomAudioEffect>();
    }
    static ChannelBalanceAudioEffect *createChannelBalanceAudioEffect() {
        return create<ChannelBalanceAudioEffect>();
    }
    // By the Key of its class; null for any other.
    static AudioEffect *createAudioEffect(QStringView key);
    static void createAllAudioEffects();

private:
    friend RaBaseSingleton;
    AudioEffectManager() = default;

    template <typename Effect>
    static Effect *create() {
        return static_cast<Effect *>(createAudioEffect(Effect::Key));
    }

    std::map<QStringView, std::unique_ptr<AudioEffect>> audioEffectDictionary_;
};
