#include "effects/bundle/VolumeEffect.h"

#include <algorithm>
#include <cmath>

using effects::invalidArgument;

namespace {

enum VolumeParameter {
    Level = 0,
    HighestLevel = 1,
    Mute = 2,
    PositionCounts = 3,
    Position = 4,
    Limiter = 5,
};

int decibels(std::uint32_t gain) {
    constexpr double unity = 1 << 24;
    return gain == 0 ? VolumeEffect::silence
                     : std::clamp(static_cast<int>(std::lround(20 * std::log10(gain / unity))),
                                  VolumeEffect::silence, 0);
}

} // namespace

void VolumeEffect::setBalance(int balance) {
    session().balance = balance;
    session().apply();
}

int VolumeEffect::setParameter(effects::Parameter parameter, effects::SentValue value) {
    const auto number = value.number();
    if (!number)
        return invalidArgument;
    switch (parameter.code) {
    case Level:
        if (*number > 0 || *number < 100 * silence)
            return invalidArgument;
        level_ = *number / 100;
        return effects::ok;
    case Mute:
        muted_ = *number != 0;
        return effects::ok;
    case PositionCounts:
        positioned_ = *number != 0;
        setBalance(positionBalance());
        return effects::ok;
    case Position:
        if (*number < -1000 || *number > 1000)
            return invalidArgument;
        position_ = *number;
        if (positioned_)
            setBalance(positionBalance());
        return effects::ok;
    case Limiter:
        session().limiting = *number != 0;
        session().apply();
        return effects::ok;
    default:
        return invalidArgument;
    }
}

int VolumeEffect::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    switch (parameter.code) {
    case Level:
        return value.give(static_cast<std::int16_t>(100 * (muted_ ? silence : level_)));
    case HighestLevel:
        return value.give(std::int16_t{0});
    case Mute:
        return value.give(std::int32_t{muted_});
    case PositionCounts:
        return value.give(std::int32_t{positioned_});
    case Position:
        return value.give(static_cast<std::int16_t>(position_));
    default:
        return invalidArgument;
    }
}

int VolumeEffect::setVolume(std::uint32_t left, std::uint32_t right) {
    level_ = std::max(decibels(left), decibels(right));
    setBalance(decibels(right) - decibels(left));
    return effects::ok;
}
