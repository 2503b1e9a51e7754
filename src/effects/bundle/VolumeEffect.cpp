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
        m_level = *number / 100;
        return effects::ok;
    case Mute:
        m_muted = *number != 0;
        return effects::ok;
    case PositionCounts:
        m_positioned = *number != 0;
        setBalance(positionBalance());
        return effects::ok;
    case Position:
        if (std::abs(*number) > 1000)
            return invalidArgument;
        m_position = *number;
        if (m_positioned)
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
        return value.give(static_cast<std::int16_t>(100 * (m_muted ? silence : m_level)));
    case HighestLevel:
        return value.give(std::int16_t{0});
    case Mute:
        return value.give(std::int32_t{m_muted});
    case PositionCounts:
        return value.give(std::int32_t{m_positioned});
    case Position:
        return value.give(static_cast<std::int16_t>(m_position));
    default:
        return invalidArgument;
    }
}

int VolumeEffect::setVolume(std::uint32_t left, std::uint32_t right) {
    m_level = std::max(decibels(left), decibels(right));
    setBalance(decibels(right) - decibels(left));
    return effects::ok;
}
