/*
 * Turns calls on an effect into parameter calls on the engine's object, or into the player's
 * balance when there is no such object. The factories decide which: withAudioEffectType() goes
 * through the type's id to withEffectUUID(), except for the channel balance, which gets a null
 * effect. The setters and getters below then branch on that null alone and don't look at the type
 * again.
 */
#include "effect-settings/AppleCRaAudioEffect.h"

#include "effects/CRaAudioEffect.h"
#include "effects/CRaAudioEffectManager.h"
#include "playback/player/AuMusicPlayer.h"

namespace {

constexpr std::int16_t NotForBalance = -1;

} // namespace

std::optional<AppleCRaAudioEffect> AppleCRaAudioEffect::withAudioEffectType(AudioEffectType type) {
    if (type == AudioEffectType::ChannelBalance)
        return AppleCRaAudioEffect(type, nullptr);
    const auto uuid = getEffectUUID(type);
    return uuid ? withEffectUUID(*uuid) : std::nullopt;
}

std::optional<AppleCRaAudioEffect> AppleCRaAudioEffect::withEffectUUID(const EffectUuid &uuid) {
    const auto type = getAudioEffectType(uuid);
    // An id without a known type isn't passed to the engine. A null from either step ends as an
    // absent handle, so a null effect inside a handle can only mean the balance.
    auto effect = type ? CRaAudioEffectManager::Instance().GetEffect(uuid) : nullptr;
    if (!effect)
        return std::nullopt;
    return AppleCRaAudioEffect(*type, std::move(effect));
}

std::optional<EffectUuid> AppleCRaAudioEffect::getEffectUUID(AudioEffectType type) {
    const auto uuid = effects::uuidOf(type);
    // A default-constructed id stands for a type without an engine effect.
    return uuid != EffectUuid() ? std::optional(uuid) : std::nullopt;
}

std::optional<AudioEffectType> AppleCRaAudioEffect::getAudioEffectType(const EffectUuid &uuid) {
    const auto *const found = std::ranges::find(effects::EngineEffects, uuid, &effects::EngineEffect::uuid);
    return found != std::end(effects::EngineEffects) ? std::optional(found->type) : std::nullopt;
}

int AppleCRaAudioEffect::Status() const {
    return effect_ ? effect_->Status() : NoEngineEffect;
}

int AppleCRaAudioEffect::SetPreset(int parameter, std::int16_t value) {
    if (effect_)
        return effect_->SetParameter({parameter}, value);
    // No object means the balance: the parameter is ignored, and -500 goes to the player as -0.5.
    AuMusicPlayer::sharedMusicPlayer().setBalanceChannel(static_cast<float>(value) / 1000);
    return effects::Ok;
}

std::int16_t AppleCRaAudioEffect::GetPreset(int parameter) const {
    // GetParameter() may answer with nothing, which also reads as 0, so a 0 doesn't prove that the
    // engine knows the parameter.
    return effect_ ? effect_->GetParameter<std::int16_t>({parameter}).value_or(0) : NotForBalance;
}

int AppleCRaAudioEffect::SetBandLevel(int parameter, int band, std::int16_t level) {
    return effect_ ? effect_->SetParameter({parameter, band}, level) : NotForBalance;
}

std::int16_t AppleCRaAudioEffect::GetBandLevel(int parameter, int band) const {
    return effect_ ? effect_->GetParameter<std::int16_t>({parameter, band}).value_or(0) : NotForBalance;
}

void AppleCRaAudioEffect::SetEnable(bool enabled) {
    if (effect_)
        effect_->SetEnable(enabled);
}

void AppleCRaAudioEffect::Reset() {
    if (effect_)
        effect_->Reset();
}
