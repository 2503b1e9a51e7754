#include "decoders/alac/AlacChannel.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <functional>
#include <type_traits>

namespace {

using decoders::BitReader;

// The residuals, in an adaptive Rice code whose parameter follows their running mean. Near silence a residual
// is followed by the length of a run of zeros.
class Residuals {
public:
    Residuals(const BitReader &bits, std::size_t count, const AlacConfig &config, std::uint32_t historyFactor,
              int width)
        : bits_(bits),
          left_(count),
          multiplier_(config.pb * historyFactor / 4),
          history_(config.mb),
          mostBits_(config.kb),
          width_(width) {}

    std::int32_t next() {
        --left_;
        if (zeros_ > 0) [[unlikely]] {
            --zeros_;
            return 0;
        }
        const int parameter = std::min(static_cast<int>(std::bit_width((history_ >> 9) + 3)) - 1, mostBits_);
        const auto number = readNumber(parameter, unitOf(parameter), width_);
        const auto folded = number + (afterRun_ ? 1 : 0); // it can't be zero there, so 0 stands for 1
        afterRun_ = false;
        history_ += multiplier_ * folded - (multiplier_ * history_ >> 9);
        if (number > 0xffff) [[unlikely]]
            history_ = 0xffff;
        if (history_ < 128 && left_ > 0) [[unlikely]]
            readRun();
        return decoders::unfold(folded);
    }

    [[nodiscard]] std::size_t position() const { return bits_.position(); }
    // Whether a run of zeros was longer than the channel.
    [[nodiscard]] bool failed() const { return failed_; }

private:
    static std::uint32_t unitOf(int parameter) { return (std::uint32_t{1} << parameter) - 1; }

    // A unary quotient and a remainder. A remainder of 0 takes one bit less than the others. More than eight
    // ones are the escape to a plain number.
    std::uint32_t readNumber(int parameter, std::uint32_t unit, int plainBits) {
        constexpr int MostOnes = 8;
        const auto window = bits_.window();
        const int ones = std::countl_one(window);
        if (ones > MostOnes) [[unlikely]] {
            bits_.skip(MostOnes + 1);
            return bits_.read(plainBits);
        }
        const auto rest = static_cast<std::uint32_t>(window << (ones + 1) >> (64 - parameter));
        const bool isLong = rest >= 2;
        bits_.skip(static_cast<std::size_t>(ones + parameter + isLong));
        return static_cast<std::uint32_t>(ones) * unit + (isLong ? rest - 1 : 0);
    }

    void readRun() {
        constexpr std::uint32_t LongestRun = 0xffff;
        const int parameter = std::countl_zero(history_) + static_cast<int>((history_ + 16) >> 6) - 24;
        zeros_ = readNumber(parameter, unitOf(parameter) & unitOf(mostBits_), 16);
        failed_ |= zeros_ > left_;
        afterRun_ = zeros_ < LongestRun;
        history_ = 0;
    }

    BitReader bits_;
    std::size_t left_;
    std::uint32_t multiplier_;
    std::uint32_t history_; // the mean times 512
    int mostBits_;
    int width_;
    std::size_t zeros_ = 0;
    bool afterRun_ = false;
    bool failed_ = false;
};

constexpr std::int32_t wrap(std::uint32_t value, int unusedBits) {
    return static_cast<std::int32_t>(value << unusedBits) >> unusedBits;
}

template <typename NextResidual>
void sumUp(std::span<std::int32_t> samples, int unusedBits, NextResidual &next) {
    std::uint32_t sum = 0;
    for (auto &sample : samples)
        sample = wrap(sum += static_cast<std::uint32_t>(next()), unusedBits);
}

// Predicts from the last `order` samples, each taken relative to the one before them, and lets the
// coefficients follow the sign of the residual. A constant order lets the compiler unroll the loop over it.
// The residuals are read on the way, since the processor does both at once.
template <typename Order, typename NextResidual>
void predict(std::span<std::int32_t> samples, const AlacPredictor &predictor, Order order, int unusedBits,
             NextResidual &next) {
    // The first samples have too few before them.
    const auto start = std::min(order + 1, samples.size());
    sumUp(samples.first(start), unusedBits, next);

    std::array<std::int32_t, AlacPredictor::LastSample> taps; // for the oldest sample first
    std::reverse_copy(predictor.coefficients.begin(), predictor.coefficients.begin() + order, taps.begin());
    const int shift = predictor.shift;
    const std::uint32_t half = (1u << shift) >> 1;
    const std::uint32_t almostOne = (1u << shift) - 1;

    for (std::size_t i = start; i < samples.size(); ++i) {
        const auto *history = &samples[i - order];
        const auto base = static_cast<std::uint32_t>(history[-1]);
        const std::int32_t residual = next();
        // -1 for a negative number; (x ^ sign) - sign then negates x.
        const std::int32_t sign = residual >> 31;
        const std::uint32_t roundingUp = almostOne & static_cast<std::uint32_t>(sign);

        // The coefficients of the oldest samples move first. Each takes a share off the residual, and once
        // nothing is left the others stay. There is no branch for that, as nothing tells beforehand where it
        // will be.
        std::int64_t left = -std::abs(std::int64_t{residual});
        std::uint32_t sum = half;
        for (std::size_t j = 0; j < order; ++j) {
            const auto difference = static_cast<std::int32_t>(static_cast<std::uint32_t>(history[j]) - base);
            sum += static_cast<std::uint32_t>(taps[j]) * static_cast<std::uint32_t>(difference);

            const std::int32_t falling = difference >> 31;
            const std::int32_t step = falling | static_cast<std::int32_t>(difference != 0);
            taps[j] += ((step ^ sign) - sign) & static_cast<std::int32_t>(left >> 63);
            const auto size =
                static_cast<std::uint32_t>(difference ^ falling) - static_cast<std::uint32_t>(falling);
            left += static_cast<std::int64_t>(j + 1) * ((size + roundingUp) >> shift);
        }
        const auto predicted = base + static_cast<std::uint32_t>(static_cast<std::int32_t>(sum) >> shift);
        samples[i] = wrap(predicted + static_cast<std::uint32_t>(residual), unusedBits);
    }
}

template <typename NextResidual>
void restore(std::span<std::int32_t> samples, const AlacPredictor &predictor, int unusedBits,
             NextResidual next) {
    if (predictor.order == 0)
        std::generate(samples.begin(), samples.end(), std::ref(next));
    else if (predictor.order == AlacPredictor::LastSample)
        sumUp(samples, unusedBits, next);
    else if (predictor.order == 4)
        predict(samples, predictor, std::integral_constant<std::size_t, 4>(), unusedBits, next);
    else if (predictor.order == 8)
        predict(samples, predictor, std::integral_constant<std::size_t, 8>(), unusedBits, next);
    else
        predict(samples, predictor, predictor.order, unusedBits, next);
}

} // namespace

void AlacPredictor::read(BitReader &bits) {
    mode = static_cast<int>(bits.read(4));
    shift = static_cast<int>(bits.read(4));
    historyFactor = bits.read(3);
    order = bits.read(5);
    for (auto &coefficient : std::span(coefficients).first(order))
        coefficient = static_cast<std::int16_t>(bits.readSigned(16));
}

// With all calls inlined, the state of the residuals stays in registers.
[[gnu::flatten]] bool alacDecodeChannel(BitReader &bits, std::span<std::int32_t> samples,
                                        const AlacConfig &config, const AlacPredictor &predictor, int width) {
    const int unusedBits = 32 - width;
    Residuals residuals(bits, samples.size(), config, predictor.historyFactor, width);
    if (predictor.mode == 0)
        restore(samples, predictor, unusedBits, [&] { return residuals.next(); });
    else
        restore(samples, predictor, unusedBits, [&, sum = std::uint32_t{0}]() mutable {
            return wrap(sum += static_cast<std::uint32_t>(residuals.next()), unusedBits);
        });
    bits.setPosition(residuals.position());
    return !residuals.failed();
}
