#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Converts interleaved 16-bit sound from one sample rate to another, block after block without a seam and
// without drift: band-limited interpolation with a windowed sinc, or linear interpolation.
class Resampler {
public:
    enum class Method { Filtered, Linear };

    explicit Resampler(Method interpolation) : method_(interpolation) {}

    // Starts a new stream.
    void Setup(int fromRate, int toRate, int channelCount, double gain = 1.0);
    // Appends what the input so far allows; the rest comes with the next block.
    void Convert(std::span<const std::int16_t> input, std::vector<std::int16_t> &output);
    // Ends the stream: appends what still waits for following input, as if silence followed.
    void Finish(std::vector<std::int16_t> &output);

private:
    void produce(std::size_t frames, std::vector<std::int16_t> &output);
    void appendFiltered(const std::int16_t *at, int phase, std::vector<std::int16_t> &output) const;
    void appendLinear(const std::int16_t *at, int phase, std::vector<std::int16_t> &output) const;

    Method method_;
    int channels_ = 1;
    std::int64_t inputRate_ = 1;
    std::int64_t outputRate_ = 1;
    std::int64_t scale_ = 0;
    int tableStep_ = 0;     // through the filter per input sample, in 1/128 entries
    std::size_t reach_ = 0; // input frames that an output sample needs on either side
    std::size_t next_ = 0;  // input frame at or before the next output sample ...
    std::int64_t part_ = 0; // ... and how far behind it that lies, in 1/outputRate
    std::vector<std::int16_t> waiting_;
};
