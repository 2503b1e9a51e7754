#pragma once

#include <array>
#include <cstdint>
#include <span>

// The last stage of the prediction: a few coefficients for a channel's last sample and its latest changes,
// and with two channels for those of the other one too.
class ApePredictor {
public:
    // Turn residuals into samples.
    void restore(std::span<std::int32_t> samples);
    void restore(std::span<std::int32_t> left, std::span<std::int32_t> right);

private:
    struct Channel {
        std::array<std::int32_t, 4> ownCoefficients{360, 317, -109, 98};
        std::array<std::int32_t, 5> otherCoefficients{};
        // The last sample, then its changes, the latest first.
        std::array<std::int32_t, 5> terms{};
        std::array<std::int32_t, 5> signs{};
        std::int32_t output = 0;

        std::int32_t enter(std::int32_t sample);
    };
    static std::int32_t restore(std::int32_t residual, Channel &channel, const Channel &other);

    std::array<Channel, 2> channels_;
};
