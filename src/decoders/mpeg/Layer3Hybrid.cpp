/*
 * Turns a granule's spectrum into subband samples. Layer3Hybrid::run reorders short blocks,
 * reduces aliasing between neighbouring subbands, and then takes four subbands at a time through
 * IMDCT, window and overlap with the granule before. The tables and blocks hold one subband in
 * each lane of a Float4. overlap_ and overlapSubbands_ carry over from call to call, so a
 * channel's granules have to pass through the same object in order.
 */
#include "decoders/mpeg/Layer3Hybrid.h"

#include "decoders/Float4.h"
#include "decoders/mpeg/Imdct.h"

#include <algorithm>

using namespace decoders;

namespace {

constexpr std::size_t Lines = 18;            // a subband's
using Block = std::array<Float4, 2 * Lines>; // four subbands' outputs before they overlap

// ISO/IEC 11172-3, 2.4.3.4.10.3.
constexpr double windowShape(int blockType, std::size_t i) {
    const auto slope = [](double at, double length) { return sine(Pi / length * (at + 0.5)); };
    const auto at = static_cast<double>(i);
    // Type 1 leads from long to short blocks: a long rise, 1 up to 23, a short fall up to 29, then
    // 0. Type 3 is its mirror image.
    if (blockType == 1 && i >= 18)
        return i < 24 ? 1 : i < 30 ? slope(at - 18, 12) : 0;
    if (blockType == 3 && i < 18)
        return i < 6 ? 0 : i < 12 ? slope(at - 6, 12) : 1;
    return slope(at, 36);
}

// The windows, with what is left of the IMDCT. They also turn the sign of the odd slots in the odd subbands,
// which the synthesis filter bank expects.
template <std::size_t Size>
using Window = std::array<Float4, 2 * Size>;
template <std::size_t Size, class Shape>
constexpr Window<Size> makeWindow(Shape shape) {
    Window<Size> window{};
    for (std::size_t i = 0; i < window.size(); ++i) {
        const auto factor = static_cast<float>(shape(i) * imdctSource(i, Size).factor);
        // Lanes 1 and 3 hold the odd subbands. Both halves of a block start at an even index, so i
        // is odd just where the slot is.
        const float odd = i % 2 == 0 ? factor : -factor;
        window[i] = Float4{factor, odd, factor, odd};
    }
    return window;
}
constexpr auto longWindow(int blockType) {
    return makeWindow<Lines>([=](std::size_t i) { return windowShape(blockType, i); });
}
// Entry 2 just keeps the index equal to the block type; mp3ImdctWindow sends type 2 to
// shortBlocks.
constexpr std::array<Window<Lines>, 4> LongWindows = {longWindow(0), longWindow(1), longWindow(0),
                                                      longWindow(3)};
constexpr Window<6> ShortWindow =
    makeWindow<6>([](std::size_t i) { return sine(Pi / 12 * (static_cast<double>(i) + 0.5)); });

// Line i of four neighbouring subbands.
std::array<Float4, Lines> loadSubbands(const float *lines) {
    std::array<Float4, Lines> result;
    // The last turn does two lines again.
    for (const std::size_t at : {0, 4, 8, 12, 14}) {
        for (std::size_t subband = 0; subband < 4; ++subband)
            result[at + subband] = loadFloat4(lines + subband * Lines + at);
        // Turns four lines of one subband in each vector into one line of four subbands. Starting
        // the last turn at 14 keeps its loads within the 18 lines.
        transpose(result[at], result[at + 1], result[at + 2], result[at + 3]);
    }
    return result;
}

// Several outputs share a folded value; imdctSource tells which one, and its factor is already
// part of the window.
void longBlock(const std::array<Float4, Lines> &lines, const Window<Lines> &window, Block &block) {
    const auto folded = foldedImdct(lines);
    for (std::size_t i = 0; i < block.size(); ++i)
        block[i] = folded[imdctSource(i, Lines).index] * window[i];
}

// The windows fill places 6 to 17, 12 to 23 and 18 to 29, so they are added where they overlap,
// and the rest stays 0. The lines must already be interleaved by window, as reorderLayer3Spectrum
// leaves them.
void shortBlocks(const std::array<Float4, Lines> &lines, Block &block) {
    block = {};
    for (std::size_t window = 0; window < 3; ++window) {
        std::array<Float4, 6> own;
        for (std::size_t i = 0; i < own.size(); ++i)
            own[i] = lines[3 * i + window];
        const auto folded = foldedImdct(own);
        for (std::size_t i = 0; i < ShortWindow.size(); ++i)
            block[6 + 6 * window + i] += folded[imdctSource(i, 6).index] * ShortWindow[i];
    }
}

// One granule's block of four subbands.
void mp3ImdctWindow(const std::array<Float4, Lines> &lines, int blockType, Block &block) {
    if (blockType == 2)
        shortBlocks(lines, block);
    else
        longBlock(lines, LongWindows[static_cast<std::size_t>(blockType)], block);
}

} // namespace

int reorderLayer3Spectrum(Layer3Spectrum &spectrum, const Layer3Bands &bands, int lines) noexcept {
    const Layer3Spectrum sent = spectrum;
    for (int band = bands.longCount; band < bands.count; band += 3) {
        const int start = bands.start(band), width = bands.end(band) - start;
        if (start >= lines)
            return std::max(lines, start);
        for (int line = 0; line < width; ++line)
            for (int window = 0; window < 3; ++window)
                spectrum[static_cast<std::size_t>(start + 3 * line + window)] =
                    sent[static_cast<std::size_t>(start + window * width + line)];
    }
    return Layer3Lines;
}

void mp3AliasReduce(Layer3Spectrum &spectrum, int boundaries) noexcept {
    // 1 / sqrt(1 + c^2) and c / sqrt(1 + c^2) of the coefficients in ISO/IEC 11172-3, Table 3-B.9.
    static constexpr std::array<float, 8> Own = {0.857492926f, 0.881741997f, 0.949628649f, 0.983314592f,
                                                 0.995517816f, 0.999160558f, 0.999899195f, 0.999993155f};
    static constexpr std::array<float, 8> Neighbour = {-0.514495755f,  -0.471731969f,  -0.313377454f,
                                                       -0.181913200f,  -0.0945741925f, -0.0409655829f,
                                                       -0.0141985686f, -0.00369997467f};
    // Eight lines on either side of a border are rotated in pairs, the nearest two first. The
    // lower four are reversed to match the upper lanes. Boundaries may be 31 at most, as a 32nd
    // border would be the end of the spectrum.
    float *border = spectrum.data() + Lines;
    for (int i = 0; i < boundaries; ++i, border += Lines) {
        for (std::size_t at = 0; at < Own.size(); at += 4) {
            const Float4 own = loadFloat4(&Own[at]), neighbour = loadFloat4(&Neighbour[at]);
            const Float4 below = loadFloat4(border - at - 4), above = loadFloat4(border + at);
            const Float4 down = __builtin_shufflevector(below, below, 3, 2, 1, 0);
            const Float4 newDown = down * own - above * neighbour;
            store(border - at - 4, __builtin_shufflevector(newDown, newDown, 3, 2, 1, 0));
            store(border + at, above * own + down * neighbour);
        }
    }
}

void Layer3Hybrid::run(Layer3Spectrum &spectrum, int lines, const Mp3GranuleInfo &info,
                       const Layer3Bands &bands, SubbandSlot *slots) noexcept {
    if (info.isShort())
        lines = reorderLayer3Spectrum(spectrum, bands, lines);
    // Rounds up: 37 lines reach into 3 subbands.
    int active = std::min((lines + 17) / 18, Subbands); // subbands with any line that differs from 0
    if (!info.isShort()) {
        mp3AliasReduce(spectrum, std::min(active, Subbands - 1));
        // The butterflies carry values over the topmost border into one more subband.
        active = std::min(active + 1, Subbands);
    } else if (info.mixedBlock) {
        // Just the border between the two long subbands is smoothed; the short ones above are left
        // as they are.
        mp3AliasReduce(spectrum, 1);
        active = std::max(active, 2);
    }

    std::size_t subband = 0;
    for (; subband < static_cast<std::size_t>(active); subband += 4) {
        const auto own = loadSubbands(spectrum.data() + subband * Lines);
        Block block;
        mp3ImdctWindow(own, info.blockType, block);
        if (info.mixedBlock && subband == 0) {
            // The two lowest subbands stay with the normal window.
            Block lowest;
            mp3ImdctWindow(own, 0, lowest);
            for (std::size_t i = 0; i < block.size(); ++i)
                block[i] = __builtin_shufflevector(lowest[i], block[i], 0, 1, 6, 7);
        }
        // The first half of the block completes what the granule before left in overlap_, and the
        // second half waits there for the next one.
        for (std::size_t slot = 0; slot < Slots; ++slot) {
            float *overlap = &overlap_[slot].bands[subband];
            store(&slots[slot].bands[subband], loadFloat4(overlap) + block[slot]);
            store(overlap, block[slot + Slots]);
        }
    }
    const auto done = subband;
    // Subbands that were active last time but aren't now still have to give out their overlap.
    // With 12 held and active 5, the loop above does 0 to 7, this one does 8 to 11, and the fill
    // below clears the rest.
    for (; subband < static_cast<std::size_t>(overlapSubbands_); subband += 4) {
        for (std::size_t slot = 0; slot < Slots; ++slot) {
            float *overlap = &overlap_[slot].bands[subband];
            store(&slots[slot].bands[subband], loadFloat4(overlap));
            store(overlap, Float4{});
        }
    }
    for (std::size_t slot = 0; slot < Slots; ++slot)
        std::fill(slots[slot].bands.begin() + static_cast<std::ptrdiff_t>(subband), slots[slot].bands.end(),
                  0.0f);
    // From this subband on overlap_ is 0, which lets the next call pass over it.
    overlapSubbands_ = static_cast<int>(done);
}
