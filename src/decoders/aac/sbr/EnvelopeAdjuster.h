#pragma once

#include "decoders/aac/sbr/QmfFilterBank.h"
#include "decoders/aac/sbr/SbrFrameData.h"

namespace decoders::aac {

// Gives one channel's copied bands the levels that the stream tells, and adds noise and tones to them.
class EnvelopeAdjuster {
public:
    void run(const SbrHeader &header, const FrequencyBands &bands, const SbrChannelData &data,
             const SbrLevels &levels, QmfSlot *spectrum) noexcept;
    // The range has changed: nothing leads over from the last frame.
    void restart() noexcept { m_isStarting = true; }

private:
    // For the replicated range, from its first band on.
    using Row = std::array<float, MostSbrBands>;
    struct Envelope {
        int index, start, end;
        bool isTransient;
    };
    struct Energies {
        Row wanted{}, copied{};
        Row noiseShare{}; // Of what is wanted.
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

    bool m_isStarting = true;
    bool m_beginsWithTransient = false; // The last frame ended with one.
    std::array<bool, QmfBands> m_hasTone{};
    std::array<Gains, Remembered> m_recent{}; // Of the latest slots, in a ring.
    int m_latest = 0;
    int m_noise = 0; // Where in the noise table,
    int m_phase = 0; // and in which quarter of its turn a tone is.
};

} // namespace decoders::aac
