#pragma once

#include "decoders/aac/FilterBank.h"
#include "decoders/aac/RawFrame.h"

namespace decoders::aac {

// The steps from a channel's quantised lines to its spectrum, in the order in which they are taken.

// False when a line is larger than any sound: the frame is damaged.
[[nodiscard]] bool dequantize(const ChannelStream &channel, Samples &spectrum) noexcept;

// Perceptual noise substitution (PNS): bands that are only described by their energy.
class NoiseGenerator {
public:
    void fill(const ChannelStream &channel, Samples &spectrum) noexcept;
    // Where both channels of a pair have noise in a band that is marked as common, it is the same noise.
    void fill(const ChannelElement &element, const ChannelStream &left, const ChannelStream &right,
              Samples &leftSpectrum, Samples &rightSpectrum) noexcept;

private:
    void fillBand(float *lines, int count, int energy) noexcept;
    std::uint32_t state_ = 0;
};

// M/S and intensity stereo: mid and side become left and right, and intensity bands of the right channel a
// copy of the left ones, noise or not.
void separateStereo(const ChannelElement &element, const ChannelStream &left, const ChannelStream &right,
                    Samples &leftSpectrum, Samples &rightSpectrum) noexcept;

// Temporal noise shaping: the filter that gives the noise the shape of the sound in time, and its inverse for
// spectra that are to be compared with those in the stream.
void shape(const ChannelStream &channel, int objectType, Samples &spectrum) noexcept;
void unshape(const ChannelStream &channel, int objectType, Samples &spectrum) noexcept;

} // namespace decoders::aac
