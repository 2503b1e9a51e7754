#pragma once

#include "effects/EffectProtocol.h"

// The effects as their screens name them, and as the effect manager finds them.
enum class AudioEffectType {
    Virtualizer = 0,
    BassBoost = 1,
    TrebleBoost = 2,
    Volume = 3,
    Equalizer = 4,
    Reverb = 5
};

namespace effects {

// The UUIDs of the built-in effects share their last bytes.
constexpr EffectUuid builtInUuid(std::uint32_t timeLow, std::uint16_t timeMid, std::uint16_t timeHiAndVersion,
                                 std::uint16_t clockSeq) {
    return {timeLow, timeMid, timeHiAndVersion, clockSeq, {0x55, 0x0c, 0x61, 0x8a, 0x92, 0x61}};
}

// Empty for a number that names no effect of the engine.
constexpr EffectUuid uuidOf(AudioEffectType type) {
    switch (type) {
    case AudioEffectType::Virtualizer:
        return builtInUuid(0x9390c87c, 0x0263, 0x4c7f, 0x8ff0);
    case AudioEffectType::BassBoost:
        return builtInUuid(0x2ae1fc88, 0x41ec, 0x4a79, 0xac3c);
    case AudioEffectType::TrebleBoost:
        return builtInUuid(0xa95d5ec7, 0xff72, 0x4d6d, 0x812c);
    case AudioEffectType::Volume:
        return builtInUuid(0x622ff19b, 0xda1a, 0x4bb4, 0xb0d9);
    case AudioEffectType::Equalizer:
        return builtInUuid(0x9eeb0203, 0x9573, 0x40f3, 0x87ab);
    case AudioEffectType::Reverb:
        return builtInUuid(0xc8c8d276, 0x9677, 0x4087, 0x9baf);
    }
    return {};
}

} // namespace effects
