#include "decoders/mpeg/Layer12Decoder.h"

#include "decoders/BitReader.h"

#include <algorithm>

using decoders::BitReader;

namespace {

// How the samples of a subband are coded.
struct Quantiser {
    int levels;   // 0: nothing is sent
    int bits;     // of one code
    bool grouped; // one code has three samples
};

// ISO/IEC 11172-3, Table 3-B.4.
constexpr Quantiser Quantisers[] = {
    {0, 0, false},      {3, 5, true},       {5, 7, true},       {7, 3, false},     {9, 10, true},
    {15, 4, false},     {31, 5, false},     {63, 6, false},     {127, 7, false},   {255, 8, false},
    {511, 9, false},    {1023, 10, false},  {2047, 11, false},  {4095, 12, false}, {8191, 13, false},
    {16383, 14, false}, {32767, 15, false}, {65535, 16, false},
};

// Which of the quantisers a subband's allocation code means, and how many bits that code has.
struct Allocation {
    int bits;
    std::uint8_t quantisers[16];
};
// Rows 0 to 3 serve TableA and TableB, 4 and 5 serve TableC and TableD, 6 to 8 serve TableLowRate.
// A row fills 2^bits entries, so a code can't reach the unused ones.
constexpr Allocation Allocations[] = {
    {4, {0, 1, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17}},
    {4, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 17}},
    {3, {0, 1, 2, 3, 4, 5, 6, 17}},
    {2, {0, 1, 2, 17}},
    {4, {0, 1, 2, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}},
    {3, {0, 1, 2, 4, 5, 6, 7, 8}},
    {4, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}},
    {3, {0, 1, 2, 4, 5, 6, 7, 8}},
    {2, {0, 1, 2, 4}},
};

// The allocation of each subband that a stream may use: ISO/IEC 11172-3, Tables 3-B.2a to d, and ISO/IEC
// 13818-3, Table B.1.
struct AllocationTable {
    std::size_t subbands;
    std::uint8_t allocations[Subbands];
};
constexpr AllocationTable TableA = {
    27, {0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 3, 3, 3, 3}};
constexpr AllocationTable TableB = {
    30, {0, 0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2, 3, 3, 3, 3, 3, 3, 3}};
constexpr AllocationTable TableC = {8, {4, 4, 5, 5, 5, 5, 5, 5}};
constexpr AllocationTable TableD = {12, {4, 4, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5}};
constexpr AllocationTable TableLowRate = {
    30, {6, 6, 6, 6, 7, 7, 7, 7, 7, 7, 7, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8, 8}};

// Goes by the bit rate of one channel: 192000 for two channels is 96000 each, which gives TableB,
// or TableA at 48000 Hz. Free format counts as a high rate.
const AllocationTable &allocationTable(const MpegFrameHeader &header) {
    if (header.lowSampleRate())
        return TableLowRate;
    const int bitRate = header.bitRate / header.channels;
    if (!header.freeFormat && bitRate <= 48'000)
        return header.sampleRate == 32000 ? TableD : TableC;
    const bool wide = header.freeFormat || bitRate > 80'000;
    return wide && header.sampleRate != 48000 ? TableB : TableA;
}

// 2 * 2^(-index / 3); the last index is unused and gives silence.
constexpr auto ScaleFactors = [] {
    constexpr double Steps[] = {2, 1.587401051968199475, 1.259921049894873165};
    std::array<float, 64> factors{};
    // Three steps halve the factor: index 3 gives 1 and index 4 gives 1.587 / 2 = 0.794. Stopping
    // at 63 leaves the last entry at 0.
    for (std::size_t i = 0; i < 63; ++i)
        factors[i] = static_cast<float>(Steps[i % 3] / static_cast<double>(1 << i / 3));
    return factors;
}();

// How a frame is coded, by channel and subband.
struct Layout {
    std::size_t channels;
    std::size_t shared; // from this subband on both channels have the same samples
    std::array<std::array<Quantiser, Subbands>, 2> quantisers{};
    std::array<std::array<std::array<float, 3>, Subbands>, 2> factors{}; // by third of the frame

    Layout(const MpegFrameHeader &header, std::size_t subbands)
        : channels(static_cast<std::size_t>(header.channels)), shared(subbands) {
        // In joint stereo modeExtension 0 to 3 gives 4, 8, 12 or 16, limited to the table's
        // length, such as 8 in TableC. Otherwise no subband is shared.
        if (header.jointStereo())
            shared = std::min(4 * static_cast<std::size_t>(header.modeExtension) + 4, subbands);
    }

    // Channel 0 comes first, so the copy for channel 1 finds its source filled. Subbands from the
    // given count on keep levels 0 and come out silent.
    template <class Read>
    void readQuantisers(std::size_t subbands, Read read) {
        for (std::size_t subband = 0; subband < subbands; ++subband)
            for (std::size_t channel = 0; channel < channels; ++channel)
                quantisers[channel][subband] =
                    channel == 1 && subband >= shared ? quantisers[0][subband] : read(subband);
    }
    // Shared subbands are visited for both channels: their samples are common, but their scale
    // factors are not.
    template <class Visit>
    void forEachSent(Visit visit) {
        for (std::size_t subband = 0; subband < Subbands; ++subband)
            for (std::size_t channel = 0; channel < channels; ++channel)
                if (quantisers[channel][subband].levels != 0)
                    visit(channel, subband);
    }
};

// The size of a quantiser's step.
float readFactor(BitReader &bits, const Quantiser &quantiser) {
    return ScaleFactors[bits.read(6)] / static_cast<float>(quantiser.levels);
}

// Neighbouring samples, in steps.
template <std::size_t Count>
std::array<float, Count> readSamples(BitReader &bits, const Quantiser &quantiser) {
    const auto levels = static_cast<std::uint32_t>(quantiser.levels);
    std::uint32_t group = quantiser.grouped ? bits.read(quantiser.bits) : 0;
    std::array<float, Count> samples;
    for (float &sample : samples) {
        // A group is a number in base levels with the first sample as its lowest digit: 14 with 3
        // levels splits into 2, 1, 1. Centred on 0 these become 2, 0, 0. Levels must not be 0.
        const auto code = quantiser.grouped ? group % levels : bits.read(quantiser.bits);
        group /= levels;
        sample = static_cast<float>(2 * static_cast<int>(code) + 1 - quantiser.levels);
    }
    return samples;
}

template <std::size_t Count>
void readSlots(BitReader &bits, const Layout &layout, std::size_t third, std::size_t slot,
               SubbandFrame &subbands) {
    for (std::size_t subband = 0; subband < Subbands; ++subband) {
        // Declared outside the channel loop so that channel 1 finds channel 0's samples in a
        // shared subband and scales them with its own factor.
        std::array<float, Count> samples{};
        for (std::size_t channel = 0; channel < layout.channels; ++channel) {
            const auto &quantiser = layout.quantisers[channel][subband];
            if (quantiser.levels == 0)
                samples.fill(0);
            else if (channel == 0 || subband < layout.shared)
                samples = readSamples<Count>(bits, quantiser);
            for (std::size_t i = 0; i < Count; ++i)
                subbands[channel][slot + i].bands[subband] =
                    samples[i] * layout.factors[channel][subband][third];
        }
    }
}

// The offset is limited because subspan must not start behind the end. A frame shorter than its
// header gives an empty body.
std::span<const std::uint8_t> bodyOf(const MpegFrame &frame) {
    return frame.bytes.subspan(
        std::min(frame.bytes.size(), static_cast<std::size_t>(frame.header.headerLength)));
}

} // namespace

bool mp3DecodeLayer1(const MpegFrame &frame, SubbandFrame &subbands) noexcept {
    const auto body = bodyOf(frame);
    BitReader bits(body.data(), body.size());
    Layout layout(frame.header, Subbands);
    bool forbidden = false;
    layout.readQuantisers(Subbands, [&](std::size_t) {
        // Code 1 means 3 levels in 2 bits, code 14 means 32767 levels in 15 bits. Code 15 is
        // refused after the loop, as the lambda has to return a quantiser.
        const int code = static_cast<int>(bits.read(4));
        forbidden |= code == 15;
        return code == 0 ? Quantiser{} : Quantiser{(2 << code) - 1, code + 1, false};
    });
    if (forbidden)
        return false;
    layout.forEachSent([&](std::size_t channel, std::size_t subband) {
        layout.factors[channel][subband].fill(readFactor(bits, layout.quantisers[channel][subband]));
    });
    for (std::size_t slot = 0; slot < 12; ++slot)
        readSlots<1>(bits, layout, 0, slot, subbands);
    // An overrun is looked for here, after subbands has been written, so its contents count only
    // when the result is true.
    return bits.overrun() == 0;
}

bool mp3DecodeLayer2(const MpegFrame &frame, SubbandFrame &subbands) noexcept {
    const auto &header = frame.header;
    constexpr int MostMonoBitRate = 320'000;
    if (header.channels == 1 && !header.freeFormat && header.bitRate > MostMonoBitRate)
        return false;
    const auto body = bodyOf(frame);
    BitReader bits(body.data(), body.size());
    const auto &table = allocationTable(header);
    Layout layout(header, table.subbands);
    layout.readQuantisers(table.subbands, [&](std::size_t subband) {
        const auto &allocation = Allocations[table.allocations[subband]];
        return Quantisers[allocation.quantisers[bits.read(allocation.bits)]];
    });

    std::array<std::array<std::uint8_t, Subbands>, 2> selections;
    layout.forEachSent([&](std::size_t channel, std::size_t subband) {
        selections[channel][subband] = static_cast<std::uint8_t>(bits.read(2));
    });
    // The checksum covers the allocations and selections, so it is taken while the reader stands
    // right behind them.
    if (header.crcPresent && mpegCrc16(header.crcComputed, body, bits.position()) != header.crcStored)
        return false;
    layout.forEachSent([&](std::size_t channel, std::size_t subband) {
        // Which thirds of the frame have a scale factor of their own.
        constexpr bool Second[] = {true, false, false, true}, Third[] = {true, true, false, false};
        // Selection 0 reads three factors, 1 shares the first with the second third, 2 uses one
        // throughout, 3 shares the second with the last third.
        const auto selection = selections[channel][subband];
        const auto &quantiser = layout.quantisers[channel][subband];
        auto &factors = layout.factors[channel][subband];
        factors[0] = readFactor(bits, quantiser);
        factors[1] = Second[selection] ? readFactor(bits, quantiser) : factors[0];
        factors[2] = Third[selection] ? readFactor(bits, quantiser) : factors[1];
    });
    // Goes by three slots, as a grouped code holds three samples. Slots 0 to 11 take the factors
    // of third 0.
    for (std::size_t slot = 0; slot < 36; slot += 3)
        readSlots<3>(bits, layout, slot / 12, slot, subbands);
    return bits.overrun() == 0;
}
