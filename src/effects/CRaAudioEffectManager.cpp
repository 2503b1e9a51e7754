#include "effects/CRaAudioEffectManager.h"

#include "effects/CRaAudioEffect.h"

#include <algorithm>

CRaAudioEffectManager::CRaAudioEffectManager() : chain_(std::make_unique<Chain>()), playing_(chain_.get()) {}

CRaAudioEffectManager &CRaAudioEffectManager::Instance() {
    // Never destroyed: the audio thread may outlive the end of main.
    static auto &manager = *new CRaAudioEffectManager;
    return manager;
}

void CRaAudioEffectManager::ReleaseInstance() {
    auto &manager = Instance();
    const std::lock_guard lock(manager.lock_);
    manager.replaceChain(std::make_unique<Chain>());
    EffectsFactory::instance().unloadAllLibraries();
    manager.config_ = {};
}

void CRaAudioEffectManager::replaceChain(std::unique_ptr<const Chain> chain) {
    playing_ = chain.get();
    gate_.waitForBlock();
    chain_ = std::move(chain);
}

void CRaAudioEffectManager::Process(void *samples, std::size_t byteCount) noexcept {
    constexpr std::size_t FrameSize = 2 * sizeof(std::int16_t);
    gate_.enter();
    for (auto *effect : playing_.load()->turns)
        effect->Process(static_cast<std::int16_t *>(samples), byteCount / FrameSize);
    gate_.leave();
}

bool CRaAudioEffectManager::TakeChange() noexcept {
    gate_.enter();
    bool changed = false;
    for (const auto &effect : playing_.load()->effects)
        changed |= effect->TakeChange();
    gate_.leave();
    return changed;
}

void CRaAudioEffectManager::Forget() noexcept {
    gate_.enter();
    for (auto *effect : playing_.load()->turns)
        effect->Forget();
    gate_.leave();
}

void CRaAudioEffectManager::SetFormat(int channels, int sampleRate) {
    const std::lock_guard lock(lock_);
    for (auto *half : {&config_.inputCfg, &config_.outputCfg}) {
        half->samplingRate = static_cast<std::uint32_t>(sampleRate);
        half->channels = channels == 1 ? ChannelMono : channels == 2 ? ChannelStereo : 0;
    }
    for (const auto &effect : chain_->effects)
        effect->SetFormat(config_);
}

std::shared_ptr<CRaAudioEffect> CRaAudioEffectManager::GetEffect(const EffectUuid &uuid) {
    const std::lock_guard lock(lock_);
    const auto &known = chain_->effects;
    const auto found = std::ranges::find(known, uuid, [](const auto &effect) { return effect->EffectId(); });
    if (found != known.end())
        return *found;

    auto effect = std::make_shared<CRaAudioEffect>(uuid);
    if (effect->Status() != effects::Ok)
        return nullptr;
    effect->SetFormat(config_);

    // The library whose first effect came last plays first.
    auto chain = std::make_unique<Chain>(*chain_);
    if (std::ranges::find(chain->turns, effect->library(), &CRaAudioEffect::library) == chain->turns.end())
        chain->turns.insert(chain->turns.begin(), effect.get());
    chain->effects.push_back(effect);
    replaceChain(std::move(chain));
    return effect;
}

void AudioEffectSetFormat(int channels, int sampleRate) {
    CRaAudioEffectManager::Instance().SetFormat(channels, sampleRate);
}
