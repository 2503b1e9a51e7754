#include "effects/CRaAudioEffectManager.h"

#include "effects/CRaAudioEffect.h"

#include <algorithm>

CRaAudioEffectManager::CRaAudioEffectManager()
    : m_chain(std::make_unique<Chain>()), m_playing(m_chain.get()) {}

CRaAudioEffectManager &CRaAudioEffectManager::Instance() {
    // Never destroyed: the audio thread may outlive the end of main.
    static auto &manager = *new CRaAudioEffectManager;
    return manager;
}

void CRaAudioEffectManager::ReleaseInstance() {
    auto &manager = Instance();
    const std::lock_guard lock(manager.m_lock);
    manager.replaceChain(std::make_unique<Chain>());
    EffectsFactory::instance().unloadAllLibraries();
    manager.m_config = {};
}

void CRaAudioEffectManager::replaceChain(std::unique_ptr<const Chain> chain) {
    m_playing = chain.get();
    m_gate.waitForBlock();
    m_chain = std::move(chain);
}

void CRaAudioEffectManager::Process(void *samples, std::size_t byteCount) noexcept {
    constexpr std::size_t frameSize = 2 * sizeof(std::int16_t);
    m_gate.enter();
    for (auto *effect : m_playing.load()->turns)
        effect->Process(static_cast<std::int16_t *>(samples), byteCount / frameSize);
    m_gate.leave();
}

void CRaAudioEffectManager::SetFormat(int channels, int sampleRate) {
    const std::lock_guard lock(m_lock);
    for (auto *half : {&m_config.inputCfg, &m_config.outputCfg}) {
        half->samplingRate = static_cast<std::uint32_t>(sampleRate);
        half->channels = channels == 1 ? channelMono : channels == 2 ? channelStereo : 0;
    }
    for (const auto &effect : m_chain->effects)
        effect->SetFormat(m_config);
}

std::shared_ptr<CRaAudioEffect> CRaAudioEffectManager::GetEffect(const EffectUuid &uuid) {
    const std::lock_guard lock(m_lock);
    const auto &known = m_chain->effects;
    const auto found = std::ranges::find(known, uuid, [](const auto &effect) { return effect->EffectId(); });
    if (found != known.end())
        return *found;

    auto effect = std::make_shared<CRaAudioEffect>(uuid);
    if (effect->Status() != effects::ok)
        return nullptr;
    effect->SetFormat(m_config);

    // The library whose first effect came last plays first.
    auto chain = std::make_unique<Chain>(*m_chain);
    if (std::ranges::find(chain->turns, effect->library(), &CRaAudioEffect::library) == chain->turns.end())
        chain->turns.insert(chain->turns.begin(), effect.get());
    chain->effects.push_back(effect);
    replaceChain(std::move(chain));
    return effect;
}

void AudioEffectSetFormat(int channels, int sampleRate) {
    CRaAudioEffectManager::Instance().SetFormat(channels, sampleRate);
}
