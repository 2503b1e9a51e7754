/*
 * Handles the parameters of the effects that have a single strength, and silences some of them on
 * certain output devices. Strength and the held-off mark live in the session's entry for the
 * effect's type, and each change is followed by apply().
 */
#include "effects/bundle/StrengthEffect.h"

#include <algorithm>

namespace {

enum StrengthParameter { StrengthSupported = 0, Strength = 1 };

} // namespace

void StrengthEffect::setStrength(int strength) {
    state().strength = strength;
    session().apply();
}

// A strength outside 0 to Strongest is refused, not clamped.
int StrengthEffect::setParameter(effects::Parameter parameter, effects::SentValue value) {
    const auto strength = value.number();
    if (parameter.code != Strength || !strength || *strength < 0 || *strength > Strongest)
        return effects::InvalidArgument;
    setStrength(*strength);
    return effects::Ok;
}

int StrengthEffect::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    switch (parameter.code) {
    case StrengthSupported:
        return value.give(std::int32_t{1});
    case Strength:
        // The strength as set, even while the effect is disabled or held off.
        return value.give(static_cast<std::int16_t>(state().strength));
    default:
        return effects::InvalidArgument;
    }
}

void StrengthEffect::setDevice(std::uint32_t device) {
    if (type() == BundleEffectType::TrebleBoost)
        return;
    constexpr std::array<std::uint32_t, 3> Unsuited = {2, 64, 512}; // where the two only spoil the sound
    // Only the mark changes, so the effect comes back with its old strength once the device suits
    // it.
    state().heldOff = std::ranges::find(Unsuited, device) != Unsuited.end();
    session().apply();
}
