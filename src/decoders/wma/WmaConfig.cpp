/*
 * Derives the decoder's set-up from a stream's header: frame and block lengths, the bands of the
 * envelope, where noise may replace lines and how wide some bit fields are. Many of these decide
 * how many bits a later read takes, so a changed threshold makes the decoder lose its place. The
 * figures are checked first, then the frame length is fixed, and the block sizes come last because
 * they are built from it.
 */
#include "decoders/wma/WmaConfig.h"

#include "decoders/wma/CriticalBands.h"

#include <algorithm>
#include <bit>

namespace {

using Band = WmaConfig::Band;

constexpr int ShortestBlock = 128;
constexpr int MostSampleRate = 192'000;
constexpr double MostBitsPerSample = 64;

// Short blocks of version 2 have bands of their own at the usual rates.
constexpr struct {
    int leastRate;
    int length;
    std::uint8_t widths[23];
} ShortBlockBands[] = {
    {44100, 128, {4, 4, 4, 4, 4, 8, 8, 8, 12, 16, 20, 36}},
    {44100, 256, {4, 8, 4, 8, 8, 4, 8, 8, 12, 12, 12, 24, 28, 40, 76}},
    {44100, 512, {4, 8, 8, 4, 12, 12, 8, 8, 24, 16, 20, 24, 32, 40, 60, 80, 152}},
    {32000, 128, {4, 4, 8, 4, 4, 12, 16, 24, 20, 28, 4}},
    {32000, 256, {4, 8, 4, 4, 8, 8, 16, 20, 12, 20, 20, 28, 40, 56, 8}},
    {32000, 512, {8, 4, 8, 8, 12, 16, 20, 24, 40, 32, 32, 44, 56, 80, 112, 16}},
    {22050, 128, {4, 8, 4, 8, 8, 12, 20, 24, 24, 16}},
    {22050, 256, {4, 8, 8, 4, 12, 12, 16, 24, 16, 20, 24, 32, 40, 36}},
    {22050, 512, {4, 4, 4, 8, 4, 4, 8, 8, 8, 8, 8, 12, 12, 16, 16, 24, 24, 32, 44, 48, 60, 84, 72}},
};

std::vector<Band> envelopeBands(int version, int rate, int length) {
    std::vector<Band> bands;
    int begin = 0;
    const auto endBandAt = [&](int edge) {
        const int end = std::min(edge, length);
        // Version 1 keeps empty bands, as readExponents reads an exponent for each of them;
        // version 2 has none. No more than 25 bands come out, which is what the array there holds.
        if (begin < length && (version == 1 || end > begin))
            bands.push_back({begin, end});
        begin = end;
    };
    // The rows go from high rates to low, so the first match has the nearest rate below: 48000
    // takes the rows of 44100.
    for (const auto &row : ShortBlockBands) {
        if (version == 2 && rate >= row.leastRate && length == row.length) {
            // Widths that a row leaves out are 0 and make no band in version 2.
            for (const int width : row.widths)
                endBandAt(begin + width);
            return bands;
        }
    }
    for (const int frequency : decoders::wma::CriticalBandEdges) {
        // Version 1 rounds to the nearest line, version 2 to the nearest multiple of 4: with 2048
        // lines at a rate of 44100, 100 Hz lies at 9.3 and gives 9 or 8.
        endBandAt(version == 1 ? (2 * length * frequency + rate / 2) / rate
                               : 4 * ((2 * length * frequency + 2 * rate) / (4 * rate)));
    }
    endBandAt(length);
    return bands;
}

// Above which share of the spectrum noise may stand in for the lines; 1 when nowhere.
double noiseShare(int version, int rate, double bitsPerSample, double bitsPerBand) {
    for (const int nominal : {44100, 22050, 16000, 11025, 8000}) {
        // Version 2 goes by the nearest nominal rate below, so 48000 counts as 44100. Version 1
        // has to match a rate exactly, or it gets the default.
        if (version == 2 && rate >= nominal) {
            rate = nominal;
            break;
        }
    }
    switch (rate) {
    case 44100:
        return bitsPerBand < 0.61 ? 0.4 : 1;
    case 22050:
        return bitsPerBand < 0.72 ? 0.6 : bitsPerBand < 1.16 ? 0.7 : 1;
    case 16000:
        return bitsPerSample <= 0.5 ? 0.3 : 0.5;
    case 11025:
        return 0.7;
    case 8000:
        return bitsPerSample <= 0.625 ? 0.5 : bitsPerSample <= 0.75 ? 0.65 : 1;
    default:
        return bitsPerSample < 0.6 ? 0.5 : bitsPerSample < 0.8 ? 0.6 : 0.75;
    }
}

WmaConfig::BlockSize blockSize(const WmaConfig &config, int index, int rate, double share) {
    const int length = config.frameSamples >> index;
    // Of 2048 lines, 2048 - 184 = 1864 lie before codedEnd; in a block a quarter as long it is
    // 466.
    WmaConfig::BlockSize size{.length = length,
                              .envelopeBands = envelopeBands(config.version, rate, length),
                              .noiseStart = static_cast<int>(share * length + 0.5),
                              .codedEnd = (config.frameSamples - config.frameSamples * 9 / 100) >> index,
                              .noiseBands = {}};
    // With a share of 1, noiseStart lies behind codedEnd, so no noise band is left and
    // readNoiseBands reads no bits.
    for (const Band &band : size.envelopeBands) {
        const Band clipped{std::max(band.begin, size.noiseStart), std::min(band.end, size.codedEnd)};
        if (clipped.begin < clipped.end)
            size.noiseBands.push_back(clipped);
    }
    return size;
}

} // namespace

std::optional<WmaConfig> WmaConfig::of(const AsfAudioStreamRecord &stream) {
    const int rate = stream.sampleRate;
    if ((stream.formatTag != WmaFormatTag::Version1 && stream.formatTag != WmaFormatTag::Version2) ||
        stream.channels < 1 || stream.channels > 2 || rate < 1 || rate > MostSampleRate)
        return std::nullopt;
    // Rate and channels are checked by now, so this can't divide by 0. In stereo at 44100, a bit
    // rate of 48000 makes 0.54 and a bitsPerBand of 0.87, which picks coefficient pair 1 below.
    const double bitsPerSample = static_cast<double>(stream.bitRate) / (rate * stream.channels);
    const double bitsPerBand = stream.channels == 2 ? 1.6 * bitsPerSample : bitsPerSample;
    if (bitsPerSample < 0 || bitsPerSample > MostBitsPerSample)
        return std::nullopt;

    WmaConfig config;
    config.version = stream.formatTag == WmaFormatTag::Version1 ? 1 : 2;
    config.channels = stream.channels;
    config.frameSamples = rate <= 16000 ? 512 : rate <= (config.version == 1 ? 32000 : 22050) ? 1024 : 2048;
    const std::size_t flagsAt = config.version == 1 ? 2 : 4;
    // Codec data that is too short leaves all flags off: line spectral pairs, no reservoir and a
    // single block size.
    const int flags = stream.codecData.size() >= flagsAt + 2 ? stream.codecData[flagsAt] : 0;
    config.huffmanEnvelope = flags & 1;
    config.reservoirMode = flags & 2;
    config.variableBlocks = flags & 4;
    const auto frameBytes = static_cast<unsigned>(bitsPerSample * config.frameSamples / 8 + 0.5);
    // A frame of 139 bytes gives 8 + 1 = 9, so wmaDecoderSetPacket reads 12 bits.
    config.offsetFieldBits = static_cast<int>(std::bit_width(std::max(frameBytes, 1u))) + 1;
    config.coefficientPair = rate < 32000 ? 2 : bitsPerBand < 0.72 ? 0 : bitsPerBand < 1.16 ? 1 : 2;
    config.codedStart = config.version == 1 ? 3 : 0;

    const double share = noiseShare(config.version, rate, bitsPerSample, bitsPerBand);
    config.noiseFill = share < 1;
    // Two bits of the flags add up to 3 halvings to a base of 1 or 3, but the loop stops at 128: a
    // frame of 512 has at most three sizes. Their number also sets how many bits readBlockSizes
    // takes.
    const int halvings =
        config.variableBlocks ? (flags >> 3 & 3) + (stream.bitRate / stream.channels < 32000 ? 1 : 3) : 0;
    for (int index = 0; index <= halvings && config.frameSamples >> index >= ShortestBlock; ++index)
        config.blockSizes.push_back(blockSize(config, index, rate, share));
    return config;
}
