#pragma once

#include "effects/EffectProtocol.h"

#include <atomic>
#include <cstring>
#include <optional>
#include <string_view>
#include <type_traits>

namespace effects {

struct Parameter {
    std::int32_t code = -1;
    std::int32_t item = -1; // the band or the preset that is meant, where the parameter has several
};

// The value that came with a parameter.
class SentValue {
public:
    explicit SentValue(std::span<const std::byte> bytes) : bytes_(bytes) {}

    // Whole numbers may come in two bytes or in four.
    std::optional<int> number() const;

    template <typename Record>
    std::optional<Record> record() const {
        static_assert(std::is_trivially_copyable_v<Record>);
        if (bytes_.size() < sizeof(Record))
            return std::nullopt;
        Record record;
        std::memcpy(&record, bytes_.data(), sizeof record);
        return record;
    }

private:
    std::span<const std::byte> bytes_;
};

// The reply buffer for a parameter's value. What doesn't fit is refused, and so is a number whose buffer has
// another size, as it would read back as another number.
class AskedValue {
public:
    explicit AskedValue(std::span<std::byte> room) : room_(room) {}

    template <typename Value>
    int give(const Value &value) {
        static_assert(std::is_trivially_copyable_v<Value>);
        const bool fits =
            std::is_integral_v<Value> ? room_.size() == sizeof value : room_.size() >= sizeof value;
        return fits ? put(&value, sizeof value) : InvalidArgument;
    }
    // Cut to the room there is, and always ended by a zero.
    int giveText(std::string_view text);

    std::size_t size() const { return size_; }

private:
    int put(const void *value, std::size_t size);

    std::span<std::byte> room_;
    std::size_t size_ = 0;
};

} // namespace effects

// What the built-in effects have in common: it checks the commands and turns them into calls. Every call that
// can refuse answers effects::InvalidArgument for it, and then has changed nothing.
class BuiltInEffect : public EffectInterface {
public:
    int command(EffectCommand code, std::span<const std::byte> data, std::span<std::byte> reply) final;
    int process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept final;

protected:
    virtual void initialize() = 0;
    virtual int setSampleRate(int sampleRate) = 0;
    virtual void reset() {}
    virtual int setEnabled(bool enabled) = 0;
    virtual int setParameter(effects::Parameter parameter, effects::SentValue value) = 0;
    virtual int getParameter(effects::Parameter parameter, effects::AskedValue &value) const = 0;
    virtual void setDevice(std::uint32_t /*device*/) {}
    // As factors, with 2^24 for unity.
    virtual int setVolume(std::uint32_t /*left*/, std::uint32_t /*right*/) { return effects::Ok; }

    // On the audio thread. Input and output may be the same.
    virtual void render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept = 0;

private:
    int configure(const EffectConfigBlock &config);
    int setParameter(std::span<const std::byte> data);
    int getParameter(std::span<const std::byte> data, std::span<std::byte> reply) const;

    std::atomic<bool> adding_ = false; // to what the output holds already
};
