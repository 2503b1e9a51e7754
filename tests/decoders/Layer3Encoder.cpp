/*
 * Turns two channels of sound into Layer III frames of constant size. spectra() makes 576 lines of
 * each granule, encodeLayer3() then applies mid/side or intensity stereo, and a GranuleCoder
 * quantises each channel's granule until it fits its share of the frame. The side information of a
 * frame depends on the sizes found there, so its granules are coded before anything of the frame
 * is written. The choice of block type by granule number must be the same in spectra() and in the
 * coder.
 */
#include "Layer3Encoder.h"

#include "MpegAnalysis.h"
#include "decoders/mpeg/Layer3Bands.h"
#include "decoders/mpeg/Layer3Codes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <stdexcept>

namespace {

using std::numbers::pi;
using Lines = std::array<double, Layer3Lines>;
constexpr std::size_t Subbands = 32;
constexpr std::size_t Slots = 18;
constexpr std::uint32_t PairTable = 31; // takes all numbers

double slope(double at, double length) {
    return std::sin(pi / (2 * length) * (at + 0.5));
}

// Two granules' samples of a subband become the lines of one.
void transform(const std::array<double, 2 * Slots> &samples, int blockType, double *lines) {
    // One windowed MDCT: length samples from start on give length / 2 lines, written step apart.
    const auto block = [&](std::size_t start, std::size_t length, double *to, std::size_t step, auto window) {
        std::array<double, 2 * Slots> shaped;
        for (std::size_t i = 0; i < length; ++i)
            shaped[i] = window(static_cast<double>(i)) * samples[start + i];
        for (std::size_t line = 0; line < length / 2; ++line) {
            double sum = 0;
            for (std::size_t i = 0; i < length; ++i)
                sum += shaped[i] * cosineOfSteps((2 * i + 1 + length / 2) * (2 * line + 1), 2 * length);
            to[step * line] = 4 * sum / static_cast<double>(length);
        }
    };
    // Three short windows begin at samples 6, 12 and 18. Their lines are interleaved, so line k of
    // window w lands at 3 * k + w.
    if (blockType == 2) {
        for (std::size_t window = 0; window < 3; ++window)
            block(6 + 6 * window, 12, lines + window, 3, [](double at) { return slope(at, 6); });
        return;
    }
    // The rise next to short blocks: nothing for 6 samples, a short slope for 6, then full level.
    // A stop block uses it in its first half and a start block mirrored in its second, so that the
    // slopes match those of the short windows they overlap.
    const auto rising = [](double at) { return at < 6 ? 0 : at < 12 ? slope(at - 6, 6) : 1; };
    block(0, 36, lines, 1, [&](double at) {
        if (blockType == 3 && at < 18)
            return rising(at);
        return blockType == 1 && at >= 18 ? rising(35 - at) : slope(at, 18);
    });
}

// Rotates eight pairs of lines around each boundary between subbands, the nearest pair first. The
// squares of own and other add up to 1, so the energy of a pair is kept. The decoder's alias
// reduction turns the pairs back.
void mixNeighbours(Lines &lines, std::size_t boundaries) {
    constexpr double Coefficients[] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};
    for (std::size_t boundary = 1; boundary <= boundaries; ++boundary) {
        for (std::size_t i = 0; i < std::size(Coefficients); ++i) {
            auto &below = lines[Slots * boundary - 1 - i], &above = lines[Slots * boundary + i];
            const double own = 1 / std::hypot(1, Coefficients[i]), other = own * Coefficients[i];
            // Held aside because the new upper line still needs the old lower one.
            const double mixed = below * own + above * other;
            above = above * own - below * other;
            below = mixed;
        }
    }
}

// The spectra of a channel's granules.
std::vector<Lines> spectra(const std::vector<double> &samples, const Layer3Recipe &recipe) {
    // Samples that don't fill a granule at the end are dropped.
    std::vector<Lines> result(samples.size() / Layer3Lines);
    std::array<std::array<double, 2 * Slots>, Subbands> recent{};
    for (std::size_t granule = 0; granule < result.size(); ++granule) {
        for (std::size_t slot = 0; slot < Slots; ++slot) {
            const auto subbands = analyseSubbands(samples, granule * Slots + slot);
            for (std::size_t band = 0; band < Subbands; ++band) {
                // The newer half moves to the front before it is overwritten, so each transform
                // overlaps the granule before. The first granule overlaps silence.
                recent[band][slot] = recent[band][slot + Slots];
                // Odd subbands come out of the filter bank with their frequencies reversed;
                // changing the sign of each second sample puts them right.
                recent[band][slot + Slots] =
                    band % 2 != 0 && slot % 2 != 0 ? -subbands[band] : subbands[band];
            }
        }
        const auto [type, mixed] = recipe.blocks[granule % recipe.blocks.size()];
        auto &lines = result[granule];
        for (std::size_t band = 0; band < Subbands; ++band)
            transform(recent[band], mixed && band < 2 ? 0 : type, &lines[band * Slots]);
        // Long blocks mix at all 31 boundaries. Short ones don't mix, except at the one between
        // the two long subbands of a mixed block.
        mixNeighbours(lines, type != 2 ? Subbands - 1 : mixed ? 1 : 0);
    }
    return result;
}

struct CodedGranule {
    Mp3GranuleInfo info;
    BitWriter data;
};

class GranuleCoder {
public:
    GranuleCoder(const Layer3Recipe &recipe, Layer3Recipe::Block block, bool positions)
        : recipe_(recipe), positions_(positions) {
        info_.blockType = block.type;
        info_.mixedBlock = block.mixed;
        info_.windowSwitching = block.type != 0 || block.mixed;
        if (info_.isShort())
            info_.subblockGain = {1, 0, 2};
        // Three or four bits for each scale factor.
        info_.scalefacCompress = !recipe.lowSampleRate ? 15 : positions ? 344 + recipe.coarsePositions : 303;
    }

    // With as little noise as fits into so many bits.
    CodedGranule code(const Lines &lines, std::size_t mostBits) {
        const auto sent = inSendingOrder(lines);
        // Each step makes the quantiser coarser by a factor of 2^(1/4), so the first gain that
        // fits has the least noise. The factors count towards the limit as well, since
        // part23Length covers both.
        for (info_.globalGain = 130; info_.globalGain < 256; ++info_.globalGain) {
            BitWriter data;
            writeFactors(data);
            if (writeLines(data, sent) && data.size() <= mostBits) {
                info_.part23Length = static_cast<int>(data.size());
                return {info_, data};
            }
        }
        throw std::runtime_error("too loud for Layer III");
    }

private:
    [[nodiscard]] const Layer3Bands &bands() const {
        return layer3Bands(recipe_.lowSampleRate ? 3 : 0, info_);
    }
    // The highest bands have none.
    [[nodiscard]] int factorCount() const { return bands().count - (info_.isShort() ? 3 : 1); }
    // Factors of 0, 1 and 2 take turns so that a decoder that ignores them is noticed. A position
    // has to fit into 3 bits at the high rate, where the upper bands have no more.
    [[nodiscard]] int factor(int band) const {
        return band >= factorCount() ? 0 : positions_ ? recipe_.position : band % 3;
    }

    void writeFactors(BitWriter &data) const {
        // The first band with 3 bits instead of 4. In a mixed block that is 8 long bands and 3 * 3
        // short ones, hence 17.
        const int narrowFrom = recipe_.lowSampleRate ? 0 : !info_.isShort() ? 11 : info_.mixedBlock ? 17 : 18;
        for (int band = 0; band < factorCount(); ++band)
            data.write(static_cast<std::uint32_t>(factor(band)),
                       band < narrowFrom || (recipe_.lowSampleRate && positions_) ? 4 : 3);
    }

    [[nodiscard]] Lines inSendingOrder(const Lines &lines) const {
        Lines sent = lines;
        for (int band = bands().longCount; band < bands().count; band += 3) {
            const int start = bands().start(band), width = bands().end(band) - start;
            for (int i = 0; i < 3 * width; ++i)
                sent[static_cast<std::size_t>(start + i % 3 * width + i / 3)] =
                    lines[static_cast<std::size_t>(start + i)];
        }
        return sent;
    }

    bool writeLines(BitWriter &data, const Lines &sent) {
        std::array<int, Layer3Lines> numbers;
        std::size_t used = 0;
        for (int band = 0; band < bands().count; ++band) {
            const int window = band < bands().longCount ? -1 : (band - bands().longCount) % 3;
            // In quarters of a power of two, as the decoder reckons: a scale factor counts 2 and a
            // step of subblock gain 8.
            const int gain = info_.globalGain - 210 - 2 * factor(band) -
                             (window < 0 ? 0 : 8 * info_.subblockGain[static_cast<std::size_t>(window)]);
            for (auto line = static_cast<std::size_t>(bands().start(band));
                 line < static_cast<std::size_t>(bands().end(band)); ++line) {
                // The power of 3/4 is undone by the decoder's 4/3. A line of 0.5 at a gain of -32
                // becomes 128, and 128^0.75 = 38.05 gives 38.
                numbers[line] =
                    static_cast<int>(std::pow(std::abs(sent[line]) * std::exp2(-gain / 4.0), 0.75) + 0.4054);
                // The largest number that can be sent: 15 in the pair's code plus 13 further bits.
                if (numbers[line] > 15 + 8191)
                    return false;
                if (numbers[line] != 0)
                    used = line + 1;
            }
        }
        // Counted in pairs, rounded up; the lines behind them are zero and aren't sent.
        info_.bigValues = static_cast<int>((used + 1) / 2);
        for (std::size_t line = 0; line < used; line += 2) {
            const auto x = std::min(numbers[line], 15), y = std::min(numbers[line + 1], 15);
            const auto [code, length] = pairCodes()[static_cast<std::size_t>(16 * x + y)];
            data.write(code, length);
            // The extra bits and sign of the first number come before those of the second. 20 is
            // sent as 15 in the code and 5 in the extra bits; a zero has no sign.
            for (const auto i : {line, line + 1}) {
                if (numbers[i] >= 15)
                    data.write(static_cast<std::uint32_t>(numbers[i] - 15), 13);
                if (numbers[i] != 0)
                    data.write(sent[i] < 0, 1);
            }
        }
        return true;
    }

    struct Code {
        std::uint32_t bits = 0;
        int length = 0;
    };
    // Found by looking at all bits that a code can begin with.
    static const std::array<Code, 256> &pairCodes() {
        static const auto codes = [] {
            constexpr int Longest = 24;
            std::array<Code, 256> result;
            // A code of some length covers all 24-bit values that begin with it, so the step leads
            // straight to the next code. After one of 4 bits that is 2^20 further on.
            for (std::uint32_t bits = 0; bits < 1u << Longest;) {
                const auto [symbol, length] =
                    Layer3Codes::get().pairs[PairTable]->match(std::uint64_t{bits} << (64 - Longest));
                result[static_cast<std::size_t>(symbol)] = {bits >> (Longest - length), length};
                bits += 1u << (Longest - length);
            }
            return result;
        }();
        return codes;
    }

    // Only a reference, so the recipe must outlive the coder.
    const Layer3Recipe &recipe_;
    bool positions_; // the scale factors are intensity positions
    Mp3GranuleInfo info_;
};

// Both branches for window switching take 22 bits, so the size is fixed: 59 bits a granule and
// channel at the high rate, 63 at the low one. With the 20 or 10 bits before them that makes 4 *
// 59 + 20 = 256 or 2 * 63 + 10 = 136 bits, the 32 and 17 of sideBytes.
void writeSideInfo(BitWriter &frame, const Mp3GranuleInfo &info, bool lowSampleRate) {
    const auto write = [&](int value, int count) { frame.write(static_cast<std::uint32_t>(value), count); };
    write(info.part23Length, 12);
    write(info.bigValues, 9);
    write(info.globalGain, 8);
    write(info.scalefacCompress, lowSampleRate ? 9 : 4);
    write(info.windowSwitching, 1);
    if (info.windowSwitching) {
        write(info.blockType, 2);
        write(info.mixedBlock, 1);
        for (int region = 0; region < 2; ++region)
            write(PairTable, 5);
        for (const int gain : info.subblockGain)
            write(gain, 3);
    } else {
        for (int region = 0; region < 3; ++region)
            write(PairTable, 5);
        write(7, 4); // the regions' lengths don't matter when all have the same table
        write(7, 3);
    }
    write(0, lowSampleRate ? 2 : 3);
}

} // namespace

std::vector<std::uint8_t> encodeLayer3(const std::vector<std::vector<double>> &channels,
                                       const Layer3Recipe &recipe) {
    const bool low = recipe.lowSampleRate;
    const std::size_t granules = low ? 1 : 2, frameBytes = low ? 522 : 1044, sideBytes = low ? 17 : 32;
    // An equal share for each granule and channel, 2016 or 2004 bits, which the 12-bit length
    // field can hold.
    const auto mostBits = 8 * (frameBytes - 4 - sideBytes) / granules / 2;

    std::vector<std::vector<Lines>> sound;
    for (const auto &channel : channels)
        sound.push_back(spectra(channel, recipe));
    // The second channel becomes zeros, so its granules carry only the scale factors, which are
    // the positions.
    if (recipe.intensity)
        sound = {sound[0], std::vector<Lines>(sound[0].size())};
    if (recipe.midSide && !recipe.intensity) {
        for (std::size_t granule = 0; granule < sound[0].size(); ++granule) {
            for (std::size_t line = 0; line < Layer3Lines; ++line) {
                auto &left = sound[0][granule][line], &right = sound[1][granule][line];
                // Dividing by the root of two keeps the energy. Both results need the old left, so
                // it is replaced last.
                const double mid = (left + right) / std::numbers::sqrt2;
                right = (left - right) / std::numbers::sqrt2;
                left = mid;
            }
        }
    }

    std::vector<std::uint8_t> stream;
    for (std::size_t first = 0; first + granules <= sound[0].size(); first += granules) {
        std::vector<CodedGranule> coded;
        for (std::size_t granule = first; granule < first + granules; ++granule)
            for (std::size_t channel = 0; channel < 2; ++channel)
                coded.push_back(GranuleCoder(recipe, recipe.blocks[granule % recipe.blocks.size()],
                                             recipe.intensity && channel == 1)
                                    .code(sound[channel][granule], mostBits));
        BitWriter frame;
        frame.write(low ? 0xfff3 : 0xfffb, 16);
        frame.write(0xe0, 8); // 320 or 160 kbit/s
        frame.write(1, 2);    // joint stereo
        frame.write(recipe.midSide, 1);
        frame.write(recipe.intensity, 1);
        frame.write(0, 4);
        frame.write(0, low ? 8 + 2 : 9 + 3 + 8); // no earlier data, no scale factors taken over
        for (const auto &granule : coded)
            writeSideInfo(frame, granule.info, low);
        // In the order of the side information, which gives the lengths by which a decoder finds
        // each part.
        for (const auto &granule : coded)
            frame.write(granule.data);
        stream.insert(stream.end(), frame.bytes().begin(), frame.bytes().end());
        // The unused rest is filled with zeros, so each frame begins a fixed distance after the
        // last.
        stream.resize(stream.size() + frameBytes - frame.bytes().size());
    }
    return stream;
}
