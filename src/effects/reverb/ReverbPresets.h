#pragma once

#include <array>
#include <cstdint>

// The parameters of a reverb preset. Levels are in hundredths of a dB, times in ms, the rest in thousandths.
struct ReverbProperties {
    std::int16_t roomLevel = -6000;
    std::int16_t roomHighLevel = 0;
    std::uint32_t decayTime = 1490;
    std::int16_t decayHighRatio = 420;
    std::int16_t reflectionsLevel = 0;  // not played
    std::uint32_t reflectionsDelay = 0; // not played
    std::int16_t reverbLevel = -6000;
    std::uint32_t reverbDelay = 0; // not played
    std::int16_t diffusion = 1000;
    std::int16_t density = 1000;
};

// From 1 on; 0 stands for no room.
constexpr std::array<ReverbProperties, 11> ReverbPresets = {{
    {-1000, -100, 1490, 830, -2602, 7, 200, 11, 1000, 1000},
    {-1000, -454, 400, 830, -1646, 2, 53, 3, 1000, 1000},
    {-1000, -300, 2310, 640, -711, 12, 83, 17, 1000, 1000},
    {-1000, -476, 4320, 590, -789, 20, -289, 30, 1000, 1000},
    {-1000, 0, 2910, 1300, -602, 15, -302, 22, 1000, 1000},
    {-1000, -270, 1490, 860, -1204, 7, -4, 11, 1000, 1000},
    {-1000, -800, 1490, 670, -2273, 7, -2217, 11, 500, 1000},
    {-1000, 0, 1650, 1500, -1363, 8, -1153, 12, 1000, 1000},
    {-400, -600, 1500, 830, -1600, 5, -1000, 40, 1000, 1000},
    {-400, -600, 1800, 700, -1300, 15, -800, 30, 1000, 1000},
    {-400, -600, 1800, 700, -2000, 30, -1400, 60, 1000, 1000},
}};
