#pragma once

#include "decoders/BitReader.h"

#include <array>
#include <cstdint>

namespace decoders::aac {

constexpr int StereoBands = 20;

// The parametric stereo data of a frame: quantised parameters for each band.
class StereoData {
public:
    // For every frame: unless data follow, the image stays as it was at the end of the last one.
    void hold() noexcept;
    // Data that can't be understood change nothing.
    void read(BitReader &bits);

    struct Envelope {
        int end; // In QMF time slots. It begins where the one before ends.
        std::array<std::int8_t, StereoBands> levels; // of left over right
        std::array<std::int8_t, StereoBands> coherences;
    };
    // Whether there has been an image at all.
    [[nodiscard]] bool isPresent() const noexcept { return isPresent_; }
    [[nodiscard]] int envelopeCount() const noexcept { return envelopeCount_; }
    [[nodiscard]] const Envelope &envelope(int index) const noexcept { return envelopes_[index]; }
    [[nodiscard]] bool hasFineLevels() const noexcept { return levels_.mode >= FirstFineMode; }
    // The second of the standard's two ways to mix.
    [[nodiscard]] bool mixesByRotation() const noexcept { return coherences_.mode >= FirstFineMode; }

private:
    static constexpr int FirstFineMode = 3;
    static constexpr int MostEnvelopes = 5;
    static constexpr int MostBands = 34;

    struct Parameter {
        bool isUsed = false;
        int mode = 0;                                // modulo 3 it stands for 10, 20 or 34 bands
        std::array<std::int8_t, MostBands> values{}; // of the latest envelope
    };
    bool readHeader(BitReader &bits);
    void finishEnvelopes(int count) noexcept;

    bool isPresent_ = false;
    bool isUnderstood_ = false; // the last header was
    bool hasExtension_ = false;
    Parameter levels_, coherences_;
    int envelopeCount_ = 0;
    std::array<Envelope, MostEnvelopes> envelopes_;
};

} // namespace decoders::aac
