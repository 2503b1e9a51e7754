/*
 * Unpacks a frame's header and data from the bit stream and turns the coded levels into energies.
 * SbrDataReader follows the order of the bits: the grid comes first, since its counts tell how
 * many directions, envelopes and noise floors are to be read, and tones and extensions come last.
 * Levels may be coded as differences from the last frame, so the data handed in must still hold
 * that frame. On failure they are left partly overwritten, and the caller has to work on a copy.
 * sbrLevels comes afterwards and also undoes the coupling of a pair.
 */
#include "decoders/aac/sbr/SbrFrameData.h"

#include "decoders/aac/sbr/QmfFilterBank.h"
#include "decoders/aac/sbr/SbrCodes.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace decoders::aac {

namespace {

// In the order of the two bits that are cast to it: 0 is FixFix, 3 is VarVar.
enum class GridClass { FixFix, FixVar, VarFix, VarVar };

constexpr int SlotsPerStep = 2; // borders are counted in pairs of slots
constexpr int FrameSteps = FrameSlots / SlotsPerStep;

class SbrDataReader {
public:
    SbrDataReader(BitReader &bits, const SbrHeader &header, const FrequencyBands &bands, SbrFrameData &data,
                  StereoData *stereo) noexcept
        : bits_(bits), header_(header), bands_(bands), last_(data), data_(data), stereo_(stereo) {}

    bool readSingle();
    bool readPair();

private:
    // Whether each envelope and noise floor is delta-coded in time.
    struct Directions {
        std::array<bool, MostEnvelopes> envelope;
        std::array<bool, MostNoiseFloors> noise;
    };

    bool readGrid(SbrGrid &grid);
    // These return the envelope with which the second noise floor begins, or -1 when they make no sense.
    int readEvenBorders(SbrGrid &grid);
    int readBorders(SbrGrid &grid, GridClass gridClass);
    Directions readDirections(const SbrGrid &grid);
    void readInverseFiltering(SbrChannelData &channel);
    bool readEnvelope(int channel, const Directions &directions);
    bool readNoise(int channel, const Directions &directions);
    void readTones(SbrChannelData &channel);
    bool readExtensions(bool canHaveStereo);

    [[nodiscard]] bool isBalance(int channel) const noexcept { return channel == 1 && data_.isCoupled; }
    int readInt(int bits) noexcept { return static_cast<int>(bits_.read(bits)); }

    BitReader &bits_;
    const SbrHeader &header_;
    const FrequencyBands &bands_;
    // A copy, since data_ begins as the last frame and is overwritten grid first, while
    // differences in time still need the old grid and levels.
    const SbrFrameData last_;
    SbrFrameData &data_;
    StereoData *stereo_;
    const SbrCodes &codes_ = SbrCodes::standard();
};

bool SbrDataReader::readSingle() {
    if (bits_.readBit())
        bits_.skip(4);
    data_.isCoupled = false;
    auto &channel = data_.channels[0];
    if (!readGrid(channel.grid))
        return false;
    const auto directions = readDirections(channel.grid);
    readInverseFiltering(channel);
    if (!readEnvelope(0, directions) || !readNoise(0, directions))
        return false;
    readTones(channel);
    return readExtensions(true);
}

bool SbrDataReader::readPair() {
    if (bits_.readBit())
        bits_.skip(8);
    data_.isCoupled = bits_.readBit();
    auto &[first, second] = data_.channels;
    if (!readGrid(first.grid))
        return false;
    // Has to happen before the directions are read, as the second channel's are counted by its own
    // grid.
    if (data_.isCoupled)
        second.grid = first.grid;
    else if (!readGrid(second.grid))
        return false;
    const Directions directions[] = {readDirections(first.grid), readDirections(second.grid)};
    readInverseFiltering(first);
    if (data_.isCoupled) {
        second.inverseFiltering = first.inverseFiltering;
        // The order of the bits differs from the one below: a coupled pair has envelopes and noise
        // channel by channel, a separate one the envelopes of both channels first.
        for (int i = 0; i < 2; ++i)
            if (!readEnvelope(i, directions[i]) || !readNoise(i, directions[i]))
                return false;
    } else {
        readInverseFiltering(second);
        if (!readEnvelope(0, directions[0]) || !readEnvelope(1, directions[1]) ||
            !readNoise(0, directions[0]) || !readNoise(1, directions[1]))
            return false;
    }
    readTones(first);
    readTones(second);
    return readExtensions(false);
}

bool SbrDataReader::readGrid(SbrGrid &grid) {
    grid = {};
    grid.hasCoarseSteps = header_.hasCoarseSteps;
    const auto gridClass = static_cast<GridClass>(readInt(2));
    const int middle = gridClass == GridClass::FixFix ? readEvenBorders(grid) : readBorders(grid, gridClass);
    if (middle < 0)
        return false;
    grid.noiseCount = std::min(grid.envelopeCount, MostNoiseFloors);
    // With one envelope the second entry is overwritten by the end in the next line. With four
    // even ones the noise floors begin at slots 0 and 16, and 32 is the end.
    grid.noiseStart = {grid.envelopeStart[0], grid.envelopeStart[middle]};
    grid.noiseStart[grid.noiseCount] = grid.envelopeStart[grid.envelopeCount];
    return true;
}

int SbrDataReader::readEvenBorders(SbrGrid &grid) {
    // Can be 1, 2, 4 or 8, as far as MostEnvelopes allows. Four envelopes begin at slots 0, 8, 16
    // and 24 and end at 32.
    const int count = 1 << readInt(2);
    if (count > MostEnvelopes)
        return -1;
    grid.envelopeCount = count;
    for (int i = 0; i <= count; ++i)
        grid.envelopeStart[i] = static_cast<std::uint8_t>(FrameSlots * i / count);
    // A single even envelope has the fine steps, whatever the header says. This has to be settled
    // before readEnvelope chooses its codes and the width of its first value.
    if (count == 1)
        grid.hasCoarseSteps = false;
    grid.hasHighResolution.fill(bits_.readBit());
    return count / 2;
}

// Borders are counted up from the start and down from the end, in lengths of 2, 4, 6 or 8 steps.
// For example, FixVar with an end of 16 + 1 = 17 and two lengths coded 0 and 1 gives 17 - 2 = 15
// and 15 - 4 = 11. The three envelopes then have the borders 0, 11, 15 and 17, which are slots 0,
// 22, 30 and 34.
int SbrDataReader::readBorders(SbrGrid &grid, GridClass gridClass) {
    const bool startVaries = gridClass != GridClass::FixVar, endVaries = gridClass != GridClass::VarFix;
    const int start = startVaries ? readInt(2) : 0;
    const int end = FrameSteps + (endVaries ? readInt(2) : 0);
    const int fromStart = startVaries ? readInt(2) : 0;
    const int fromEnd = endVaries ? readInt(2) : 0;
    const int count = grid.envelopeCount = std::min(fromStart + fromEnd + 1, MostEnvelopes);

    std::array<int, MostEnvelopes + 1> borders{};
    borders[0] = start;
    borders[count] = end;
    for (int i = 1; i <= fromStart; ++i)
        borders[i] = borders[i - 1] + 2 * readInt(2) + 2;
    for (int i = 1, border = end; i <= fromEnd; ++i) {
        border -= 2 * readInt(2) + 2;
        // Where the count was cut to MostEnvelopes, borders from the end may have no place left.
        // Their bits are read all the same, so that the pointer is found where it belongs.
        if (count - i > fromStart)
            borders[count - i] = border;
    }
    for (int i = 0; i <= count; ++i) {
        // Borders counted from both ends can cross. As the start is at least 0, this rules out
        // negative ones too, and the end is at most 19 steps, which is slot 38.
        if (i > 0 && borders[i] <= borders[i - 1])
            return -1;
        grid.envelopeStart[i] = static_cast<std::uint8_t>(SlotsPerStep * borders[i]);
    }

    // Three envelopes take 2 bits and four take 3; with four, the values 6 and 7 point nowhere.
    const int pointer = readInt(std::bit_width(static_cast<unsigned>(count)));
    if (pointer > count + 1)
        return -1;
    // With FixVar the flags come last envelope first.
    for (int i = 0; i < count; ++i)
        grid.hasHighResolution[gridClass == GridClass::FixVar ? count - 1 - i : i] = bits_.readBit();

    // The pointer counts from the end, or from the start where only that varies.
    if (gridClass == GridClass::VarFix) {
        grid.transient = pointer > 1 ? pointer - 1 : -1;
        return pointer == 0 ? 1 : pointer == 1 ? count - 1 : pointer - 1;
    }
    // Of three envelopes, pointer 2 names number 2 and pointer 3 number 1. Pointer 1 names 3, the
    // end of the grid, and the second noise floor then begins with the last envelope, number 2.
    grid.transient = pointer > 0 ? count + 1 - pointer : -1;
    return pointer <= 1 ? count - 1 : count + 1 - pointer;
}

SbrDataReader::Directions SbrDataReader::readDirections(const SbrGrid &grid) {
    Directions directions{};
    for (int i = 0; i < grid.envelopeCount; ++i)
        directions.envelope[i] = bits_.readBit();
    for (int i = 0; i < grid.noiseCount; ++i)
        directions.noise[i] = bits_.readBit();
    return directions;
}

void SbrDataReader::readInverseFiltering(SbrChannelData &channel) {
    for (int i = 0; i < bands_.noise.count; ++i)
        channel.inverseFiltering[i] = static_cast<std::uint8_t>(bits_.read(2));
}

// No encoder goes this far, and the sums stay small.
constexpr int MostLevel = 255;
// What a full-scale sound has, and 15 dB more: beyond it only damage leads, and that would be heard until the
// levels are told anew.
constexpr int MostOctaves = 40;

bool SbrDataReader::readEnvelope(int channel, const Directions &directions) {
    auto &data = data_.channels[channel];
    const auto &grid = data.grid;
    const auto &steps = grid.hasCoarseSteps ? codes_.coarse : codes_.fine;
    const auto &codes = isBalance(channel) ? steps.balance : steps.level;
    // Balances are coded in half as many values. They are stored doubled, so that differences in
    // time add up in the same unit.
    const int step = isBalance(channel) ? 2 : 1;
    // 7 bits for fine levels, 6 for coarse levels or fine balances, 5 for coarse balances.
    const int startBits = 7 - (grid.hasCoarseSteps ? 1 : 0) - (isBalance(channel) ? 1 : 0);
    const int most = isBalance(channel) ? MostLevel : MostOctaves * grid.stepsInOctave();

    const auto &last = last_.channels[channel];
    // Differences in time refer to the last frame's last envelope at first, and from the second
    // envelope on to the one just read.
    const auto *before = &last.levels[last.grid.envelopeCount - 1];
    bool beforeHasHighResolution = last.grid.hasHighResolution[last.grid.envelopeCount - 1];
    for (int i = 0; i < grid.envelopeCount; ++i) {
        const auto &bands = bands_.envelope[grid.hasHighResolution[i]];
        const auto &bandsBefore = bands_.envelope[beforeHasHighResolution];
        auto &levels = data.levels[i];
        for (int band = 0, bandBefore = 0, level = 0; band < bands.count; ++band) {
            if (directions.envelope[i]) {
                // The two envelopes may differ in resolution, so the band before is the one in
                // which this band starts. If it runs from 10 to 14, new bands starting at 10 and
                // 12 both build on it. Starts ascend, so bandBefore never has to go back.
                while (bandsBefore.start[bandBefore + 1] <= bands.start[band])
                    ++bandBefore;
                level = (*before)[bandBefore] + step * codes.time.read(bits_);
            } else {
                level += step * (band == 0 ? readInt(startBits) : codes.frequency.read(bits_));
            }
            // Tested at each band, because later bands, envelopes and frames build on the sum. It
            // also keeps the value within 16 bits.
            if (std::abs(level) > most)
                return false;
            levels[band] = static_cast<std::int16_t>(level);
        }
        before = &levels;
        beforeHasHighResolution = grid.hasHighResolution[i];
    }
    return true;
}

bool SbrDataReader::readNoise(int channel, const Directions &directions) {
    auto &data = data_.channels[channel];
    const auto &codes = isBalance(channel) ? codes_.noise.balance : codes_.noise.level;
    const int step = isBalance(channel) ? 2 : 1;
    const auto &last = last_.channels[channel];
    // As in readEnvelope, but noise floors share one set of bands, so the band before has the same
    // index.
    const auto *before = &last.noise[last.grid.noiseCount - 1];
    for (int i = 0; i < data.grid.noiseCount; ++i) {
        auto &levels = data.noise[i];
        for (int band = 0, level = 0; band < bands_.noise.count; ++band) {
            if (directions.noise[i])
                level = (*before)[band] + step * codes.time.read(bits_);
            else
                level += step * (band == 0 ? readInt(5) : codes.frequency.read(bits_));
            if (std::abs(level) > MostLevel)
                return false;
            levels[band] = static_cast<std::int16_t>(level);
        }
        before = &levels;
    }
    return true;
}

void SbrDataReader::readTones(SbrChannelData &channel) {
    channel.hasTone = {};
    if (!bits_.readBit())
        return;
    // There is a flag for each band of the high resolution, whichever one the envelopes have.
    for (int i = 0; i < bands_.envelope[1].count; ++i)
        channel.hasTone[i] = bits_.readBit();
}

bool SbrDataReader::readExtensions(bool canHaveStereo) {
    if (!bits_.readBit())
        return true;
    std::size_t size = bits_.read(4);
    // The size is in bytes, and 15 means that more follows: 15 and then 20 make 35.
    if (size == 15)
        size += bits_.read(8);
    const auto end = bits_.position() + 8 * size;
    constexpr std::uint32_t ParametricStereo = 2;
    // An extension that isn't known is passed over one byte at a time, 2 bits of type and 6 more.
    // Fewer than 8 bits at the end can't hold another.
    while (bits_.position() + 8 <= end) {
        if (bits_.read(2) != ParametricStereo) {
            bits_.skip(6);
        } else if (!canHaveStereo) {
            return false;
        } else if (stereo_ == nullptr) {
            break;
        } else {
            stereo_->read(bits_);
            stereo_ = nullptr; // it comes only once
        }
    }
    if (bits_.position() > end)
        return false;
    // Reading goes on where the size says, however much of the extension was used.
    bits_.setPosition(end);
    return true;
}

} // namespace

SbrHeader readSbrHeader(BitReader &bits) {
    const auto readInt = [&](int count) { return static_cast<int>(bits.read(count)); };
    // Fields whose flag isn't set keep the defaults of SbrHeader, not the values of the header
    // before.
    SbrHeader header;
    header.hasCoarseSteps = bits.readBit();
    header.range.start = readInt(4);
    header.range.stop = readInt(4);
    header.range.crossover = readInt(3);
    bits.skip(2);
    const bool hasScale = bits.readBit(), hasLimits = bits.readBit();
    if (hasScale) {
        header.range.scale = readInt(2);
        header.range.isWide = bits.readBit();
        header.range.noiseBands = readInt(2);
    }
    if (hasLimits) {
        header.limiterBands = readInt(2);
        header.limiterGain = readInt(2);
        header.interpolates = bits.readBit();
        header.isSmooth = !bits.readBit();
    }
    return header;
}

bool readSbrData(BitReader &bits, int channels, const SbrHeader &header, const FrequencyBands &bands,
                 SbrFrameData &data, StereoData *stereo) {
    SbrDataReader reader(bits, header, bands, data, stereo);
    // One test at the end covers all reads: data that ran out on the way count as damaged, even if
    // the values made sense.
    return (channels == 2 ? reader.readPair() : reader.readSingle()) && bits.overrun() == 0;
}

SbrLevels sbrLevels(const SbrFrameData &data, int channel) noexcept {
    const auto &own = data.channels[channel];
    const auto &first = data.channels[0], &second = data.channels[1];
    // One channel's share of a coupled pair.
    const auto share = [&](int balance, float stepsInOctave) {
        constexpr float Centre = 12;
        const float octaves = Centre - static_cast<float>(balance) / stepsInOctave;
        return 2 / (1 + std::exp2(channel == 0 ? octaves : -octaves));
    };
    SbrLevels result;
    for (int i = 0; i < own.grid.envelopeCount; ++i) {
        constexpr float Lowest = 6; // the energy of a level of 0, in octaves
        const auto stepsInOctave = static_cast<float>(own.grid.stepsInOctave());
        for (int band = 0; band < MostSbrBands; ++band) {
            // A coupled pair has the same grid in both channels, so the first one's levels can be
            // read by the own count. With two steps in an octave, level 4 gives 2^(6 + 2) = 256.
            const int level = (data.isCoupled ? first : own).levels[i][band];
            float &energy = result.envelope[i][band];
            energy = std::exp2(Lowest + static_cast<float>(level) / stepsInOctave);
            if (data.isCoupled)
                energy *= share(second.levels[i][band], stepsInOctave);
        }
    }
    for (int i = 0; i < own.grid.noiseCount; ++i) {
        constexpr int Loudest = 6, MostSteps = 30;
        for (int band = 0; band < MostNoiseBands; ++band) {
            // Noise runs the other way, a higher level being quieter: 0 gives 2^6 = 64, 6 gives 1,
            // and from 30 on it stays at 2^-24. The clamp also takes in the negative levels that
            // readNoise lets through.
            const int level = std::clamp<int>((data.isCoupled ? first : own).noise[i][band], 0, MostSteps);
            float &noise = result.noise[i][band];
            noise = std::exp2(static_cast<float>(Loudest - level));
            if (data.isCoupled)
                noise *= share(second.noise[i][band], 1);
        }
    }
    return result;
}

} // namespace decoders::aac
