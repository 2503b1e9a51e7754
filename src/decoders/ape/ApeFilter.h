#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Predicts a channel from its last samples, 16 to 1280 of them, with coefficients that follow the sign of
// every residual.
class ApeFilter {
public:
    // The prediction is the sum divided by 2^shift.
    ApeFilter(int taps, int shift);

    // Turns residuals into samples. File versions before 3980 adapted more simply.
    void restore(std::span<std::int32_t> values, int version);

private:
    template <int Taps>
    void restore(std::span<std::int32_t> values, int version);
    std::int16_t adaptation(std::int32_t output);

    int m_taps;
    int m_shift;
    std::vector<std::int16_t> m_coefficients;
    // For each past sample, the oldest first: the sample as far as it fits, and how much its coefficient
    // moves.
    std::vector<std::int16_t> m_samples;
    std::vector<std::int16_t> m_steps;
    std::size_t m_next; // Where the next one goes.
    std::int32_t m_mean = 0;
};
