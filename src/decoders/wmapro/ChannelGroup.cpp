/*
 * Undoes the mixing of channels that were coded together. A group claims channels from the mask of
 * those still ungrouped, then takes a matrix and a mask of the bands to which it applies. Once the
 * coefficients are read, unmix multiplies them in place by that matrix, four lines at a time, so
 * it depends on a read that succeeded.
 */
#include "decoders/wmapro/ChannelGroup.h"

#include "decoders/Float4.h"

#include <cmath>
#include <numbers>

namespace decoders::wmapro {

namespace {

// The format's own roundings, to 256ths.
constexpr float RootOfHalf = 0.70703125f;
constexpr float RootOfTwo = 1.4140625f;
constexpr float ThreeChannels[] = {
    0.578125f, RootOfHalf,  0.41015625f,  //
    0.578125f, -RootOfHalf, 0.41015625f,  //
    0.578125f, 0,           -0.81640625f, //
};

} // namespace

bool ChannelGroup::read(BitReader &bits, unsigned &ungrouped, const WmaProConfig &config,
                        const WmaProConfig::SubframeSize &size, const WmaTables &tables) {
    // With one or two channels left no bits are sent, and the group takes them all: a mask of
    // 0b0110 gives channels 1 and 2.
    const bool hasChoice = std::popcount(ungrouped) > 2;
    count_ = 0;
    for (int channel = 0; channel < config.channels; ++channel) {
        if (ungrouped >> channel & 1 && (!hasChoice || bits.readBit())) {
            channels_[count_++] = channel;
            ungrouped &= ~(1u << channel);
        }
    }
    // A group without channels must fail, since the caller loops until the mask is empty and would
    // otherwise never get further.
    if (count_ == 0 || !readMatrix(bits, config.channels == 2, tables))
        return false;
    mixedBands_ = ~0u;
    if (isMixed_ && !bits.readBit())
        for (int band = 0; band < size.bandCount(); ++band)
            mixedBands_ ^= bits.readBit() ? 0 : 1u << band;
    return true;
}

// Two channels have a matrix of their own, larger groups one that is sent or a default. A stereo
// pair coded as 3 and 1 comes out as 3 - 1 = 2 and 3 + 1 = 4; in a stream of more channels both
// are also scaled by RootOfHalf.
bool ChannelGroup::readMatrix(BitReader &bits, bool isStereo, const WmaTables &tables) {
    if (count_ == 2) {
        isMixed_ = !bits.readBit();
        // An unmixed pair has a second bit, which has to be consumed to stay in step.
        bits.skip(isMixed_ ? 0 : 1);
        const float weight = isStereo ? 1 : RootOfHalf;
        matrix_ = {weight, -weight, weight, weight};
        return true;
    }
    isMixed_ = count_ > 2 && bits.readBit();
    if (!isMixed_)
        return true;
    if (bits.readBit())
        readRotations(bits);
    else if (count_ == 3)
        std::ranges::copy(ThreeChannels, matrix_.begin());
    else if (count_ - 4 < std::ssize(tables.matrices))
        std::ranges::copy(tables.matrices[count_ - 4], matrix_.begin());
    else
        return false; // so many have no default
    return true;
}

// Any orthogonal matrix: signs on the diagonal, then a rotation for each two channels.
void ChannelGroup::readRotations(BitReader &bits) {
    constexpr int AngleBits = 6;
    // The angles precede the signs in the stream but are needed after them, so a second reader
    // stays behind while the first goes on to the signs. Four channels have 6 angles, or 36 bits.
    BitReader angles = bits;
    bits.skip(AngleBits * count_ * (count_ - 1) / 2);
    matrix_.fill(0);
    for (int i = 0; i < count_; ++i)
        matrix_[i * count_ + i] = bits.readBit() ? 1 : -1;
    for (int i = 1; i < count_; ++i) {
        for (int other = 0; other < i; ++other) {
            // From 0 to just below pi. A code of 32 is a quarter turn, with sine 1 and cosine 0,
            // and leaves both rows as they were.
            const float angle = static_cast<float>(angles.read(AngleBits)) * std::numbers::pi_v<float> / 64;
            const float sine = std::sin(angle), cosine = std::cos(angle);
            // Rows up to i are still 0 beyond column i, so the rest needs no work.
            for (int column = 0; column <= i; ++column) {
                const float a = matrix_[other * count_ + column], b = matrix_[i * count_ + column];
                matrix_[other * count_ + column] = a * sine - b * cosine;
                matrix_[i * count_ + column] = a * cosine + b * sine;
            }
        }
    }
}

void ChannelGroup::unmix(std::span<std::vector<float>> lines,
                         const WmaProConfig::SubframeSize &size) const noexcept {
    for (int band = 0; isMixed_ && band < size.bandCount(); ++band) {
        const bool isBandMixed = mixedBands_ >> band & 1;
        // Mid and side of a stereo stream aren't normalised, and its other bands are made as loud.
        if (!isBandMixed && lines.size() != 2)
            continue;
        // Whole vectors fit because band edges are multiples of four. All channels are loaded
        // before any is stored, since the results overwrite the inputs.
        for (int line = size.bandOffsets[band]; line < size.bandOffsets[band + 1]; line += 4) {
            Float4 coded[Most];
            for (int i = 0; i < count_; ++i)
                coded[i] = loadFloat4(&lines[channels_[i]][line]);
            for (int row = 0; row < count_; ++row) {
                Float4 sum{};
                for (int i = 0; i < count_; ++i)
                    sum += coded[i] * matrix_[row * count_ + i];
                store(&lines[channels_[row]][line], isBandMixed ? sum : coded[row] * RootOfTwo);
            }
        }
    }
}

} // namespace decoders::wmapro
