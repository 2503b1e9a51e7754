/*
 * Derives the decoder's settings from a stream's header: frame length, subframe sizes with their
 * bands, and the position of the low-frequency channel. Each size is half the one before, so its
 * index in the list is the number of halvings, as the tiling expects. It also maps bands between
 * sizes by their middles, which lets scale factors be reused.
 */
#include "decoders/wmapro/WmaProConfig.h"

#include "decoders/wma/CriticalBands.h"

#include <algorithm>

namespace {

constexpr std::size_t CodecDataBytes = 18;
constexpr int LongestFrame = 8192;
constexpr int ShortestSubframe = 64;
constexpr int MostHalvings = 5;

WmaProConfig::SubframeSize subframeSize(int length, std::int64_t rate) {
    std::vector<int> offsets{0};
    // Edges beyond the length are clamped, and those that don't advance are dropped, so the
    // offsets rise strictly and no band is empty.
    const auto endBandAt = [&](std::int64_t edge) {
        if (const int end = static_cast<int>(std::min<std::int64_t>(edge, length)); end > offsets.back())
            offsets.push_back(end);
    };
    // Rounded to a multiple of four, which the vector loops need: 1000 Hz at 44100 Hz and 2048
    // lines is 92.
    const auto lineOf = [&](std::int64_t frequency) { return (2 * length * frequency / rate + 2) / 4 * 4; };
    for (const int frequency : decoders::wma::CriticalBandEdges)
        endBandAt(lineOf(frequency));
    for (const int frequency : {20675, 28575, 41375, 63875})
        endBandAt(lineOf(frequency));
    endBandAt(length);
    // At least one vector of four lines: 2048 lines at 44100 Hz give 21.
    const auto cutoff = std::clamp<std::int64_t>((length * 440 + rate / 2 * 3 - 1) / rate, 4, length);
    return {length, std::move(offsets), static_cast<int>(cutoff)};
}

int frameLengthOf(int rate, int flags) {
    constexpr int Adjustments[] = {0, 1, -1, -2};
    const int bits = rate <= 16000 ? 9 : rate <= 22050 ? 10 : rate <= 48000 ? 11 : rate <= 96000 ? 12 : 13;
    // At 44100 Hz the base is 11 bits, so the four flag values give 2048, 4096, 1024 and 512.
    return 1 << (bits + Adjustments[flags >> 1 & 3]);
}

} // namespace

int WmaProConfig::read(const AsfAudioStreamRecord &stream) {
    constexpr int FrameLengthCoded = 0x40, LevelControl = 0x80;
    constexpr unsigned LowFrequencyEffects = 8;
    const auto &data = stream.codecData;
    // Comes first, because the bytes are indexed and the rate is a divisor below.
    if (data.size() < CodecDataBytes || stream.channels < 1 || stream.sampleRate < 1 ||
        stream.blockAlign < 1 || stream.blockAlign > UINT16_MAX)
        return WmaProInvalid;
    const int flags = data[14];
    const int halvings = flags >> 3 & 7;
    const unsigned channelMask = data[2];
    bitsPerSample = data[0] | data[1] << 8;
    if (!(flags & FrameLengthCoded) || halvings > MostHalvings || bitsPerSample < 1 || bitsPerSample > 32)
        return WmaProInvalid;
    channels = stream.channels;
    frameLength = frameLengthOf(stream.sampleRate, flags);
    if (channels > MostChannels || frameLength > LongestFrame || frameLength >> halvings < ShortestSubframe)
        return WmaProNotSupported;

    // Its index is the number of present channels before it among the lowest four mask bits: a
    // mask of 0b1011 gives 2. Without one, -1 matches no channel.
    lowFrequencyChannel = channelMask & LowFrequencyEffects ? std::popcount(channelMask & 15) - 1 : -1;
    blockAlign = stream.blockAlign;
    // Three more bits turn bytes into bits: a block of 1000 bytes needs 13, enough for its 8000
    // bits.
    frameFieldBits = static_cast<int>(std::bit_width(static_cast<unsigned>(blockAlign))) + 3;
    levelControl = flags & LevelControl;
    sizes.clear();
    for (int i = 0; i <= halvings; ++i)
        sizes.push_back(subframeSize(frameLength >> i, stream.sampleRate));
    return 0;
}

int WmaProConfig::SubframeSize::bandAt(const SubframeSize &other, int band) const noexcept {
    // Both in lines of a block as long as the product of the two lengths.
    const int middle = (other.bandOffsets[band] + other.bandOffsets[band + 1] - 1) * length / 2;
    int found = 0;
    // Stops at the last band at the latest, since its end is the full length and no middle lies
    // beyond that.
    while (bandOffsets[found + 1] * other.length < middle)
        ++found;
    return found;
}
