/*
 * Turns preset numbers and reverb properties into engine settings and plays them. The control
 * methods check and store what they are told and end in apply(), which posts a complete Letter.
 * render() takes the letter, configures the stage and fades it in or out, so it reads none of the
 * control side's fields.
 */
#include "effects/reverb/PresetReverb.h"

#include "effects/dsp/Pcm.h"
#include "effects/dsp/SampleRate.h"

#include <algorithm>
#include <cmath>

using effects::InvalidArgument;

namespace {

// The codes that setParameter() takes; it refuses the rest.
enum ReverbParameter {
    Preset = 0,
    Limiter = 1,
    RoomLevel = 3,
    RoomHighLevel = 4,
    DecayTime = 5,
    DecayHighRatio = 6,
    ReverbLevel = 9,
    Diffusion = 11,
    Density = 12,
    AllProperties = 13,
};

// The lowest of the engine's levels, 0 to 100, that is at least so loud; above 100 when there is none.
int engineLevel(int roomLevel, int reverbLevel) {
    // All in hundredths of a dB. The first preset wants -1000 + 200 - 2000 = -2800, which level 4,
    // at -2796, is the first to reach.
    const double wanted = roomLevel + reverbLevel - 2000;
    if (wanted <= -12000)
        return 0;
    int level = 1;
    // Level 100 stands for 0 dB, so anything wanted above that ends at 101, which isPlayable()
    // refuses.
    while (level <= 100 && std::floor(2000 * std::log10(level / 100.0)) < wanted)
        ++level;
    return level;
}

// The cut-off of a low-pass that lets high tones, those of 5000 Hz, through at this level. Levels go in
// coarse steps where they are low.
int engineLowPass(int highLevel) {
    constexpr double HighTone = 5000;
    // The division drops the remainder towards zero: -454 counts as -400, which makes a cut-off of
    // 4066 Hz.
    const int step = highLevel <= -1000 ? 1000 : highLevel <= -100 ? 100 : 1;
    const int level = highLevel / step * step;
    // At 0 the formula below would divide by zero, and above it the root would be of a negative
    // number.
    if (level >= 0)
        return 23999;
    return std::clamp(static_cast<int>(HighTone / std::sqrt(std::pow(10, -level / 1000.0) - 1)), 50, 23999);
}

ReverbSettings engineSettings(const ReverbProperties &properties) {
    // Thousandths become the engine's 0 to 100: a diffusion of 1000 gives 100, a decayHighRatio of
    // 830 gives 41, and a density from 0 to 1000 gives a room size from 1 to 100.
    return {.level = engineLevel(properties.roomLevel, properties.reverbLevel),
            .lowPass = engineLowPass(properties.roomHighLevel),
            .decay = static_cast<int>(std::min<std::uint32_t>(properties.decayTime, 7000)),
            .diffusion = properties.diffusion / 10,
            .damping = properties.decayHighRatio / 20,
            .roomSize = properties.density * 99 / 1000 + 1};
}

// Decay and low-pass need no check, as engineSettings() has already limited them.
bool isPlayable(const ReverbSettings &settings) {
    const auto inRange = [](int value) { return value >= 0 && value <= 100; };
    return inRange(settings.level) && inRange(settings.diffusion) && inRange(settings.damping) &&
           inRange(settings.roomSize);
}

} // namespace

void PresetReverb::apply() {
    letter_.playing = enabled_ && preset_ != 0;
    letter_.settings = engineSettings(properties_);
    mailbox_.post(letter_);
}

int PresetReverb::setSampleRate(int sampleRate) {
    constexpr std::array Playable = {8000, 16000, 22050, 32000, 44100, 48000};
    if (std::ranges::find(Playable, sampleRate) == Playable.end())
        return InvalidArgument;
    letter_.sampleRate = sampleRate;
    apply();
    return effects::Ok;
}

// Takes back single changes by reloading the preset. Without a preset the properties stay, as do
// the switch and the limiter in either case.
void PresetReverb::reset() {
    if (preset_ != 0)
        properties_ = ReverbPresets[static_cast<std::size_t>(preset_) - 1];
    apply();
}

int PresetReverb::setEnabled(bool enabled) {
    // Switching to the state that it is already in counts as an error.
    if (enabled == enabled_)
        return InvalidArgument;
    enabled_ = enabled;
    apply();
    return effects::Ok;
}

int PresetReverb::setProperties(const ReverbProperties &properties) {
    if (!isPlayable(engineSettings(properties)))
        return InvalidArgument;
    properties_ = properties;
    apply();
    return effects::Ok;
}

int PresetReverb::setParameter(effects::Parameter parameter, effects::SentValue value) {
    // The preset number stays as it is, so while it is 0 these properties are stored but not
    // heard.
    if (parameter.code == AllProperties) {
        const auto properties = value.record<ReverbProperties>();
        return properties ? setProperties(*properties) : InvalidArgument;
    }
    const auto number = value.number();
    if (!number)
        return InvalidArgument;
    // The change is made on a copy, so that refused properties leave the current ones untouched.
    auto properties = properties_;
    const auto level = static_cast<std::int16_t>(*number);
    // Only the decay time may need more than 16 bits; elsewhere a number that the cast has changed
    // is out of range.
    if (level != *number && parameter.code != DecayTime)
        return InvalidArgument;
    switch (parameter.code) {
    case Preset:
        if (*number < 0 || *number > static_cast<int>(ReverbPresets.size()))
            return InvalidArgument;
        preset_ = *number;
        // Preset 0 stops the reverb but keeps the properties.
        if (preset_ != 0)
            properties = ReverbPresets[static_cast<std::size_t>(preset_) - 1];
        break;
    case Limiter:
        // The limiter isn't one of the properties; it goes out with the letter that
        // setProperties() posts below.
        letter_.limiting = *number != 0;
        break;
    case RoomLevel:
        properties.roomLevel = level;
        break;
    case RoomHighLevel:
        properties.roomHighLevel = level;
        break;
    case DecayTime:
        properties.decayTime = static_cast<std::uint32_t>(*number);
        break;
    case DecayHighRatio:
        properties.decayHighRatio = level;
        break;
    case ReverbLevel:
        properties.reverbLevel = level;
        break;
    case Diffusion:
        properties.diffusion = level;
        break;
    case Density:
        properties.density = level;
        break;
    default:
        return InvalidArgument;
    }
    return setProperties(properties);
}

int PresetReverb::getParameter(effects::Parameter parameter, effects::AskedValue &value) const {
    return parameter.code == Preset ? value.give(static_cast<std::int16_t>(preset_)) : InvalidArgument;
}

void PresetReverb::render(const std::int16_t *input, std::int16_t *output, std::size_t frames) noexcept {
    if (const auto *letter = mailbox_.take()) {
        // A letter that ends the reverb leaves the stage as it is, so the old room fades out
        // unchanged.
        if (letter->playing)
            stage_.stage.Configure(letter->sampleRate, letter->settings, letter->limiting);
        stage_.switchTo(letter->playing, letter->sampleRate / 10);
    }
    if (stage_.idle()) {
        // A soft start still pending is dropped here, because the stage warms up by itself when it
        // is next switched in.
        start_ = {};
        effects::copyPcm(input, output, frames);
        return;
    }
    effects::processPcm(input, output, frames, [this](auto block) {
        // This comes before the stage, so that the dry sound and the room's input both start
        // softly.
        start_.Process(block);
        stage_.Process(block);
    });
}

// Clears the room's echoes and eases in whatever sound comes next, so that a sudden start doesn't
// ring in the empty room.
void PresetReverb::forget() noexcept {
    stage_.stage.Reset();
    start_.begin();
}
