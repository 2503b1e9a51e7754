/*
 * Encodes a sound as a WMA Pro stream with a fixed coarseness, so that the frames come out in
 * different sizes. encode first throws the subframe lengths of the whole stream, as each transform
 * needs its neighbours' lengths, then writes frame after frame and lets pack cut the joined bits
 * into packets. In a frame, nextMembers picks the channels that share the next subframe and
 * advance moves them on; writeTiling does this on a copy, writeFrame on channels_. The frames
 * share one dice_, so the order of the calls decides the output.
 */
#pragma once

#include "decoders/wmapro/WmaProConfig.h"
#include "support/wma/WmaProMixing.h"

namespace wmatest {

struct ProSettings {
    int sampleRate = 44100;
    int bitsPerSample = 16;
    int halvings = 4;      // of a frame, at most
    int otherFlags = 0x40; // 0x80: a gain in each frame; 2, 4, 6: other lengths of the frames
    int channelMask = 3;
    int step = 55;                // of the quantiser in long 16-bit subframes, in decibels
    bool hasSmallPackets = false; // frames reach over as many as three
};

inline AsfAudioStreamRecord recordOf(const ProSettings &settings, int channels) {
    std::vector<std::uint8_t> codecData(18);
    codecData[0] = static_cast<std::uint8_t>(settings.bitsPerSample);
    codecData[2] = static_cast<std::uint8_t>(settings.channelMask);
    // The halvings start at bit 3: 4 of them and 0x40 make 0x60. The blockAlign below holds until
    // pack knows the true one.
    codecData[14] = static_cast<std::uint8_t>(settings.otherFlags | settings.halvings << 3);
    return {.formatTag = WmaFormatTag::Pro,
            .channels = channels,
            .sampleRate = settings.sampleRate,
            .blockAlign = 4096,
            .codecData = codecData};
}

// All frames have about the same noise, and as many bits as that takes.
class WmaProEncoder {
public:
    static Stream encode(const Sound &sound, const ProSettings &settings) {
        return WmaProEncoder(sound, settings).encode();
    }

private:
    using Size = WmaProConfig::SubframeSize;
    struct ScaleFactors {
        std::vector<int> values; // none yet in this frame when empty
        int step = 1;
        // Points into config_.sizes, which therefore has to stay as it is while encoding.
        const Size *size = nullptr;
    };
    struct Channel {
        std::vector<int> lengths; // of all its subframes, and of one more at either end
        // The index in lengths of the subframe to come. It runs on from frame to frame, whereas
        // filled starts over.
        std::size_t next = 1;
        int filled = 0; // of the frame
        ScaleFactors sent;
    };

    WmaProEncoder(const Sound &sound, const ProSettings &settings)
        : sound_(sound),
          settings_(settings),
          stream_{recordOf(settings, static_cast<int>(sound.size())), 0, std::ssize(sound[0])},
          channels_(sound.size()) {
        if (config_.read(stream_.record) != 0)
            throw std::runtime_error("no such stream");
        stream_.frameLength = config_.frameLength;
    }

    Stream encode() {
        const int length = config_.frameLength;
        // Frames begin half a frame before the sound, so one more is needed than the sound fills:
        // 10,000 samples in frames of 2048 take 6, which reach to sample 11,264.
        const auto count = static_cast<int>((stream_.samples + length - 1) / length + 1);
        for (Channel &channel : channels_)
            channel.lengths = {length};
        // Throws one frame more than is written; its first length is the right-hand neighbour of
        // the last subframe.
        for (int frame = 0; frame <= count; ++frame) {
            std::vector<int> lengths;
            for (Channel &channel : channels_) {
                // A channel mostly takes over the cut of the channel before it, so that subframes
                // often have several members.
                if (lengths.empty() || dice_.oneIn(2 * config_.channels))
                    lengths = dice_.cut(length, config_.sizes.back().length);
                channel.lengths.insert(channel.lengths.end(), lengths.begin(), lengths.end());
            }
        }
        std::vector<BitWriter> frames;
        for (int frame = 0; frame < count; ++frame)
            frames.push_back(writeFrame(frame * length - length / 2));
        pack(frames);
        return stream_;
    }

    void pack(const std::vector<BitWriter> &frames) {
        // The 8 bytes on top leave space for a frame's length field and its two last bits. If the
        // largest frame has 10,000 bits, 1258 becomes 2048, and packets get 3072 bytes, or 1024
        // when small.
        const auto largest = std::bit_ceil(std::ranges::max(frames, {}, &BitWriter::size).size() / 8 + 8);
        const auto bytes =
            settings_.hasSmallPackets ? largest / 2 : std::min<std::size_t>(largest * 3 / 2, 30'000);
        // Enough for any count of bits in a packet: 3072 bytes take 12 + 3 = 15 bits, and room is
        // then 24,576 - 6 - 15 = 24,555.
        const auto fieldBits = static_cast<int>(std::bit_width(bytes)) + 3;
        const std::size_t room = 8 * bytes - 6 - fieldBits;
        BitWriter all;
        std::vector<std::size_t> starts;
        for (const BitWriter &frame : frames) {
            starts.push_back(all.size());
            // The length counts this field itself and the two bits after the frame.
            all.write(fieldBits + frame.size() + 2, fieldBits);
            all.write(frame);
            const std::size_t end = all.size() + 2;
            // Compares the packets in which the last bit of this frame and that of the next one
            // lie. The frames are neighbours in the vector, so (&frame)[1] is the next, and the
            // last frame must not look there.
            const bool nextFits = &frame != &frames.back() &&
                                  (end - 1) / room == (end + fieldBits + (&frame)[1].size() + 1) / room;
            all.write(nextFits, 2);
        }
        for (std::size_t at = 0; at < all.size(); at += room) {
            // The field gives the distance to the first frame that begins at or after this
            // packet's start, or to the end of the bits if none does. A frame reaching over a
            // whole packet makes it larger than room, so no frame begins there.
            const auto first = std::ranges::lower_bound(starts, at);
            BitWriter bits;
            bits.write(stream_.payloads.size() << 2, 6);
            bits.write((first == starts.end() ? all.size() : *first) - at, fieldBits);
            copyBits(all, at, std::min(at + room, all.size()), bits);
            stream_.payloads.push_back(
                {padded(bits, bytes), static_cast<int>(std::ranges::lower_bound(starts, at + room) - first)});
        }
        stream_.record.blockAlign = static_cast<int>(bytes);
        stream_.record.bitRate = std::int64_t{settings_.sampleRate} * all.size() / stream_.samples;
    }

    // Writes whether it is so.
    bool choose(BitWriter &bits, int oneIn) {
        const bool isSo = dice_.oneIn(oneIn);
        bits.write(isSo, 1);
        return isSo;
    }

    // The position up to which the channels have all been filled.
    static int start(const std::vector<Channel> &channels) {
        return std::ranges::min_element(channels, {}, &Channel::filled)->filled;
    }
    // The channels whose subframe comes next.
    static std::vector<int> nextMembers(const std::vector<Channel> &channels) {
        // Channels join the first of the least filled ones if they stand at the same place and
        // their next length is the same. Those with another length get their turn in a later
        // round, so the result is never empty.
        const Channel &first = *std::ranges::min_element(channels, {}, &Channel::filled);
        std::vector<int> members;
        for (int i = 0; i < std::ssize(channels); ++i)
            if (channels[i].filled == first.filled &&
                channels[i].lengths[channels[i].next] == first.lengths[first.next])
                members.push_back(i);
        return members;
    }
    static void advance(std::vector<Channel> &channels, const std::vector<int> &members) {
        for (const int member : members)
            channels[member].filled += channels[member].lengths[channels[member].next++];
    }

    BitWriter writeFrame(int position) {
        // lengths and next are kept, as they cover the whole stream. Emptying sent makes each
        // channel send new scale factors in this frame.
        for (Channel &channel : channels_) {
            channel.filled = 0;
            channel.sent = {};
        }
        BitWriter bits;
        writeTiling(bits);
        bits.write(0, config_.channels > 1 ? 1 : 0);
        bits.write(0xa5, config_.levelControl ? 8 : 0);
        // choose runs while the arguments are worked out, so its bit comes before the field it
        // announces.
        if (choose(bits, 4))
            for (int ends = 0; ends < 2; ++ends)
                bits.write(77, choose(bits, 2) ? std::countr_zero<unsigned>(2 * config_.frameLength) : 0);
        while (start(channels_) < config_.frameLength) {
            const auto members = nextMembers(channels_);
            writeSubframe(bits, position, members);
            advance(channels_, members);
        }
        return bits;
    }

    void writeTiling(BitWriter &bits) {
        // A first walk finds out whether each subframe takes in all the channels; one bit then
        // replaces the lists of members.
        bool sameLayout = true;
        for (auto walk = channels_; start(walk) < config_.frameLength; advance(walk, nextMembers(walk)))
            sameLayout &= nextMembers(walk).size() == walk.size();
        bits.write(sameLayout, settings_.halvings > 0 ? 1 : 0);
        for (auto walk = channels_; start(walk) < config_.frameLength;) {
            const int at = start(walk);
            // With just the shortest length left to fill, neither members nor size need telling.
            const bool isLast = at == config_.frameLength - config_.sizes.back().length;
            auto members = nextMembers(walk);
            // A member bit goes to each channel standing at this position. If a single channel
            // stands there, it is the member without being named.
            if (!sameLayout && !isLast && std::ranges::count(walk, at, &Channel::filled) > 1) {
                if (dice_.oneIn(3))
                    members = {members.back()}; // the others follow by themselves
                for (int i = 0; i < config_.channels; ++i)
                    bits.write(std::ranges::count(members, i), walk[i].filled == at ? 1 : 0);
            }
            const Channel &first = walk[members[0]];
            const int size = std::countr_zero<unsigned>(config_.frameLength / first.lengths[first.next]);
            constexpr int Widths[] = {0, 1, 1, 2, 2, 3};
            // With 2 or 4 halvings one bit tells size 0 from the rest, and size - 1 follows for
            // these. With 4, size 3 is sent as 1 and then 2 in two bits.
            const bool hasEscape = settings_.halvings == 2 || settings_.halvings == 4;
            if (!isLast && hasEscape)
                bits.write(size > 0, 1);
            if (!isLast && size >= hasEscape)
                bits.write(size - hasEscape, Widths[settings_.halvings]);
            advance(walk, members);
        }
    }

    void writeSubframe(BitWriter &bits, int position, const std::vector<int> &members) {
        const Size &size = config_.sizeOf(channels_[members[0]].lengths[channels_[members[0]].next]);
        if (choose(bits, 5)) {
            const int fill = 1 + dice_.below(8);
            // Up to 3 bits of filling are counted in two bits. Beyond that come two zero bits, a 3
            // in four bits and fill - 1 in three: 6 gives 00 0011 101.
            bits.write(fill < 4 ? fill : 3 << 3 | (fill - 1), fill < 4 ? 2 : 2 + 4 + 3);
            bits.write(0xff, fill);
        }
        bits.write(0, config_.channels > 1 ? 2 : 1);

        // Indexed by channel; those that aren't members stay empty.
        Sound lines(sound_.size());
        BitWriter scaleFactorBits;
        std::vector<ScaleFactors> sent;
        std::vector<int> steps;
        for (const int member : members) {
            const Channel &channel = channels_[member];
            lines[member] =
                analyse(sound_[member], position + channel.filled, channel.lengths[channel.next - 1],
                        size.length, channel.lengths[channel.next + 1]);
            // Works on a copy of channel.sent, as it isn't settled yet whether the scale factors
            // get written.
            const auto values = writeScaleFactors(scaleFactorBits, sent.emplace_back(channel.sent), size,
                                                  channel.filled == 0);
            // How many decibels finer a scale factor makes its band than the highest one does.
            const auto finer = [&](int value) {
                return sent.back().step * (std::ranges::max(values) - value);
            };
            // The step aimed at goes up by 6 decibels for each further bit of a sample and down by
            // 3 for each halving. It applies to the coarsest band outside the top three, so a far
            // coarser top band doesn't make the others finer. Each size needs more than three
            // bands for this.
            steps.push_back(settings_.step + 6 * (settings_.bitsPerSample - 16) -
                            3 * static_cast<int>(&size - config_.sizes.data()) +
                            finer(std::ranges::max(std::span(values).first(values.size() - 3))));
            for (int band = 0; band < size.bandCount(); ++band) {
                // After this a line is counted in steps of its band, and rounding gives its level.
                // Full scale is 2^(bitsPerSample - 1).
                const double factor = -std::ldexp(std::pow(10, (finer(values[band]) - steps.back()) / 20.),
                                                  settings_.bitsPerSample - 1);
                for (int i = size.bandOffsets[band]; i < size.bandOffsets[band + 1]; ++i)
                    lines[member][i] *= factor;
            }
        }
        // Mixing has to come before the rounding, since the levels are taken from the mixed lines.
        if (config_.channels > 1)
            mixInGroups(bits, lines, members, size, dice_);

        BitWriter coefficients;
        for (const int member : members) {
            std::vector<int> levels;
            for (const double line : lines[member])
                levels.push_back(static_cast<int>(std::lround(line)));
            const bool transmits = std::ranges::count(levels, 0) < size.length;
            bits.write(transmits, 1);
            if (transmits)
                writeCoefficients(coefficients, levels);
        }
        // With nothing transmitted, neither steps nor scale factors are written, so channel.sent
        // has to keep its old state too.
        if (coefficients.size() == 0)
            return;
        writeSteps(bits, steps);
        bits.write(scaleFactorBits);
        bits.write(coefficients);
        for (std::size_t i = 0; i < members.size(); ++i)
            channels_[members[i]].sent = sent[i];
    }

    void writeSteps(BitWriter &bits, const std::vector<int> &steps) const {
        const int least = std::ranges::min(steps);
        const int difference = least - 90 * settings_.bitsPerSample / 16;
        // A least step of 55 at 16 bits differs by -35, sent as -32 and then 3. At either limit a
        // number always follows, 0 if need be, and a 31 there says that another one comes.
        const int first = std::clamp(difference, -32, 31);
        bits.write(first, 6);
        for (int rest = std::abs(difference - first); (first == -32 || first == 31) && rest >= 0; rest -= 31)
            bits.write(std::min(rest, 31), 5);
        if (steps.size() == 1)
            return;
        // Steps of 60 and 63 need width 2, for 3 - 1 = 2. If they differ by 1 at most, the width
        // is 0 and the single bit tells them apart.
        const int width = std::bit_width<unsigned>(std::max(std::ranges::max(steps) - least - 1, 0));
        bits.write(width, 3);
        for (const int step : steps) {
            bits.write(step > least, 1);
            bits.write(step - least - 1, step > least ? width : 0);
        }
    }

    // Those of this subframe. A single channel may have its top band far coarser than the others.
    std::vector<int> writeScaleFactors(BitWriter &bits, ScaleFactors &sent, const Size &size, bool isFirst) {
        std::vector<int> values;
        // At the start of a frame new scale factors are understood. Later, after subframes that
        // sent none, a bit has to say so.
        if (sent.values.empty()) {
            bits.write(1, isFirst ? 0 : 1);
            sent.step = 1 + dice_.below(4);
            bits.write(sent.step - 1, 2);
            // The first value is sent as a change from this base: 45, 22, 15 or 11 for steps 1 to
            // 4.
            const int base = 45 / sent.step;
            for (int band = 0, last = base; band < size.bandCount(); last = values[band++]) {
                values.push_back(
                    base + dice_.below(3) +
                    (band + 1 == size.bandCount() && config_.channels == 1 && dice_.oneIn(3) ? 19 : 0));
                tables_.scaleFactors.write(bits, 60 + values[band] - last);
            }
        } else {
            const auto here = &size - config_.sizes.data(), there = sent.size - config_.sizes.data();
            for (int band = 0; band < size.bandCount(); ++band) {
                const int middle = ((size.bandOffsets[band] + size.bandOffsets[band + 1] - 1) << here) / 2;
                int other = 0;
                while (sent.size->bandOffsets[other + 1] << there < middle)
                    ++other;
                values.push_back(sent.values[other]);
            }
            // Without changes sent stays as it is, so a later subframe maps from the values really
            // sent and not from mapped ones.
            if (!choose(bits, 2))
                return values;
            writeChanges(bits, values);
        }
        sent.values = values;
        sent.size = &size;
        return values;
    }

    void writeChanges(BitWriter &bits, std::vector<int> &values) {
        int run = 0;
        // Changes values in place, so that they end up as the decoder will have them. run counts
        // the values left alone since the last change.
        for (int &value : values) {
            if (!dice_.oneIn(8)) {
                ++run;
                continue;
            }
            const bool isUp = dice_.oneIn(3);
            const int level = isUp ? 1 : 1 + dice_.below(3);
            // Now and then the escape is taken although the pair may have a symbol. Either way the
            // escape is written by now, and the run goes into the lower five bits: level 2 after a
            // run of 4 is 68.
            if (dice_.oneIn(3) ? tables_.scaleFactorChanges.write(bits, 0),
                true           : !tables_.scaleFactorChanges.writeValues(bits, {run, level}))
                bits.write(level << 5 | run, 13);
            bits.write(isUp, 1);
            value += isUp ? level : -level;
            run = 0;
        }
        if (run > 0)
            tables_.scaleFactorChanges.write(bits, 1);
    }

    static void writeLarge(BitWriter &bits, int value) {
        // The prefix 0, 10 or 110 tells whether one, two or three bytes follow; 300 takes 10 and
        // sixteen bits. The value has to stay below 2^24.
        const int bytes = 1 + (value >= 1 << 8) + (value >= 1 << 16);
        bits.write(~1u, bytes);
        bits.write(value, 8 * bytes);
    }

    void writeQuadruple(BitWriter &bits, const int *levels) const {
        const std::vector<int> all{std::abs(levels[0]), std::abs(levels[1]), std::abs(levels[2]),
                                   std::abs(levels[3])};
        // Each failed try leaves its escape in the stream, which sends the decoder on to the next
        // smaller unit. {7, 0, 1, 0} has too large a sum for a quadruple and becomes the pairs {7,
        // 0} and {1, 0}.
        if (tables_.quadruples.writeValues(bits, all))
            return;
        for (const auto &pair : {std::vector{all[0], all[1]}, std::vector{all[2], all[3]}}) {
            if (tables_.pairs.writeValues(bits, pair))
                continue;
            for (const int single : pair)
                if (!tables_.singles.writeValues(bits, {single}))
                    writeLarge(bits, single - 100);
        }
    }

    void writeCoefficients(BitWriter &bits, const std::vector<int> &levels) {
        const Code &code = tables_.proCoefficients[choose(bits, 2)];
        std::size_t at = 0, zeros = 0;
        // Quadruples go on until more than size / 256 zeros come in a row, the ninth at 2048
        // lines. No bit tells of the switch, so it has to follow from the levels alone. The
        // quadruple begun is finished first, as its four values are already written.
        for (bool isSparse = false; at % 4 != 0 || (at < levels.size() && !isSparse); ++at) {
            if (at % 4 == 0)
                writeQuadruple(bits, &levels[at]);
            bits.write(levels[at] > 0, levels[at] != 0 ? 1 : 0);
            isSparse |= levels[at] == 0 && zeros >= levels.size() / 256;
            zeros = levels[at] == 0 ? zeros + 1 : 0;
        }
        // The run starts at 0 here, leaving out the zeros that ended the quadruples.
        int run = 0;
        for (const int level : std::span(levels).subspan(at)) {
            if (level != 0 && !code.writeValues(bits, {run, std::abs(level)})) {
                writeLarge(bits, std::abs(level));
                // A run of 0 is the bit 0, one of 1 to 4 is 10 and two bits. A longer one is 110
                // and then run - 4 in as many bits as the size has halvings: with 2048 lines, a
                // run of 7 is 110 and 3 in eleven bits.
                if (run <= 4)
                    bits.write(run == 0 ? 0 : 0b10 << 2 | (run - 1), run == 0 ? 1 : 4);
                else
                    bits.write(0b110 * levels.size() + run - 4, 3 + std::countr_zero(levels.size()));
            }
            bits.write(level > 0, level != 0 ? 1 : 0);
            run = level != 0 ? 0 : run + 1;
        }
        // Symbol 1 stands for the zeros up to the end. If the quadruples went all the way, run is
        // 0 and nothing is written.
        if (run > 0)
            code.write(bits, 1);
    }

    const Tables &tables_ = Tables::get();
    const Sound &sound_;
    const ProSettings settings_;
    Stream stream_;
    WmaProConfig config_;
    std::vector<Channel> channels_;
    Dice dice_{0};
};

} // namespace wmatest
