/*
 * Builds ALAC packets bit by bit, with freely chosen tap counts, modes, shifts, channel mixing and
 * split-off low bytes. An element's samples are mixed, predicted by residuals() and coded by
 * writeResiduals(), which puts its numbers out through writeNumber(). Taps and history adapt to
 * values already written, so a decoder can follow in step without extra data. The constants below
 * also go into the cookie or the element, so that both sides count alike.
 */
#include "AlacEncoder.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

namespace {

constexpr std::uint32_t HistoryMultiplier = 40;
constexpr std::uint32_t InitialHistory = 10;
constexpr int MostBits = 14;
constexpr int MixBits = 2;

// Keeps the lowest `width` bits and spreads the topmost of them as the sign: wrap(40000, 16) gives
// -25536. The width has to be from 1 to 32.
std::int32_t wrap(std::int64_t value, int width) {
    return static_cast<std::int32_t>(static_cast<std::uint32_t>(value) << (32 - width)) >> (32 - width);
}

std::vector<std::int32_t> differences(const std::vector<std::int32_t> &samples, int width) {
    auto result = samples;
    for (std::size_t i = 1; i < samples.size(); ++i)
        result[i] = wrap(std::int64_t{samples[i]} - samples[i - 1], width);
    return result;
}

// The residuals of the adaptive prediction. `taps` belong to the newest sample first and are changed.
std::vector<std::int32_t> residuals(const std::vector<std::int32_t> &samples, std::vector<int> taps,
                                    int shift, int width) {
    if (taps.empty())
        return samples;
    auto result = differences(samples, width);
    const auto order = taps.size();
    if (order == 31)
        return result;
    // A prediction needs order + 1 earlier samples, so the first value stays whole and the next
    // `order` stay plain differences.
    for (std::size_t i = order + 1; i < samples.size(); ++i) {
        const auto top = samples[i - order - 1];
        // Half of what the shift divides by, to round to the nearest; it is 0 for a shift of 0.
        std::int64_t sum = (1 << shift) / 2;
        for (std::size_t j = 0; j < order; ++j)
            sum += std::int64_t{taps[j]} * wrap(std::int64_t{samples[i - 1 - j]} - top, 32);
        result[i] = wrap(std::int64_t{samples[i]} - top - (wrap(sum, 32) >> shift), width);

        std::int64_t left = result[i];
        const int direction = left > 0 ? 1 : -1;
        // Goes from the oldest sample to the newest, moving a tap by one at most, until the
        // residual is used up. The shift rounds down: a difference of 100 shifted by 9 takes
        // nothing from a positive residual, but moves a negative one by `weight` towards 0.
        for (std::size_t weight = 1; weight <= order && left * direction > 0; ++weight) {
            const std::int64_t difference = wrap(std::int64_t{top} - samples[i - order - 1 + weight], 32);
            const int sign = difference > 0 ? 1 : difference < 0 ? -1 : 0;
            taps[order - weight] -= direction * sign;
            left -= static_cast<std::int64_t>(weight) * (direction * difference * sign >> shift);
        }
    }
    return result;
}

// The quotient becomes ones and a zero, then comes the rest. With parameter 3 and unit 7, 23 gives
// 1110 011 and 21 gives 1110 00. A rest above 0 is stored as 2 or more, so its first parameter - 1
// bits are never all zero and can't be taken for the short form.
void writeNumber(BitWriter &bits, std::uint32_t number, int parameter, std::uint32_t unit, int plainBits) {
    const auto ones = number / unit, rest = number % unit;
    if (ones > 8) {
        bits.write(0x1ff, 9);
        bits.write(number, plainBits);
        return;
    }
    bits.write((1u << (ones + 1)) - 2, static_cast<int>(ones) + 1);
    if (rest > 0)
        bits.write(rest + 1, parameter);
    else
        bits.write(0, parameter - 1);
}

void writeResiduals(BitWriter &bits, const std::vector<std::int32_t> &values, int width) {
    std::uint32_t history = InitialHistory;
    bool afterRun = false;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const auto magnitude = static_cast<std::uint32_t>(std::abs(std::int64_t{values[i]}));
        // Folds the sign in: 0, -1, 1, -2 become 0, 1, 2, 3. The value after a run isn't 0, so it
        // can be written less 1.
        const auto folded = values[i] < 0 ? 2 * magnitude - 1 : 2 * magnitude;
        const auto number = folded - (afterRun ? 1 : 0);
        const int parameter = std::min(static_cast<int>(std::bit_width((history >> 9) + 3)) - 1, MostBits);
        writeNumber(bits, number, parameter, (1u << parameter) - 1, width);
        afterRun = false;
        // Settles near 512 times the average folded value, hence the shift by 9 for the parameter.
        history += HistoryMultiplier * folded - (HistoryMultiplier * history >> 9);
        if (number > 0xffff)
            history = 0xffff;
        // In near silence the count of following zeros is written too, even when it is 0. After
        // the last value there is nothing to count.
        if (history < 128 && i + 1 < values.size()) {
            const auto start = values.begin() + static_cast<std::ptrdiff_t>(i) + 1;
            const auto run = std::find_if(start, values.end(), [](auto value) { return value != 0; }) - start;
            // This is 8 for a history of 0 and 2 for one of 100.
            const int runParameter = std::countl_zero(history) + static_cast<int>((history + 16) >> 6) - 24;
            writeNumber(bits, static_cast<std::uint32_t>(run), runParameter, (1u << runParameter) - 1, 16);
            i += static_cast<std::size_t>(run);
            afterRun = true;
            history = 0;
        }
    }
}

} // namespace

std::vector<std::uint8_t> alacCookie(const AlacEncoding &encoding, std::uint32_t frameLength) {
    BitWriter cookie;
    cookie.write(frameLength, 32);
    cookie.write(0, 8);
    cookie.write(static_cast<std::uint32_t>(encoding.bitDepth), 8);
    cookie.write(HistoryMultiplier, 8);
    cookie.write(InitialHistory, 8);
    cookie.write(MostBits, 8);
    cookie.write(static_cast<std::uint32_t>(encoding.channels), 8);
    cookie.write(255, 16);
    cookie.write(0, 32);
    cookie.write(0, 32);
    cookie.write(44100, 32);
    return cookie.bytes();
}

void alacWriteElement(BitWriter &packet, const AlacEncoding &encoding,
                      std::span<const std::int32_t> samples) {
    const auto channels = static_cast<std::size_t>(encoding.channels);
    const int lowBits = 8 * encoding.bytesShifted;
    // The difference of two channels needs one more bit; stereo has it even when nothing is mixed.
    const int width = encoding.bitDepth - lowBits + encoding.channels - 1;
    packet.write(channels == 2 ? 1 : 0, 3);
    packet.write(0, 4 + 12);
    packet.write(1, 1); // it has its own number of samples
    packet.write(static_cast<std::uint32_t>(encoding.bytesShifted), 2);
    packet.write(0, 1);
    packet.write(static_cast<std::uint32_t>(samples.size() / channels), 32);

    packet.write(MixBits, 8);
    packet.write(static_cast<std::uint32_t>(encoding.mixRes), 8);
    std::vector<int> taps(encoding.order);
    for (std::size_t i = 0; i < taps.size(); ++i)
        taps[i] = (i % 2 == 0 ? 300 : -250) / static_cast<int>(i + 1);
    for (std::size_t channel = 0; channel < channels; ++channel) {
        packet.write(static_cast<std::uint32_t>(encoding.mode), 4);
        packet.write(static_cast<std::uint32_t>(encoding.shift), 4);
        packet.write(4, 3);
        packet.write(static_cast<std::uint32_t>(taps.size()), 5);
        for (const int tap : taps)
            packet.write(static_cast<std::uint32_t>(tap), 16);
    }
    // The low bytes of all samples go out uncompressed, ahead of both channels' residuals.
    if (lowBits > 0)
        for (const auto sample : samples)
            packet.write(static_cast<std::uint32_t>(sample), lowBits);

    std::vector<std::int32_t> mixed[2];
    for (std::size_t i = 0; i < samples.size(); i += channels) {
        const auto left = samples[i] >> lowBits, right = samples[i + channels - 1] >> lowBits;
        const bool mixes = channels == 2 && encoding.mixRes != 0;
        // With mixRes 1, left 100 and right 60 become 70 and 40; 70 - (40 >> 2) gives 60 back. For
        // mono, left and right are the same sample and the second list isn't written.
        mixed[0].push_back(mixes ? right + (encoding.mixRes * (left - right) >> MixBits) : left);
        mixed[1].push_back(mixes ? left - right : right);
    }
    for (std::size_t channel = 0; channel < channels; ++channel) {
        // The taps are passed as a copy, so each channel starts from those in the header.
        auto values = residuals(mixed[channel], taps, encoding.shift, width);
        writeResiduals(packet, encoding.mode == 0 ? values : differences(values, width), width);
    }
}

void alacWriteEnd(BitWriter &packet) {
    packet.write(7, 3);
    // Fills the last byte with zeros: after 13 bits, 3 more are written.
    packet.write(0, static_cast<int>(-packet.size() % 8));
}
