#pragma once

#include "decoders/aac/FilterBank.h"
#include "support/BitWriter.h"

#include <vector>

// Makes the AAC streams that the samples don't have. All bands share one scale factor, which is plenty for
// steady tones at 44100 Hz.
class AacEncoder {
public:
    enum class Element { Single = 0, Pair = 1, LowFrequency = 3 };

    explicit AacEncoder(std::vector<Element> elements);

    // One frame of 1024 samples for each channel, on the scale of 16 bits. Returns a raw data block, which
    // has the given elements at its beginning and at its end.
    std::vector<std::uint8_t> encode(const std::vector<std::vector<float>> &sound, BitWriter begin = {},
                                     const BitWriter &end = {});

    // Frames without any lines, whose sound is all predicted from the frames before.
    struct LongTermPrediction {
        std::uint32_t lag, coefficient;
    };
    std::vector<std::uint8_t> predict(LongTermPrediction prediction) const;
    std::vector<std::uint8_t> predictMain() const;

private:
    using Window = std::array<float, 2 * decoders::aac::FrameLength>;

    std::vector<Element> elements_;
    std::vector<Window> windows_; // the last two frames of each channel
    decoders::aac::FilterBank filterBank_;
};

// One frame around up to four raw data blocks. The configuration is that of the header's channels, 0 to 7.
std::vector<std::uint8_t> adtsFrame(const std::vector<std::vector<std::uint8_t>> &blocks, int objectType,
                                    int channelConfiguration);
