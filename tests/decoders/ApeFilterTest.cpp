/*
 * Compares the adaptive APE filter with a slow one that follows the same arithmetic but never
 * discards or moves its history. Both get the same random residuals, for several tap counts and
 * for versions on either side of 3980, where the adaptation changes. The results have to match
 * exactly, in stereo and in mono.
 */
#include "decoders/ape/ApeFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

namespace {

// The same filter without a thought for speed: it keeps every sample that ever was.
std::vector<std::int32_t> restorePlainly(const std::vector<std::int32_t> &residuals, std::size_t taps,
                                         int shift, int version) {
    // The zeros stand for the samples before the first, so the window of `taps` entries is full
    // from the start.
    std::vector<std::int16_t> coefficients(taps), past(taps), steps(taps);
    std::vector<std::int32_t> samples;
    std::int64_t mean = 0;
    for (const auto residual : residuals) {
        const auto first = past.size() - taps;
        std::int64_t sum = 1 << (shift - 1);
        for (std::size_t i = 0; i < taps; ++i) {
            // The sum takes the coefficient before its update, so the order of these lines
            // matters.
            sum += coefficients[i] * past[first + i];
            const int step = residual < 0 ? steps[first + i] : residual > 0 ? -steps[first + i] : 0;
            coefficients[i] = static_cast<std::int16_t>(coefficients[i] + step);
        }
        const auto sample = residual + static_cast<std::int32_t>(sum >> shift);
        samples.push_back(sample);
        // The history is limited to 16 bits, while the output keeps the whole sample.
        past.push_back(static_cast<std::int16_t>(std::clamp(sample, -32768, 32767)));

        const std::int64_t size = std::abs(sample);
        int step = 4;
        if (version >= 3980) {
            // With a mean of 100, a size of 301 gives 32, 134 gives 16 and 133 gives 8. The mean
            // is updated only after the choice.
            step = size > 3 * mean ? 32 : 3 * size > 4 * mean ? 16 : 8;
            mean += (size - mean) / 16;
        }
        // The sign is opposite to the sample's, so a coefficient grows where residual and past
        // sample agree in sign.
        steps.push_back(static_cast<std::int16_t>(sample < 0 ? step : sample > 0 ? -step : 0));
        // Steps fade with age: 32 becomes 16, 8 and at last 4, an older version's 4 becomes 2 and
        // 1.
        for (const std::size_t back : version >= 3980 ? std::vector{1, 2, 8} : std::vector{4, 8})
            steps[steps.size() - 1 - back] >>= 1;
    }
    return samples;
}

} // namespace

TEST(ApeFilter, isAsGoodAsAPlainOne) {
    std::mt19937 random(1);
    std::normal_distribution<float> noise;
    std::vector<std::int32_t> residuals[2];
    for (int i = 0; i < 3000; ++i)
        for (auto &channel : residuals) // soft, silent and loud beyond 16 bits
            channel.push_back(static_cast<std::int32_t>(noise(random) * (i < 1000   ? 50
                                                                         : i < 1100 ? 0
                                                                                    : 20'000)));

    for (const int version : {3970, 3990})
        for (const auto &[taps, shift] : {std::pair{16, 11}, {32, 10}, {64, 11}, {256, 13}, {1280, 15}}) {
            SCOPED_TRACE(testing::Message() << taps << " taps, version " << version);
            ApeFilter stereo(taps, shift), mono(taps, shift);
            auto left = residuals[0], right = residuals[1], single = residuals[1];
            // Works in place, so the lists hold samples afterwards; `single` began as a copy of
            // the right residuals.
            stereo.restore(left, right, version);
            mono.restore(single, {}, version);
            const auto count = static_cast<std::size_t>(taps);
            EXPECT_TRUE(left == restorePlainly(residuals[0], count, shift, version));
            EXPECT_TRUE(right == restorePlainly(residuals[1], count, shift, version));
            EXPECT_TRUE(single == right);
        }
}
