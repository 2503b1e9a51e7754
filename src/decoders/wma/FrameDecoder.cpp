/*
 * Decodes a frame as a run of blocks that must fill it exactly. For each block it reads the sizes,
 * a gain, the noise bands, envelopes and quantised levels, multiplies them into spectral lines,
 * undoes mid/side and hands the lines to the synthesis, whose samples are then rounded. A step
 * that takes a wrong number of bits spoils those after it. Block sizes, envelopes, the noise
 * position and the overlap live on from frame to frame.
 */
#include "decoders/wma/FrameDecoder.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace decoders::wma {

namespace {

constexpr int MostGain = 255; // decibels: far beyond full scale, and still within a float

// Evenly spread, with the power 1.
constexpr auto Noise = [] {
    std::array<float, 8192> noise{};
    std::uint32_t state = 1;
    for (float &value : noise) {
        state = state * 314159 + 1;
        // Read as signed, the state gives numbers from -1 to 1. Evenly spread ones have the power
        // 1/3, so the root of 3 brings it to 1.
        value = static_cast<float>(static_cast<std::int32_t>(state) * std::numbers::sqrt3 / (1u << 31));
    }
    return noise;
}();

// The coarser the steps, the fewer bits an escaped level has.
constexpr int escapeLevelBits(int gain) {
    return gain < 15 ? 13 : gain < 32 ? 12 : gain < 40 ? 11 : gain < 45 ? 10 : 9;
}

// An empty band would divide by 0; blockSize keeps such bands out of noiseBands.
float meanPower(std::span<const float> envelope, WmaConfig::Band band) {
    float sum = 0;
    for (int i = band.begin; i < band.end; ++i)
        sum += envelope[i] * envelope[i];
    return sum / static_cast<float>(band.end - band.begin);
}

} // namespace

// Members are set up in the order of their declaration, so config_ must stay ahead of the channels
// and the synthesis, which are sized by it.
FrameDecoder::FrameDecoder(WmaConfig config, std::shared_ptr<const WmaTables> tables)
    : config_(std::move(config)),
      tables_(std::move(tables)),
      channels_(config_.channels, Channel(config_.frameSamples)),
      synthesis_(config_.channels, config_.frameSamples, config_.blockSizes.back().length) {
    for (int i = 0; i < config_.frameSamples && !config_.huffmanEnvelope; ++i)
        lspCosines_.push_back(static_cast<float>(2 * std::cos(std::numbers::pi * i / config_.frameSamples)));
}

bool FrameDecoder::decode(BitReader &bits, std::span<std::int16_t> pcm) {
    // A frame that fails halfway may already have added blocks, so the synthesis is cleared as a
    // whole, the overlap from earlier frames included.
    if (!decodeBlocks(bits)) {
        synthesis_.silence();
        return false;
    }
    const auto left = synthesis_.sound(0);
    if (config_.channels == 1) {
        std::ranges::transform(left, pcm.begin(), roundedSample);
    } else {
        const auto right = synthesis_.sound(1);
        for (std::size_t i = 0; i < left.size(); ++i) {
            pcm[2 * i] = roundedSample(left[i]);
            pcm[2 * i + 1] = roundedSample(right[i]);
        }
    }
    synthesis_.nextFrame();
    return true;
}

bool FrameDecoder::decodeBlocks(BitReader &bits) {
    for (int start = 0; start < config_.frameSamples; start += size().length) {
        if (!readBlockSizes(bits) || start + size().length > config_.frameSamples)
            return false;
        const bool isMidSide = config_.channels == 2 && bits.readBit();
        if (!readSpectra(bits, isMidSide) || bits.overrun() > 0)
            return false;
        const int length = size().length;
        if (isMidSide) {
            float *const mid = channels_[0].lines.data(), *const side = channels_[1].lines.data();
            // Left becomes mid + side and right mid - side: 3 and 1 give 4 and 2. The exchange
            // hands back the old mid, which the difference still needs.
            for (int i = 0; i < length; ++i)
                side[i] = std::exchange(mid[i], mid[i] + side[i]) - side[i];
        }
        // Channels without a spectrum are added too: the end of their previous block is still
        // folded and needs this one to be completed.
        for (int channel = 0; channel < config_.channels; ++channel) {
            synthesis_.addBlock(channel, start, std::span(channels_[channel].lines).first(length),
                                config_.blockSizes[previous_].length);
        }
    }
    return true;
}

// Each block tells the size of the next one.
bool FrameDecoder::readBlockSizes(BitReader &bits) {
    const std::size_t count = config_.blockSizes.size();
    // With 4 sizes an index takes 2 bits, with a single size none. With 5 it takes 3, so 5 to 7
    // can turn up and are refused below.
    const auto width = static_cast<int>(std::bit_width(count - 1));
    const bool tellsAll = std::exchange(readAllBlockSizes_, false);
    const std::size_t previous = tellsAll ? bits.read(width) : current_;
    const std::size_t current = tellsAll ? bits.read(width) : next_;
    const std::size_t next = bits.read(width);
    if (std::max({previous, current, next}) >= count)
        return false;
    previous_ = previous;
    current_ = current;
    next_ = next;
    return true;
}

// Into the lines of each channel; in a mid/side block they are the mid's and the side's.
bool FrameDecoder::readSpectra(BitReader &bits, bool isMidSide) {
    std::array<Channel *, 2> both{};
    std::size_t count = 0;
    for (Channel &channel : channels_) {
        // The transform left samples of an earlier block here. A channel without a spectrum keeps
        // these zeros.
        std::fill_n(channel.lines.begin(), size().length, 0.f);
        if (bits.readBit())
            both[count++] = &channel;
    }
    const auto present = std::span(both).first(count);
    if (present.empty())
        return true;

    int gain = 1;
    // Seven bits at a time, going on as long as they are all ones: 127 and then 10 make 1 + 127 +
    // 10 = 138.
    for (int more = 127; more == 127; gain += more) {
        more = static_cast<int>(bits.read(7));
        if (gain + more > MostGain)
            return false;
    }
    readNoiseBands(bits, present);
    // A block as long as the frame brings its own envelopes. For a shorter one a single bit,
    // shared by the channels, tells whether new ones come or the earlier ones are kept.
    if (current_ == 0 || bits.readBit())
        for (Channel *channel : present)
            readEnvelope(bits, *channel);
    for (Channel *channel : present) {
        const bool isSide = isMidSide && channel == &channels_[1];
        readLevels(bits, *channel, tables_->coefficients[2 * config_.coefficientPair + isSide], gain);
        if (config_.version == 1 && config_.channels == 2)
            bits.alignToByte();
        scale(*channel, gain);
    }
    return true;
}

void FrameDecoder::readNoiseBands(BitReader &bits, std::span<Channel *const> present) {
    for (Channel *channel : present) {
        // Lines of noise bands have no levels, so they come off the count that readLevels goes by.
        // A band gets an entry whether it is noise or not, so that gains and bands share an index;
        // the 0 only marks a noise band until its gain is read.
        channel->codedLines = size().codedEnd - config_.codedStart;
        channel->noiseGains.clear();
        for (const auto &band : size().noiseBands) {
            const bool isNoise = bits.readBit();
            channel->noiseGains.push_back(isNoise ? std::optional(0) : std::nullopt);
            channel->codedLines -= isNoise ? band.end - band.begin : 0;
        }
    }
    // The gains come after the flags of all present channels, so this can't be joined with the
    // loop above.
    for (Channel *channel : present) {
        std::optional<int> last;
        for (auto &gain : channel->noiseGains) {
            // The first gain is absolute, the others are steps from the one before: 50 and then
            // symbol 20 give 31 and 33.
            if (gain)
                gain = last = last ? *last + tables_->noiseGains.code.read(bits) - 18
                                   : static_cast<int>(bits.read(7)) - 19;
        }
    }
}

void FrameDecoder::readEnvelope(BitReader &bits, Channel &channel) {
    if (config_.huffmanEnvelope)
        channel.envelope.readExponents(bits, tables_->envelope, size(), config_.version);
    else
        channel.envelope.readLsp(bits, tables_->lspCodebook, std::span(lspCosines_).first(size().length));
}

void FrameDecoder::readLevels(BitReader &bits, Channel &channel, const CodeTable &table, int gain) const {
    // An escaped run has as many bits as the whole frame's length asks for, 11 for 2048, in
    // shorter blocks too.
    const int escapeRunBits = std::countr_zero(static_cast<unsigned>(config_.frameSamples));
    std::fill_n(channel.levels.begin(), channel.codedLines, 0.f);
    for (int at = 0; at < channel.codedLines; ++at) {
        const int symbol = table.code.read(bits);
        if (symbol == EndOfBlock)
            break;
        const int level = symbol == Escape ? bits.read(escapeLevelBits(gain)) : table.values[symbol][1];
        at += symbol == Escape ? bits.read(escapeRunBits) : table.values[symbol][0];
        const int sign = 2 * bits.readBit() - 1;
        if (at < channel.codedLines)
            channel.levels[at] = static_cast<float>(sign * level);
    }
}

// With the transform's normalisation.
float FrameDecoder::factorOf(int gain) const {
    // For a gain of 20 and 2048 lines the factor is 10 / 1024, or 10 / 32 in version 1.
    const double half = size().length / 2;
    return static_cast<float>(std::pow(10., std::min(gain, MostGain) / 20.) /
                              (config_.version == 1 ? std::sqrt(half) : half));
}

void FrameDecoder::scale(Channel &channel, int gain) {
    const auto envelope = channel.envelope.forBlockOf(size().length);
    if (config_.noiseFill)
        return scaleWithNoise(channel, envelope, gain);
    // Here the envelope begins at the first coded line.
    const float factor = factorOf(gain);
    float *const coded = channel.lines.data() + config_.codedStart;
    for (int i = 0; i < channel.codedLines; ++i)
        coded[i] = channel.levels[i] * envelope[i] * factor;
}

// A little noise lies on all lines; noise bands have nothing else, at a gain of their own.
void FrameDecoder::scaleWithNoise(Channel &channel, std::span<const float> envelope, int gain) {
    const float factor = factorOf(gain);
    const float noiseScale = config_.huffmanEnvelope ? 0.02f : 0.04f;
    // The levels have no gaps where noise bands were left out, so this pointer moves on only in
    // coded bands, and the bands must be filled from low to high.
    const float *level = channel.levels.data();
    const auto fillWithNoise = [&](WmaConfig::Band band, float strength) {
        for (int i = band.begin; i < band.end; ++i)
            channel.lines[i] = nextNoise() * envelope[i] * strength;
    };
    const auto fillWithLevels = [&](WmaConfig::Band band) {
        for (int i = band.begin; i < band.end; ++i)
            channel.lines[i] = (*level++ + nextNoise() * noiseScale) * envelope[i] * factor;
    };

    const auto &bands = size().noiseBands;
    float reference = 0; // the power of the last band of noise
    // Searched from the top down. A noise band with the power 0 is passed over, as nothing can be
    // divided by it.
    for (auto j = bands.size(); j-- > 0 && reference == 0;)
        reference = channel.noiseGains[j] ? meanPower(envelope, bands[j]) : 0;

    fillWithNoise({0, config_.codedStart}, noiseScale * factor);
    fillWithLevels({config_.codedStart, size().noiseStart});
    for (std::size_t j = 0; j < bands.size(); ++j) {
        if (const auto noiseGain = channel.noiseGains[j]) {
            // A band with four times the reference power gets twice the strength, on top of its
            // own gain.
            const float share = reference > 0 ? meanPower(envelope, bands[j]) / reference : 0;
            fillWithNoise(bands[j], std::sqrt(share) * factorOf(*noiseGain));
        } else {
            fillWithLevels(bands[j]);
        }
    }
    const float last = envelope[size().codedEnd - 1] * noiseScale * factor;
    for (int i = size().codedEnd; i < size().length; ++i)
        channel.lines[i] = nextNoise() * last;
}

float FrameDecoder::nextNoise() noexcept {
    // The position runs on across bands, channels and blocks, so the channels don't share the same
    // stretch of noise. The array's size is a power of two, so the sequence stays whole even where
    // the counter wraps.
    return Noise[noisePosition_++ % Noise.size()];
}

} // namespace decoders::wma
