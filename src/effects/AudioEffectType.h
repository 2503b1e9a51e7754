#pragma once

#include "effects/EffectProtocol.h"

#include <algorithm>
#include <iterator>

// The effects as their screens name them, and as the effect manager finds them.
enum class AudioEffectType {
    Virtualizer = 0,
    BassBoost = 1,
    TrebleBoost = 2,
    Volume = 3,
    Equalizer = 4,
    Reverb = 5,
    ChannelBalance = 6, // the player's own: the engine has no effect for it
};

namespace effects {

// The UUIDs of the built-in effects share their last bytes.
constexpr EffectUuid builtInUuid(std::uint32_t timeLow, std::uint16_t timeMid, std::uint16_t timeHiAndVersion,
                                 std::uint16_t clockSeq) {
    return {timeLow, timeMid, timeHiAndVersion, clockSeq, {0x55, 0x0c, 0x61, 0x8a, 0x92, 0x61}};
}

struct EngineEffect {
    AudioEffectType type;
    EffectUuid uuid;
};
inline constexpr EngineEffect EngineEffects[] = {
    {AudioEffectType::Virtualizer, builtInUuid(0x9390c87c, 0x0263, 0x4c7f, 0x8ff0)},
    {AudioEffectType::BassBoost, builtInUuid(0x2ae1fc88, 0x41ec, 0x4a79, 0xac3c)},
    {AudioEffectType::TrebleBoost, builtInUuid(0xa95d5ec7, 0xff72, 0x4d6d, 0x812c)},
    {AudioEffectType::Volume, builtInUuid(0x622ff19b, 0xda1a, 0x4bb4, 0xb0d9)},
    {AudioEffectType::Equalizer, builtInUuid(0x9eeb0203, 0x9573, 0x40f3, 0x87ab)},
    {AudioEffectType::Reverb, builtInUuid(0xc8c8d276, 0x9677, 0x4087, 0x9baf)},
};

// Empty for one that the engine doesn't have.
constexpr EffectUuid uuidOf(AudioEffectType type) {
    const auto *const found = std::ranges::find(EngineEffects, type, &EngineEffect::type);
    return found != std::end(EngineEffects) ? found->uuid : EffectUuid();
}

} // namespace effects
