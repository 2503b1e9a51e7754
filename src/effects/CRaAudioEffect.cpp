#include "effects/CRaAudioEffect.h"

#include <cstring>
#include <vector>

namespace {

// The header and the parameter, with room for the value behind them.
std::vector<std::byte> paramBlock(std::span<const std::int32_t> parameter, std::size_t valueSize) {
    const EffectParamBlock header{.status = 0,
                                  .parameterSize = static_cast<std::uint32_t>(parameter.size_bytes()),
                                  .valueSize = static_cast<std::uint32_t>(valueSize)};
    std::vector<std::byte> block(sizeof header + parameter.size_bytes() + valueSize);
    std::memcpy(block.data(), &header, sizeof header);
    std::memcpy(block.data() + sizeof header, parameter.data(), parameter.size_bytes());
    return block;
}

} // namespace

CRaAudioEffect::CRaAudioEffect(const EffectUuid &uuid) : uuid_(uuid) {
    status_ = EffectsFactory::instance().EffectCreate(uuid, 0, effect_);
}

int CRaAudioEffect::commandWithReply(EffectCommand code, std::span<const std::byte> data,
                                     std::int32_t &reply) {
    if (!effect_)
        return effects::NotCreated;
    const int result = effect_->command(code, data, std::as_writable_bytes(std::span(&reply, 1)));
    changed_ = true;
    return result;
}

int CRaAudioEffect::Enable() {
    std::int32_t reply = 0;
    return commandWithReply(EffectCommand::Enable, {}, reply);
}

int CRaAudioEffect::Disable() {
    std::int32_t reply = 0;
    return commandWithReply(EffectCommand::Disable, {}, reply);
}

int CRaAudioEffect::Reset() {
    return effect_ ? effect_->command(EffectCommand::Reset, {}, {}) : effects::NotCreated;
}

int CRaAudioEffect::SetFormat(const EffectConfigBlock &config) {
    std::int32_t reply = 0;
    const int result =
        commandWithReply(EffectCommand::Configure, std::as_bytes(std::span(&config, 1)), reply);
    status_ = result == effects::Ok && reply == effects::Ok ? effects::Ok : effects::FormatRefused;
    return status_;
}

void CRaAudioEffect::Process(std::int16_t *samples, std::size_t frames) noexcept {
    if (status_ == effects::Ok)
        effect_->process(samples, samples, frames);
}

void CRaAudioEffect::Forget() noexcept {
    if (effect_)
        effect_->forget();
}

int CRaAudioEffect::setParameter(std::span<const std::int32_t> parameter, std::span<const std::byte> value) {
    auto block = paramBlock(parameter, value.size());
    std::memcpy(block.data() + block.size() - value.size(), value.data(), value.size());
    std::int32_t reply = 0;
    const int result = commandWithReply(EffectCommand::SetParam, block, reply);
    return result == effects::Ok ? reply : result;
}

bool CRaAudioEffect::getParameter(std::span<const std::int32_t> parameter, std::span<std::byte> value) {
    if (!effect_)
        return false;
    auto answer = paramBlock(parameter, value.size());
    const auto question =
        std::vector(answer.begin(), answer.end() - static_cast<std::ptrdiff_t>(value.size()));
    if (effect_->command(EffectCommand::GetParam, question, answer) != effects::Ok)
        return false;
    EffectParamBlock header;
    std::memcpy(&header, answer.data(), sizeof header);
    if (header.status != effects::Ok || header.valueSize > value.size())
        return false;
    std::memcpy(value.data(), answer.data() + answer.size() - value.size(), header.valueSize);
    return true;
}
