#pragma once

#include "effects/Mailbox.h"
#include "effects/bundle/BoostStage.h"
#include "effects/bundle/GraphicEqualizer.h"
#include "effects/bundle/OffsetRemover.h"
#include "effects/bundle/Virtualizer.h"
#include "effects/dsp/Switched.h"

#include <optional>

// All that the bundle's effects are set to. What is absent is switched off.
struct BundleSettings {
    int sampleRate = 44100;
    bool limiting = false;
    std::optional<double> widening;                   // 0 to 1
    std::optional<GraphicEqualizer::Gains> equalizer; // dB
    int bass = 0;                                     // 0 to BoostStage::HighestGain
    int treble = 0;                                   // likewise
    int balance = 0; // dB; below 0 the right side is turned down, above 0 the left
};

// The sound processing that the bundle's five effects share: virtualizer, equalizer, bass, treble, balance.
class BundleCore {
public:
    // From any one thread; the sound follows from its next block on, without a click.
    void apply(const BundleSettings &settings) { mailbox_.post(settings); }

    // For the audio thread. While nothing is switched on, every sample passes as it is.
    void Process(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept;
    void forget() noexcept; // the sound so far

private:
    void configure(const BundleSettings &settings);
    bool idle() const;

    effects::Mailbox<BundleSettings> mailbox_;
    effects::SoftStart start_;

    // Taken out first, so that nothing lies behind the limiters that could
    // push a sample over their threshold.
    effects::Switched<OffsetRemover> offset_;
    effects::Switched<Virtualizer> virtualizer_;
    effects::Switched<GraphicEqualizer> equalizer_;
    effects::Switched<BoostStage> bass_{BoostStage(BoostStage::Band::Bass)};
    effects::Switched<BoostStage> treble_{BoostStage(BoostStage::Band::Treble)};
    effects::Glide<effects::Frame> balance_{effects::Unity};
};
