#pragma once

#include "engine/core/RaResult.h"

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
// output calls it on a thread of its own, with at most 4096 frames at a time, always a multiple of 4.
using RenderCallback = std::function<std::size_t(std::span<std::int16_t> samples)>;

// What the engine needs of the machine's sound: a callback that is asked for sound, volume and pan after it.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;
    // Any rate will do. An open output is closed first; it stays silent until start.
    [[nodiscard]] virtual RaResult open(AudioFormat format, RenderCallback render) = 0;
    virtual RaResult start() = 0;
    // At once, without playing out what was handed over. The callback isn't running any more when it returns.
    virtual void stop() = 0;
    virtual void setVolume(float volume) = 0; // 0 to 1; 0 after open
    virtual void setPan(float pan) = 0;       // -1 left, 0 middle, 1 right
};

using AudioOutputFactory = std::function<std::unique_ptr<AudioOutput>()>;
