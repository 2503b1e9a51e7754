/*
 * Turns sound into raw AAC data blocks and puts ADTS headers around them, using little of the
 * format: long windows, one section and one codebook for all bands. `encode` moves each channel's
 * new frame into its window, transforms and quantizes it, and writes the lines; the two functions
 * for prediction write blocks without lines and leave the windows alone. All three hand
 * `writeBlock` a function that it calls for each channel in the order of the stream, and that
 * function calls `writeSideInfo` with another for the prediction bits. `encode` needs the frames
 * in order, since each block overlaps with the one before.
 */
#include "AacEncoder.h"

#include "decoders/aac/RateTables.h"
#include "decoders/aac/SpectralCodes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

using namespace decoders::aac;

namespace {

constexpr int RateIndex = 4; // 44100 Hz
constexpr int ScaleFactor = 140;

// The code of two values, found by looking which bits the decoder takes for them.
class EscapeCodes {
public:
    // Tries all patterns of 12 bits, followed by zeros, and notes what the decoder reads and how
    // far it gets. Patterns that share a code at their beginning lead to the same entry: if two
    // zeros have a code of four bits, 256 patterns find it.
    EscapeCodes() {
        constexpr int MostBits = 12;
        for (std::uint32_t bits = 0; bits < 1u << MostBits; ++bits) {
            const std::uint8_t bytes[8] = {static_cast<std::uint8_t>(bits >> 4),
                                           static_cast<std::uint8_t>(bits << 4)};
            decoders::BitReader reader(bytes, sizeof bytes);
            std::int16_t values[2];
            SpectralCodes::standard().read(reader, EscapeBook, values, 2);
            // The position includes the signs and escapes, which must come off to leave the code
            // alone. A value from 1 to 15 has one sign bit. 16 has six bits: the sign, a zero that
            // ends the empty prefix, and four bits for the rest.
            int length = static_cast<int>(reader.position());
            for (const int value : values) // signs and escapes follow the code
                length -= value == 0 ? 0 : std::abs(value) < 16 ? 1 : 6;
            // Keeps only patterns whose signs and escape bits are all zero. A negative value or
            // one above 16 comes from set bits behind the code, and for the latter the six bits
            // above would be wrong.
            if (values[0] >= 0 && values[1] >= 0 && length <= MostBits && values[0] <= 16 && values[1] <= 16)
                codes_[values[0]][values[1]] = {bits >> (MostBits - length), length};
        }
    }
    void write(BitWriter &output, int first, int second) const {
        // 16 stands for all larger values too, whose real size follows as an escape.
        const auto &code = codes_[std::min(std::abs(first), 16)][std::min(std::abs(second), 16)];
        output.write(code.bits, code.length);
        for (const int value : {first, second})
            if (value != 0)
                output.write(value < 0, 1);
        // The escapes come after the signs of both values, in the order in which the decoder reads
        // them.
        for (const int value : {std::abs(first), std::abs(second)}) {
            if (value < 16)
                continue;
            // The prefix has a one for each power of two above 16 and ends with a zero; then comes
            // what is left. For 100, `bits` is 6: the prefix is 110, and 100 - 64 = 36 follows in
            // six bits.
            const int bits = static_cast<int>(std::log2(value));
            output.write((1u << (bits - 3)) - 2, bits - 3);
            output.write(static_cast<std::uint32_t>(value) - (1u << bits), bits);
        }
    }

private:
    struct Code {
        std::uint32_t bits;
        int length;
    } codes_[17][17]{};
};

int quantize(float line) {
    // Undoes the decoder's scaling, which takes the power of 4/3 and multiplies by 2^((140 - 100)
    // / 4) = 1024. A line of 16384 gives 16, whose power of 0.75 is 8, and 8^(4/3) * 1024 is 16384
    // again. Adding 0.4054 rounds up only from a fraction of about 0.6.
    const double scaled = std::abs(line) / std::exp2((ScaleFactor - 100) / 4.0);
    const int value = static_cast<int>(std::pow(scaled, 0.75) + 0.4054);
    return line < 0 ? -value : value;
}

// From the gain to the section data. `writePrediction` has its place in between.
template <class WritePrediction>
void writeSideInfo(BitWriter &output, int book, WritePrediction writePrediction) {
    const int bands = rateTables(RateIndex).longBands.count;
    output.write(ScaleFactor, 8);
    output.write(0, 4); // a long window with sine slopes
    output.write(static_cast<std::uint32_t>(bands), 6);
    writePrediction();
    output.write(static_cast<std::uint32_t>(book), 4);
    // A length of 31 means that more follows, so the 49 bands of this rate are written as 31 and
    // 18. This needs a table with at least 31 bands.
    output.write(31, 5);
    output.write(static_cast<std::uint32_t>(bands) - 31, 5);
    for (int band = 0; band < bands && book != ZeroBook; ++band)
        output.write(0, 1); // no scale factor differs
    output.write(0, 3);     // neither pulses nor shaping nor gain control
}

// A raw data block: `writeChannel` writes each channel from its gain on.
template <class WriteChannel>
std::vector<std::uint8_t> writeBlock(BitWriter block, const std::vector<AacEncoder::Element> &elements,
                                     WriteChannel writeChannel, const BitWriter &end = {}) {
    constexpr std::uint32_t End = 7;
    std::size_t channel = 0;
    for (const auto element : elements) {
        // The values of `Element` are the identifiers of the format. Channels are counted through
        // all elements: with a single one and a pair, the pair gets channels 1 and 2.
        block.write(static_cast<std::uint32_t>(element), 3);
        block.write(0, 4);
        if (element == AacEncoder::Element::Pair) {
            block.write(0, 1); // each has its own window
            writeChannel(block, channel++);
        }
        writeChannel(block, channel++);
    }
    block.write(end);
    block.write(End, 3);
    return block.bytes();
}

} // namespace

AacEncoder::AacEncoder(std::vector<Element> elements) : elements_(std::move(elements)) {
    // The new windows are all zeros, so the first frame overlaps with silence.
    for (const auto element : elements_)
        windows_.resize(windows_.size() + (element == Element::Pair ? 2 : 1));
}

std::vector<std::uint8_t> AacEncoder::encode(const std::vector<std::vector<float>> &sound, BitWriter begin,
                                             const BitWriter &end) {
    static const EscapeCodes codes;
    const auto writeChannel = [&](BitWriter &output, std::size_t channel) {
        auto &window = windows_[channel];
        // The older half drops out and the new frame takes its place behind the last one. `sound`
        // needs a vector of at least 1024 samples for every channel.
        std::copy(window.begin() + FrameLength, window.end(), window.begin());
        std::copy_n(sound[channel].begin(), FrameLength, window.begin() + FrameLength);
        // The filter bank gets a copy, so the window keeps the plain sound that the next frame
        // overlaps with.
        auto samples = window;
        Samples spectrum;
        filterBank_.analyze({}, WindowShape::Sine, samples, spectrum);
        writeSideInfo(output, EscapeBook, [&] { output.write(0, 1); });
        for (int i = 0; i < FrameLength; i += 2)
            codes.write(output, quantize(spectrum[i]), quantize(spectrum[i + 1]));
    };
    return writeBlock(std::move(begin), elements_, writeChannel, end);
}

std::vector<std::uint8_t> AacEncoder::predict(LongTermPrediction prediction) const {
    constexpr int MostBands = 40;
    return writeBlock({}, elements_, [&](BitWriter &output, std::size_t /*channel*/) {
        writeSideInfo(output, ZeroBook, [&] {
            // Prediction is present, and it is the long-term one. The lag has to fit in 11 bits
            // and the coefficient in 3.
            output.write(0b11, 2);
            output.write(prediction.lag, 11);
            output.write(prediction.coefficient, 3);
            for (int band = 0; band < MostBands; ++band)
                output.write(1, 1);
        });
    });
}

std::vector<std::uint8_t> AacEncoder::predictMain() const {
    return writeBlock(
        {}, elements_,
        [&](BitWriter &output, std::size_t /*channel*/) {
            writeSideInfo(
                output, ZeroBook,
                [&] {
                    output.write(0b10, 2); // without a reset
                    for (int band = 0; band < rateTables(RateIndex).predictedCount; ++band)
                        output.write(1, 1);
                });
        });
}

std::vector<std::uint8_t> adtsFrame(const std::vector<std::vector<std::uint8_t>> &blocks, int objectType,
                                    int channelConfiguration) {
    constexpr std::size_t HeaderBytes = 7;
    std::vector<std::uint8_t> content;
    for (const auto &block : blocks)
        content.insert(content.end(), block.begin(), block.end());
    BitWriter frame;
    frame.write(0xfff1, 16);
    frame.write(static_cast<std::uint32_t>(objectType) - 1, 2);
    frame.write(RateIndex, 4);
    frame.write(0, 1);
    frame.write(static_cast<std::uint32_t>(channelConfiguration), 3);
    frame.write(0, 4);
    // The length includes the header and has 13 bits, so header and blocks together may take up to
    // 8191 bytes. That is why the content is gathered first.
    frame.write(static_cast<std::uint32_t>(HeaderBytes + content.size()), 13);
    frame.write(0x7ff, 11);
    // Written less one, so there must be one to four blocks. The fields add up to 56 bits, just
    // the seven bytes of the header.
    frame.write(static_cast<std::uint32_t>(blocks.size()) - 1, 2);
    auto bytes = frame.bytes();
    bytes.insert(bytes.end(), content.begin(), content.end());
    return bytes;
}
