/*
 * Queues input in waiting_ and moves an output position through it, kept as a whole frame next_
 * and an exact remainder part_, so that no rounding error builds up. Each output sample is a
 * weighted sum of the frames around that position, with weights from a shared filter table or from
 * linear interpolation. Setup() comes first, then Convert() for each block, then Finish().
 */
#include "engine/plugins/Resampler.h"

#include "decoders/Arithmetic.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

using decoders::saturate;

namespace {

// One wing spans 1536 / 256 = 6 input samples when the filter isn't stretched.
constexpr int WingEntries = 1536;
constexpr int EntriesPerSample = 256;
constexpr int PhaseBits = 15;
constexpr int FractionBits = 7;
constexpr int WingEnd = WingEntries << FractionBits;
constexpr double FilterScale = 13128;
// FractionBits is part of it because Filter::at() leaves that many extra bits in its result.
constexpr int ScaleShift = 29 + FractionBits;

struct Filter {
    std::array<std::int32_t, WingEntries> Imp;  // right wing of the lowpass impulse response
    std::array<std::int32_t, WingEntries> ImpD; // from each entry to the next

    Filter() {
        constexpr double Cutoff = 0.9;
        constexpr double Beta = 9;
        for (int i = 0; i < WingEntries; ++i) {
            const double x = std::numbers::pi * Cutoff * i / EntriesPerSample;
            const double sinc = i == 0 ? 1 : std::sin(x) / x;
            const double across = static_cast<double>(i) / (WingEntries - 1);
            // A Kaiser window: 1 in the middle and almost 0 at the edge, so that cutting off the
            // sinc leaves no audible step.
            const double window =
                std::cyl_bessel_i(0, Beta * std::sqrt(1 - across * across)) / std::cyl_bessel_i(0, Beta);
            Imp[static_cast<std::size_t>(i)] = static_cast<std::int32_t>(32767 * sinc * window + 0.5);
        }
        // The last entry falls to 0, which ends the wing without a read past the table.
        for (std::size_t i = 0; i < WingEntries; ++i)
            ImpD[i] = (i + 1 < WingEntries ? Imp[i + 1] : 0) - Imp[i];
    }

    // With FractionBits more bits than the table.
    std::int64_t at(int position) const {
        const auto entry = static_cast<std::size_t>(position >> FractionBits);
        // Interpolates between entries: position 130 is entry 1 and 2/128, so the result is Imp[1]
        // * 128 + ImpD[1] * 2.
        return (Imp[entry] << FractionBits) + ImpD[entry] * (position & ((1 << FractionBits) - 1));
    }
};

const Filter &filter() {
    // Built once, at first use, and shared by all resamplers.
    static const Filter filter;
    return filter;
}

} // namespace

void Resampler::Setup(int fromRate, int toRate, int channelCount, double gain) {
    // At least 1, since the rates and the channel count are divided by later.
    inputRate_ = std::max(fromRate, 1);
    outputRate_ = std::max(toRate, 1);
    channels_ = std::max(channelCount, 1);
    // Going down, the filter is stretched so that it cuts at half the output rate.
    const double ratio = std::min(1.0, static_cast<double>(outputRate_) / static_cast<double>(inputRate_));
    constexpr double FullStep = EntriesPerSample << FractionBits;
    // From 44100 to 48000 the step is 32768 and reach_ 7; from 96000 to 48000 it is 16384 and
    // reach_ 13.
    tableStep_ = std::max(1, static_cast<int>(ratio * FullStep + 0.5));
    // A stretched filter adds up more input samples; the ratio evens out the level.
    scale_ = static_cast<std::int64_t>(std::lround(gain * FilterScale * ratio));
    reach_ = method_ == Method::Linear ? 1 : static_cast<std::size_t>(WingEnd / tableStep_ + 1);
    // Silence before the first frame gives the filter something to look back on. next_ starts just
    // behind it, at the first real input.
    waiting_.assign(reach_ * static_cast<std::size_t>(channels_), 0);
    next_ = reach_;
    part_ = 0;
}

void Resampler::Convert(std::span<const std::int16_t> input, std::vector<std::int16_t> &output) {
    waiting_.insert(waiting_.end(), input.begin(), input.end());
    const auto frames = waiting_.size() / static_cast<std::size_t>(channels_);
    // The last reach_ frames wait, as the right wing would read past them. The test keeps the
    // unsigned difference from wrapping.
    produce(frames > reach_ ? frames - reach_ : 0, output);
}

void Resampler::Finish(std::vector<std::int16_t> &output) {
    const auto frames = waiting_.size() / static_cast<std::size_t>(channels_);
    // Silence stands in for the missing right side, so every frame that was waiting can now be
    // passed.
    waiting_.resize((frames + reach_) * static_cast<std::size_t>(channels_), 0);
    produce(frames, output);
}

// Output samples that lie before the given waiting frame.
void Resampler::produce(std::size_t frames, std::vector<std::int16_t> &output) {
    while (next_ < frames) {
        const auto *at = waiting_.data() + next_ * static_cast<std::size_t>(channels_);
        // How far the output sample lies behind next_, in 1/32768 of a frame.
        const auto phase = static_cast<int>((part_ << PhaseBits) / outputRate_);
        method_ == Method::Linear ? appendLinear(at, phase, output) : appendFiltered(at, phase, output);
        part_ += inputRate_;
        // From 44100 to 48000, part_ goes from 0 to 44100 and next_ stays; then 88200 moves next_
        // by 1 and leaves 40200.
        next_ += static_cast<std::size_t>(part_ / outputRate_);
        part_ %= outputRate_;
    }
    // The next block needs the frames that the filter still reaches back to.
    const auto held = waiting_.size() / static_cast<std::size_t>(channels_);
    // next_ is never below reach_, so this can't wrap. It can lie beyond the held frames when a
    // step skips several of them; the rest of the skip then stays in next_ for the following
    // block.
    const auto done = std::min(next_ - reach_, held);
    waiting_.erase(waiting_.begin(), waiting_.begin() + static_cast<std::ptrdiff_t>(
                                                            done * static_cast<std::size_t>(channels_)));
    next_ -= done;
}

void Resampler::appendFiltered(const std::int16_t *at, int phase, std::vector<std::int16_t> &output) const {
    constexpr int One = 1 << PhaseBits;
    const auto &table = filter();
    const auto stretched = [&](int distance) {
        // Converts a distance in 1/32768 of a frame to a table position; a whole frame is
        // tableStep_.
        return static_cast<int>(static_cast<std::int64_t>(distance) * tableStep_ >> PhaseBits);
    };
    for (int channel = 0; channel < channels_; ++channel) {
        std::int64_t sum = 0;
        const auto *sample = at + channel;
        // The left wing: from the frame at or before the output sample backwards.
        for (int position = stretched(phase); position < WingEnd; position += tableStep_, sample -= channels_)
            sum += table.at(position) * *sample;
        // The right wing starts one frame later, at the remaining distance, so no frame is counted
        // twice.
        sample = at + channel + channels_;
        for (int position = stretched(One - phase); position < WingEnd;
             position += tableStep_, sample += channels_)
            sum += table.at(position) * *sample;
        // Adding half before the shift rounds to the nearest value. The filter can overshoot on
        // loud sound, hence the saturation.
        output.push_back(
            saturate<std::int16_t>((sum * scale_ + (std::int64_t{1} << (ScaleShift - 1))) >> ScaleShift));
    }
}

void Resampler::appendLinear(const std::int16_t *at, int phase, std::vector<std::int16_t> &output) const {
    constexpr int One = 1 << PhaseBits;
    for (int channel = 0; channel < channels_; ++channel) {
        // The weights add up to One: with a phase of 8192, samples 100 and 200 give 125.
        const std::int64_t sum = static_cast<std::int64_t>(at[channel]) * (One - phase) +
                                 static_cast<std::int64_t>(at[channel + channels_]) * phase;
        output.push_back(saturate<std::int16_t>((sum + One / 2) >> PhaseBits));
    }
}
