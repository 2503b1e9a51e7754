/*
 * Translates the equalizer's numbered parameters into the session's preset number and ten gains,
 * and back. Callers speak in hundredths of a dB and thousandths of a Hz, while the session keeps
 * whole dB. Input is checked before the session is written, and every accepted change ends in the
 * session's apply(). Choosing a preset copies its gains, and setting levels directly marks the
 * preset as custom.
 */
#include "effects/bundle/EqualizerEffect.h"

#include <cmath>

using effects::InvalidArgument;

namespace {

enum EqualizerParameter {
    BandCount = 0,
    LevelRange = 1,
    BandLevel = 2,
    CentreFrequency = 3,
    BandRange = 4,
    BandOfFrequency = 5,
    Preset = 6,
    PresetCount = 7,
    PresetName = 8,
    AllProperties = 9,
};

constexpr int Bands = GraphicEqualizer::Centres.size();
constexpr int Presets = EqualizerPresets.size();
// In hundredths of a dB like the levels given to callers: 1500.
constexpr int HighestLevel = 100 * GraphicEqualizer::HighestGain;

bool isBand(int band) {
    return band >= 0 && band < Bands;
}
bool isPreset(int preset) {
    return preset >= 0 && preset < Presets;
}

// Levels are kept in whole dB. Absent when there is no such level.
std::optional<int> gainOf(int level) {
    // The limit is tested after rounding, and halves round away from zero: 250 becomes 3 dB, 1549
    // passes as 15, and 1550 becomes 16 and is refused.
    const int gain = static_cast<int>(std::lround(level / 100.0));
    return std::abs(gain) <= GraphicEqualizer::HighestGain ? std::optional(gain) : std::nullopt;
}

// In thousandths of a Hz. A band reaches half the way to its neighbours, on a logarithmic scale.
constexpr std::int32_t LowestHeard = 20000;
constexpr std::int32_t HighestHeard = 24000000;

// The geometric mean of two neighbouring centres, cut to a whole number. For bands 0 and 1 that is
// √(31 · 62) ≈ 43.8406 Hz, so 43840. The last band has no upper neighbour and ends at
// HighestHeard.
std::int32_t borderAbove(int band) {
    const auto &centres = GraphicEqualizer::Centres;
    const auto place = static_cast<std::size_t>(band);
    return band + 1 == Bands
               ? HighestHeard
               : static_cast<std::int32_t>(1000 * std::sqrt(1.0 * centres[place] * centres[place + 1]));
}

// A border belongs to the band below it: 43840 is in band 0, 43841 in band 1. Whatever lies above
// the last inner border falls to the last band, however high it is.
int bandOf(std::int32_t frequency) {
    int band = 0;
    while (band + 1 < Bands && frequency > borderAbove(band))
        ++band;
    return band;
}

} // namespace

// Does not check the index, so callers must have passed it through isPreset(). The gains are
// copied, which lets single bands be changed later without touching the table.
void EqualizerEffect::setPreset(int preset) {
    session().preset = preset;
    session().gains = EqualizerPresets[static_cast<std::size_t>(preset)].gains;
    session().apply();
}

// A valid preset number wins, and the levels sent with it are ignored. A negative one means that
// the levels count, provided there are exactly as many as there are bands. A number past the last
// preset is refused.
int EqualizerEffect::setProperties(const Properties &properties) {
    if (isPreset(properties.preset)) {
        setPreset(properties.preset);
        return effects::Ok;
    }
    if (properties.preset > 0 || properties.bandCount != Bands)
        return InvalidArgument;
    // Collected aside first, so that one bad level refuses the whole record and leaves the session
    // as it was.
    GraphicEqualizer::Gains gains;
    for (std::size_t band = 0; band < gains.size(); ++band) {
        const auto gain = gainOf(properties.levels[band]);
        if (!gain)
            return InvalidArgument;
        gains[band] = *gain;
    }
    session().preset = CustomPreset;
    session().gains = gains;
    session().apply();
    return effects::Ok;
}

EqualizerEffect::Properties EqualizerEffect::properties() const {
    // The levels show the rounding of gainOf(): a band set to 250 reads back as 300.
    Properties all{.preset = static_cast<std::int16_t>(session().preset), .bandCount = Bands, .levels = {}};
    for (std::size_t band = 0; band < all.levels.size(); ++band)
        all.levels[band] = static_cast<std::int16_t>(100 * session().gains[band]);
    return all;
}

int EqualizerEffect::setParameter(effects::Parameter parameter, effects::SentValue value) {
    // This parameter carries a whole record, so it is dealt with before the value is read as a
    // number.
    if (parameter.code == AllProperties) {
        const auto properties = value.record<Properties>();
        return properties ? setProperties(*properties) : InvalidArgument;
    }
    const auto number = value.number();
    if (!number)
        return InvalidArgument;
    switch (parameter.code) {
    case BandLevel: {
        const auto gain = gainOf(*number);
        if (!isBand(parameter.item) || !gain)
            return InvalidArgument;
        // One changed band is enough to leave the preset, even if the new level equals the old
        // one. The other nine keep their gains.
        session().preset = CustomPreset;
        session().gains[static_cast<std::size_t>(parameter.item)] = *gain;
        session().apply();
        return effects::Ok;
    }
    case Preset:
        if (!isPreset(*number))
            return InvalidArgument;
        setPreset(*number);
        return effects::Ok;
    default:
        return InvalidArgument;
    }
}

int EqualizerEffect::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    const int item = parameter.item;
    switch (parameter.code) {
    case BandCount:
        return value.give(std::int16_t{Bands});
    case LevelRange:
        return value.give(std::array<std::int16_t, 2>{-HighestLevel, HighestLevel});
    case BandLevel:
        return isBand(item) ? value.give(properties().levels[static_cast<std::size_t>(item)])
                            : InvalidArgument;
    case CentreFrequency:
        return isBand(item) ? value.give(std::int32_t{
                                  1000 * GraphicEqualizer::Centres[static_cast<std::size_t>(item)]})
                            : InvalidArgument;
    case BandRange:
        // Starts one above the border of the band below, so that ranges neither overlap nor leave
        // a gap and agree with bandOf(). Band 0 gives 20000 to 43840, band 1 gives 43841 to 88034.
        return isBand(item) ? value.give(std::array{item == 0 ? LowestHeard : borderAbove(item - 1) + 1,
                                                    borderAbove(item)})
                            : InvalidArgument;
    case BandOfFrequency:
        return value.give(static_cast<std::int16_t>(item < LowestHeard ? InvalidArgument : bandOf(item)));
    case Preset:
        return value.give(static_cast<std::int16_t>(session().preset));
    case PresetCount:
        return value.give(std::int16_t{Presets});
    case PresetName:
        // Asked first, because CustomPreset is no index into the table and isPreset() would refuse
        // it.
        if (item == CustomPreset)
            return value.giveText("Custom");
        return isPreset(item) ? value.giveText(EqualizerPresets[static_cast<std::size_t>(item)].name)
                              : InvalidArgument;
    case AllProperties:
        return value.give(properties());
    default:
        return InvalidArgument;
    }
}
