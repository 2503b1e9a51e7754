#pragma once

#include "effects/EffectProtocol.h"

#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

struct EffectDescriptor {
    std::string_view name;
    EffectUuid type;
    EffectUuid implementation;
};

// A family of effects that share their processing: processing a block with one of them applies them all.
struct EffectLibrary {
    std::string_view name;
    std::span<const EffectDescriptor> descriptors;
    int (*create)(const EffectUuid &uuid, int sessionId, std::unique_ptr<EffectInterface> &effect);
};

// An effect that the factory made. It outlives its library:
// then it changes no sound and refuses every command.
class EffectEntry final : public EffectInterface {
public:
    EffectEntry(const EffectLibrary &library, std::unique_ptr<EffectInterface> effect);
    ~EffectEntry() override;

    int process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept override;
    void forget() noexcept override;
    int command(EffectCommand code, std::span<const std::byte> data, std::span<std::byte> reply) override;

    const EffectLibrary &library() const { return library_; }

private:
    friend class EffectsFactory;
    const EffectLibrary &library_;
    std::unique_ptr<EffectInterface> effect_; // null once the libraries are unloaded
};

// Finds the library that implements an effect and has it make one.
class EffectsFactory {
public:
    static EffectsFactory &instance();

    int EffectCreate(const EffectUuid &uuid, int sessionId, std::unique_ptr<EffectEntry> &handle);

    // Takes the effects away from all entries. None of them may be processing a block.
    void unloadAllLibraries();

private:
    friend class EffectEntry;
    std::mutex lock_; // guards the entries and their effects, and keeps commands apart
    std::vector<EffectEntry *> entries_;
};
