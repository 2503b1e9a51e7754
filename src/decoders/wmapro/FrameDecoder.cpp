/*
 * Decodes one frame at a time: its header and tiling, then each subframe in coding order, then the
 * interleaved sound. A subframe passes through grouping, steps, scale factors, coefficients,
 * unmixing and scaling before its lines go to the synthesis. The lines, the members of the present
 * subframe and its groups are shared between these steps, so their order matters. The previous
 * block lengths and the synthesis carry over from frame to frame, while scale factors start
 * afresh.
 */
#include "decoders/wmapro/FrameDecoder.h"

#include "decoders/wmapro/Coefficients.h"

#include <cmath>
#include <numbers>
#include <utility>

namespace decoders::wmapro {

namespace {

constexpr int MostStep = 400; // decibels: far beyond full scale, and still within a float

// A count of 1 to 3 stands for itself. After 0 come a width in 4 bits and a number of that width,
// one less than the count: width 5 and number 9 skip 10 bits.
void skipFillBits(BitReader &bits) {
    const std::size_t count = bits.read(2);
    bits.skip(count > 0 ? count : bits.read(static_cast<int>(bits.read(4))) + 1);
}

} // namespace

// The later initialisers use config_, because the argument has already been moved from. This
// relies on config_ being declared first.
FrameDecoder::FrameDecoder(WmaProConfig config, std::shared_ptr<const WmaTables> tables)
    : config_(std::move(config)),
      tables_(std::move(tables)),
      channels_(config_.channels),
      lines_(config_.channels, std::vector<float>(config_.frameLength)),
      synthesis_(config_.channels, config_.frameLength, config_.sizes.back().length) {
    for (Channel &channel : channels_)
        channel.previousLength = config_.frameLength;
}

FrameDecoder::Result FrameDecoder::decode(BitReader bits, std::span<float> sound) {
    // The length includes its own field, so it counts from the position before the field.
    end_ = bits.position() + bits.peek(config_.frameFieldBits);
    bits.skip(config_.frameFieldBits);
    // Without this the first subframe would read changes to the last frame's factors instead of a
    // whole set.
    for (Channel &channel : channels_)
        channel.scaleFactors = {};
    // Two bits end the frame.
    if (!readHeader(bits) ||
        !std::ranges::all_of(subframes_, [&](const Subframe &next) { return decodeSubframe(bits, next); }) ||
        bits.position() + 2 != end_) {
        // A damaged frame leaves the caller's buffer unwritten.
        synthesis_.silence();
        return Result::Damaged;
    }
    for (int channel = 0; channel < config_.channels; ++channel) {
        std::size_t at = channel;
        // Channel 1 of 2 goes to 1, 3, 5 and so on.
        for (const float sample : synthesis_.sound(channel))
            sound[std::exchange(at, at + config_.channels)] = sample;
    }
    synthesis_.nextFrame();
    bits.skip(1);
    return bits.readBit() ? Result::MoreFollow : Result::LastOfPacket;
}

bool FrameDecoder::readHeader(BitReader &bits) {
    if (!readTiling(bits, config_, subframes_) || (config_.channels > 1 && bits.readBit()))
        return false;
    // Neither the gain for a narrower dynamic range is applied, nor the trimming of the start and the end.
    bits.skip(config_.levelControl ? 8 : 0);
    if (bits.readBit()) {
        // One bit more than a line number needs, so that the full length fits too: 12 bits for
        // 2048.
        const auto trimBits = std::bit_width(static_cast<unsigned>(config_.frameLength));
        for (int ends = 0; ends < 2; ++ends)
            bits.skip(bits.readBit() ? trimBits : 0);
    }
    return true;
}

// Reads the side information of all members before any coefficients. Where no member transmits,
// the rest is absent from the stream, but the zeroed lines still go to the synthesis, so that
// every channel's time is filled.
bool FrameDecoder::decodeSubframe(BitReader &bits, const Subframe &subframe) {
    const auto &size = config_.sizeOf(subframe.length);
    const auto linesOf = [&](int channel) { return std::span(lines_[channel]).first(subframe.length); };
    if (bits.readBit())
        skipFillBits(bits);
    if (bits.position() > end_ || bits.readBit() || !readGroups(bits, subframe))
        return false;

    members_.clear();
    bool anyTransmits = false;
    for (int channel = 0; channel < config_.channels; ++channel) {
        if (subframe.channels >> channel & 1) {
            members_.push_back(channel);
            anyTransmits |= channels_[channel].transmits = bits.readBit();
            std::ranges::fill(linesOf(channel), 0.f);
        }
    }
    if (anyTransmits) {
        readSteps(bits);
        // Members that transmit nothing have scale factors too, because unmixing can give them
        // lines from the others in their group.
        for (const int channel : members_)
            if (!channels_[channel].scaleFactors.read(bits, *tables_, size, subframe.start == 0))
                return false;
        for (const int channel : members_)
            if (channels_[channel].transmits && bits.position() < end_)
                readCoefficients(bits, *tables_, linesOf(channel));
        // The matrices work on quantised lines, so each channel's own factors can only follow
        // afterwards.
        for (const ChannelGroup &group : groups_)
            group.unmix(lines_, size);
        for (const int channel : members_)
            scale(channel, size);
    }
    for (const int channel : members_) {
        // Hands over the length of the channel's preceding subframe and remembers this one for the
        // next call.
        synthesis_.addBlock(channel, subframe.start, linesOf(channel),
                            std::exchange(channels_[channel].previousLength, subframe.length));
    }
    return true;
}

bool FrameDecoder::readGroups(BitReader &bits, const Subframe &subframe) {
    groups_.clear();
    if (config_.channels == 1)
        return true;
    if (bits.readBit())
        return false;
    // Each successful read removes at least one channel from the mask, so this ends.
    for (unsigned ungrouped = subframe.channels; ungrouped != 0;)
        if (!groups_.emplace_back().read(bits, ungrouped, config_, config_.sizeOf(subframe.length), *tables_))
            return false;
    return true;
}

void FrameDecoder::readSteps(BitReader &bits) {
    // At either end of its range the difference goes on.
    const int difference = bits.readSigned(6);
    // The base is 90 for 16 bits per sample and 135 for 24.
    int step = (90 * config_.bitsPerSample >> 4) + difference;
    // A further 5 bits follow for as long as they are 31. At 16 bits, a difference of 31 and then
    // 31 and 4 give 90 + 66 = 156. The check against the frame's end bounds the loop on damaged
    // data.
    for (int more = 31; (difference == 31 || difference == -32) && more == 31 && bits.position() < end_;) {
        more = static_cast<int>(bits.read(5));
        step += difference > 0 ? more : -more;
    }
    const bool isAlone = members_.size() == 1;
    const int width = isAlone ? 0 : static_cast<int>(bits.read(3));
    // Each channel may lie above the common step: with a width of 3, a set bit and then 5 add 6. A
    // lone channel has no such bits.
    for (const int channel : members_)
        channels_[channel].step =
            step + (!isAlone && bits.readBit() ? static_cast<int>(bits.read(width)) + 1 : 0);
}

// The inverse quantisation, with the transform's normalisation and its sign, which is the opposite of that of
// the older versions.
void FrameDecoder::scale(int channel, const WmaProConfig::SubframeSize &size) {
    const Channel &state = channels_[channel];
    float *const lines = lines_[channel].data();
    const double normalisation = std::ldexp(-4. / size.length, -config_.bitsPerSample);
    for (int band = 0; band < size.bandCount(); ++band) {
        // With a step of 90, a band that is 2 finer gets 88 decibels. The cap keeps the
        // exponential finite as a float.
        const int step = std::min(state.step - state.scaleFactors.decibelsFiner(band), MostStep);
        // This is 10 to the power of step / 20, so 20 decibels multiply by 10.
        const auto factor = static_cast<float>(std::exp(step * std::numbers::ln10 / 20) * normalisation);
        for (int i = size.bandOffsets[band], end = size.bandOffsets[band + 1]; i < end; ++i)
            lines[i] *= factor;
    }
    if (channel == config_.lowFrequencyChannel)
        std::fill(lines + size.lowFrequencyCutoff, lines + size.length, 0.f);
}

} // namespace decoders::wmapro
