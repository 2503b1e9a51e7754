/*
 * Saves one number per effect and passes it to the engine, in coarser steps for the strengths.
 */
#include "effect-settings/ScalarAudioEffect.h"

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Values.h"

#include <algorithm>

namespace {

// Cut to 16 bits, a number far out of range could come back as a valid one.
std::int16_t saturated(qlonglong value) {
    return static_cast<std::int16_t>(std::clamp<qlonglong>(value, INT16_MIN, INT16_MAX));
}

} // namespace

std::int16_t ScalarAudioEffect::getAudioEffect() {
    const QVariant saved = sharedSettingsDictionary()->value(description_.key.toString());
    return saturated(saved.isValid() ? Values::integer(saved) : description_.initial);
}

void ScalarAudioEffect::setAudioEffect(int value) {
    // Saved even when out of range; only the call to the engine is left out then.
    changeSetting(description_.key.toString(), value);
    if (value >= description_.lowest && value <= description_.highest)
        apply(saturated(value));
}

void ScalarAudioEffect::apply(std::int16_t value) {
    audioEffect_.SetPreset(description_.parameter, value);
    audioEffect_.SetEnable(value != 0);
}

std::int16_t StrengthAudioEffect::getAudioEffect() {
    // Forgets the last step, so the next apply() reaches the engine even with an equal one.
    sentStep_.reset();
    return ScalarAudioEffect::getAudioEffect();
}

void StrengthAudioEffect::apply(std::int16_t value) {
    // 640 and 660 are both step 6, so the second isn't sent. 0 always is: after 50, also step 0,
    // it still has to switch the effect off.
    const int step = value / 100;
    if (std::exchange(sentStep_, step) != step || value == 0)
        ScalarAudioEffect::apply(value);
}
