/*
 * Makes each effect once and finds it again by its class's key. Requests go through
 * createAudioEffect(), which looks in the dictionary first and then in the table of classes. At
 * launch the effects are made in the table's order, but their saved values are applied in the
 * dictionary's, which sorts by key.
 */
#include "effect-settings/AudioEffectManager.h"

#include "effects/CRaAudioEffectManager.h"

#include <algorithm>

namespace {

struct EffectClass {
    QStringView key;
    std::unique_ptr<AudioEffect> (*make)();
};

template <typename Effect>
constexpr EffectClass classOf() {
    // The lambda captures nothing and so converts to a plain function pointer, which lets the
    // table be constexpr.
    return {Effect::Key,
            []() -> std::unique_ptr<AudioEffect> {
                auto handle = AppleCRaAudioEffect::withAudioEffectType(Effect::Type);
                return handle ? std::make_unique<Effect>(std::move(*handle)) : nullptr;
            }};
}

// The reverb is made first, and so the engine plays it last.
constexpr std::array Classes = {
    classOf<ReverbAudioEffect>(),         classOf<EqualizerAudioEffect>(),
    classOf<VirtualizerAudioEffect>(),    classOf<BassBoostAudioEffect>(),
    classOf<TrebleBoostAudioEffect>(),    classOf<PreventingSonicBoomAudioEffect>(),
    classOf<ChannelBalanceAudioEffect>(),
};

} // namespace

AudioEffectManager::~AudioEffectManager() {
    // Runs while the dictionary still holds its effects, as members are destroyed after this body.
    CRaAudioEffectManager::ReleaseInstance();
}

void AudioEffectManager::prepareAudioEffectWhenAppLaunched() {
    createAllAudioEffects();
    for (const auto &[key, effect] : audioEffectDictionary_)
        effect->setAudioEffectWithLastValue();
}

void AudioEffectManager::resetAll() {
    for (const auto &[key, effect] : audioEffectDictionary_)
        effect->reset();
}

AudioEffect *AudioEffectManager::createAudioEffect(QStringView key) {
    auto &effects = shared().audioEffectDictionary_;
    if (const auto known = effects.find(key); known != effects.end())
        return known->second.get();
    const auto effectClass = std::ranges::find(Classes, key, &EffectClass::key);
    auto effect = effectClass != Classes.end() ? effectClass->make() : nullptr;
    // Stored under the table's key, since the map keeps only a view and the caller's string may
    // not live as long.
    return effect ? (effects[effectClass->key] = std::move(effect)).get() : nullptr;
}

void AudioEffectManager::createAllAudioEffects() {
    for (const EffectClass &effectClass : Classes)
        createAudioEffect(effectClass.key);
}
