/*
 * Splits the reverb in two: the setters keep the wanted state and post it as a letter, while
 * render() and forget() work on the stage and the soft start.
 */
#pragma once

#include "effects/BuiltInEffect.h"
#include "effects/Mailbox.h"
#include "effects/dsp/Switched.h"
#include "effects/reverb/ReverbPresets.h"
#include "effects/reverb/ReverbStage.h"

// The sound in one of eleven rooms, or in none.
class PresetReverb final : public BuiltInEffect {
public:
    void forget() noexcept override;

protected:
    void initialize() override {}
    int setSampleRate(int sampleRate) override;
    void reset() override;
    int setEnabled(bool enabled) override;
    int setParameter(effects::Parameter parameter, effects::SentValue value) override;
    int getParameter(effects::Parameter parameter, effects::AskedValue &value) const override;
    void render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept override;

private:
    // Travels as one piece, so that the settings can't be paired with another letter's sample
    // rate.
    struct Letter {
        int sampleRate = 44100;
        bool playing = false;
        bool limiting = true;
        ReverbSettings settings;
    };
    // Refuses what the engine can't play, and then posts nothing.
    int setProperties(const ReverbProperties &properties);
    void apply();

    bool enabled_ = false;
    int preset_ = 0;
    ReverbProperties properties_;
    // The sample rate and the limiter switch are kept only here between posts.
    Letter letter_;
    effects::Mailbox<Letter> mailbox_;

    // Of the audio thread.
    effects::Switched<ReverbStage> stage_;
    effects::SoftStart start_;
};
