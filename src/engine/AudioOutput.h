#pragma once

#include "engine/core/RaResult.h"

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>

struct AudioFormat {
    int sampleRate = 0;
    int channels = 0; // 1 or 2
    bool operator==(const AudioFormat &) const = default;
};

// Fills the block with interleaved samples and answers how many of them are sound; the rest is silence. The
// output calls it on a thread of its own, with at most 4096 frames at a time.
using RenderCallback = std::function<std::size_t(std::span<std::int16_t> samples)>;
// The last so many frames of sound and silence won't be heard: what the output is given next takes their
// place. On the same thread.
using TakeBackCallback = std::function<void(std::size_t frames)>;

// What the engine needs of the machine's sound: a callback that is asked for sound, volume and pan after it.
// Volume and pan may be set from any thread, also from within the callback; the rest belongs to the player's.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;
    // Any rate will do. An open output is closed first; it stays silent until start.
    [[nodiscard]] virtual RaResult open(AudioFormat format, RenderCallback render) = 0;
    // Before open. An output that can take sound back may ask for much more of it ahead, so that it lasts
    // while a busy machine leaves no time for more.
    virtual void setTakeBack(TakeBackCallback /*takeBack*/) {}
    // Any thread: other sound, or the same in another way, is to be heard at once, not behind what was handed
    // over before.
    virtual void renew() {}

    virtual RaResult start() = 0;
    // At once, without playing out what was handed over. The callback isn't running any more when it returns.
    virtual void stop() = 0;
    // 0 to 1; 0 after open. The sound glides to a new volume within a block, and from silence after a start.
    virtual void setVolume(float volume) = 0;
    virtual void setPan(float pan) = 0; // -1 left, 0 middle, 1 right
    // From the callback to the ear; within the callback, for the block that it fills.
    [[nodiscard]] virtual std::chrono::milliseconds latency() const = 0;
};

using AudioOutputFactory = std::function<std::unique_ptr<AudioOutput>()>;
