/*
 * Encodes a sound as a WMA stream of version 1 or 2, giving each frame the finest gain found that
 * keeps to its share of the bits. encode cuts the frames into blocks and transforms them,
 * finestThatFits tries gains through writeFrame, and pack lays the result into payloads. Trials
 * can be repeated because writeFrame starts its dice and channels_ afresh and leaves the payload
 * alone. Yet it reads body_ and framesBegun_, so a frame has to be packed before the next one is
 * written.
 */
#pragma once

#include "decoders/wma/WmaConfig.h"
#include "support/wma/Encoding.h"

#include <utility>

namespace wmatest {

enum Flags { Lsp = 0, Huffman = 1, Reservoir = 2, VariableBlocks = 4, MoreSizes = 8, Usual = 7 };

struct WmaSettings {
    int version = 2;
    int sampleRate = 44100;
    int bitRate = 128'000;
    int flags = Usual;
    double framesPerPayload = 2.5; // with the reservoir
    int noiseBandsOneIn = 3;
};

inline AsfAudioStreamRecord recordOf(const WmaSettings &settings, int channels) {
    // Version 1 has its flags in byte 2 of 4, version 2 in byte 4 of 10. blockAlign is left to the
    // constructor.
    std::vector<std::uint8_t> codecData(settings.version == 1 ? 4 : 10);
    codecData[settings.version == 1 ? 2 : 4] = static_cast<std::uint8_t>(settings.flags);
    return {.formatTag = settings.version == 1 ? WmaFormatTag::Version1 : WmaFormatTag::Version2,
            .channels = channels,
            .sampleRate = settings.sampleRate,
            .bitRate = settings.bitRate,
            .codecData = codecData};
}

// Versions 1 and 2. No frame has more than its share of the bit rate.
class WmaEncoder {
public:
    static Stream encode(const Sound &sound, const WmaSettings &settings) {
        return WmaEncoder(sound, settings).encode();
    }

private:
    struct Block {
        int previous, size, next; // among the block sizes
        bool isMidSide = false;
        Sound lines = {};
    };
    struct Channel {
        std::vector<double> envelope; // as last sent in this frame,
        int envelopeSize = 0;         // for blocks of this size
        std::vector<double> levels;   // at the gain 0
    };

    // config_ is made from stream_.record and frameBits_ from config_, so the members have to stay
    // declared in this order.
    WmaEncoder(const Sound &sound, const WmaSettings &settings)
        : sound_(sound),
          settings_(settings),
          stream_{recordOf(settings, static_cast<int>(sound.size())), 0, std::ssize(sound[0])},
          config_(*WmaConfig::of(stream_.record)),
          frameBits_(std::int64_t{settings.bitRate} * config_.frameSamples / settings.sampleRate) {
        stream_.frameLength = config_.frameSamples;
        // The 1 makes up for the fraction cut off. At 2048 samples a frame, the default settings
        // give 5944 bits, thus 743 * 2.5 = 1857.5 and 1858 bytes.
        stream_.record.blockAlign =
            static_cast<int>(frameBits_ / 8. * (config_.reservoirMode ? settings.framesPerPayload : 1)) + 1;
    }

    Stream encode() {
        const int length = config_.frameSamples;
        Dice dice(0);
        // A whole frame's length at either end gives the first and the last block a neighbour to
        // overlap.
        std::vector<int> lengths{length};
        for (int start = 0; start < stream_.samples; start += length)
            std::ranges::copy(dice.cut(length, config_.blockSizes.back().length),
                              std::back_inserter(lengths));
        lengths.push_back(length);
        // A size counts the halvings of a frame: 2048 / 256 is 8, so size 3.
        const auto sizeAt = [&](std::size_t i) { return std::countr_zero<unsigned>(length / lengths[i]); };
        std::vector<Block> frame;
        for (int i = 1, start = 0; i + 1 < std::ssize(lengths); ++i) {
            Block block{sizeAt(i - 1), sizeAt(i), sizeAt(i + 1), sound_.size() == 2 && !dice.oneIn(3)};
            // The first block begins half a frame into the sound, and its slope reaches back to
            // sample 0 at most.
            for (const auto &channel : sound_)
                block.lines.push_back(
                    analyse(channel, length / 2 + start, lengths[i - 1], lengths[i], lengths[i + 1]));
            // Left 0.6 and right 0.2 become 0.4 and 0.2, whose sum and difference give them back.
            for (int k = 0; block.isMidSide && k < lengths[i]; ++k) {
                const double left = block.lines[0][k], right = block.lines[1][k];
                block.lines[0][k] = (left + right) / 2;
                block.lines[1][k] = (left - right) / 2;
            }
            frame.push_back(std::move(block));
            // The blocks of a frame add up to length, so start meets each multiple of it. The
            // number handed on begins at 1 and seeds the frame's dice.
            if ((start += lengths[i]) % length == 0)
                pack(finestThatFits(std::exchange(frame, {}), start / length));
        }
        if (config_.reservoirMode)
            endPayload();
        return stream_;
    }

    // What endPayload writes ahead of the body: two fields of 4 bits and one of offsetFieldBits +
    // 3.
    std::size_t headerBits() const { return config_.reservoirMode ? config_.offsetFieldBits + 11 : 0; }

    void pack(const BitWriter &frame) {
        if (!config_.reservoirMode) {
            stream_.payloads.push_back({padded(frame, stream_.record.blockAlign), 1});
            return;
        }
        // There is room left here, since a payload that gets full is ended at once. With room for
        // 1000 bits, a frame of 1500 leaves 500 to the next payload, where firstFrameBits_ tells
        // of them. That rest has to fit into the one payload.
        const std::size_t room = 8 * stream_.record.blockAlign - headerBits() - body_.size();
        ++framesBegun_;
        copyBits(frame, 0, std::min(room, frame.size()), body_);
        // This has to come before endPayload, which writes the count and resets it. A frame cut in
        // two counts in neither payload.
        frameCount_ += frame.size() <= room;
        if (frame.size() >= room) {
            endPayload();
            copyBits(frame, room, frame.size(), body_);
            firstFrameBits_ = body_.size();
        }
    }

    void endPayload() {
        if (frameCount_ > 15)
            throw std::runtime_error("too many frames for one payload");
        BitWriter bits;
        bits.write(stream_.payloads.size(), 4);
        bits.write(std::exchange(frameCount_, 1), 4);
        bits.write(firstFrameBits_, config_.offsetFieldBits + 3);
        bits.write(std::exchange(body_, {}));
        stream_.payloads.push_back({padded(bits, stream_.record.blockAlign), std::exchange(framesBegun_, 0)});
    }

    BitWriter finestThatFits(const std::vector<Block> &frame, int number) {
        // The loop keeps tooFine as a gain taken not to fit and fitting as one taken to fit;
        // neither 0 nor 192 is tried in it. Eight halvings at most bring the two next to each
        // other.
        int tooFine = 0, fitting = 192;
        while (fitting - tooFine > 1) {
            const int gain = (tooFine + fitting) / 2;
            (writeFrame(frame, number, gain).size() <= frameBits_ ? fitting : tooFine) = gain;
        }
        return writeFrame(frame, number, fitting);
    }

    BitWriter writeFrame(const std::vector<Block> &frame, int number, int gain) {
        BitWriter bits;
        // The same number starts the same dice, and cleared channels make the frame send envelopes
        // of its own, so nothing is left over from earlier trials.
        Dice dice(number);
        channels_.assign(sound_.size(), {});
        const auto sizeBits = static_cast<int>(std::bit_width(config_.blockSizes.size() - 1));
        // The first frame to begin in a payload also tells the size before it and its own; later
        // ones rely on the next size sent by the block before. Without the reservoir just the
        // stream's first frame does so.
        if (config_.reservoirMode ? framesBegun_ == 0 : stream_.payloads.empty()) {
            bits.write(frame[0].previous, sizeBits);
            bits.write(frame[0].size, sizeBits);
        }
        for (const Block &block : frame) {
            bits.write(block.next, sizeBits);
            bits.write(block.isMidSide, sound_.size() == 2 ? 1 : 0);
            // In version 1, unit already divides by 32 at a block length of 2048, which is about
            // 30 decibels. In version 2 each halving gets a gain finer by 3.
            writeBlock(bits, block, std::max(gain - (config_.version == 1 ? 30 : 3 * block.size), 1), dice);
        }
        return bits;
    }

    // From 13 bits below a gain of 15 down to 9 bits from 45 on.
    static int escapeBits(int gain) { return 13 - (gain >= 15) - (gain >= 32) - (gain >= 40) - (gain >= 45); }
    static double amplitude(double decibels) { return std::pow(10, decibels / 20); }
    // Needs at least one value.
    static double peakOf(const std::vector<double> &values) {
        return std::max(std::ranges::max(values), -std::ranges::min(values));
    }
    // The mean square over the band; an empty band gives 0.
    static double power(const auto &value, WmaConfig::Band band) {
        double sum = 0;
        for (int i = band.begin; i < band.end; ++i)
            sum += value(i) * value(i);
        return sum / std::max(band.end - band.begin, 1);
    }

    void writeBlock(BitWriter &bits, const Block &block, int gain, Dice &dice) {
        const auto &size = config_.blockSizes[block.size];
        const double unit = 32768 / (config_.version == 1 ? std::sqrt(size.length / 2.) : 1);
        std::vector<int> present;
        // A block as long as the frame always sends envelopes, a shorter one by chance. A present
        // channel without an envelope in this frame forces them, and then each present channel
        // sends one.
        bool sendsEnvelopes = block.size == 0 || dice.oneIn(2);
        for (int number = 0; number < config_.channels; ++number) {
            // Levels are divided by an envelope of at most 1, so a line below the step can still
            // grow into a level. The 50 leaves room for that.
            const bool isPresent = peakOf(block.lines[number]) * unit > amplitude(gain) / 50;
            bits.write(isPresent, 1);
            if (isPresent)
                present.push_back(number);
            sendsEnvelopes |= isPresent && channels_[number].envelope.empty();
        }
        if (present.empty())
            return;

        // These are collected apart because the gain goes before them and may still rise with a
        // later channel.
        BitWriter noiseFlags, noiseGains, envelopes;
        for (const int number : present) {
            Channel &channel = channels_[number];
            const auto line = [&](int i) { return block.lines[number][i] * unit; };
            const auto envelope = [&](int i) {
                return channel.envelope[i << block.size >> channel.envelopeSize];
            };
            if (sendsEnvelopes) {
                channel.envelope = config_.huffmanEnvelope ? writeExponents(envelopes, size, line)
                                                           : writeLsp(envelopes, size.length, dice);
                const double peak = peakOf(channel.envelope);
                for (double &value : channel.envelope)
                    value /= peak;
                channel.envelopeSize = block.size;
            }
            std::vector<WmaConfig::Band> noise;
            for (const auto &band : size.noiseBands) {
                const bool isNoise = dice.oneIn(settings_.noiseBandsOneIn);
                noiseFlags.write(isNoise, 1);
                if (isNoise)
                    noise.push_back(band);
            }
            writeNoiseGains(noiseGains, noise, line, envelope);
            channel.levels.clear();
            // Lines in noise bands are left out of levels rather than set to 0. Without noise fill
            // the envelope is counted from the first coded line.
            for (int i = config_.codedStart; i < size.codedEnd; ++i) {
                if (std::ranges::none_of(noise, [&](auto band) { return i >= band.begin && i < band.end; }))
                    channel.levels.push_back(line(i) /
                                             envelope(config_.noiseFill ? i : i - config_.codedStart));
            }
            // The highest level has to fit the escape field. From 45 on this keeps its 9 bits, so
            // a raised gain goes there at once, and each further step just lowers the levels.
            for (const double peak = peakOf(channel.levels);
                 peak / amplitude(gain) > (1 << escapeBits(gain)) - 1;)
                gain = std::max(gain + 1, 45);
        }
        // A 127 says that more follows: a gain of 200 is sent as 127 and 72, one of 128 as 127 and
        // 0.
        for (int rest = gain - 1; rest >= 0; rest -= 127)
            bits.write(std::min(rest, 127), 7);
        bits.write(noiseFlags);
        bits.write(noiseGains);
        bits.write(sendsEnvelopes, block.size == 0 ? 0 : 1);
        bits.write(envelopes);
        for (const int number : present)
            writeLevels(bits, channels_[number].levels, gain, block.isMidSide && number == 1);
    }

    std::vector<double> writeExponents(BitWriter &bits, const WmaConfig::BlockSize &size,
                                       const auto &line) const {
        std::vector<double> envelope;
        int last = 36;
        for (const auto &band : size.envelopeBands) {
            // A power of 10^6 gives 10 + 12 = 22, which as the first Huffman symbol is 60 + 22 -
            // 36 = 46. Exponents stay between 10 and 41, so no difference leaves the 121 symbols.
            const int exponent = 10 + std::min(static_cast<int>(2 * std::log10(1 + power(line, band))), 31);
            if (config_.version == 1 && &band == size.envelopeBands.data())
                bits.write(exponent - 10, 5);
            else
                tables_.envelope.write(bits, 60 + exponent - last);
            last = exponent;
            // resize fills just the lines it adds, so the bands have to come in ascending order.
            envelope.resize(band.end, std::pow(10, exponent / 16.));
        }
        return envelope;
    }

    // The curve is thrown and not fitted to the sound; writeBlock divides the lines by it, so the
    // levels make up for its shape.
    std::vector<double> writeLsp(BitWriter &bits, int length, Dice &dice) const {
        double lsp[10];
        for (int row = 0; row < 10; ++row) {
            const int index = dice.below(1 << Tables::lspBits(row));
            bits.write(index, Tables::lspBits(row));
            lsp[row] = Tables::lsp(row, index);
        }
        std::vector<double> envelope;
        for (int i = 0; i < length; ++i) {
            const double w = 2 * std::cos(std::numbers::pi * i / config_.frameSamples);
            // even and odd are never both 0, which the negative power needs: the rows' values all
            // differ and stay below 2.
            double even = 2 + w, odd = 2 - w;
            for (int row = 0; row < 10; ++row)
                (row % 2 ? odd : even) *= (w - lsp[row]) * (w - lsp[row]);
            envelope.push_back(std::pow(even + odd, -0.25));
        }
        return envelope;
    }

    void writeNoiseGains(BitWriter &bits, const std::vector<WmaConfig::Band> &bands, const auto &line,
                         const auto &envelope) const {
        int gain = 0;
        for (const auto &band : bands) {
            const double strength =
                std::sqrt(power(line, band) * power(envelope, bands.back())) / power(envelope, band);
            // The 1e-9 keeps the logarithm finite for a silent band.
            const auto wanted = static_cast<int>(std::lround(20 * std::log10(strength + 1e-9)));
            if (&band == bands.data()) {
                gain = std::clamp(wanted, -19, 108);
                bits.write(gain + 19, 7);
            } else {
                // What the clamp cuts off is left to the next band: from 30 towards 55 the gain
                // gets to 48.
                const int difference = std::clamp(wanted - gain, -18, 18);
                tables_.noiseGains.write(bits, difference + 18);
                gain += difference;
            }
        }
    }

    void writeLevels(BitWriter &bits, const std::vector<double> &levels, int gain, bool isSide) const {
        const Code &code = tables_.coefficients[2 * config_.coefficientPair + isSide];
        const double step = amplitude(gain);
        int run = 0;
        for (const double exact : levels) {
            // Rounds up from 0.55 on: at a step of 10, 5.4 gives 0 and 5.6 gives 1.
            const auto level = static_cast<int>(std::abs(exact) / step + 0.45);
            if (level > 0 && !code.writeValues(bits, {run, level})) {
                // writeValues has already written the escape here, so level and run follow as
                // plain numbers.
                bits.write(level, escapeBits(gain));
                bits.write(run, std::countr_zero<unsigned>(config_.frameSamples));
            }
            bits.write(exact > 0, level > 0 ? 1 : 0);
            run = level > 0 ? 0 : run + 1;
        }
        // Symbol 1 ends the lines if zeros are left; after a last line other than 0 nothing is
        // written.
        if (run > 0)
            code.write(bits, 1);
        // Fills up the current byte of the payload, which is why header and body_ count too. The
        // unsigned negation wraps to the right remainder: 13 bits get 3 more.
        if (config_.version == 1 && config_.channels == 2)
            bits.write(0, -(headerBits() + body_.size() + bits.size()) % 8);
    }

    const Tables &tables_ = Tables::get();
    const Sound &sound_;
    const WmaSettings settings_;
    Stream stream_;
    const WmaConfig config_;
    const std::size_t frameBits_;
    std::vector<Channel> channels_;

    BitWriter body_; // of the payload that is being filled
    // The bits at the start of body_ that finish a frame begun in the payload before.
    std::size_t firstFrameBits_ = 0;
    // One more than the frames lying whole in body_.
    int frameCount_ = 1;
    int framesBegun_ = 0;
};

} // namespace wmatest
