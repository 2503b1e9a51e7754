#pragma once

#include "effects/EffectsFactory.h"

#include <atomic>
#include <initializer_list>
#include <optional>
#include <type_traits>

// One sound effect, as the effect screens adjust it. Commands may come from any thread while the sound plays.
class CRaAudioEffect {
public:
    explicit CRaAudioEffect(const EffectUuid &uuid);

    // 0 when the effect was made and accepts the sound's format.
    int Status() const { return status_; }
    const EffectUuid &EffectId() const { return uuid_; }

    int Enable();
    int Disable();
    int SetEnable(bool enabled) { return enabled ? Enable() : Disable(); }

    // Sent before every song: takes back what was changed of a preset. The old sound is forgotten without it.
    int Reset();

    // A parameter is one number, or two where it names a band: SetParameter({2, band}, level).
    template <typename Value>
    int SetParameter(std::initializer_list<std::int32_t> parameter, const Value &value) {
        static_assert(std::is_trivially_copyable_v<Value>);
        return setParameter(parameter, std::as_bytes(std::span(&value, 1)));
    }

    // Absent when the effect doesn't know the parameter or the size of the value.
    template <typename Value>
    std::optional<Value> GetParameter(std::initializer_list<std::int32_t> parameter) {
        static_assert(std::is_trivially_copyable_v<Value>);
        Value value{};
        const bool known = getParameter(parameter, std::as_writable_bytes(std::span(&value, 1)));
        return known ? std::optional(value) : std::nullopt;
    }

    // For the effect manager, which sees to it that the effect is not taken away meanwhile.
    int SetFormat(const EffectConfigBlock &config);
    void Process(std::int16_t *samples, std::size_t frames) noexcept;
    void Forget() noexcept;
    bool TakeChange() noexcept { return changed_.exchange(false); } // since it was asked last
    const EffectLibrary *library() const { return effect_ ? &effect_->library() : nullptr; }

private:
    int commandWithReply(EffectCommand code, std::span<const std::byte> data, std::int32_t &reply);
    int setParameter(std::span<const std::int32_t> parameter, std::span<const std::byte> value);
    bool getParameter(std::span<const std::int32_t> parameter, std::span<std::byte> value);

    const EffectUuid uuid_;
    std::unique_ptr<EffectEntry> effect_;
    std::atomic<int> status_ = effects::NotCreated;
    std::atomic<bool> changed_ = false;
};
