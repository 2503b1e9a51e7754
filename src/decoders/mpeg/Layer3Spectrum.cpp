/*
 * Decodes the Huffman codes of a granule and scales each line by the gain of its band in the same
 * pass. Pairs of large numbers come first, in up to three regions with a table each, then groups
 * of four lines that are 0 or 1 in magnitude, and zeros fill what is left. The bit cache travels
 * through the pair loop by value and comes back as its result, so the caller has to take it over
 * before it reads on.
 */
#include "decoders/mpeg/Layer3Spectrum.h"

#include "decoders/mpeg/Layer3Codes.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// The bit cache of the Huffman decoder, most significant bit first. After a refill there are at least 56:
// enough for a pair with all its extra bits and signs. A position on its own would need a new load from
// memory for each code; this is what the speed of the whole decoder hangs on.
class BitQueue {
public:
    // The first refill loads whole bytes, of which up to seven bits lie before the start. Skipping
    // them can leave fewer than 56 bits, hence the second refill.
    BitQueue(const std::uint8_t *data, std::size_t position) noexcept
        : data_(data), next_(data + position / 8) {
        refill();
        skip(static_cast<int>(position % 8));
        refill();
    }
    // Loads eight bytes each time, however few are needed, so memory behind the data has to be
    // readable.
    void refill() noexcept {
        std::uint64_t bytes;
        std::memcpy(&bytes, next_, sizeof bytes);
        if constexpr (std::endian::native == std::endian::little)
            bytes = __builtin_bswap64(bytes);
        bits_ |= bytes >> count_;
        // Only whole bytes count as taken. With 20 bits held, (63 - 20) >> 3 = 5 bytes are added,
        // and 20 | 56 = 60 is the new count. Bits of a sixth byte that got into the cache are
        // merged again by the next refill, with the same values.
        next_ += (63 - count_) >> 3;
        count_ |= 56;
    }
    [[nodiscard]] std::uint64_t bits() const noexcept { return bits_; }
    void skip(int count) noexcept {
        bits_ <<= count;
        count_ -= count;
    }
    [[nodiscard]] std::size_t position() const noexcept {
        // Bits loaded so far, less those not yet used.
        return 8 * static_cast<std::size_t>(next_ - data_) - static_cast<std::size_t>(count_);
    }

private:
    const std::uint8_t *data_;
    const std::uint8_t *next_;
    std::uint64_t bits_ = 0;
    int count_ = 0;
};

// The magnitude that stands for each number in the stream: its power of 4/3.
constexpr int LargestNumber = 15 + (1 << 13) - 1;
// Computed by the compiler: Newton's method finds each cube root, starting from that of the number
// before, so four steps are enough. For 8 the root is 2 and the magnitude 8 * 2 = 16.
constexpr auto Magnitudes = [] {
    std::array<float, LargestNumber + 1> magnitudes{};
    double root = 1;
    for (int number = 1; number <= LargestNumber; ++number) {
        for (int step = 0; step < 4; ++step)
            root -= (root * root * root - number) / (3 * root * root);
        magnitudes[static_cast<std::size_t>(number)] = static_cast<float>(number * root);
    }
    return magnitudes;
}();

float mp3Requantize(int number, float gain) {
    return Magnitudes[static_cast<std::size_t>(number)] * gain;
}

// Negative when the top bit is set.
float withSign(float magnitude, std::uint64_t bits) {
    // Bit 63 becomes bit 31, the sign of a float. A number of 0 has no sign bit in the stream, so
    // the bit of a later code may turn it into -0, which still compares equal to 0.
    const auto sign = static_cast<std::uint32_t>(bits >> 32) & 0x8000'0000u;
    return std::bit_cast<float>(std::bit_cast<std::uint32_t>(magnitude) ^ sign);
}

// A code of more than nine bits, or one with extra bits. Returns how many bits it takes.
int readLongPair(std::uint64_t window, const Layer3PairCode &code, float gain, float *pair) {
    const auto [symbol, length] = code.match(window);
    window <<= length;
    int used = length;
    for (int number : {symbol / 16, symbol % 16}) {
        // 15 is an escape only in tables with extra bits. The test for them also prevents a shift
        // by 64, which is undefined. The extra bits of a number precede its sign, and both precede
        // those of the second number.
        if (number == 15 && code.extraBits() > 0) {
            number += static_cast<int>(window >> (64 - code.extraBits()));
            window <<= code.extraBits();
            used += code.extraBits();
        }
        *pair++ = withSign(mp3Requantize(number, gain), window);
        window <<= number != 0;
        used += number != 0;
    }
    return used;
}

BitQueue readPairs(BitQueue bits, const Layer3PairCode &code, float gain, float *line, const float *end) {
    for (; line < end; line += 2) {
        const auto window = bits.bits();
        // A length of 0 means that the short lookup has no answer.
        const auto quick = code.quick(window);
        if (quick.length != 0) [[likely]] {
            const auto signs = window << quick.codeLength;
            line[0] = withSign(mp3Requantize(quick.x, gain), signs);
            // The second sign moves up one place only if the first number has a sign of its own.
            line[1] = withSign(mp3Requantize(quick.y, gain), signs << (quick.x != 0));
            bits.skip(quick.length);
        } else {
            bits.skip(readLongPair(window, code, gain, line));
        }
        bits.refill();
    }
    return bits;
}

// Where the three regions of the pairs end; each has a table of its own.
std::array<int, 3> regionEnds(const Mp3GranuleInfo &info, const Layer3Bands &bands) {
    const int end = 2 * info.bigValues;
    // Counts are one less than the number of bands: a region0Count of 7 ends the region after band
    // 7, the eighth. Both limits matter, as the counts may point past the last band or past the
    // pairs.
    const auto endOf = [&](int band) { return std::min(end, bands.end(std::min(band, bands.count - 1))); };
    if (info.isShort() && info.mixedBlock)
        return {std::min(end, MixedLongLines), end, end};
    return {endOf(info.region0Count), endOf(info.region0Count + 1 + info.region1Count), end};
}

} // namespace

int readLayer3Spectrum(const std::uint8_t *data, std::size_t position, std::size_t end,
                       const Mp3GranuleInfo &info, const Layer3Bands &bands,
                       std::span<const float, Layer3Bands::Most> gains, Layer3Spectrum &spectrum) noexcept {
    const Layer3Codes &codes = Layer3Codes::get();
    // Nine bits allow for 511 pairs, or 1022 lines, which would run past the 576 of the spectrum.
    if (2 * info.bigValues > Layer3Lines)
        return -1;
    BitQueue bits(data, position);
    int line = 0, band = 0;
    const auto gainOf = [&](int at) { return gains[static_cast<std::size_t>(at)]; };

    const auto ends = regionEnds(info, bands);
    for (std::size_t region = 0; region < ends.size(); ++region) {
        const int table = info.tableSelect[region];
        const auto &code = codes.pairs[static_cast<std::size_t>(table)];
        if (line < ends[region] && table != 0 && !code)
            return -1;
        while (line < ends[region]) {
            // Goes band by band because the gain changes with the band. A region may end inside a
            // band, so `band` moves on only once its last line is done.
            const int stop = std::min(ends[region], bands.end(band));
            if (table == 0)
                std::fill(spectrum.begin() + line, spectrum.begin() + stop, 0.0f);
            else
                bits = readPairs(bits, *code, gainOf(band), spectrum.data() + line, spectrum.data() + stop);
            line = stop;
            band += line == bands.end(band);
        }
    }
    // Checked once for all pairs; until here the reads may have run past the end.
    if (bits.position() > end)
        return -1;

    const auto &quads = codes.quads[static_cast<std::size_t>(info.count1Table)];
    while (line < Layer3Lines && bits.position() < end) {
        const auto quad = quads[bits.bits() >> (64 - Layer3Codes::QuadBits)];
        auto signs = bits.bits() << quad.codeLength;
        bits.skip(quad.length);
        // This group isn't complete within the granule's bits. `line` hasn't moved, so its lines
        // become 0 below.
        if (bits.position() > end)
            break;
        if (line + 4 > Layer3Lines)
            return -1;
        // All bands have an even number of lines.
        for (int bit = 3; bit > 0; bit -= 2, line += 2) {
            // A group may straddle two bands, so each half looks up its own gain.
            band += line == bands.end(band);
            const float gain = gainOf(band);
            // Values of 1001 in binary give magnitudes 1, 0 and then 0, 1. Only the ones have sign
            // bits, so the signs move on by one after each half.
            const int first = quad.values >> bit & 1, second = quad.values >> (bit - 1) & 1;
            float *const pair = &spectrum[static_cast<std::size_t>(line)];
            pair[0] = withSign(static_cast<float>(first) * gain, signs);
            pair[1] = withSign(static_cast<float>(second) * gain, signs << first);
            signs <<= first + second;
        }
        bits.refill();
    }
    std::fill(spectrum.begin() + line, spectrum.end(), 0.0f);
    return line;
}
