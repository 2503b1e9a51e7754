/*
 * Offers the preset reverb to the effects factory, with one descriptor and the function that makes
 * the effect.
 */
#include "effects/reverb/ReverbLibrary.h"

#include "effects/AudioEffectType.h"
#include "effects/reverb/PresetReverb.h"

namespace {

constexpr std::array Descriptors = {
    EffectDescriptor{.name = "Auxiliary Preset Reverb",
                     .type = effects::builtInUuid(0x265b9716, 0xfadf, 0x4b92, 0x9468),
                     .implementation = effects::uuidOf(AudioEffectType::Reverb)}};

// With a single descriptor there is nothing to choose by uuid; each call hands over a new effect.
int create(const EffectUuid & /*uuid*/, int /*sessionId*/, std::unique_ptr<EffectInterface> &effect) {
    effect = std::make_unique<PresetReverb>();
    return effects::Ok;
}

} // namespace

constinit const EffectLibrary ReverbLibrary = {
    .name = "reverb", .descriptors = Descriptors, .create = create};
