/*
 * Parses one raw data block into a RawFrame, without computing any sound. RawFrameReader::read
 * goes from element to element until the end mark; each channel passes through window, books,
 * scales, pulses, shaping and lines, in the order of the stream. Every step needs what the ones
 * before it have stored in the ChannelStream, above all the window, which sets the number of bands
 * and groups. A false result from a step ends the whole block, as the position of the next element
 * is then unknown.
 */
#include "decoders/aac/RawFrameReader.h"

#include <algorithm>

namespace decoders::aac {

namespace {

// The values are the 3-bit codes of the stream, so their order is fixed.
enum class ElementId { SingleChannel, ChannelPair, Coupling, LowFrequency, Data, Program, Fill, End };

// A count of 0 stands for no pulses. Each offset counts from the pulse before, the first from the
// start of firstBand.
struct Pulses {
    int firstBand = 0;
    int count = 0;
    std::array<std::uint8_t, 4> offsets{};
    std::array<std::uint8_t, 4> amplitudes{};
};

class RawFrameReader {
public:
    // Has to be made before anything of the block is read, since start_ is what later alignment
    // counts from. The sampling rate must be one that rateIndex knows.
    RawFrameReader(BitReader &bits, StreamFormat &format, RawFrame &frame) noexcept
        : bits_(bits),
          start_(bits.position()),
          format_(format),
          frame_(frame),
          rate_(rateTables(rateIndex(format.sampleRate))) {}

    bool read();

private:
    bool readElement(int channelCount);
    bool readCommonWindow(ChannelElement &element, ChannelStream &first, ChannelStream &second);
    void readWindow(ChannelStream &channel, ChannelStream *second);
    void readMainPrediction(ChannelStream &channel);
    void readLongTermPrediction(LongTermPrediction &prediction, int bandCount);
    bool readChannel(ChannelStream &channel, bool commonWindow);
    bool readBooks(ChannelStream &channel);
    bool readScales(ChannelStream &channel, int globalGain);
    Pulses readPulses();
    void readShaping(ChannelStream &channel);
    bool readLines(ChannelStream &channel, const Pulses &pulses);
    void skipData();
    bool readProgram();
    void readFill();

    int readInt(int bits) noexcept { return static_cast<int>(bits_.read(bits)); }

    BitReader &bits_;
    std::size_t start_;
    StreamFormat &format_;
    RawFrame &frame_;
    const RateTables &rate_;
    const SpectralCodes &codes_ = SpectralCodes::standard();
    bool canReplicate_ = false; // the last element's high band may be described by a fill element
};

bool RawFrameReader::read() {
    frame_.channelCount = 0;
    frame_.elements.clear();
    // Data that run out before the end mark leave the loop and count as a failure.
    for (bool first = true; bits_.overrun() == 0; first = false) {
        bool sound = true;
        const auto id = static_cast<ElementId>(readInt(3));
        switch (id) {
        case ElementId::SingleChannel:
        case ElementId::LowFrequency:
            sound = readElement(1);
            // A fill element behind a low-frequency channel is skipped, whatever it holds.
            canReplicate_ = id != ElementId::LowFrequency;
            break;
        case ElementId::ChannelPair:
            // Comes before readElement, which takes its limit on channels from format_.
            format_.channels = std::max(format_.channels, 2);
            sound = readElement(2);
            canReplicate_ = true;
            break;
        case ElementId::Coupling:
            // A coupling element has no length to skip it by, so nothing behind it could be found.
            return false;
        case ElementId::Data:
            skipData();
            break;
        case ElementId::Program:
            // Accepted only ahead of all other elements, since it changes the format that they are
            // read with.
            sound = first && readProgram();
            break;
        case ElementId::Fill:
            readFill();
            break;
        case ElementId::End:
            // A block without any channel is a failure too.
            return frame_.channelCount > 0;
        }
        if (!sound)
            return false;
    }
    return false;
}

bool RawFrameReader::readElement(int channelCount) {
    bits_.skip(4); // tag
    ChannelElement element;
    element.firstChannel = frame_.channelCount;
    element.channelCount = channelCount;
    if (element.firstChannel + channelCount > format_.mostChannels())
        return false;
    for (int i = 0; i < channelCount; ++i) {
        // Kept from frame to frame with its old contents, so the reading steps must set or clear
        // whatever is used later.
        auto &channel = frame_.channels[element.firstChannel + i];
        if (!channel)
            channel = std::make_unique<ChannelStream>();
    }
    auto &first = *frame_.channels[element.firstChannel];
    if (channelCount == 2) {
        auto &second = *frame_.channels[element.firstChannel + 1];
        element.commonWindow = bits_.readBit();
        if (element.commonWindow && !readCommonWindow(element, first, second))
            return false;
        if (!readChannel(first, element.commonWindow) || !readChannel(second, element.commonWindow))
            return false;
    } else if (!readChannel(first, false)) {
        return false;
    }
    // Counted only once the element is complete; a failure before this leaves it out of the frame.
    frame_.channelCount += channelCount;
    frame_.elements.push_back(std::move(element));
    return true;
}

bool RawFrameReader::readCommonWindow(ChannelElement &element, ChannelStream &first, ChannelStream &second) {
    readWindow(first, &second);
    // The long-term prediction is not copied: readWindow has already read the second channel's
    // own.
    second.window = first.window;
    second.prediction = first.prediction;

    enum { None, Marked, All, Reserved };
    const int midSide = readInt(2);
    if (midSide == Reserved)
        return false;
    element.allMidSide = midSide == All;
    // One bit for each band of each group, in the same order as the books and scales.
    if (midSide == Marked)
        for (int i = 0; i < first.window.groupCount * first.window.bandCount; ++i)
            element.midSide[i] = bits_.readBit();
    return true;
}

// `second` is the other channel of a common window: the prediction's data for it stand here too.
void RawFrameReader::readWindow(ChannelStream &channel, ChannelStream *second) {
    auto &window = channel.window;
    bits_.skip(1);
    window.sequence = static_cast<WindowSequence>(bits_.read(2));
    window.shape = static_cast<WindowShape>(bits_.read(1));
    // The sequence has to be stored by now, because isShort looks at it.
    window.bands = window.isShort() ? &rate_.shortBands : &rate_.longBands;
    // Six bits could say 63, but no table has more than 51 long bands. For short windows the limit
    // is 15, so that eight groups just fill MostBands.
    window.bandCount = std::min(readInt(window.isShort() ? 4 : 6), window.bands->count);
    window.groupCount = 1;
    window.groupLength[0] = 1;

    // Cleared because the channel may still hold the prediction of an earlier frame.
    channel.prediction = {};
    channel.longTermPrediction = {};
    if (second != nullptr)
        second->longTermPrediction = {};
    if (window.isShort()) {
        // A set bit adds the window to the current group, a clear one opens the next. The bits 1 1
        // 0 1 1 1 0 make groups of 3, 4 and 1 windows.
        for (int i = 1; i < MostWindows; ++i)
            if (bits_.readBit())
                ++window.groupLength[window.groupCount - 1];
            else
                window.groupLength[window.groupCount++] = 1;
    } else if (bits_.readBit()) {
        // The same flag announces either kind of prediction; the object type tells which.
        if (format_.objectType == ObjectType::Main) {
            readMainPrediction(channel);
        } else {
            readLongTermPrediction(channel.longTermPrediction, window.bandCount);
            if (second != nullptr)
                readLongTermPrediction(second->longTermPrediction, window.bandCount);
        }
    }
}

void RawFrameReader::readMainPrediction(ChannelStream &channel) {
    auto &prediction = channel.prediction;
    prediction.present = true;
    if (bits_.readBit())
        prediction.resetGroup = readInt(5);
    // No predictedCount exceeds 41, so the flags fit into `used`.
    const int count = std::min(channel.window.bandCount, rate_.predictedCount);
    for (int band = 0; band < count; ++band)
        prediction.used[band] = bits_.readBit();
}

void RawFrameReader::readLongTermPrediction(LongTermPrediction &prediction, int bandCount) {
    prediction.present = bits_.readBit();
    if (!prediction.present)
        return;
    prediction.lag = readInt(11);
    prediction.coefficient = readInt(3);
    const int count = std::min<int>(bandCount, static_cast<int>(prediction.used.size()));
    for (int band = 0; band < count; ++band)
        prediction.used[band] = bits_.readBit();
}

bool RawFrameReader::readChannel(ChannelStream &channel, bool commonWindow) {
    const int globalGain = readInt(8);
    // With a common window, readCommonWindow has already stored it for both channels.
    if (!commonWindow)
        readWindow(channel, nullptr);
    if (!readBooks(channel) || !readScales(channel, globalGain))
        return false;
    // Read here, but applied by readLines only after the lines are there.
    const auto pulses = bits_.readBit() ? readPulses() : Pulses{};
    channel.hasShaping = bits_.readBit();
    if (channel.hasShaping)
        readShaping(channel);
    // Gain control is not supported, so a set bit fails the channel before its lines are read.
    const bool hasGainControl = bits_.readBit();
    return !hasGainControl && readLines(channel, pulses);
}

// Books come as runs: a 4-bit book and the number of bands it holds for. A run never crosses into
// the next group.
bool RawFrameReader::readBooks(ChannelStream &channel) {
    const auto &window = channel.window;
    const int lengthBits = window.isShort() ? 3 : 5;
    const int longest = (1 << lengthBits) - 1;
    auto *book = channel.books.data();
    for (int group = 0; group < window.groupCount; ++group) {
        for (int left = window.bandCount; left > 0;) {
            const auto value = static_cast<std::uint8_t>(bits_.read(4));
            int length = 0;
            int step = 0;
            // The largest step means that another follows. In a long window 40 bands are coded as
            // 31 and 9, and exactly 31 as 31 and 0.
            do {
                step = readInt(lengthBits);
                length += step;
            } while (step == longest && length <= left);
            // An empty section is useless but allowed.
            // Past the end of the data there would be no end of them.
            if (length > left || bits_.overrun() > 0)
                return false;
            book = std::fill_n(book, length, value);
            left -= length;
        }
    }
    return true;
}

// Scale factors, intensity positions and noise energies each have a running value of their own, so
// a band moves only the one of its kind. From a global gain of 120, the differences 0, -2, 1 give
// the scales 120, 118, 119.
bool RawFrameReader::readScales(ChannelStream &channel, int globalGain) {
    constexpr int NoiseOffset = 90 + 256;
    int scale = globalGain;
    int position = 0;
    int noise = globalGain - NoiseOffset;
    bool isFirstNoise = true;
    const int count = channel.window.groupCount * channel.window.bandCount;
    for (int i = 0; i < count; ++i) {
        int value = 0;
        switch (channel.books[i]) {
        case ZeroBook:
            break;
        case NoiseBook:
            // The first noise band has 9 plain bits in place of a coded difference: a gain of 100
            // and a value of 300 give 100 - 346 + 300 = 54.
            noise += isFirstNoise ? readInt(9) : codes_.readScaleFactorDifference(bits_);
            isFirstNoise = false;
            value = noise;
            break;
        case IntensityBook:
        case InvertedIntensityBook:
            value = position += codes_.readScaleFactorDifference(bits_);
            break;
        default:
            value = scale += codes_.readScaleFactorDifference(bits_);
            if (scale < 0)
                return false;
        }
        channel.scales[i] = static_cast<std::int16_t>(value);
    }
    return true;
}

Pulses RawFrameReader::readPulses() {
    Pulses pulses;
    pulses.count = readInt(2) + 1;
    pulses.firstBand = readInt(6);
    for (int i = 0; i < pulses.count; ++i) {
        pulses.offsets[i] = static_cast<std::uint8_t>(bits_.read(5));
        pulses.amplitudes[i] = static_cast<std::uint8_t>(bits_.read(4));
    }
    return pulses;
}

void RawFrameReader::readShaping(ChannelStream &channel) {
    const bool isShort = channel.window.isShort();
    for (int i = 0; i < channel.window.windowCount(); ++i) {
        auto &window = channel.shaping[i];
        // Two bits give at most three filters, as many as WindowShaping has room for.
        window.filterCount = readInt(isShort ? 1 : 2);
        // One bit for all filters of the window, and absent if there are none.
        const int resolution = window.filterCount > 0 ? 3 + readInt(1) : 3;
        for (int j = 0; j < window.filterCount; ++j) {
            auto &filter = window.filters[j];
            filter.resolution = resolution;
            filter.bandCount = readInt(isShort ? 4 : 6);
            filter.order = readInt(isShort ? 3 : 5);
            // Such a filter has no further bits, but its bandCount still moves the place where the
            // next one starts.
            if (filter.order == 0)
                continue;
            filter.downwards = bits_.readBit();
            // Coefficients may be stored one bit shorter; filter.resolution keeps the full width
            // nevertheless.
            const int codedBits = resolution - readInt(1);
            for (int k = 0; k < filter.order; ++k)
                filter.coefficients[k] = static_cast<std::int8_t>(bits_.readSigned(codedBits));
        }
    }
}

bool RawFrameReader::readLines(ChannelStream &channel, const Pulses &pulses) {
    auto &lines = channel.lines;
    const auto &window = channel.window;
    lines.fill(0);
    // The windows of a group take turns band by band.
    int firstWindow = 0;
    for (int group = 0; group < window.groupCount; ++group) {
        for (int band = 0; band < window.bandCount; ++band) {
            const int book = channel.books[group * window.bandCount + band];
            // Nothing is coded for these bands, so they keep the zeros from above.
            if (book == ZeroBook || book > EscapeBook)
                continue;
            const int first = window.bands->start[band];
            const int count = window.bands->start[band + 1] - first;
            for (int i = firstWindow; i < firstWindow + window.groupLength[group]; ++i)
                codes_.read(bits_, book, lines.data() + i * ShortLength + first, count);
        }
        firstWindow += window.groupLength[group];
    }

    if (pulses.count == 0 || window.isShort())
        return true;
    // The band comes from 6 bits and may lie beyond the table.
    if (pulses.firstBand >= window.bands->count)
        return false;
    int line = window.bands->start[pulses.firstBand];
    for (int i = 0; i < pulses.count; ++i) {
        line += pulses.offsets[i];
        if (line >= FrameLength)
            return false;
        // A pulse moves a line away from zero: with an amplitude of 2, 3 becomes 5 and -3 becomes
        // -5. A line at 0 goes to -2.
        lines[line] = static_cast<std::int16_t>(
            lines[line] + (lines[line] > 0 ? pulses.amplitudes[i] : -pulses.amplitudes[i]));
    }
    return true;
}

void RawFrameReader::skipData() {
    bits_.skip(4); // tag
    const bool isAligned = bits_.readBit();
    std::size_t count = bits_.read(8);
    // The bytes 255 and 10 mean 265 bytes of data.
    if (count == 255)
        count += bits_.read(8);
    if (isAligned)
        alignToByte(bits_, start_);
    bits_.skip(8 * count);
}

bool RawFrameReader::readProgram() {
    auto program = readProgramConfig(bits_, start_);
    const int channels = program.channels();
    // The range is checked first, as rateTables must not be called with a larger index. All checks
    // come before format_ is touched.
    if (program.rateIndex >= RateCount || rateTables(program.rateIndex).sampleRate != format_.sampleRate)
        return false;
    if (channels > MostChannels || (channels != format_.channels && !format_.channelsInStream))
        return false;
    // Has to stand before the move, which gives the contents of `program` away.
    format_.objectType = program.objectType;
    format_.setProgram(std::move(program));
    return true;
}

void RawFrameReader::readFill() {
    // Four bits, or 15 and a further byte: 15 and 10 mean 24 bytes.
    std::size_t count = bits_.read(4);
    if (count == 15)
        count = 14 + bits_.read(8);
    constexpr std::uint32_t Replication = 13;
    constexpr std::uint32_t ReplicationWithChecksum = 14;
    // Only looked at, so the type stays in the payload as its first four bits.
    const auto type = bits_.peek(4);
    if (count == 0 || !canReplicate_ || (type != Replication && type != ReplicationWithChecksum)) {
        bits_.skip(8 * count);
        return;
    }
    // There is an element here, since canReplicate_ is set only after one was read. A later fill
    // element replaces the data of an earlier one.
    auto &data = frame_.elements.back().replicationData;
    data.resize(count);
    for (auto &byte : data)
        byte = static_cast<std::uint8_t>(bits_.read(8));
}

} // namespace

// The format may already have been changed when this returns false.
bool readRawFrame(BitReader &bits, StreamFormat &format, RawFrame &frame) {
    return RawFrameReader(bits, format, frame).read();
}

} // namespace decoders::aac
