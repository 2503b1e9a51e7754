#pragma once

#include "effect-settings/AppleCRaAudioEffect.h"

// One of the user's sound effects: what it is set to, and the handle through which that reaches the sound.
// AudioEffectManager has the one object of each. Main thread.
class AudioEffect {
public:
    explicit AudioEffect(AppleCRaAudioEffect handle) : audioEffect_(std::move(handle)) {}
    AudioEffect(const AudioEffect &) = delete;
    AudioEffect &operator=(const AudioEffect &) = delete;
    virtual ~AudioEffect() = default;

    // Applies the saved value again.
    virtual void setAudioEffectWithLastValue() {}
    // Forgets what the effect still holds of the last song; its setting stays.
    void reset() { audioEffect_.Reset(); }

    [[nodiscard]] const AppleCRaAudioEffect &audioEffect() const { return audioEffect_; }

protected:
    AppleCRaAudioEffect audioEffect_;
};
