#pragma once

#include "effects/EffectProtocol.h"
#include "effects/RenderGate.h"

#include <atomic>
#include <cstddef>
#include <memory>
#include <mutex>
#include <vector>

class CRaAudioEffect;

// The one object through which the player reaches the sound effects: the data sink tells it the format of the
// sound, the audio output hands it every block just before it is played, and the effect screens fetch from it
// the effects that they adjust.
class CRaAudioEffectManager {
public:
    // Made on first use, for two channels at 44100 Hz and without an effect. It stays valid until the process
    // ends: after ReleaseInstance it is as fresh as a new one.
    static CRaAudioEffectManager &Instance();

    // Takes all effects out of the sound. Effects that the screens still hold then refuse every command.
    static void ReleaseInstance();

    // Runs the effects over interleaved signed 16-bit stereo samples, in place. For the audio thread: it
    // never allocates, prints or waits for a slower thread. Any number of whole frames will do.
    void Process(void *samples, std::size_t byteCount) noexcept;

    // For the audio thread: whether somebody has adjusted an effect since it was asked last.
    [[nodiscard]] bool TakeChange() noexcept;

    // For the audio thread, where other sound begins than was played before, after a jump or in the next
    // song: nothing of the old sound is heard any more, and the new one comes in softly.
    void Forget() noexcept;

    // While the format is one that an effect can't work on, the effect leaves the sound as it is.
    void SetFormat(int channels, int sampleRate);

    // The effect of an implementation UUID, made on first use; null when there is no such effect.
    std::shared_ptr<CRaAudioEffect> GetEffect(const EffectUuid &uuid);

private:
    struct Chain {
        std::vector<std::shared_ptr<CRaAudioEffect>> effects;
        std::vector<CRaAudioEffect *> turns; // one effect of each library, in the order in which they play
    };

    CRaAudioEffectManager();
    void replaceChain(std::unique_ptr<const Chain> chain);

    std::mutex lock_; // guards the configuration and who may replace the chain
    EffectConfigBlock config_;
    std::unique_ptr<const Chain> chain_;

    std::atomic<const Chain *> playing_; // what the audio thread sees of the chain
    effects::RenderGate gate_;
};

// Announces the format of the sound that is about to be played.
void AudioEffectSetFormat(int channels, int sampleRate);
