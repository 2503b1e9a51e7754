#pragma once

#include "decoders/aac/sbr/QmfFilterBank.h"
#include "decoders/aac/sbr/SbrFrameData.h"

namespace decoders::aac {

// SBR envelope adjustment: scales one channel's patched bands to the transmitted energies,
// and adds noise and sinusoids.
class EnvelopeAdjuster {
public:
    void run(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
             const SbrLevels &levels, QmfSlot *spectrum) noexcept;
    // The range has changed: nothing is smoothed across from the last frame.
    void restart() noexcept { isStarting_ = true; }

private:
    // For the replicated range, from its first band on.
    using Row = std::array<float, MostSbrBands>;
    struct Envelope {
        int index, start, end;
        bool isTransient;
    };
    struct Energies {
        Row wanted{}, copied{};
        Row noiseShare{}; // of what is wanted
        std::array<bool, MostSbrBands> isBesideTone{};
    };
    struct Gains {
        Row copied{}, noise{}, tone{};
    };

    void findTones(const FrequencyBands &bands, const SbrChannelData &data,
                   const Envelope &envelope) noexcept;
    [[nodiscard]] Energies findEnergies(const FrequencyBands &bands, const SbrChannelData &data,
                                        const SbrLevels &levels, const Envelope &envelope, bool interpolates,
                                        const QmfSlot *spectrum) const noexcept;
    [[nodiscard]] Gains findGains(const FrequencyBands &bands, const Energies &energies, bool isTransient,
                                  int limiterGain) const noexcept;
    void apply(const Gains &gains, const FrequencyBands &bands, const Envelope &envelope, bool isSmooth,
               QmfSlot *spectrum) noexcept;

    static constexpr int Remembered = 5;

    bool isStarting_ = true;
    bool beginsWithTransient_ = false; // the last frame ended with one
    std::array<bool, QmfBands> hasTone_{};
    std::array<Gains, Remembered> recent_{}; // of the latest slots, in a ring buffer
    int latest_ = 0;
    int noise_ = 0; // where in the noise table,
    int phase_ = 0; // and in which quarter of its turn a tone is
};

} // namespace decoders::aac
