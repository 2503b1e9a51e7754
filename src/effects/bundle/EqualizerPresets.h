/*
 * Holds the equalizer's ready-made gains in whole dB, one per band from the lowest centre to the
 * highest. An entry's position is its preset number, so reordering changes what stored numbers
 * mean.
 */
#pragma once

#include "effects/bundle/GraphicEqualizer.h"

#include <string_view>

struct EqualizerPreset {
    std::string_view name;
    GraphicEqualizer::Gains gains;
};

/* Entry 0 is also what a new session starts with. */
constexpr std::array EqualizerPresets = {
    EqualizerPreset{"Normal", {3, 3, 0, 0, 0, 0, 0, 0, 3, 3}},
    EqualizerPreset{"Classical", {5, 5, 3, 3, -2, -2, 4, 4, 4, 4}},
    EqualizerPreset{"Dance", {6, 6, 0, 0, 2, 2, 4, 4, 1, 1}},
    EqualizerPreset{"Flat", {0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
    EqualizerPreset{"Folk", {3, 3, 0, 0, 0, 0, 2, 2, -1, -1}},
    EqualizerPreset{"Heavy Metal", {4, 4, 1, 1, 9, 9, 3, 3, 0, 0}},
    EqualizerPreset{"Hip Hop", {5, 5, 3, 3, 0, 0, 1, 1, 3, 3}},
    EqualizerPreset{"Jazz", {4, 4, 2, 2, -2, -2, 2, 2, 5, 5}},
    EqualizerPreset{"Pop", {-1, -1, 2, 2, 5, 5, 1, 1, -2, -2}},
    EqualizerPreset{"Rock", {5, 5, 3, 3, -1, -1, 3, 3, 5, 5}},
};
/* Negative, so it can never be the position of an entry. */
constexpr int CustomPreset = -1;
