/*
 * Turns a channel's quantised lines into spectral lines and fills in the bands the stream
 * describes only by parameters. dequantize clears the spectrum and scales the coded bands, which
 * leaves noise and intensity bands at zero. NoiseGenerator fills the noise bands, and
 * separateStereo derives the intensity bands from the left channel, so the noise has to be there
 * before it runs. shape then filters the lines in place. The generator's state carries over from
 * band to band and from call to call.
 */
#include "decoders/aac/SpectralTools.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <span>

namespace decoders::aac {

namespace {

// x^(4/3) with the sign of x.
class PowerTable {
public:
    // Zero sits in the middle of the table, so negative values need no branch: 8 gives 8 * 2 = 16
    // at LargestValue + 8, and -8 gives -16 at LargestValue - 8.
    PowerTable() : values_(2 * LargestValue + 1) {
        for (int i = 0; i <= LargestValue; ++i) {
            const auto power = static_cast<float>(i * std::cbrt(static_cast<double>(i)));
            values_[LargestValue + i] = power;
            values_[LargestValue - i] = -power;
        }
    }
    float operator()(int value) const noexcept {
        return values_[LargestValue + std::clamp(value, -LargestValue, LargestValue)];
    }

private:
    std::vector<float> values_;
};

// 2^(quarters / 4). Damaged streams can ask for anything; the result is always a number.
float quarterPower(int quarters) noexcept {
    constexpr float Roots[] = {1.0f, 1.189207115f, 1.414213562f, 1.681792831f};
    // The limit keeps the exponent field between 27 and 227, where a float is a normal number.
    quarters = std::clamp(quarters, -400, 400);
    // The mask and the shift both round down, so negative input works too: -1 takes the last root
    // and exponent -1, which gives 1.6818 / 2 = 0.841.
    return Roots[quarters & 3] * std::bit_cast<float>(((quarters >> 2) + 127) << 23);
}

bool isIntensity(int book) noexcept {
    return book == IntensityBook || book == InvertedIntensityBook;
}

} // namespace

bool dequantize(const ChannelStream &channel, Samples &spectrum) noexcept {
    static const PowerTable power;
    constexpr int UnitScale = 100;
    constexpr float Largest = 1 << 26;
    // Below this scale factor not even the largest value gets there.
    constexpr int LargestSafeScale = UnitScale + 34;

    spectrum.fill(0);
    bool isSound = true;
    channel.forEachBand([&](int index, int first, int count) {
        // Such bands keep the zeros from the fill above.
        if (channel.books[index] == ZeroBook || channel.books[index] > EscapeBook)
            return;
        const float scale = quarterPower(channel.scales[index] - UnitScale);
        for (int i = first; i < first + count; ++i)
            spectrum[i] = power(channel.lines[i]) * scale;
        // The largest power is about 165,100. At scale 134 it is multiplied by 2^8.5 = 362 and
        // stays at 59.8 million, below 2^26 = 67.1 million; at 135 it would reach 71 million. Only
        // bands above 134 therefore need the search.
        if (channel.scales[index] > LargestSafeScale)
            isSound = isSound && std::all_of(&spectrum[first], &spectrum[first] + count,
                                             [](float line) { return std::abs(line) < Largest; });
    });
    return isSound;
}

// Scales random lines so that the root of their summed squares is 2^(energy / 4), whatever the
// width of the band: an energy of 8 gives 4.
void NoiseGenerator::fillBand(float *lines, int count, int energy) noexcept {
    float sum = 0;
    for (int i = 0; i < count; ++i) {
        // Unsigned arithmetic wraps, as the generator needs. The upper 16 bits become the signed
        // line: from state 0 the first one is 15470.
        state_ = state_ * 1664525 + 1013904223;
        lines[i] = static_cast<float>(static_cast<std::int32_t>(state_) >> 16);
        sum += lines[i] * lines[i];
    }
    // Only zeros were drawn, and the division below would have no result.
    if (sum == 0)
        return;
    const float level = quarterPower(energy) / std::sqrt(sum);
    for (int i = 0; i < count; ++i)
        lines[i] *= level;
}

void NoiseGenerator::fill(const ChannelStream &channel, Samples &spectrum) noexcept {
    channel.forEachBand([&](int index, int first, int count) {
        if (channel.books[index] == NoiseBook)
            fillBand(&spectrum[first], count, channel.scales[index]);
    });
}

void NoiseGenerator::fill(const ChannelElement &element, const ChannelStream &left,
                          const ChannelStream &right, Samples &leftSpectrum,
                          Samples &rightSpectrum) noexcept {
    // Without a common window the two channels can divide their lines differently, so each walks
    // its own bands. Below, the left channel's bands serve for both.
    if (!element.commonWindow) {
        fill(left, leftSpectrum);
        fill(right, rightSpectrum);
        return;
    }
    left.forEachBand([&](int index, int first, int count) {
        const auto before = state_;
        if (left.books[index] == NoiseBook)
            fillBand(&leftSpectrum[first], count, left.scales[index]);
        if (right.books[index] != NoiseBook)
            return;
        // Going back to the state before the left band makes the right one draw the same numbers.
        // They are still scaled to the right channel's own energy, so the two may differ in level.
        if (left.books[index] == NoiseBook && (element.allMidSide || element.midSide[index]))
            state_ = before;
        fillBand(&rightSpectrum[first], count, right.scales[index]);
    });
}

void separateStereo(const ChannelElement &element, const ChannelStream &left, const ChannelStream &right,
                    Samples &leftSpectrum, Samples &rightSpectrum) noexcept {
    if (!element.commonWindow)
        return;
    right.forEachBand([&](int index, int first, int count) {
        const int book = right.books[index];
        if (isIntensity(book)) {
            // The band's mid/side mark flips the sign that the book asks for: IntensityBook with
            // the mark is inverted, InvertedIntensityBook with it is not. allMidSide has no say
            // here.
            const bool isInverted = (book == InvertedIntensityBook) != element.midSide[index];
            // A scale of 0 copies the left lines at full level, 4 halves them and -4 doubles them.
            const float level = quarterPower(-right.scales[index]) * (isInverted ? -1.0f : 1.0f);
            for (int i = first; i < first + count; ++i)
                rightSpectrum[i] = leftSpectrum[i] * level;
        } else if (book != NoiseBook && left.books[index] != NoiseBook &&
                   (element.allMidSide || element.midSide[index])) {
            for (int i = first; i < first + count; ++i) {
                // Both values are needed twice, so they are read before either line is
                // overwritten: middle 3 and side 1 become 4 and 2.
                const float middle = leftSpectrum[i];
                const float side = rightSpectrum[i];
                leftSpectrum[i] = middle + side;
                rightSpectrum[i] = middle - side;
            }
        }
    });
}

namespace {

constexpr int MostOrder = 20;

// One filter's stretch of the spectrum. With a step of -1 it runs from the highest line down, so
// the filters themselves needn't know the direction.
struct ShapingRange {
    float *lines; // the first one that is filtered; the others follow in `step`
    int count;
    int step;
    int order;
    std::array<float, MostOrder + 1> coefficients;
};

// From the reflection coefficients in the stream to those of the direct form.
void directForm(const ShapingFilter &filter, ShapingRange &range) noexcept {
    auto &result = range.coefficients;
    result[0] = 1;
    const int half = 1 << (filter.resolution - 1);
    for (int i = 1; i <= range.order; ++i) {
        const int value = filter.coefficients[i - 1];
        // Positive and negative values are scaled differently: with a resolution of 4, 4 gives
        // sin(4 / 7.5 * pi / 2) = 0.743, but -4 gives sin(-4 / 8.5 * pi / 2) = -0.674.
        const float steps = static_cast<float>(half) + (value < 0 ? 0.5f : -0.5f);
        const float reflection = std::sin(static_cast<float>(value) / steps * std::numbers::pi_v<float> / 2);
        // Each step mixes the coefficients with their own mirror image, which takes the old
        // values: reflections 0.5 and 0.2 make 0.5 + 0.2 * 0.5 = 0.6 and 0.2.
        const auto before = result;
        for (int j = 1; j < i; ++j)
            result[j] += reflection * before[i - j];
        result[i] = reflection;
    }
}

// Finds the ranges and coefficients for both shape and unshape, so that the two stay exact
// counterparts.
template <class Filter>
void forEachFilter(const ChannelStream &channel, int objectType, Samples &spectrum, Filter run) noexcept {
    if (!channel.hasShaping)
        return;
    const auto &window = channel.window;
    const int mostOrder = window.isShort() ? 7 : objectType == ObjectType::Main ? MostOrder : 12;
    const int mostBands = std::min(window.bandCount, window.bands->shapedCount);
    for (int i = 0; i < window.windowCount(); ++i) {
        int top = window.bands->count;
        for (int j = 0; j < channel.shaping[i].filterCount; ++j) {
            const auto &filter = channel.shaping[i].filters[j];
            const int bottom = std::max(top - filter.bandCount, 0);
            // Filters are stacked from the top band downwards, and the part above mostBands is
            // counted but not filtered. With 49 bands and a limit of 40, a first filter of 20
            // bands covers bands 29 to 39.
            const int first = window.bands->start[std::min(bottom, mostBands)];
            const int last = window.bands->start[std::min(top, mostBands)];
            // This has to come before the skip, as a filter without an order still takes up its
            // bands.
            top = bottom;
            if (filter.order == 0 || first == last)
                continue;
            float *lines = spectrum.data() + i * ShortLength;
            ShapingRange range{lines + (filter.downwards ? last - 1 : first),
                               last - first,
                               filter.downwards ? -1 : 1,
                               std::min(filter.order, mostOrder),
                               {}};
            directForm(filter, range);
            run(range);
        }
    }
}

} // namespace

void shape(const ChannelStream &channel, int objectType, Samples &spectrum) noexcept {
    forEachFilter(
        channel, objectType, spectrum,
        [](const ShapingRange &range) {
            float *line = range.lines;
            for (int i = 0; i < range.count; ++i, line += range.step) {
                float value = *line;
                // The latest line comes last, so that the others needn't wait for it.
                for (int j = std::min(i, range.order); j > 0; --j)
                    value -= range.coefficients[j] * line[-j * range.step];
                *line = value;
            }
        });
}

void unshape(const ChannelStream &channel, int objectType, Samples &spectrum) noexcept {
    forEachFilter(
        channel, objectType, spectrum,
        [](const ShapingRange &range) {
            // Backwards, so that the lines before are still as they were.
            for (int i = range.count; i-- > 0;) {
                float *line = range.lines + i * range.step;
                float value = *line;
                for (int j = 1; j <= std::min(i, range.order); ++j)
                    value += range.coefficients[j] * line[-j * range.step];
                *line = value;
            }
        });
}

} // namespace decoders::aac
