#pragma once

#include "engine/control/Spectrum.h"
#include "player-screens/visuals/VisualEffect.h"

#include <cmath>
#include <numbers>

// What a visual effect hears of a piece with a clear beat: a kick drum every half second, a hi-hat between
// the kicks, and a chord that stays.
inline HeardSound danceMusicAt(double seconds) {
    HeardSound sound{.isPlaying = true};
    const auto tone = [](double hertz, double time) { return std::sin(2 * std::numbers::pi * hertz * time); };
    auto noise = static_cast<std::uint32_t>(seconds * 1e6);
    for (std::size_t frame = 0; frame < BeatDetector::Frames; ++frame) {
        const double time = seconds + static_cast<double>(frame) / 44100;
        const double sinceKick = std::fmod(time, 0.5);
        noise = noise * 1664525 + 1013904223;
        const double hiss = noise / 2147483648.0 - 1;
        double value = (0.55 * tone(90, sinceKick) + 0.15 * hiss) * std::exp(-14 * sinceKick) +
                       hiss * (0.01 + 0.2 * std::exp(-30 * std::fmod(time + 0.25, 0.5)));
        for (const double note : {220.0, 277.2, 329.6})
            for (int partial = 1; partial <= 6; ++partial)
                value += 0.07 / partial * tone(note * partial, time);
        sound.wave[2 * frame] = sound.wave[2 * frame + 1] =
            static_cast<std::int16_t>(32767 * std::tanh(value));
    }
    engine::computeSpectrum(sound.spectrum, sound.wave);
    return sound;
}
