/*
 * Keeps the level, mute and position that callers set, and passes balance and limiting on to the
 * shared session. Levels are whole dB inside and hundredths of a dB outside. Balance can come from
 * a position or from a pair of channel volumes, and whichever was set last holds.
 */
#include "effects/bundle/VolumeEffect.h"

#include <algorithm>
#include <cmath>

using effects::InvalidArgument;

namespace {

enum VolumeParameter {
    Level = 0,
    HighestLevel = 1,
    Mute = 2,
    PositionCounts = 3,
    Position = 4,
    Limiter = 5,
};

// Here 1 << 24 means full volume, so 1 << 23 gives -6. Zero is handled apart because its logarithm
// is minus infinity, and gains above full volume count as 0 dB.
int decibels(std::uint32_t gain) {
    constexpr double Unity = 1 << 24;
    return gain == 0 ? VolumeEffect::Silence
                     : std::clamp(static_cast<int>(std::lround(20 * std::log10(gain / Unity))),
                                  VolumeEffect::Silence, 0);
}

} // namespace

void VolumeEffect::setBalance(int balance) {
    session().balance = balance;
    session().apply();
}

int VolumeEffect::setParameter(effects::Parameter parameter, effects::SentValue value) {
    const auto number = value.number();
    if (!number)
        return InvalidArgument;
    switch (parameter.code) {
    case Level:
        if (*number > 0 || *number < 100 * Silence)
            return InvalidArgument;
        // Cuts toward zero: -150 is stored as -1 and reads back as -100.
        level_ = *number / 100;
        return effects::Ok;
    case Mute:
        muted_ = *number != 0;
        return effects::Ok;
    case PositionCounts:
        positioned_ = *number != 0;
        setBalance(positionBalance());
        return effects::Ok;
    case Position:
        if (*number < -1000 || *number > 1000)
            return InvalidArgument;
        position_ = *number;
        // Otherwise the position is only remembered, until PositionCounts is switched on.
        if (positioned_)
            setBalance(positionBalance());
        return effects::Ok;
    case Limiter:
        // Belongs to the session, so it reaches the limiters of the other effects too.
        session().limiting = *number != 0;
        session().apply();
        return effects::Ok;
    default:
        return InvalidArgument;
    }
}

int VolumeEffect::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    switch (parameter.code) {
    case Level:
        // Muting hides the level without overwriting it, so it is back after unmuting.
        return value.give(static_cast<std::int16_t>(100 * (muted_ ? Silence : level_)));
    case HighestLevel:
        return value.give(std::int16_t{0});
    case Mute:
        return value.give(std::int32_t{muted_});
    case PositionCounts:
        return value.give(std::int32_t{positioned_});
    case Position:
        return value.give(static_cast<std::int16_t>(position_));
    default:
        return InvalidArgument;
    }
}

// The louder side sets the level, and the difference becomes the balance. With left at 1 << 24 and
// right at 1 << 23, the level is 0 and the balance -6, which turns the right side down.
int VolumeEffect::setVolume(std::uint32_t left, std::uint32_t right) {
    level_ = std::max(decibels(left), decibels(right));
    setBalance(decibels(right) - decibels(left));
    return effects::Ok;
}
