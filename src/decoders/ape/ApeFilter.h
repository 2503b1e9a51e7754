#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

// A sign-LMS adaptive filter: predicts each channel from its last 16 to 1280 samples.
class ApeFilter {
public:
    // The prediction is the sum divided by 2^shift.
    ApeFilter(int taps, int shift);

    // Turns residuals into samples; `right` is empty for one channel.
    // File versions before 3980 adapted more simply.
    void restore(std::span<std::int32_t> left, std::span<std::int32_t> right, int version);

private:
    struct Channel {
        std::vector<std::int16_t> coefficients;
        // For each past sample, the oldest first:
        // the sample as far as it fits, and how much its coefficient moves.
        std::vector<std::int16_t> samples;
        std::vector<std::int16_t> steps;
        std::int32_t mean = 0;

        explicit Channel(std::size_t taps);
        template <int Taps>
        std::int32_t restore(std::int32_t residual, std::size_t next, int shift, int version);
        std::int16_t step(std::int32_t sample);
    };
    template <int Taps>
    void restore(std::span<std::int32_t> left, std::span<std::int32_t> right, int version);

    int taps_;
    int shift_;
    std::array<Channel, 2> channels_;
    std::size_t next_; // where the next sample goes in the histories
};
