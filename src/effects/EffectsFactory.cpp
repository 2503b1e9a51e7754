#include "effects/EffectsFactory.h"

#include "effects/bundle/BundleLibrary.h"
#include "effects/reverb/ReverbLibrary.h"

#include <algorithm>

EffectEntry::EffectEntry(const EffectLibrary &library, std::unique_ptr<EffectInterface> effect)
    : library_(library), effect_(std::move(effect)) {}

EffectEntry::~EffectEntry() {
    auto &factory = EffectsFactory::instance();
    const std::lock_guard lock(factory.lock_);
    std::erase(factory.entries_, this);
    effect_.reset();
}

int EffectEntry::process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    return effect_ ? effect_->process(input, output, frames) : effects::LibraryGone;
}

void EffectEntry::forget() noexcept {
    if (effect_)
        effect_->forget();
}

int EffectEntry::command(EffectCommand code, std::span<const std::byte> data, std::span<std::byte> reply) {
    const std::lock_guard lock(EffectsFactory::instance().lock_);
    return effect_ ? effect_->command(code, data, reply) : effects::LibraryGone;
}

EffectsFactory &EffectsFactory::instance() {
    static auto &factory = *new EffectsFactory;
    return factory;
}

int EffectsFactory::EffectCreate(const EffectUuid &uuid, int sessionId,
                                 std::unique_ptr<EffectEntry> &handle) {
    const std::lock_guard lock(lock_);
    for (const auto *library : {&BundleLibrary, &ReverbLibrary}) {
        if (std::ranges::find(library->descriptors, uuid, &EffectDescriptor::implementation) ==
            library->descriptors.end())
            continue;
        std::unique_ptr<EffectInterface> effect;
        const int result = library->create(uuid, sessionId, effect);
        if (result == effects::Ok) {
            handle = std::make_unique<EffectEntry>(*library, std::move(effect));
            entries_.push_back(handle.get());
        }
        return result;
    }
    return effects::NotFound;
}

void EffectsFactory::unloadAllLibraries() {
    const std::lock_guard lock(lock_);
    for (auto *entry : entries_)
        entry->effect_.reset();
}
