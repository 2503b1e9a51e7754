/*
 * Creates the bundle's effects on request and ties each to its audio session. The UUID is looked
 * up in a table whose positions double as BundleEffectType values, and the session id picks the
 * BundleSession. Effects with the same id get the same session, and so the same settings and core.
 */
#include "effects/bundle/BundleLibrary.h"

#include "effects/AudioEffectType.h"
#include "effects/bundle/EqualizerEffect.h"
#include "effects/bundle/StrengthEffect.h"
#include "effects/bundle/VolumeEffect.h"

#include <algorithm>
#include <map>

using effects::builtInUuid;
using effects::uuidOf;

namespace {

constexpr EffectUuid Boost = builtInUuid(0x3b106980, 0xfe1b, 0x42a8, 0xb9ba);

// In the order of BundleEffectType.
constexpr std::array Descriptors = {
    EffectDescriptor{"Dynamic Bass Boost", Boost, uuidOf(AudioEffectType::BassBoost)},
    EffectDescriptor{"Dynamic Treble Boost", Boost, uuidOf(AudioEffectType::TrebleBoost)},
    EffectDescriptor{"Virtualizer", builtInUuid(0x707c2899, 0xf2e4, 0x427b, 0xbf25),
                     uuidOf(AudioEffectType::Virtualizer)},
    EffectDescriptor{"Equalizer", builtInUuid(0xb0ac88b8, 0x4890, 0x48d9, 0x91b6),
                     uuidOf(AudioEffectType::Equalizer)},
    EffectDescriptor{"Volume", builtInUuid(0xe9f0fcf8, 0x62b8, 0x493f, 0xb95e),
                     uuidOf(AudioEffectType::Volume)},
};
// Checks the number of entries only. Their order has to be kept by hand, because create() casts
// the position found to a BundleEffectType.
static_assert(Descriptors.size() == static_cast<std::size_t>(BundleEffectType::Count));
static_assert(std::ranges::find(Descriptors, EffectUuid(), &EffectDescriptor::implementation) ==
              Descriptors.end());

// The settings and the sound of an audio session live as long as one of its effects.
std::shared_ptr<BundleSession> sessionOf(int id) {
    // The map holds weak pointers, so only the effects keep a session alive. It is never
    // destroyed, which keeps it usable by effects that are still created while the program's
    // static objects are torn down.
    static auto &sessions = *new std::map<int, std::weak_ptr<BundleSession>>;
    std::erase_if(sessions, [](const auto &entry) { return entry.second.expired(); });
    // An id that is new, or whose effects have all gone, yields a null pointer here and gets a
    // fresh session with default settings.
    auto session = sessions[id].lock();
    if (!session)
        sessions[id] = session = std::make_shared<BundleSession>();
    return session;
}

int create(const EffectUuid &uuid, int sessionId, std::unique_ptr<EffectInterface> &effect) {
    // Looked up before the session is fetched, so an unknown UUID neither makes a session nor
    // touches `effect`.
    const auto *const found = std::ranges::find(Descriptors, uuid, &EffectDescriptor::implementation);
    if (found == Descriptors.end())
        return effects::InvalidArgument;
    const auto type = static_cast<BundleEffectType>(found - Descriptors.begin());
    auto session = sessionOf(sessionId);
    if (type == BundleEffectType::Equalizer)
        effect = std::make_unique<EqualizerEffect>(std::move(session));
    else if (type == BundleEffectType::Volume)
        effect = std::make_unique<VolumeEffect>(std::move(session));
    else
        effect = std::make_unique<StrengthEffect>(std::move(session), type);
    return effects::Ok;
}

} // namespace

constinit const EffectLibrary BundleLibrary = {
    .name = "bundle", .descriptors = Descriptors, .create = create};
