#include "effects/bundle/EqualizerEffect.h"

#include <cmath>

using effects::invalidArgument;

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

constexpr int bandCount = GraphicEqualizer::centres.size();
constexpr int presetCount = equalizerPresets.size();
constexpr int highestLevel = 100 * GraphicEqualizer::highestGain;

bool isBand(int band) {
    return band >= 0 && band < bandCount;
}
bool isPreset(int preset) {
    return preset >= 0 && preset < presetCount;
}

// Levels are kept in whole dB. Absent when there is no such level.
std::optional<int> gainOf(int level) {
    const int gain = static_cast<int>(std::lround(level / 100.0));
    return std::abs(gain) <= GraphicEqualizer::highestGain ? std::optional(gain) : std::nullopt;
}

// In thousandths of a Hz. A band reaches half the way to its neighbours, as the ear counts.
constexpr std::int32_t lowestHeard = 20000;
constexpr std::int32_t highestHeard = 24000000;

std::int32_t borderAbove(int band) {
    const auto &centres = GraphicEqualizer::centres;
    const auto place = static_cast<std::size_t>(band);
    return band + 1 == bandCount
               ? highestHeard
               : static_cast<std::int32_t>(1000 * std::sqrt(1.0 * centres[place] * centres[place + 1]));
}

int bandOf(std::int32_t frequency) {
    int band = 0;
    while (band + 1 < bandCount && frequency > borderAbove(band))
        ++band;
    return band;
}

} // namespace

void EqualizerEffect::setPreset(int preset) {
    session().preset = preset;
    session().gains = equalizerPresets[static_cast<std::size_t>(preset)].gains;
    session().apply();
}

int EqualizerEffect::setProperties(const Properties &properties) {
    if (isPreset(properties.preset)) {
        setPreset(properties.preset);
        return effects::ok;
    }
    if (properties.preset > 0 || properties.bandCount != bandCount)
        return invalidArgument;
    GraphicEqualizer::Gains gains;
    for (std::size_t band = 0; band < gains.size(); ++band) {
        const auto gain = gainOf(properties.levels[band]);
        if (!gain)
            return invalidArgument;
        gains[band] = *gain;
    }
    session().preset = customPreset;
    session().gains = gains;
    session().apply();
    return effects::ok;
}

EqualizerEffect::Properties EqualizerEffect::properties() const {
    Properties all{
        .preset = static_cast<std::int16_t>(session().preset), .bandCount = bandCount, .levels = {}};
    for (std::size_t band = 0; band < all.levels.size(); ++band)
        all.levels[band] = static_cast<std::int16_t>(100 * session().gains[band]);
    return all;
}

int EqualizerEffect::setParameter(effects::Parameter parameter, effects::SentValue value) {
    if (parameter.code == AllProperties) {
        const auto properties = value.record<Properties>();
        return properties ? setProperties(*properties) : invalidArgument;
    }
    const auto number = value.number();
    if (!number)
        return invalidArgument;
    switch (parameter.code) {
    case BandLevel: {
        const auto gain = gainOf(*number);
        if (!isBand(parameter.item) || !gain)
            return invalidArgument;
        session().preset = customPreset;
        session().gains[static_cast<std::size_t>(parameter.item)] = *gain;
        session().apply();
        return effects::ok;
    }
    case Preset:
        if (!isPreset(*number))
            return invalidArgument;
        setPreset(*number);
        return effects::ok;
    default:
        return invalidArgument;
    }
}

int EqualizerEffect::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    const int item = parameter.item;
    switch (parameter.code) {
    case BandCount:
        return value.give(std::int16_t{bandCount});
    case LevelRange:
        return value.give(std::array<std::int16_t, 2>{-highestLevel, highestLevel});
    case BandLevel:
        return isBand(item) ? value.give(properties().levels[static_cast<std::size_t>(item)])
                            : invalidArgument;
    case CentreFrequency:
        return isBand(item) ? value.give(std::int32_t{
                                  1000 * GraphicEqualizer::centres[static_cast<std::size_t>(item)]})
                            : invalidArgument;
    case BandRange:
        return isBand(item) ? value.give(std::array{item == 0 ? lowestHeard : borderAbove(item - 1) + 1,
                                                    borderAbove(item)})
                            : invalidArgument;
    case BandOfFrequency:
        return value.give(static_cast<std::int16_t>(item < lowestHeard ? invalidArgument : bandOf(item)));
    case Preset:
        return value.give(static_cast<std::int16_t>(session().preset));
    case PresetCount:
        return value.give(std::int16_t{presetCount});
    case PresetName:
        if (item == customPreset)
            return value.giveText("Custom");
        return isPreset(item) ? value.giveText(equalizerPresets[static_cast<std::size_t>(item)].name)
                              : invalidArgument;
    case AllProperties:
        return value.give(properties());
    default:
        return invalidArgument;
    }
}
