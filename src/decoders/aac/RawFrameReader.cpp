#include "decoders/aac/RawFrameReader.h"

#include <algorithm>

namespace decoders::aac {

namespace {

enum class ElementId { SingleChannel, ChannelPair, Coupling, LowFrequency, Data, Program, Fill, End };

struct Pulses {
    int firstBand = 0;
    int count = 0;
    std::array<std::uint8_t, 4> offsets{};
    std::array<std::uint8_t, 4> amplitudes{};
};

class RawFrameReader {
public:
    RawFrameReader(BitReader &bits, StreamFormat &format, RawFrame &frame) noexcept
        : m_bits(bits),
          m_start(bits.position()),
          m_format(format),
          m_frame(frame),
          m_rate(rateTables(rateIndex(format.sampleRate))) {}

    bool read();

private:
    bool readElement(int channelCount);
    bool readCommonWindow(ChannelElement &element, ChannelStream &first, ChannelStream &second);
    void readWindow(ChannelStream &channel, ChannelStream *second);
    void readMainPrediction(ChannelStream &channel);
    void readLongTermPrediction(ChannelStream &channel);
    bool readChannel(ChannelStream &channel, bool commonWindow);
    bool readBooks(ChannelStream &channel);
    bool readScales(ChannelStream &channel, int globalGain);
    Pulses readPulses();
    void readShaping(ChannelStream &channel);
    bool readLines(ChannelStream &channel, const Pulses &pulses);
    void skipData();
    bool readProgram();
    void readFill();

    int readInt(int bits) noexcept { return static_cast<int>(m_bits.read(bits)); }

    BitReader &m_bits;
    std::size_t m_start;
    StreamFormat &m_format;
    RawFrame &m_frame;
    const RateTables &m_rate;
    const SpectralCodes &m_codes = SpectralCodes::standard();
    bool m_canReplicate = false; // The last element's high band may be described by a fill element.
};

bool RawFrameReader::read() {
    m_frame.channelCount = 0;
    m_frame.elements.clear();
    for (bool first = true; m_bits.overrun() == 0; first = false) {
        bool sound = true;
        const auto id = static_cast<ElementId>(readInt(3));
        switch (id) {
        case ElementId::SingleChannel:
        case ElementId::LowFrequency:
            sound = readElement(1);
            m_canReplicate = id != ElementId::LowFrequency;
            break;
        case ElementId::ChannelPair:
            m_format.channels = std::max(m_format.channels, 2);
            sound = readElement(2);
            m_canReplicate = true;
            break;
        case ElementId::Coupling:
            return false;
        case ElementId::Data:
            skipData();
            break;
        case ElementId::Program:
            sound = first && readProgram();
            break;
        case ElementId::Fill:
            readFill();
            break;
        case ElementId::End:
            return m_frame.channelCount > 0;
        }
        if (!sound)
            return false;
    }
    return false;
}

bool RawFrameReader::readElement(int channelCount) {
    m_bits.skip(4); // Tag.
    ChannelElement element;
    element.firstChannel = m_frame.channelCount;
    element.channelCount = channelCount;
    if (element.firstChannel + channelCount > m_format.mostChannels())
        return false;
    for (int i = 0; i < channelCount; ++i) {
        auto &channel = m_frame.channels[element.firstChannel + i];
        if (!channel)
            channel = std::make_unique<ChannelStream>();
    }
    auto &first = *m_frame.channels[element.firstChannel];
    if (channelCount == 2) {
        auto &second = *m_frame.channels[element.firstChannel + 1];
        element.commonWindow = m_bits.readBit();
        if (element.commonWindow && !readCommonWindow(element, first, second))
            return false;
        if (!readChannel(first, element.commonWindow) || !readChannel(second, element.commonWindow))
            return false;
    } else if (!readChannel(first, false)) {
        return false;
    }
    m_frame.channelCount += channelCount;
    m_frame.elements.push_back(std::move(element));
    return true;
}

bool RawFrameReader::readCommonWindow(ChannelElement &element, ChannelStream &first, ChannelStream &second) {
    readWindow(first, &second);
    second.window = first.window;
    second.prediction = first.prediction;

    enum { None, Marked, All, Reserved };
    const int midSide = readInt(2);
    if (midSide == Reserved)
        return false;
    element.allMidSide = midSide == All;
    if (midSide == Marked) {
        for (int i = 0; i < first.window.groupCount * first.window.bandCount; ++i)
            element.midSide[i] = m_bits.readBit();
    }
    return true;
}

// `second` is the other channel of a common window: the prediction's data for it stand here too.
void RawFrameReader::readWindow(ChannelStream &channel, ChannelStream *second) {
    auto &window = channel.window;
    m_bits.skip(1);
    window.sequence = static_cast<WindowSequence>(m_bits.read(2));
    window.shape = static_cast<WindowShape>(m_bits.read(1));
    window.bands = window.isShort() ? &m_rate.shortBands : &m_rate.longBands;
    window.bandCount = std::min(readInt(window.isShort() ? 4 : 6), window.bands->count);
    window.groupCount = 1;
    window.groupLength[0] = 1;

    channel.prediction = {};
    channel.longTermPrediction = {};
    if (second != nullptr)
        second->longTermPrediction = {};
    if (window.isShort()) {
        for (int i = 1; i < MostWindows; ++i) {
            if (m_bits.readBit())
                ++window.groupLength[window.groupCount - 1];
            else
                window.groupLength[window.groupCount++] = 1;
        }
    } else if (m_bits.readBit()) {
        if (m_format.objectType == ObjectType::Main) {
            readMainPrediction(channel);
        } else {
            readLongTermPrediction(channel);
            if (second != nullptr)
                readLongTermPrediction(*second);
        }
    }
}

void RawFrameReader::readMainPrediction(ChannelStream &channel) {
    auto &prediction = channel.prediction;
    prediction.present = true;
    if (m_bits.readBit())
        prediction.resetGroup = readInt(5);
    const int count = std::min(channel.window.bandCount, m_rate.predictedCount);
    for (int band = 0; band < count; ++band)
        prediction.used[band] = m_bits.readBit();
}

void RawFrameReader::readLongTermPrediction(ChannelStream &channel) {
    auto &prediction = channel.longTermPrediction;
    prediction.present = m_bits.readBit();
    if (!prediction.present)
        return;
    prediction.lag = readInt(11);
    prediction.coefficient = readInt(3);
    const int count = std::min<int>(channel.window.bandCount, static_cast<int>(prediction.used.size()));
    for (int band = 0; band < count; ++band)
        prediction.used[band] = m_bits.readBit();
}

bool RawFrameReader::readChannel(ChannelStream &channel, bool commonWindow) {
    const int globalGain = readInt(8);
    if (!commonWindow)
        readWindow(channel, nullptr);
    if (!readBooks(channel) || !readScales(channel, globalGain))
        return false;
    const auto pulses = m_bits.readBit() ? readPulses() : Pulses{};
    channel.hasShaping = m_bits.readBit();
    if (channel.hasShaping)
        readShaping(channel);
    const bool hasGainControl = m_bits.readBit();
    return !hasGainControl && readLines(channel, pulses);
}

bool RawFrameReader::readBooks(ChannelStream &channel) {
    const auto &window = channel.window;
    const int lengthBits = window.isShort() ? 3 : 5;
    const int longest = (1 << lengthBits) - 1;
    auto *book = channel.books.data();
    for (int group = 0; group < window.groupCount; ++group) {
        for (int left = window.bandCount; left > 0;) {
            const auto value = static_cast<std::uint8_t>(m_bits.read(4));
            int length = 0;
            int step = 0;
            do {
                step = readInt(lengthBits);
                length += step;
            } while (step == longest && length <= left);
            // An empty section is useless but allowed. Past the end of the data there would be no end of
            // them.
            if (length > left || m_bits.overrun() > 0)
                return false;
            book = std::fill_n(book, length, value);
            left -= length;
        }
    }
    return true;
}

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
            noise += isFirstNoise ? readInt(9) : m_codes.readScaleFactorDifference(m_bits);
            isFirstNoise = false;
            value = noise;
            break;
        case IntensityBook:
        case InvertedIntensityBook:
            value = position += m_codes.readScaleFactorDifference(m_bits);
            break;
        default:
            value = scale += m_codes.readScaleFactorDifference(m_bits);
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
        pulses.offsets[i] = static_cast<std::uint8_t>(m_bits.read(5));
        pulses.amplitudes[i] = static_cast<std::uint8_t>(m_bits.read(4));
    }
    return pulses;
}

void RawFrameReader::readShaping(ChannelStream &channel) {
    const bool isShort = channel.window.isShort();
    for (int i = 0; i < channel.window.windowCount(); ++i) {
        auto &window = channel.shaping[i];
        window.filterCount = readInt(isShort ? 1 : 2);
        const int resolution = window.filterCount > 0 ? 3 + readInt(1) : 3;
        for (int j = 0; j < window.filterCount; ++j) {
            auto &filter = window.filters[j];
            filter.resolution = resolution;
            filter.bandCount = readInt(isShort ? 4 : 6);
            filter.order = readInt(isShort ? 3 : 5);
            if (filter.order == 0)
                continue;
            filter.downwards = m_bits.readBit();
            const int codedBits = resolution - readInt(1);
            for (int k = 0; k < filter.order; ++k)
                filter.coefficients[k] = static_cast<std::int8_t>(m_bits.readSigned(codedBits));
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
            if (book == ZeroBook || book > EscapeBook)
                continue;
            const int first = window.bands->start[band];
            const int count = window.bands->start[band + 1] - first;
            for (int i = firstWindow; i < firstWindow + window.groupLength[group]; ++i)
                m_codes.read(m_bits, book, lines.data() + i * ShortLength + first, count);
        }
        firstWindow += window.groupLength[group];
    }

    if (pulses.count == 0 || window.isShort())
        return true;
    if (pulses.firstBand >= window.bands->count)
        return false;
    int line = window.bands->start[pulses.firstBand];
    for (int i = 0; i < pulses.count; ++i) {
        line += pulses.offsets[i];
        if (line >= FrameLength)
            return false;
        lines[line] = static_cast<std::int16_t>(
            lines[line] + (lines[line] > 0 ? pulses.amplitudes[i] : -pulses.amplitudes[i]));
    }
    return true;
}

void RawFrameReader::skipData() {
    m_bits.skip(4); // Tag.
    const bool isAligned = m_bits.readBit();
    std::size_t count = m_bits.read(8);
    if (count == 255)
        count += m_bits.read(8);
    if (isAligned)
        alignToByte(m_bits, m_start);
    m_bits.skip(8 * count);
}

bool RawFrameReader::readProgram() {
    auto program = readProgramConfig(m_bits, m_start);
    const int channels = program.channels();
    if (program.rateIndex >= RateCount || rateTables(program.rateIndex).sampleRate != m_format.sampleRate)
        return false;
    if (channels > MostChannels || (channels != m_format.channels && !m_format.channelsInStream))
        return false;
    m_format.objectType = program.objectType;
    m_format.setProgram(std::move(program));
    return true;
}

void RawFrameReader::readFill() {
    std::size_t count = m_bits.read(4);
    if (count == 15)
        count = 14 + m_bits.read(8);
    constexpr std::uint32_t Replication = 13;
    constexpr std::uint32_t ReplicationWithChecksum = 14;
    const auto type = m_bits.peek(4);
    if (count == 0 || !m_canReplicate || (type != Replication && type != ReplicationWithChecksum)) {
        m_bits.skip(8 * count);
        return;
    }
    auto &data = m_frame.elements.back().replicationData;
    data.resize(count);
    for (auto &byte : data)
        byte = static_cast<std::uint8_t>(m_bits.read(8));
}

} // namespace

bool readRawFrame(BitReader &bits, StreamFormat &format, RawFrame &frame) {
    return RawFrameReader(bits, format, frame).read();
}

} // namespace decoders::aac
