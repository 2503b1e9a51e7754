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

// Fills the block with interleaved samples and answers how many of them are sound; the rest is silence. At
// most 4096 frames are asked for at a time.
using RenderCallback = std::function<std::size_t(std::span<std::int16_t> samples)>;
// The last so many frames of sound and silence won't be heard: what the output is given next takes their
// place.
using TakeBackCallback = std::function<void(std::size_t frames)>;

// What the engine needs of the machine's sound: a callback that is asked for sound, on a thread of the
// output's own, with volume and pan after it. Volume and pan may be set from any thread, also from within the
// callback; the rest belongs to the player's.
//
// A busy machine may leave the program no time for a second. So an output that can take sound back asks for
// it long before it is heard, and yet every change is heard at once:
// 1. The player changes what it plays, or how, and then calls renew.
// 2. The output finds out how much it has that won't be heard in the next moment, and takes that back.
// 3. The player goes back in the song by what of it was sound, and lets the effects hear the half second
//    before that once more: they shall remember nothing else. So long it keeps what has been heard.
// 4. The output asks for sound in place of the old and fades over to it, so that nothing clicks.
// Where nothing can be faded over, before a silence and at a jump, the player sets the volume to 0 for the
// last block, and what follows begins from there.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;
    // Any rate will do. An open output is closed first; it stays silent until start.
    [[nodiscard]] virtual RaResult open(AudioFormat format, RenderCallback render) = 0;
    // Before open, by a player that can go back.
    virtual void setTakeBack(TakeBackCallback /*takeBack*/) {}
    virtual void renew() {} // any thread; one that only starts has nothing to renew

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
