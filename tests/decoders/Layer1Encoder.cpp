#include "Layer1Encoder.h"

#include "MpegAnalysis.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t Subbands = 32, Slots = 12;
constexpr std::size_t FrameBytes = 484; // at 448 kbit/s

struct Subband {
    std::array<double, Slots> samples{};
    std::uint32_t factorIndex = 0;
    int bits = 0; // a sample's; 0 when none are sent

    // A sample gets about one bit for each halving from the loudest down to the noise, and one
    // more for the sign. The factor index is rounded down, so the factor isn't below the loudest
    // sample: 0.4 gives 6.97, hence 6 and a factor of 0.5.
    void quantise(double noise) {
        double loudest = 0;
        for (const double sample : samples)
            loudest = std::max(loudest, std::abs(sample));
        bits = loudest > noise
                   ? std::clamp(static_cast<int>(std::ceil(std::log2(loudest / noise) + 1)), 2, 15)
                   : 0;
        if (bits > 0)
            factorIndex = static_cast<std::uint32_t>(std::clamp(3 - 3 * std::log2(loudest), 0.0, 62.0));
    }
    [[nodiscard]] std::uint32_t code(std::size_t slot) const {
        const double factor = 2 * std::exp2(-static_cast<double>(factorIndex) / 3);
        const int levels = (1 << bits) - 1;
        // Maps -1 to 1 onto the codes 0 to levels - 1. With 2 bits there are 3 levels and silence
        // is code 1; the clamp keeps the code of all ones unused.
        const double step = (samples[slot] / factor * levels + levels - 1) / 2;
        return static_cast<std::uint32_t>(std::clamp(std::lround(step), 0L, levels - 1L));
    }
};
using Frame = std::array<std::array<Subband, 2>, Subbands>;

BitWriter writeFrame(Frame &sound, std::size_t shared, double noise) {
    for (std::size_t band = 0; band < Subbands; ++band) {
        for (auto &subband : sound[band])
            subband.quantise(noise);
        if (band >= shared)
            sound[band][1].bits = sound[band][0].bits;
    }
    // Shared subbands send one allocation and one set of samples, but a scale factor for each
    // channel.
    const auto forEach = [&](bool withShared, auto visit) {
        for (std::size_t band = 0; band < Subbands; ++band)
            for (std::size_t channel = 0; channel < (band < shared || withShared ? 2 : 1); ++channel)
                visit(sound[band][channel]);
    };
    BitWriter frame;
    frame.write(0xffff, 16);
    frame.write(0xe0, 8);
    frame.write(shared < Subbands ? 0x40 : 0, 8);
    forEach(
        false,
        [&](const Subband &subband) {
            frame.write(static_cast<std::uint32_t>(std::max(subband.bits - 1, 0)), 4);
        });
    forEach(true, [&](const Subband &subband) {
        if (subband.bits > 0)
            frame.write(subband.factorIndex, 6);
    });
    for (std::size_t slot = 0; slot < Slots; ++slot)
        forEach(false, [&](const Subband &subband) {
            if (subband.bits > 0)
                frame.write(subband.code(slot), subband.bits);
        });
    return frame;
}

} // namespace

std::vector<std::uint8_t> encodeLayer1(const std::vector<std::vector<double>> &channels, bool jointStereo) {
    std::vector<std::uint8_t> stream;
    for (std::size_t first = 0; first + Slots <= channels[0].size() / Subbands; first += Slots) {
        Frame sound{};
        for (std::size_t channel = 0; channel < 2; ++channel)
            for (std::size_t slot = 0; slot < Slots; ++slot) {
                const auto subbands = analyseSubbands(channels[channel], first + slot);
                for (std::size_t band = 0; band < Subbands; ++band)
                    sound[band][channel].samples[slot] = subbands[band];
            }
        BitWriter frame;
        // The empty writer forces a first attempt. The loop ends because subbands below the noise
        // send nothing, which at last leaves little but header and allocation.
        for (double noise = 1.0 / 65536; frame.size() == 0 || frame.size() > 8 * FrameBytes; noise *= 1.5)
            frame = writeFrame(sound, jointStereo ? 4 : Subbands, noise);
        stream.insert(stream.end(), frame.bytes().begin(), frame.bytes().end());
        stream.resize(stream.size() + FrameBytes - frame.bytes().size());
    }
    return stream;
}
