/*
 * Reads the parametric stereo part of a frame and turns it into envelopes, stretches of time slots
 * with one quantised level and coherence for each of twenty bands. The flow is an optional header,
 * the envelope borders, then Huffman-coded differences added to the values kept in levels_ and
 * coherences_. Those values and their modes live on between frames, so a frame can be coded
 * against the one before, and frames have to come in order. hold() builds one envelope from the
 * kept values, and read() replaces it when the frame brings its own.
 */
#include "decoders/aac/sbr/StereoData.h"

#include "decoders/aac/sbr/DifferenceCode.h"
#include "decoders/aac/sbr/QmfFilterBank.h"

#include <algorithm>

namespace decoders::aac {

namespace {

// The Huffman codes of ISO/IEC 14496-3, subpart 8: for each symbol its length and its bits.
constexpr std::uint8_t LevelFrequencyLengths[] = {17, 17, 17, 17, 16, 15, 13, 10, 9,  7,  6,  5,  4,  3, 1,
                                                  3,  4,  5,  6,  6,  8,  11, 13, 14, 14, 15, 17, 18, 18};
constexpr std::uint32_t LevelFrequencyCodes[] = {
    131067, 131068, 131069, 131066, 65532, 32764, 8189, 1022, 510,   126,   60,    29,     13,     5,     0,
    4,      12,     28,     61,     62,    254,   2046, 8188, 16380, 16381, 32765, 131070, 262142, 262143};
constexpr std::uint8_t LevelTimeLengths[] = {19, 19, 19, 20, 20, 20, 17, 15, 12, 10, 8,  6,  4,  2, 1,
                                             3,  5,  7,  9,  11, 13, 14, 17, 19, 20, 20, 20, 20, 20};
constexpr std::uint32_t LevelTimeCodes[] = {
    524281, 524282, 524283, 1048568, 1048569, 1048570, 131069,  32766,   4094,   1022,
    254,    62,     14,     2,       0,       6,       30,      126,     510,    2046,
    8190,   16382,  131068, 524280,  1048571, 1048572, 1048573, 1048574, 1048575};
constexpr std::uint8_t FineLevelFrequencyLengths[] = {
    18, 18, 18, 18, 18, 18, 18, 18, 18, 17, 18, 17, 17, 16, 16, 15, 14, 14, 13, 12, 12,
    11, 10, 10, 8,  7,  6,  5,  4,  3,  1,  3,  4,  5,  6,  7,  8,  9,  10, 11, 11, 12,
    13, 14, 14, 15, 16, 16, 17, 17, 18, 17, 18, 18, 18, 18, 18, 18, 18, 18, 18};
constexpr std::uint32_t FineLevelFrequencyCodes[] = {
    130740, 130741, 130422, 130423, 130420, 130421, 130698, 130699, 130696, 65152, 130742, 65154,  65208,
    32578,  32686,  16303,  8145,   8169,   4073,   2026,   2043,   1019,   507,   511,    124,    60,
    28,     12,     0,      1,      1,      2,      1,      13,     29,     61,    125,    252,    508,
    1020,   1012,   2027,   4074,   8170,   8150,   16336,  32687,  32579,  65209, 65155,  130743, 65153,
    130697, 130702, 130703, 130700, 130701, 130738, 130739, 130736, 130737};
constexpr std::uint8_t FineLevelTimeLengths[] = {
    16, 16, 16, 16, 16, 16, 16, 16, 16, 15, 15, 15, 15, 15, 15, 14, 14, 13, 13, 13, 12,
    12, 11, 10, 9,  9,  7,  6,  5,  3,  1,  2,  5,  6,  7,  8,  9,  10, 11, 11, 12, 12,
    13, 13, 14, 14, 15, 15, 15, 15, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16, 16};
constexpr std::uint32_t FineLevelTimeCodes[] = {
    20180, 20181, 20174, 20175, 20172, 20182, 20184, 20294, 20320, 10008, 10009, 10084, 10085,
    10093, 10161, 5047,  5078,  2503,  2537,  2541,  1262,  1271,  632,   313,   154,   159,
    32,    17,    10,    3,     1,     0,     11,    18,    33,    76,    155,   314,   633,
    624,   1263,  1250,  2538,  2520,  5079,  5072,  10162, 10146, 10010, 10011, 20326, 20327,
    20321, 20295, 20185, 20183, 20173, 20178, 20179, 20176, 20177};
constexpr std::uint8_t CoherenceFrequencyLengths[] = {14, 14, 12, 10, 7, 5, 3, 1, 2, 4, 6, 8, 9, 11, 13};
constexpr std::uint32_t CoherenceFrequencyCodes[] = {16383, 16382, 4094, 1022, 126, 30,   6,   0,
                                                     2,     14,    62,   254,  510, 2046, 8190};
constexpr std::uint8_t CoherenceTimeLengths[] = {14, 13, 11, 9, 7, 5, 3, 1, 2, 4, 6, 8, 10, 12, 14};
constexpr std::uint32_t CoherenceTimeCodes[] = {16382, 8190, 2046, 510, 126,  30,   6,    0,
                                                2,     14,   62,   254, 1022, 4094, 16383};

// The tables hold a symbol for every difference that two values in range can have. Levels from -7
// to 7 differ by up to 14 either way, which makes 29 symbols; fine ones from -15 to 15 make 61,
// and coherences from 0 to 7 make 15.
struct StereoCodes {
    struct Pair {
        DifferenceCode frequency, time;
    };
    Pair level{{LevelFrequencyLengths, LevelFrequencyCodes}, {LevelTimeLengths, LevelTimeCodes}};
    Pair fineLevel{{FineLevelFrequencyLengths, FineLevelFrequencyCodes},
                   {FineLevelTimeLengths, FineLevelTimeCodes}};
    Pair coherence{{CoherenceFrequencyLengths, CoherenceFrequencyCodes},
                   {CoherenceTimeLengths, CoherenceTimeCodes}};

    // Built at the first call and shared by all streams afterwards; the language makes that first
    // construction thread-safe.
    static const StereoCodes &standard() {
        static const StereoCodes codes;
        return codes;
    }
};

// The mode field has three bits, so 6 and 7 can occur in the stream; readHeader() refuses them.
constexpr int ModeCount = 6;
// Modes 3 to 5 repeat the band counts of 0 to 2: mode 4 has 20 bands, like mode 1.
constexpr int bandCount(int mode) {
    constexpr int Counts[] = {10, 20, 34};
    return Counts[mode % 3];
}

template <class Values>
void readValues(BitReader &bits, const StereoCodes::Pair &codes, int mode, int least, int most,
                Values &values) {
    const int count = bandCount(mode);
    // For 34 bands the division would give 0 and nothing would be stored, hence the 1.
    const int width = count < StereoBands ? StereoBands / count : 1; // ten values are kept as twenty
    const bool byTime = bits.readBit();
    const auto before = values;
    for (int i = 0, value = 0; i < count; ++i) {
        // By time, a value builds on the same band of the envelope before, which for a frame's
        // first envelope belongs to an earlier frame. By frequency, it builds on the band below,
        // with the lowest starting from 0.
        value = byTime ? before[i * width] + codes.time.read(bits) : value + codes.frequency.read(bits);
        // Damaged data can't drive a value out of range, and the next difference by frequency
        // starts from the clamped one. With ten bands, i = 3 then fills places 6 and 7.
        value = std::clamp(value, least, most);
        std::fill_n(values.begin() + i * width, width, static_cast<std::int8_t>(value));
    }
}

// Each band of twenty is an average of some of the 34.
template <class Values>
std::array<std::int8_t, StereoBands> inStereoBands(int mode, const Values &values) noexcept {
    std::array<std::int8_t, StereoBands> result{};
    if (bandCount(mode) <= StereoBands) {
        // Ten bands were already doubled by readValues(), so twenty places are filled either way.
        std::copy_n(values.begin(), StereoBands, result.begin());
        return result;
    }
    // Source bands 1 and 4 are split between two neighbours: band 0 is (2 * v0 + v1) / 3 and band
    // 1 is (v1 + 2 * v2) / 3. With v0 = 7 and v1 = 4, band 0 becomes 18 / 3 = 6.
    constexpr struct {
        std::int8_t first, count;
        std::int8_t firstWeight = 1, lastWeight = 1;
    } Parts[StereoBands] = {{0, 2, 2, 1}, {1, 2, 1, 2}, {3, 2, 2, 1}, {4, 2, 1, 2}, {6, 2},  {8, 2},  {10, 1},
                            {11, 1},      {12, 2},      {14, 2},      {16, 1},      {17, 1}, {18, 1}, {19, 1},
                            {20, 2},      {22, 2},      {24, 2},      {26, 2},      {28, 4}, {32, 2}};
    for (int band = 0; band < StereoBands; ++band) {
        const auto &part = Parts[band];
        int sum = 0, weights = 0;
        for (int i = 0; i < part.count; ++i) {
            const int weight = i == 0 ? part.firstWeight : i == part.count - 1 ? part.lastWeight : 1;
            sum += weight * values[part.first + i];
            weights += weight;
        }
        // The division rounds towards zero, so a sum of -5 over 3 gives -1.
        result[band] = static_cast<std::int8_t>(sum / weights);
    }
    return result;
}

} // namespace

// Has to run before read() in each frame, since read() may return without touching the envelopes,
// and those of the last frame would then be played again.
void StereoData::hold() noexcept {
    envelopeCount_ = 1;
    envelopes_[0] = {FrameSlots, inStereoBands(levels_.mode, levels_.values),
                     inStereoBands(coherences_.mode, coherences_.values)};
}

void StereoData::read(BitReader &bits) {
    if (bits.readBit())
        isUnderstood_ = readHeader(bits);
    // A refused header also shuts out the frames after it that bring no header, until one is
    // understood.
    if (!isUnderstood_)
        return;
    isPresent_ = true;
    // A parameter that is switched off counts as 0 and must not leave old values behind for the
    // envelopes or for later differences by time.
    for (auto *parameter : {&levels_, &coherences_})
        if (!parameter->isUsed)
            parameter->values.fill(0);
    // Repeated because the header may have changed the modes or cleared values; with a count of 0
    // this envelope is the one that stays.
    hold();

    const bool hasBorders = bits.readBit();
    constexpr int Counts[] = {0, 1, 2, 4};
    const int code = static_cast<int>(bits.read(2));
    // Explicit borders allow 1 to 4 envelopes, equal parts 0, 1, 2 or 4. Code 3 means four in both
    // cases.
    const int count = hasBorders ? code + 1 : Counts[code];
    for (int i = 0; i < count; ++i)
        envelopes_[i].end = hasBorders ? static_cast<int>(bits.read(5)) + 1 : FrameSlots * (i + 1) / count;

    const auto &codes = StereoCodes::standard();
    const int mostLevel = hasFineLevels() ? 15 : 7, mostCoherence = 7;
    // The levels of all envelopes come before the first coherences in the stream, so the two loops
    // can't be merged.
    for (int i = 0; i < count; ++i) {
        if (levels_.isUsed)
            readValues(bits, hasFineLevels() ? codes.fineLevel : codes.level, levels_.mode, -mostLevel,
                       mostLevel, levels_.values);
        envelopes_[i].levels = inStereoBands(levels_.mode, levels_.values);
    }
    for (int i = 0; i < count; ++i) {
        if (coherences_.isUsed)
            readValues(bits, codes.coherence, coherences_.mode, 0, mostCoherence, coherences_.values);
        envelopes_[i].coherences = inStereoBands(coherences_.mode, coherences_.values);
    }
    if (hasExtension_) { // phases, which the image does without
        std::size_t size = bits.read(4);
        // 15 announces another byte to add: 15 and then 20 make 35 bytes, or 280 bits to skip.
        if (size == 15)
            size += bits.read(8);
        bits.skip(8 * size);
    }
    // Comes last, as it may copy the final envelope, which must have its levels and coherences by
    // then.
    if (count > 0)
        finishEnvelopes(count);
}

// Works on copies, so a bad mode in the second parameter doesn't leave the first one half changed.
// A parameter that isn't used keeps its old mode, which is still valid.
bool StereoData::readHeader(BitReader &bits) {
    auto levels = levels_, coherences = coherences_;
    for (auto *parameter : {&levels, &coherences}) {
        parameter->isUsed = bits.readBit();
        if (parameter->isUsed)
            parameter->mode = static_cast<int>(bits.read(3));
        if (parameter->mode >= ModeCount)
            return false;
    }
    hasExtension_ = bits.readBit();
    levels_ = levels;
    coherences_ = coherences;
    return true;
}

// The last envelope goes on to the end of the frame, and each one has at least a slot.
void StereoData::finishEnvelopes(int count) noexcept {
    // At most four envelopes come in, so the added one fits into the fifth place.
    if (envelopes_[count - 1].end < FrameSlots) {
        envelopes_[count] = envelopes_[count - 1];
        envelopes_[count++].end = FrameSlots;
    }
    envelopeCount_ = count;
    for (int i = 0, start = 0; i < count; ++i) {
        int &end = envelopes_[i].end;
        // The upper bound leaves a slot for each envelope still to come, which also keeps it from
        // falling below the lower one. Ends of 5, 5 and FrameSlots become 5, 6 and FrameSlots; two
        // ends at FrameSlots become FrameSlots - 1 and FrameSlots.
        end = std::clamp(end, start + 1, FrameSlots - (count - 1 - i));
        start = end;
    }
}

} // namespace decoders::aac
